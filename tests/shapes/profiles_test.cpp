/*
 * Writes small profile files, loads them through FsProfile and compares the looked-up material
 * tables and error texts with known values. Load puts the text into the scratch folder and reads a
 * profile from it; IndexAt reduces a 2D lookup to one number. A refused file leaves its message in
 * a store outside the profile, and TakeError hands it over and empties it. A test that provokes a
 * failure therefore takes the message before its next case.
 */
#include <gmock/gmock.h>

#include "structure/grading/fsprofile.h"
#include "support/errors.h"
#include "support/scratchfolder.h"

namespace {

using testing::HasSubstr;

const std::string k2D = "<ktapp-grading-profile-2d(1,0)>\n";
const std::string k3D = "<ktapp-grading-profile-3d(1,0)>\n";

class Profiles : public testing::Test {
protected:
    FsProfile Load(const std::string& text) {
        // The extension follows the signature: text that starts with the whole 3D line, line feed
        // included, goes to a.prof3d, and anything else, even empty or cut text, to a.prof2d.
        // Loading the same kind twice in a test overwrites the earlier file.
        const std::string path = folder.Write(text.starts_with(k3D) ? "a.prof3d" : "a.prof2d", text);
        FsProfile profile = *FsProfile::Create(path);
        profile.Load(path);
        return profile;
    }
    static double IndexAt(const FsProfile& profile, double x, double y) { return profile.Lookup2(x, y)[kIndexRow][0]; }

