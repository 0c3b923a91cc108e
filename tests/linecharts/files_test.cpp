#include <wx/clipbrd.h>

#include <random>

#include "curves.h"
#include "support/errors.h"
#include "support/fulldisk.h"
#include "support/scratchfolder.h"
#include "ui/charts/windows/chartfiles.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

#define FIELD_NAMES \
    " title min max position logscale tickstyle nano linestyle linecolour markstyle plotstyle include matchscale\n"
#define SEPARATOR "//----------------------------------------------------------\n"

const std::string kFile = "VZCHART // signature\n\"L-I\" // title\n2 // npoints\nBEGIN-NOTES\na\nb\nEND\n" SEPARATOR
                          "XAXIS  0 \"x\" \"\" \"\" 1 0 0 6 0 2 0 1 1 1 // x" FIELD_NAMES
                          "YREAL  0 \"y1\" \"0.5\" \"\" 1 1 0 6 0 2 0 1 1 1 // y" FIELD_NAMES
                          "YCOMPLEX  0 \"z\" \"\" \"\" 2 0 0 6 0 3 0 1 1 2 // y" FIELD_NAMES SEPARATOR
                          "1            3            (5            -6          )\n"
                          "2            4.25e-07     (7            8           )\n";

class LineChartFile : public ChartTest {
protected:
    void Import(const std::string& text) { chart.ImportFile(folder.Write("chart.cht", text).c_str()); }

    ScratchFolder folder;
    vzChartW chart{0, 0};
};

TEST_F(LineChartFile, ACommonScaleIsKept) {
    const auto written = ChartOf({1, 2}, {{0, 11}, {0, 4}});
    written->SetOneYScale(true);
    Import(written->ExportText(true));
    chart.Plot();
    EXPECT_EQ(chart.ToChartWicPt({2, 4}, 2), chart.ToChartWicPt({2, 4}, 1));
}

TEST_F(LineChartFile, IsWrittenAndReadInItsFixedForm) {
    const auto written = ChartOf({1, 2}, {{3, 4.25e-7}});
    const std::complex<double> z[] = {{5, -6}, {7, 8}};
    written->SetYData(z, "z");
    written->SetGraphTitle("L-I");
    written->SetNotes("a\nb");
    written->YAxis(1).SetLimits("0.5", "");
    written->YAxis(1).logarithmic = 1;
    written->ExportData(folder.File("saved.cht").c_str(), true);
    EXPECT_EQ(folder.Read("saved.cht"), kFile);

    Import(kFile);
    EXPECT_EQ(chart.GetNotes(), "a\nb\n");
    EXPECT_EQ(chart.ExportText(true), kFile);
}

TEST_F(LineChartFile, TheDefaultFormatLosesNothing) {
    vzChartW written(0, 1);
    const double x[] = {1.55000001, 1.55000002};
    const float y[] = {0.1f, 1.5500001f};
    const std::complex<double> z[] = {{1, 2}, {0.1 + 0.2, 1.0 / 3}};
    written.SetXData(x, "x");
    written.SetYData(y, "y");
    written.SetYData(z, "z");
    EXPECT_EQ(written.ExportText(false),
              "1.55000001 0.1          (1            2           )\n"
              "1.55000002 1.5500001 (0.30000000000000004 0.3333333333333333)\n");
    Import(written.ExportText(true));
    EXPECT_THAT(chart.XValues(1), ElementsAre(x[0], x[1]));
}

