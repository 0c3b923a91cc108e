/*
 * Takes chart files through import and export and compares text, values and queued messages. The
 * two sample files below are written exactly as the export writes them, so a round trip can be
 * compared byte for byte, and damaged files are made from them by replacing or cutting. Taking the
 * queued errors also empties the queue, which lets every case start afresh.
 */
#include "fields.h"
#include "support/fulldisk.h"
#include "support/scratchfolder.h"
#include "ui/charts/lines/vzchart.h"
#include "ui/charts/maps/vzloadchart.h"

namespace {

using namespace testing;

const std::string kRule = "//" + std::string(58, '-') + "\n";
const std::string kArrayHead =
    "VZCHART2D(1.0) // signature\nBEGIN-NOTES\nabc\nEND\n\"T\"   // title\n\"x\"   // x-title\n\"\"   // y-title\n"
    "\"z\"   // z-title\n";
// The first line of numbers holds the three x values; each data row then starts with its y value,
// followed by three z values. These constants build on one another, so their order matters.
const std::string kArrayFile = kArrayHead + "3 2    // nx ny\n1 1    // x-data? y-data?\n" + kRule + "0 1 2 \n" +
                               kRule + "0 1.5 nan 3 \n1 4 -inf 6e-05 \n" + kRule;
// Unlike the map file, this one gives the highest indices instead of the counts: "1 1" stands for
// a grid of 2 by 2. Each pair is written in the format that the file names.
const std::string kVectorFile =
    "VZVECTORCHART(1.0)\t//signature\n\"T\"\t//title\n\"x\"\t//x-title\n\"y\"\t//y-title\n\"[%g|%g]\"\t//"
    "format-string\n"
    "1\t1\t//nx and ny\n0.000000\t1e-07\t\n0.000000\t1.000000\t\n[1.5|-2]\t[0|1e-05]\t\n[3|4]\t[5|625]\t\n";

// Changes the first occurrence only. If the old text is missing, replace throws, so a damage case
// cannot silently test an intact file.
std::string Replaced(std::string text, const std::string& old, const std::string& with) {
    return text.replace(text.find(old), old.size(), with);
}

class MapFiles : public ChartTest {
protected:
    void Import(auto& chart, const std::string& text) { chart.ImportFile(folder.Write("in.cht", text).c_str()); }
    std::string Exported(vzGridChart& chart) {
        chart.ExportData(folder.File("out.cht").c_str());
        return folder.Read("out.cht");
    }

