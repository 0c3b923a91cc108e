#include "common/geometry/weightfunction.h"
#include "geometrysupport.h"
#include "support/errors.h"
#include "support/scratchfolder.h"

namespace {

WeightType WeightsAt(double s, const std::string& definition) {
    WeightFunc function;
    function.string = definition;
    function.Update();
    return function.WeightVal(s);
}

}  // namespace

TEST(WeightFunc, GivesTheCurvesOfItsDefinition) {
    const struct {
        const char* text;
        double x, y, d;
    } cases[] = {
        {"", 0.25, 0.25, 0.25},
        {"power 2.9", 0.4375, 0.4375, 0.4375},
        {"POWER 0.5 X EXP 1e-9 Y EXP 5000", 0.25, 0, 0.25},
        {"X EXP 1 Y EXP -1", 0.1652961767, 0.3499320088, 0.25},
        {"X FLAT 0.3,Y SFUNC", 0.3, 0.1464466094, 0.25},
        {"RANGE 0.2 0.6 X LIN ; Y RANGE 0.8 0 LIN", 0.3, 0.6, 0.3},
        {"Y FORMULA ( t k=3 ) k*t*t X D FLAT 1", 0.25, 0.1875, 1},
        {"FORMULA () 1/0", 0, 0, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        CapturedLines captured;
        const WeightType w = WeightsAt(0.25, c.text);
        EXPECT_NEAR(w.x, c.x, 1e-9);
        EXPECT_NEAR(w.y, c.y, 1e-9);
        EXPECT_NEAR(w.d, c.d, 1e-9);
        EXPECT_EQ(captured.messages, "");
    }
}

TEST(WeightFunc, ReportsMistakesAndReadsOn) {
    CapturedLines captured;
    EXPECT_EQ(WeightsAt(0.25, "RANGE 0.5 0.5 BOGUS POWER 2").d, 0.4375);
    EXPECT_EQ(captured.messages,
              "WARNING: silly range in Weighting Function\nUnrecognised symbol \"BOGUS\"\n"
              "There were syntax error(s) in interpolation command:\n   \"RANGE 0.5 0.5 BOGUS POWER 2\"\n");

    for (const char* text : {"FLAT", "EXP LIN", "EXP 1,5", "RANGE 0.5", "FILE", "FILE \"", "FORMULA", "FORMULA (t k",
                             "FORMULA (t)", "FORMULA (t k=1,5) k*t"}) {
        captured.messages.clear();
        EXPECT_EQ(WeightsAt(0.25, text).d, 0.25) << text;
        EXPECT_NE(captured.messages.find("syntax error"), std::string::npos) << text;
    }
}

TEST(WeightFunc, TextCutAnywhereGivesNumbers) {
    CapturedLines captured;
    const std::string text = "RANGE 0.1 0.9 FORMULA (t a=2 b) a*t+b ,X EXP -1e1 ;Y FILE \"no such table\"";
    for (std::size_t length = 0; length <= text.size(); ++length) {
        const WeightType w = WeightsAt(0.5, text.substr(0, length));
        EXPECT_TRUE(std::isfinite(w.x + w.y + w.d)) << length;
        error.reset();
    }
}

TEST(WeightFunc, NeverReadIsAnInternalFault) {
    EXPECT_EQ(WeightFunc().WeightVal(0.5).d, 0);
    EXPECT_EQ(error.code, kErrorInternal);
    error.reset();
}

TEST(WeightFunc, ParametersOutlastChangesOfTheText) {
    Variables names(10);
    WeightFunc function;
    function.SetNameSpace(&names);
    Script script(function);
    const auto valueAfter = [&](const char* statements) {
        script.Do(statements);
        function.Update();
        return function.WeightVal(0.5).d;
    };
    EXPECT_EQ(valueAfter(R"(it.string = "FORMULA (t a b) a*t+b"; it.params[1] = 3)"), 1.5);
    EXPECT_EQ(valueAfter(R"(it.string = "FORMULA (t p q) p+q+w")"), 13);
    EXPECT_EQ(valueAfter(R"(it.string = "FORMULA (t p q) p+q+w")"), 13);

    Variables others(20);
    WeightFunc copy;
    copy.CopyFrom(&others, function);
    EXPECT_EQ(copy.WeightVal(0.5).d, 23);

    EXPECT_EQ(valueAfter(R"(it.string = "LIN")"), 0.5);
    EXPECT_TRUE(function.params.empty());
}

TEST(WeightTable, IsReadUpToTheFirstMistakeAndAPairForEachLine) {
    const std::pair<std::string, double> cases[] = {
        {"title\n0 0\n0.5 0.125\n1 1\n", 0.125},  {"0 9\n0 0\n1 1", 0.5},
        {"title\r\n\r\n0\r\n0\r\n1 2\r\nend", 1}, {"title\n0 0 1 1\n2 40\n", 0.5},
        {"title\n0 0\n1 1\n2,4\n3 90\n", 0.5},    {std::string(1500, '7') + "\n0 0\n1 1\n", 0.5},
    };
    const ScratchFolder folder;
    for (const auto& [table, weight] : cases)
        EXPECT_NEAR(WeightsAt(0.5, "FILE \"" + folder.Write("my table", table) + '"').d, weight, 1e-12) << table;
}

TEST(WeightTable, IsFoundInTheFolderAndReadAgainWhenChanged) {
    const ScratchFolder folder;
    WeightFunc function;
    function.folder = folder.Path().string();
    function.string = "X FILE table";
    const std::string path = folder.Write("table", "title\n0 0\n1 1\n");
    function.Update();
    function.Update();
    EXPECT_DOUBLE_EQ(function.WeightVal(0.5).x, 0.5);

    folder.Write("table", "title\n0 0\n1 4\n");
    std::filesystem::last_write_time(path, std::filesystem::last_write_time(path) + std::chrono::hours(1));
    function.Update();
    EXPECT_DOUBLE_EQ(function.WeightVal(0.5).x, 2);
}

TEST(WeightTable, MissingOrTooShortIsAnError) {
    const ScratchFolder folder;
    for (const std::string& path : {folder.File("none"), folder.Write("empty", ""), folder.Write("one", "t\n0 1\n")}) {
        DWeightFac factor;
        factor.kind = DWeightFac::kFile;
        factor.fileName = path;
        EXPECT_EQ(factor.Value(0.5), 0);
        EXPECT_FALSE(factor.prepared);
        EXPECT_TRUE(TakeError().ends_with("Failure preparing Weighting Function\n")) << path;
    }
}