TEST_F(LineChartFile, KeepsWhatWouldConfuseItsReader) {
    vzChartW written(0, 1);
    const double x[] = {1, 2}, y[] = {NAN, -INFINITY};
    const std::complex<double> z[] = {{1, 2}, {3, 4}};
    written.SetXData(x, "the \"x\"\naxis");
    written.SetYData(z, "z");
    written.SetYData(y, "odd");
    written.SetYData(x, "like odd");
    written.YAxis(3).matchScale = 2;
    written.SetNotes("end facet coated\nmore");
    Import(written.ExportText(true));

    ASSERT_EQ(chart.YSetCount(), 3);
    EXPECT_STREQ(chart.XAxis(1).name, "the 'x' axis");
    EXPECT_THAT(chart.GetNotes(), HasSubstr("end facet coated\nmore"));
    EXPECT_TRUE(std::isnan(chart.YValues(1)[0]));
    EXPECT_EQ(chart.YValues(1)[1], -INFINITY);
    EXPECT_STREQ(chart.YAxis(chart.ScaleOf(2)).name, "odd");
    EXPECT_STREQ(chart.YAxis(chart.ScaleOf(3)).name, "z");
    EXPECT_EQ(chart.YValues(3)[1], 5);
}

TEST_F(LineChartFile, ReadsOlderSpellings) {
    Import(
        "VZCHART\r\n\"\xB5m\"\r\n2\r\nXAXIS 0 \"a\"\r\nXAXIS 0 \"b\"\r\nXAXIS 0 \"one too many\"\r\n"
        "YREAL 0 \"y\" \"1\" \"2\" 1 1\r\nYCOMPLEX 0 \"z\"\r\n//---\r\n1 1 9 1.#QNAN {3 4}\r\n2 2 9 -1.#INF {0 "
        "1e+000}\r\n");
    EXPECT_STREQ(chart.GetGraphTitle(), "µm");
    ASSERT_EQ(chart.YSetCount(), 2);
    EXPECT_TRUE(std::isnan(chart.YValues(1)[0]));
    EXPECT_EQ(chart.YValues(1)[1], -INFINITY);
    EXPECT_STREQ(chart.YAxis(1).maxText, "2");
    EXPECT_EQ(chart.YAxis(1).logarithmic, 0);
    EXPECT_EQ(chart.YValues(2)[0], 5);
}

TEST_F(LineChartFile, AFileCutAnywhereIsRefusedAndTheChartKept) {
    Import(kFile);
    for (std::size_t length = 0; length < kFile.size(); ++length) {
        Import(kFile.substr(0, length));
        ASSERT_THAT(vzTakeQueuedErrors(), ElementsAre(StartsWith("Invalid Chart file"))) << length;
    }
    EXPECT_EQ(chart.ExportText(true), kFile);
}

TEST_F(LineChartFile, SaysWhatIsWrong) {
    const std::pair<std::string, const char*> cases[] = {
        {"VZCHART2D(1.0)\n", "Invalid Chart file"},
        {"VZCHART\n\"\"\n-4\nXAXIS 0 \"x\"\n", "Invalid Chart file: the number of points is missing or less than 1"},
        {"VZCHART\n\"\"\n2000000000\nXAXIS 0 \"x\"\n//\n1\n",
         "Invalid Chart file: it ends after 1 of 2000000000 points"},
        {"VZCHART\n\"\"\n1\nYREAL 0 \"y\"\n//\n1\n", "Invalid Chart file: it has no x data"},
        {"VZCHART\n\"\"\n2\nXAXIS 0 \"x\"\n//\n1\n2x\n", "Invalid Chart file: point 2 lacks a number"},
        {"VZCHART\n\"\"\n1\nXAXIS 0 \"x\"\nYREAL 0 \"y\"\n//\n1 40,5\n",
         "Invalid Chart file: point 1 has a number too many"}};
    for (const auto& [text, message] : cases) {
        Import(text);
        EXPECT_THAT(vzTakeQueuedErrors(), ElementsAre(message));
        EXPECT_TRUE(vzErrorFlag());
    }
    chart.ImportFile(folder.File("missing.cht").c_str());
    EXPECT_THAT(vzTakeQueuedErrors(), ElementsAre("failed to open file"));
}

TEST_F(LineChartFile, WhateverIsReadFromADamagedFileCanBeShown) {
    std::mt19937 random;
    const char* damage[] = {"-", "99999", "2147483647", "\"", "\n", " ", "e300", "-1 ", "nan", "0"};
    for (int round = 0; round < 400; ++round) {
        std::string text = kFile;
        for (int i = 0; i < 2; ++i)
            if (const std::size_t at = text.find_first_of("0123456789", random() % text.size()); at != text.npos)
                text.replace(at, random() % 2, damage[random() % std::size(damage)]);
        Import(text);
        chart.Redraw();
        chart.SelectDataset(1);
        if (round % 10 == 0) Painted(chart, 200, 150);
        vzTakeQueuedErrors();
    }
}

