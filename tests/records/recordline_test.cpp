#include "common/records/recordline.h"

#include <gmock/gmock.h>

#include "common/parameters/ktnamespace.h"
#include "support/errors.h"

namespace {

using testing::HasSubstr;

enum class Side : int { kLeft = 1, kRight = 2 };

struct Taper {
    ktNameSpace* GetNameSpace() { return &scope; }

    ktNameSpace scope;
    ktParameter<double> length = 1.0;
    ktParameter<int> cells = 1;
    double loss = 0;
    std::complex<double> reflection;
    bool shown = false;
    Side side = Side::kLeft;
    KTString label;
    struct {
        float spacing = 0;
    } grid;
};

constexpr ktRecordLine kSize("length cells ", &Taper::length, &Taper::cells);
constexpr ktRecordLine kOptics("loss reflection", &Taper::loss, Formatted(&Taper::reflection, "%.3g"));
constexpr ktRecordLine kLook(
    "shown side label spacing", &Taper::shown, &Taper::side, &Taper::label,
    [](auto& taper) -> auto& { return taper.grid.spacing; });

std::string RecordOf(const Taper& taper) {
    FBuff out;
    WriteLines(out, taper, kSize, kOptics, kLook);
    return std::string(out.Text());
}

bool Read(Taper& taper, const std::string& record) {
    const FBuff in(record);
    return kSize.Read(in, taper, "size") && kOptics.Read(in, taper, "optics") && kLook.Read(in, taper, "look");
}

const std::string kRecord =
    "\"2*w\" 7 // length cells \n"
    "0.30000000000000004 0.5 -2.001 // loss reflection\n"
    "1 2 \"a // b\" 0.100000 // shown side label spacing\n";

TEST(RecordLine, ReadingWritingAndCopyingLoseNothing) {
    const CapturedLines lines;
    Taper taper, copy;
    ASSERT_TRUE(Read(taper, kRecord));
    EXPECT_EQ(taper.loss, 0.1 + 0.2);
    EXPECT_EQ(RecordOf(taper), kRecord);

    CopyLines(copy, taper, kSize, kOptics, kLook);
    EXPECT_EQ(RecordOf(copy), kRecord);
    EXPECT_EQ(copy.length.GetNameSpace(), &copy.scope);
    EXPECT_FALSE(AreExpressionFree(copy, kOptics, kSize));
    EXPECT_TRUE(AreExpressionFree(copy, kOptics, kLook));
}

TEST(RecordLine, ABadLineIsReportedAndChangesNothing) {
    for (const char* line : {"5 // length cells\n", "5 x\n", "5,5 7\n", "5 7,5\n", "5O 7\n", "5 \"open\n", ""}) {
        const CapturedLines lines;
        Taper taper;
        EXPECT_FALSE(Read(taper, line)) << line;
        EXPECT_EQ(taper.length.GetValue(), 1);
        EXPECT_THAT(lines.warnings,
                    HasSubstr(std::string("Invalid size parameters: ") + line + "   required format: length cells\n"));
    }
}

TEST(RecordLine, AnExpressionIsNotDroppedForWantOfANameSpace) {
    Taper taper;
    EXPECT_FALSE(kSize.Parse("\"2*w\" 7", taper, nullptr));
}

}  // namespace
