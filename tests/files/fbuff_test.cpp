/*
 * Checks the raw buffer CBuff, the text buffer FBuff built for reading and writing lines with `//`
 * comments, and the functions that skip such comments in a C stream. An FBuff has one position,
 * which each read moves on, so the order of the calls within a test decides what the next one
 * returns. Writing can take comments over from an older text, line by line.
 */
#include "common/files/fbuff.h"

#include <gmock/gmock.h>

#include "common/files/ktfiles.h"
#include "support/errors.h"
#include "support/scratchfolder.h"

namespace {

// Fifty requests for 1000 set what is usual. A request for 400 then keeps the 1000, and only the
// much smaller 100 gives memory back.
TEST(CBuff, ShrinksOnlyFarBelowTheUsualSize) {
    CBuff buffer;
    for (int i = 0; i < 50; ++i) buffer.setlen(1000);
    buffer.setlen(400);
    EXPECT_EQ(buffer.len(), 1000);
    buffer.setlen(100);
    EXPECT_EQ(buffer.len(), 100);
}

TEST(FBuff, ReadsLinesToTheEndAndBeyond) {
    EXPECT_EQ(FBuff().gets(), nullptr);
    const FBuff text("a\n\n last");
    // Lines keep their line end, and the last one is returned without. Reading on gives empty
    // strings, whereas the buffer above that never had a text gives a null pointer.
    for (const char* line : {"a\n", "\n", " last", "", ""}) EXPECT_STREQ(text.gets(), line);
    text.setPosn(1);
    // The text has 8 characters, so 99 is out of range and the position stays at 1.
    text.setPosn(99);
    EXPECT_EQ(text.getPosn(), 1u);
}

// Skipping passes over comment lines and blank lines, but getLastLine still shows the trailing
// comment. A single slash starts no comment, so `/b` is returned, without its leading blank. A
// last comment that lacks a line end counts as the end of the text.
TEST(FBuff, SkipsCommentLinesButNotTrailingComments) {
    const FBuff text("// head\n1 2.5 // one\n\n  // between\n /b\n// no line end");
    text.SkipComments(true);
    int whole = 0;
    double real = 0;
    EXPECT_EQ(text.scanline("%d %lf", &whole, &real), 2);
    EXPECT_EQ(real, 2.5);
    EXPECT_STREQ(text.getLastLine(), "1 2.5 // one\n");
    EXPECT_STREQ(text.gets(), "/b\n");
    EXPECT_EQ(text.scanline("%d", &whole), EOF);
}

TEST(FBuff, HandsOutComments) {
    FBuff text("  // one\n  a // two // three\n\t// four\nb // five\n// six\n  c\nd");
    EXPECT_STREQ(text.getcl(), "  // one\n");
    // The next line begins with `a`, so false finds no comment and stays in place. True then
    // searches the same line and returns the last of its two comments.
    EXPECT_STREQ(text.getclB(false), "");
    EXPECT_STREQ(text.getclB(true), "// three\n");
    EXPECT_STREQ(text.getclB(false), "// four\n");
    // A trailing comment is returned together with the comment lines that follow it.
    EXPECT_STREQ(text.getnlc(), "// five\n// six\n");
    EXPECT_STREQ(text.getclB(true), "\n");
    EXPECT_STREQ(text.getnlc(-1), "\n");
    EXPECT_STREQ(text.getnlc(1000), "");
}

// Each written line takes the comments of its counterpart in the old text, and comment lines
// between are indented anew. The last old line gets the line end it lacked, and lines beyond the
// old text end plainly. The result 3 counts "10 " without indent or comment.
TEST(FBuff, WritingCarriesTheOldComments) {
    FBuff old("1 // first\n   // between\n2\n3 // cut off");
    FBuff text;
    text.setBlockIndent(2);
    text.setCommentSrc(&old);
    for (int value = 10; value < 15; ++value) EXPECT_EQ(text.writeline("%d ", value), 3);
    EXPECT_EQ(text.Text(), "  10 // first\n  // between\n  11 \n  12 // cut off\n  13 \n  14 \n");
}

TEST(FBuff, WritesAndReadsLinesOfAnyLength) {
    const std::string line = std::string(1'000'000, 'x') + "\n";
    FBuff text;
    text.writeline("%s", line.c_str());
    text.setPosn(0);
    // Compared inside EXPECT_TRUE so that a failure does not print a million characters.
    EXPECT_TRUE(text.gets() == line);
}

TEST(FBuff, CopiesDoNotSeeEachOthersWriting) {
    FBuff first("a\n");
    FBuff second = first;
    first.Append("b\n");
    second.Append("c\n");
    EXPECT_EQ(first.Text(), "a\nb\n");
    EXPECT_EQ(second.Text(), "a\nc\n");
}

// The source is the very buffer that grows, so it must stay readable while text is added. The
// indent applies to the appended lines alone, and comments are copied even though reading skips
// them.
TEST(FBuff, AppendsItsOwnText) {
    FBuff text("a longer line of text\n// b\n");
    text.SkipComments(true);
    text.setBlockIndent(1);
    text.Append(text);
    text.Append(text.Text().substr(0, 8));
    EXPECT_EQ(text.Text(), "a longer line of text\n// b\n a longer line of text\n // b\n a longer");
}

TEST(FBuff, AFailedLoadKeepsTheText) {
    const ScratchFolder folder;
    FBuff("kept\n").SaveFile(folder.File("a").c_str());
    FBuff text;
    text.LoadFile(folder.File("a").c_str());
    text.LoadFile(folder.File("missing").c_str());
    EXPECT_EQ(error.code, kErrorFileOpen);
    EXPECT_EQ(TakeError(), "Failed to open file \"" + folder.File("missing") + "\"\n");
    EXPECT_STREQ(text.gets(), "kept\n");
}

// The stream ends before the terminating zero. getcl leaves the character it returns in the
// stream, which is why 'a' is read twice. getnlc first drops the rest of the line, and a lone
// slash before the 'x' is lost.
TEST(StreamComments, AreSkippedUpToTheNextCharacter) {
    char text[] = " // one\n\n a rest\n/x\n// end";
    const FilePtr file(fmemopen(text, sizeof text - 1, "r"));
    EXPECT_EQ(getcl(file.get()), 'a');
    EXPECT_EQ(std::getc(file.get()), 'a');
    EXPECT_EQ(getnlc(file.get()), 'x');
    EXPECT_EQ(getnlc(file.get()), EOF);
}

}  // namespace