TEST_F(LineChartFile, AFullDiskLeavesTheOldFile) {
    Import(kFile);
    const std::string path = folder.Write("old.cht", "old");
    {
        const FullDisk full(100);
        chart.ExportData(path.c_str(), true);
    }
    EXPECT_THAT(vzTakeQueuedErrors(), ElementsAre("failed to open file " + path));
    EXPECT_EQ(folder.Read("old.cht"), "old");
}

TEST_F(LineChartFile, OnlyAConversionOfOneRealNumberIsAFormat) {
    for (const char* format : {"%g", "%-12.6g", "%+.3lE;", "%%%5f"}) EXPECT_TRUE(vzIsExportFormat(format)) << format;
    for (const char* format : {"", "%", "%s", "%n%g", "%g%g", "%*g", "%d", "%Lg", "%1$g", "%999999g"})
        EXPECT_FALSE(vzIsExportFormat(format)) << format;
    EXPECT_TRUE(vzIsExportFormat("%g,%g", 2));
    chart.SetExportFormat("%s");
    EXPECT_STREQ(chart.GetExportFormat(), "%-12.6g");
}

TEST_F(LineChartFile, TheExportCommandsAskForAFormatAndRefuseAWrongOne) {
    vzChart& window = WindowOf({1, 2}, {{3, 4}});
    MessageBoxes boxes;
    const ModalAnswers<DDialog> format([&](DDialog& dialog) {
        KeepDialogScreenshot(dialog, "export-format");
        dialog.SetDlgItemText("IDC_FORMAT", "%s");
        EXPECT_FALSE(dialog.CheckEntries());
        dialog.SetDlgItemText("IDC_FORMAT", "%.1f");
        return wxID_OK;
    });
    Choose(window, kvzCmDataToClipboard);

    wxTextDataObject copied;
    ASSERT_TRUE(wxTheClipboard->Open() && wxTheClipboard->GetData(copied));
    wxTheClipboard->Close();
    EXPECT_EQ(FromWx(copied.GetText()), "1.0 3.0 \n2.0 4.0 \n");
}

TEST_F(LineChartFile, RegisteredAxesLastUntilTheNextSession) {
    vzInitialise(folder.Path().c_str(), &error);
    const float values[] = {1};
    {
        vzChartApp first;
        first.Initialise("axes.pfg", 3);
        vzChartW user(0, 0);
        first.Register(&user);
        user.SetYData(values, "power", 2);
        user.YAxis(1).SetLimits("0", "5");
        user.YAxis(1).marker = 3;
    }
    std::string bytes = folder.Read("axes.pfg");
    ASSERT_EQ(bytes.size(), 20u + 3 * 184);
    EXPECT_EQ(bytes.substr(20 + 2 * 184, 6), std::string("power\0", 6));
    EXPECT_EQ(bytes[20 + 2 * 184 + 132], 3);
    bytes[20] = ' ';
    folder.Write("axes.pfg", bytes);
    {
        vzChartApp second;
        second.Initialise("axes.pfg", 4);
        EXPECT_EQ(second.Records()[2].state, vzChartAxis::kFromFile);
        EXPECT_EQ(second.Records()[3].state, vzChartAxis::kDefault);
        EXPECT_STREQ(second.Records()[2].maxText, "5");
        EXPECT_EQ(second.Records()[2].marker, 3);
    }
    folder.Write("axes.pfg", "something else\n" + bytes);
    vzChartApp third;
    third.Initialise("axes.pfg", 3);
    EXPECT_THAT(TakeError(), HasSubstr("Invalid signature"));
    EXPECT_EQ(third.Records()[2].state, vzChartAxis::kDefault);
}

}  // namespace