    ScratchFolder folder;
};

TEST_F(Profiles, AFormatNamesThePlacesOfItsNumbers) {
    using Place = std::tuple<int, int, double>;
    // Holds the format, the text of one cell, and the table places (row, column, value) it must
    // fill. For "{R11, R22 , R33}" the numbers 5, 6 and 7 land in columns 2, 3 and 1 of row 0. In
    // "{W W}" both numbers go to the same place and the later one, 6, stays.
    const std::tuple<std::string, std::string, std::vector<Place>> cases[] = {
        {"R", "5", {{0, 0, 5}}},
        {" { W13 } ", "{5}", {{3, 6, 5}}},
        {"{X Y}", "{ 5 6e-1 }", {{0, 0, 5}, {1, 0, 0.6}}},
        {"{R11, R22 , R33}", "{5,6 , 7}", {{0, 2, 5}, {0, 3, 6}, {0, 1, 7}}},
        {"%A23;U12%", "%5;-6%", {{1, 4, 5}, {2, 5, -6}}},
        {"{W W}", "{5 6}", {{3, 0, 6}}}};
    for (const auto& [format, cell, places] : cases) {
        const std::string row = cell + " " + cell + " ignored\r\n";
        // The four cells are equal, so the result does not depend on x and y, and the z of 77 has
        // no effect on a 2D profile.
        const FsProfile profile =
            Load("// a\n\n" + k2D + "// b\n2 2 1 1 0 // c\n\"" + format + "\" // d\n//\n" + row + row);
        // Places that the format does not name must keep their default values.
        FsMaterialTable wanted = kDefaultMaterialTable;
        for (const auto& [r, c, value] : places) wanted[r][c] = value;
        EXPECT_EQ(profile.Lookup3(0.9, 0.9, 77), wanted) << format << TakeError();
    }
    // No data rows follow the format line, so its message has to come before a complaint about
    // missing cells.
    for (const std::string format : {"", "r", "R A", "{}", "{RA}", "{R1}", "{R|A}", "{R,A,}", "{R A,}", "{R,A U}"}) {
        EXPECT_FALSE(Load(k2D + "2 2 1 1 0\n\"" + format + "\"\n").IsLoaded());
        EXPECT_THAT(TakeError(), testing::StartsWith("the format string is invalid in profile file")) << format;
    }
}

TEST_F(Profiles, ABadFileIsRefusedWithItsNameAndTheReason) {
    // Each text breaks at one point, and the message must hold both the reason and the path. The
    // entries with counts of 2000000000 announce 4e18 cells or more; they must be refused over the
    // few rows present, not fail on the size of the table.
    const std::pair<std::string, const char*> cases[] = {
        {"<ktapp-grading-profile-2d(1,0)> \n", "appropriate signature not found"},
        {k2D + "2 2 1 1\n", "invalid parameters in parameters line of 2D"},
        {k2D + "2 2 1 1,5 0\n", "invalid parameters in parameters line of 2D"},
        {k2D + "2 1 1 1 0\n", "ny is < 2 in 2D"},
        {k2D + "2 2 1 1 3\n", "invalid interpolation type: 3 in 2D"},
        {k2D + "2 2 0 1 1\n", "sizeX is not above 0"},
        {k2D + "2 2 1 1 0\n\"R\n", "is not bounded with quotes"},
        {k2D + "2 2 1 1 0\n\"{R W}\"\n", "absolute and weighted"},
        {k2D + "2 2 1 1 0\n\"R\"\n1 2\n3 nan\n", "input format is invalid at cell 2 of data line 2"},
        {k2D + "2 2 1 1 0\n\"R\"\n1 2\n3 4,5\n", "input format is invalid at cell 2 of data line 2"},
        {k2D + "2 2 1 1 0\n\"{R}\"\n{1 {2}\n{3} {4}\n", "input format is invalid at cell 1 of data line 1"},
        {k2D + "2000000000 2000000000 1 1 2\n\"R\"\n1 2\n", "input format is invalid"},
        {k3D + "2 2000000000 2000000000 1 1 1 1 1\n\"R\"\n1 2\n", "too few rows"},
        {k3D + "2 2 2 1 1 1 0\n", "invlid parameters in 3D"},
        {k3D + "2 2 2 1 1 1 2 0\n", "invalid interpolation type: 2 in 3D"},
        {k3D + "2 2 2 1 1 1 0 2\n", "invalid dataBlock2D value: 2"}};
    for (const auto& [text, reason] : cases) {
        const FsProfile profile = Load(text);
        EXPECT_FALSE(profile.IsLoaded());
        EXPECT_THAT(TakeError(), testing::AllOf(HasSubstr(reason), HasSubstr(profile.GetPath().Str())));
    }
    FsProfile missing(FsProfile::k2D);
    missing.Load(folder.File("none.prof2d"));
    EXPECT_THAT(TakeError(), HasSubstr("none.prof2d"));
}

TEST_F(Profiles, AFileThatIsCutAnywhereIsRefused) {
    // Four rows fill the two z layers, and two more form the 2D block that the last parameter
    // announces. The text ends in a closing bracket without a line feed, so even the longest cut
    // leaves a cell open.
    const std::string text = k3D + "2 2 2 1 1 1 1 1\n\"(R)\"\n(1)(2)\n(3)(4)\n(5)(6)\n(7)(8)\n(1)(1)\n(2)(2)";
    for (std::size_t length = 0; length <= text.size(); ++length) {
        EXPECT_EQ(Load(text.substr(0, length)).IsLoaded(), length == text.size()) << length;
        EXPECT_EQ(TakeError().empty(), length == text.size());
    }
}

TEST_F(Profiles, ALineMayBeOfAnyLength) {
    // Makes 50001 numbers, about 289,000 characters in one line. With 50000 intervals over a width
    // of 1, x = 0.99999 lies at 49999.5, halfway between the last two values.
    std::string row;
    for (int i = 0; i <= 50'000; ++i) row += std::to_string(i) + " ";
    EXPECT_DOUBLE_EQ(IndexAt(Load(k2D + "50001 2 1 1 1\n\"R\"\n" + row + "\n" + row), 0.99999, 1), 49999.5);
}

TEST_F(Profiles, CellsFillTheExtentAndRepeat) {
    const FsProfile profile = Load(k2D + "4 2 2 10 0\n\"R\"\n0 1 2 3\n10 11 12 13\n");
    // Cells are 0.5 wide and 5 high. The far edge 2.0 still belongs to cell 3, while 2.5 is
    // position 5 and wraps to cell 1. Below zero the position is cut towards zero: -0.4 gives 0,
    // but -0.6 gives -1, which wraps to 3.
    for (const auto& [x, cell] : {std::pair(0.49, 0), {0.5, 1}, {2.0, 3}, {2.5, 1}, {-0.4, 0}, {-0.6, 3}, {2e12, 0}}) {
        EXPECT_EQ(IndexAt(profile, x, 4.9), cell) << x;
        EXPECT_EQ(IndexAt(profile, x, 5.1), cell + 10) << x;
    }
}

TEST_F(Profiles, InterpolationMeetsTheDataUpToTheFarEdgeAndRepeats) {
    const double data[3][4] = {{1, 4, 2, 8}, {3, 0, 5, 1}, {7, 2, 2, 6}};
    // The splines are those of an independent library.
    const std::tuple<double, double, double, double> between[] = {
        {0.4, 0.3, 2.08, 1.8541128}, {2.7, 1.9, 4.54, 4.3378112}, {1.5, 0.6, 2.7, 2.7558}};
    for (const std::string kind : {"1", "2"}) {
        // Four points over 3 and three over 2 give a spacing of 1, so the indices i and j serve as
        // coordinates.
        const FsProfile profile = Load(k2D + "4 3 3 2 " + kind + "\n\"R\"\n1 4 2 8\n3 0 5 1\n7 2 2 6\n");
        for (int j = 0; j < 3; ++j)
            for (int i = 0; i < 4; ++i) EXPECT_NEAR(IndexAt(profile, i, j), data[j][i], 1e-12);
        // Linear at (0.4, 0.3): row 0 gives 2.2 and row 1 gives 1.8, so 0.7 * 2.2 + 0.3 * 1.8 =
        // 2.08. Shifts by whole extents, 3 in x and 2 in y, must not change the result.
        for (const auto& [x, y, linear, spline] : between)
            for (const int periods : {0, 1, -2})
                EXPECT_NEAR(IndexAt(profile, x + 3 * periods, y - 2 * periods), kind == "1" ? linear : spline, 1e-12);
    }
}

TEST_F(Profiles, ASolidProfileHasABlockOfItsOwnForTwoDimensions) {
    const std::string blocks = "\n\"R\"\n0 1\n10 11\n100 101\n110 111\n7 7\n9 9\n";
    const FsProfile linear = Load(k3D + "2 2 2 1 2 4 1 1" + blocks);
    // The middle in x gives 0.5, y = 0.4 of 2 adds 2, and z at the far edge adds 100.
    EXPECT_DOUBLE_EQ(linear.Lookup3(0.5, 0.4, 4)[kIndexRow][0], 102.5);
    EXPECT_DOUBLE_EQ(linear.Lookup3(1, 2, 1)[kIndexRow][0], 36);
    // Lookup2 reads the separate block, halfway between its rows of 7 and 9, and not a layer of
    // the solid data.
    EXPECT_DOUBLE_EQ(IndexAt(linear, 0.5, 1), 8);
    const FsProfile cells = Load(k3D + "2 2 2 1 2 4 0 0" + blocks);
    EXPECT_EQ(cells.Lookup3(0.6, 0.9, 2.1)[kIndexRow][0], 101);
    EXPECT_EQ(cells.Lookup2(0, 0), kDefaultMaterialTable);
    EXPECT_THAT(TakeError(), HasSubstr("attempt to treat 3D profile as 2D"));
}

TEST_F(Profiles, AFileThatIsWrittenAgainAtOnceIsReloadedButNotForACopy) {
    FsProfile profile = Load(k2D + "2 2 1 1 0\n\"{R A}\"\n{2 5} {2 5}\n{2 5} {2 5}\n");
    const FsProfile copy = profile;
    folder.Write("a.prof2d", k2D + "2 2 1 1 0\n\"R\"\n3 3\n3 3\n");
    profile.ReloadIfChanged();
    EXPECT_EQ(IndexAt(profile, 0, 0), 3);
    // The new format no longer names the loss, so it must fall back to 0 and not keep the 5 of the
    // first load.
    EXPECT_EQ(profile.Lookup2(0, 0)[kLossRow][0], 0);
    EXPECT_EQ(IndexAt(copy, 0, 0), 2);
}

}  // namespace