    ScratchFolder folder;
    vzArrayW array;
    vzVectorW vector;
};

TEST_F(MapFiles, AreWrittenAsTheyWereRead) {
    Import(array, kArrayFile);
    // x = 2 is the third column: counted from 1 here, but from 0 in ZData below.
    EXPECT_EQ(array.GetXDataIndex(2), 3);
    EXPECT_EQ(array.ZData()[2][1], 6e-5f);
    // The map file does not name its number format, so it has to be set for the comparison; the
    // vector file brings its own.
    array.SetExportFormat("%g");
    EXPECT_EQ(Exported(array), kArrayFile);

    Import(vector, kVectorFile);
    EXPECT_EQ(vector.VData()[0][0], -2);
    EXPECT_EQ(Exported(vector), kVectorFile);
}

TEST_F(MapFiles, TheDefaultFormatsLoseNothing) {
    Fill(array, SecondMode, 400, 3);
    // 400 columns within 0.001 lie about 2.5e-6 apart, so six significant digits would merge
    // neighbours. The values must come back exactly equal.
    array.SetXData(1.55f, 1.551f, "\\l");
    vzArrayW reopened;
    Import(reopened, Exported(array));
    EXPECT_EQ(reopened.XData().values, array.XData().values);
    EXPECT_EQ(reopened.ZData().AlongX(1), array.ZData().AlongX(1));
    array.SetExportFormat("%.2f");
    EXPECT_THAT(Exported(array), HasSubstr("\n1.55 1.55 "));

    Fill(
        vector, [](double x, double) { return x > 0 ? NAN : -1.5; }, Gaussian, 3, 3);
    // Copied first, because the import overwrites the chart. With x at -3, 0 and 3, only the last
    // u is NaN, and its partner v must survive.
    const std::vector<float> v = vector.VData().AlongX(0);
    Import(vector, Exported(vector));
    EXPECT_THAT(vector.UData().AlongX(0), ElementsAre(-1.5f, -1.5f, IsNan()));
    EXPECT_EQ(vector.VData().AlongX(0), v);
}

TEST_F(MapFiles, DamageIsNamed) {
    // Covers counts whose product overflows an int, a count of zero, missing numbers and decimal
    // commas. Data rows are counted from 1 in the messages.
    const std::array<std::string, 3> cases[] = {{"(1.0)", "(1.0)x", "Invalid 2DChart file"},
                                                {"3 2 ", "2000000000 2000000000 ", "corrupt chart file?"},
                                                {"3 2 ", "0 2 ", "corrupt chart file?"},
                                                {"0 1 2 ", "0 1 ", "corrupt chart file?"},
                                                {"nan ", "", "(reading data row 1) corrupt chart file?"},
                                                {"0 1 2 ", "0 1 2,5 ", "corrupt chart file?"},
                                                {"nan 3 ", "nan 3,5 ", "(reading data row 1) corrupt chart file?"},
                                                {"-inf", "four", "(reading data row 2) corrupt chart file?"}};
    for (const auto& [old, with, message] : cases) {
        Import(array, Replaced(kArrayFile, old, with));
        EXPECT_THAT(vzTakeQueuedErrors(), ElementsAre(message)) << with;
    }
    // As a highest index, 2147483647 would overflow when 1 is added to get the count, and -1 would
    // mean no rows.
    Import(vector, Replaced(kVectorFile, "1\t1\t", "2147483647\t-1\t"));
    Import(vector, kArrayFile);
    EXPECT_THAT(vzTakeQueuedErrors(), ElementsAre("corrupt chart file?", "Invalid Vector Chart file"));
    Import(vector, Replaced(kVectorFile, "1.5|", "1,5|"));
    EXPECT_THAT(vzTakeQueuedErrors(), ElementsAre("corrupt chart file?"));

    // In printf, %n writes through its argument and %s reads one as a pointer, so this format is
    // not adopted from the file.
    Import(vector, Replaced(kVectorFile, "[%g|%g]", "%n%s"));
    EXPECT_STREQ(vector.GetExportFormat(), "(%-11.5g,%-11.5g)");
}

TEST_F(MapFiles, ACutAnywhereInTheDataIsReported) {
    // Stops before the closing rule, which may be missing. Even the loss of the last line end must
    // be reported, since a number cut short, such as 6 from 6e-05, still reads as a number.
    for (std::size_t size = 0; size < kArrayFile.size() - kRule.size(); ++size) {
        Import(array, kArrayFile.substr(0, size));
        EXPECT_THAT(vzTakeQueuedErrors(), SizeIs(1)) << size;
    }
    for (std::size_t size = 0; size < kVectorFile.size(); ++size) {
        Import(vector, kVectorFile.substr(0, size));
        EXPECT_THAT(vzTakeQueuedErrors(), SizeIs(1)) << size;
        EXPECT_FALSE(vector.HasData());
    }
}

TEST_F(MapFiles, AFullDiskLeavesTheOldFile) {
    Fill(array, Gaussian);
    const std::string path = folder.Write("out.cht", "old");
    {
        // The inner scope ends the full disk before the folder is read back.
        const FullDisk disk(100);
        array.ExportData(path.c_str());
    }
    EXPECT_THAT(vzTakeQueuedErrors(), ElementsAre("failed to open file " + path));
    EXPECT_EQ(folder.Read("out.cht"), "old");
}

TEST_F(MapFiles, EachKindOpensInItsOwnWindow) {
    vzChartW curve(0, 1);
    const double values[] = {1, 2};
    curve.SetXData(values, "x");
    curve.SetYData(values, "y");
    const std::pair<std::string, const char*> cases[] = {{kArrayFile, "T"},
                                                         {kArrayHead + "2 2\n0 0\n1 2\n3 4\n", "T"},
                                                         {kVectorFile, "Vector Plot"},
                                                         {curve.ExportText(true), "VZ Chart"}};
    for (const auto& [text, title] : cases) {
        vzLoadChart(nullptr, folder.Write("in.cht", text).c_str());
        EXPECT_EQ(vzFrame::MostRecent()->GetTitle(), title);
        EXPECT_THAT(TextsOf(*vzFrame::MostRecent()->GetWidgetPart()), Contains("x"));
    }
    vzLoadChart(nullptr, folder.Write("in.cht", "hello").c_str());
    vzLoadChart(nullptr, folder.File("none.cht").c_str());
    EXPECT_THAT(vzTakeQueuedErrors(),
                ElementsAre("unrecognised chart file, corrupt?", StartsWith("failed to open file")));
}

}  // namespace
