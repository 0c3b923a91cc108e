/*
 * Checks how a TextBlock is cut out of a text, read, compared by version and written again. The
 * reading cases load a block from a file buffer, a string or an outer block, start reading with a
 * signature and then take its lines without comments and blank lines. The writing cases put their
 * lines between StartWrite and EndWrite, and some load the result again to prove that it reads
 * back. Mismatches end up as counted warnings or in the global error, which has to be taken before
 * further reading because ReadAll stops on it.
 */
#include "common/files/textblock.h"

#include <gmock/gmock.h>

#include <cstring>
#include <random>

#include "support/errors.h"

using testing::HasSubstr;
using testing::StartsWith;

namespace {

// Type, major and minor version, the same as in the header of kProject, so a guide loaded from
// there passes every check against it.
constexpr TBlockSig kGuide{"guide", 2, 3};
constexpr TBlockSig kLayer{"layer", 1, 0};

// Mixes what the reader has to cope with: keywords in varying case, an end with and without a
// type, comment lines, trailing comments and a blank line. Between the first and the last line lie
// seven lines, five of them with content.
const std::string kProject =
    "begin <guide(2.3)> \"ridge 1\"\n"
    "  // about the guide\n"
    "  1.55 // wavelength\n"
    "  BEGIN <layer(1.0)>\n"
    "    endless 0.2\n"
    "  End <layer>\n"
    "\n"
    "  7 // modes\n"
    "end\n";

// Uses EXPECT, not ASSERT, because a fatal assertion can't leave a function that returns a value.
// After a failed load the caller therefore goes on with an empty block.
TextBlock Loaded(const std::string& text) {
    TextBlock block;
    EXPECT_TRUE(block.LoadBlock(text.c_str())) << text;
    return block;
}

/// Reads everything, as a loader does that does not know what to expect.
void ReadAll(TextBlock& block) {
    // The block is asked for its own type, and false keeps the version 0.0 from being held against
    // it.
    ASSERT_TRUE(block.CheckStartRead({block.getType(), 0, 0}, false));
    // A failed LoadBlock still consumes its line, so the loop moves on even over plain content.
    // The test of error ends it when an inner block has no end.
    while (!block.EOB() && !error) {
        TextBlock inner;
        if (inner.LoadBlock(block)) ReadAll(inner);
    }
}

TEST(TextBlock, ReadsNestedBlocksWithoutCopyingThem) {
    auto file = std::make_unique<FBuff>(kProject + "\n// between\nnext\n");
    const char* fileText = file->Text().data();
    TextBlock guide, layer;
    ASSERT_TRUE(guide.LoadBlock(*file));
    EXPECT_STREQ(file->gets(), "next\n");
    // The blocks have to keep the text alive by themselves once the buffer they came from is gone.
    file.reset();
    EXPECT_EQ(guide.Text(), kProject);
    EXPECT_EQ(guide.getNBodyLines(), 7);

    ASSERT_TRUE(guide.CheckStartRead(kGuide));
    // From here the comment line and the blank line no longer count: 7 - 2 = 5.
    EXPECT_EQ(guide.getNBodyLines(), 5);
    EXPECT_STREQ(guide.gets(), "1.55 // wavelength\n");
    ASSERT_TRUE(layer.LoadBlock(guide));
    // The same address as in the file's own text shows that the inner block refers to it and holds
    // no copy.
    EXPECT_EQ(layer.Text().data(), fileText + kProject.find("BEGIN"));
    EXPECT_FALSE(guide.EOB());
    // Loading the inner block has moved the outer one past "End <layer>", and the blank line after
    // it is skipped.
    EXPECT_STREQ(guide.gets(), "7 // modes\n");
    EXPECT_TRUE(guide.EOB());

    layer.StartRead(kLayer);
    EXPECT_STREQ(layer.gets(), "endless 0.2\n");
    EXPECT_TRUE(layer.EOB());
    layer.gets();
    // Reading beyond the end gives an empty string, however often it is repeated.
    EXPECT_STREQ(layer.gets(), "");
    // Both blocks share one text, so a change to the inner one must first give it a text of its
    // own.
    layer.Append("only here\n");
    EXPECT_EQ(guide.Text(), kProject);
}

TEST(TextBlock, NestsToAnyDepth) {
    // Deep enough to expose work that recurses or rescans the remaining text at each level.
    constexpr int kDepth = 50'000;
    TextBlock block = Loaded((KT_Replicate("begin <a>\n", kDepth) + KT_Replicate("end\n", kDepth)).Str());
    int depth = 1;
    // The block is source and target of the same call. At the innermost level the next line is
    // "end", which is no header, and the loop stops with one count for each level, the outermost
    // included.
    for (block.GotoBody(); block.LoadBlock(block); block.GotoBody()) ++depth;
    EXPECT_EQ(depth, kDepth);
    EXPECT_EQ(block.Text(), "begin <a>\nend\n");
}

TEST(TextBlock, InnerBlocksAreFoundAfterTheTextHasGrown) {
    TextBlock guide = Loaded(kProject), layer;
    // The added lines come after the closing end, so the place and extent of the inner block stay
    // the same while the text behind them grows.
    guide.Append(std::string(1000, '\n'));
    guide.setPosn(kProject.find("BEGIN"));
    ASSERT_TRUE(layer.LoadBlock(guide));
    EXPECT_THAT(std::string(layer.Text()), testing::EndsWith("End <layer>\n"));
}

TEST(TextBlock, ParsesHeaders) {
    // A broken header still gives a block, with whatever could be read from it: without the
    // closing ">" the type is empty, a major version that is no number or a minor one that is too
    // large gives 0, and an unclosed name runs to the end of the line. Types are cut to 31
    // characters and names to 255.
    const struct {
        std::string header, type;
        int major, minor;
        std::string name;
    } cases[] = {
        {" Begin\t<a b(12.34)>  \"x y\" // a \"remark\"", "a b", 12, 34, "x y"},
        {"begin <a(1.0)> \"x\" and \"y\" more", "a", 1, 0, "x"},
        {"begin <a(1.0)> \"unclosed\r", "a", 1, 0, "unclosed"},
        {"begin <a>", "a", 0, 0, ""},
        {"begin <a(x.99999999999)>", "a", 0, 0, ""},
        {"begin <a(1.0)", "", 0, 0, ""},
        {"begin", "", 0, 0, ""},
        {"begin <" + std::string(99, 't') + "(1.2)> \"" + std::string(9999, 'n') + "\"", std::string(31, 't'), 1, 2,
         std::string(255, 'n')},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.header);
        // The closing end has no line break here, which is enough to complete a block.
        const TextBlock block = Loaded(c.header + "\nend");
        EXPECT_EQ(block.getType(), c.type);
        EXPECT_EQ(block.getMajorVer(), c.major);
        EXPECT_EQ(block.getMinorVer(), c.minor);
        EXPECT_EQ(block.getName(), c.name);
        EXPECT_EQ(block.getHeader(), c.header + "\n");
    }
}

TEST(TextBlock, ALineThatIsNoHeaderIsConsumed) {
    // The word starts with "begin" but goes on, so it must not pass for a header.
    FBuff file("beginning\n" + kProject);
    TextBlock block;
    EXPECT_FALSE(block.LoadBlock(file));
    EXPECT_STREQ(file.getLastLine(), "beginning\n");
    EXPECT_FALSE(block.Loaded());
    EXPECT_TRUE(block.LoadBlock(file));
    EXPECT_FALSE(block.LoadBlock(file));
}

TEST(TextBlock, ComparesVersions) {
    const TextBlock block = Loaded(kProject);
    // The last two arguments are the lowest and highest minor version: 3 lies in 1 to 3, but not
    // in 0 to 2 below. A minor version of -1 accepts any.
    EXPECT_TRUE(block.IsVersion(2, 1, 3));
    EXPECT_TRUE(block.IsVersion(2, -1));
    EXPECT_FALSE(block.IsVersion(2, 0, 2));
    EXPECT_FALSE(block.IsVersion(2, 2));
    EXPECT_FALSE(block.IsVersion(1, -1));
    // The major version decides first, so 2.3 is at least 1.9 although 3 is less than 9.
    EXPECT_TRUE(block.VersionAtLeast(1, 9));
    EXPECT_TRUE(block.VersionAtLeast(kGuide));
    EXPECT_TRUE(block.IsBeforeVersion(3, 0));
    EXPECT_TRUE(block.IsAfterVersion(2, 2));
    EXPECT_FALSE(block.IsAfterVersion(kGuide));
}

TEST(TextBlock, CheckStartReadReportsSyntaxErrors) {
    const CapturedLines lines;
    TextBlock block = Loaded("begin <a(1.2)>\nend\n");
    // Types compare without regard to case, and -1 leaves the minor version open.
    EXPECT_TRUE(block.CheckStartRead({"A", 1, -1}));
    EXPECT_TRUE(block.CheckStartRead({"a", 9, 9}, false));
    EXPECT_FALSE(block.CheckStartRead({"b", 1, 2}));
    EXPECT_FALSE(block.CheckStartRead({"a", 1, 3}));
    EXPECT_EQ(GetSyntaxErrCount(), 2);
    EXPECT_THAT(lines.warnings, HasSubstr("Unexpected type in block beginning: begin <a(1.2)>\n   required type: b\n"));
    EXPECT_THAT(lines.warnings, HasSubstr("version in block beginning: begin <a(1.2)>\n   required version: 1.3\n"));

    // A block that was never loaded is a programming mistake, so it sets the error and gives no
    // syntax warning.
    EXPECT_FALSE(TextBlock().CheckStartRead(kGuide));
    EXPECT_THAT(TakeError(), HasSubstr("TextBlock::LoadBlock not called?"));
}

TEST(TextBlock, TheOtherChecksRecordTheFirstMismatch) {
    const std::string where = " in block beginning\r\nbegin <a(1.2)>\n\r\n";
    TextBlock block = Loaded("begin <a(1.2)>\nend\n");
    block.StartRead({"b", 1, 2});
    // This check fails too, but the error keeps the first mismatch, so the expected text still
    // speaks of the type.
    block.eCheckVersion(5, 5);
    EXPECT_EQ(TakeError(), "Expected \"begin <b(?.?)>\"" + where);
    block.StartRead({"a", 1, 3});
    EXPECT_EQ(TakeError(), "Expected version (1.3)" + where);
    block.eCheckSig({"b", 1, 2});
    EXPECT_EQ(TakeError(), "Expected \"begin <b(1.2)>\"" + where);
    block.eCheckSig({"a", 2, 0});
    EXPECT_EQ(TakeError(), "Expected block version (2.0)" + where);
}

TEST(TextBlock, WritesOverATemplateAndIndentsNestedBlocks) {
    TextBlock layer, guide;
    layer.StartWrite(kLayer);
    layer.writeline("%g", 0.25);
    layer.EndWrite();
    // The template gives the comments and their places. Its version 1.0 and its value 0 give way
    // to what is written, here 2.3 and 3.
    guide.StartWrite(kGuide, "g", "begin <guide(1.0)>\n// about\n0 // width\nend\n");
    guide.WriteLine("3 ");
    // The finished layer moves in by one more level, which puts its value at four spaces.
    guide.Append(layer);
    guide.EndWrite();
    EXPECT_EQ(guide.Text(),
              "begin <guide(2.3)> \"g\"\n  // about\n  3 // width\n  begin <layer(1.0)>\n    0.25\n  end\nend\n");
    ASSERT_TRUE(guide.CheckStartRead(kGuide));
    EXPECT_EQ(guide.getNBodyLines(), 4);
}

TEST(TextBlock, ItsOwnCommentsBeatTheTemplateAtEverySave) {
    TextBlock block = Loaded("begin <layer(1.0)> \"core\"\n1 // mine\n// and more\nend\n");
    // The second round starts from the first one's output, so indentation that added up or
    // comments that doubled would show.
    for (int save = 0; save < 2; ++save) {
        // The name comes from the very block that is being rewritten and has to survive that.
        block.StartWrite(kLayer, block.getName(), "begin <layer(1.0)>\n0 // template\nend\n");
        block.WriteLine("2 ");
        block.EndWrite();
        EXPECT_EQ(block.Text(), "begin <layer(1.0)> \"core\"\n  2 // mine\n  // and more\nend\n");
    }
}

TEST(TextBlock, TheEndGetsALineOfItsOwn) {
    TextBlock block;
    block.StartWrite(kLayer);
    // Without a line break before it the end would become "5end", and the block could not be
    // loaded again.
    block.Append("5");
    block.EndWrite();
    EXPECT_EQ(Loaded(std::string(block.Text())).getNBodyLines(), 1);
}

TEST(TextBlock, AwkwardNamesReadBack) {
    const auto readBack = [](const char* name) {
        TextBlock block;
        block.StartWrite(kLayer, name);
        block.EndWrite();
        const TextBlock read = Loaded(std::string(block.Text()));
        // Equal texts show that nothing in the name closed the block early or was lost.
        EXPECT_EQ(read.Text(), block.Text());
        return std::string(read.getName());
    };
    for (const char* name : {"2\" wafer", "\"q\"", "a,b;c", "dir\\", "%s%n", "<µ>", "a // b", " padded "})
        EXPECT_EQ(readBack(name), name);
    // Line breaks turn into spaces, as a name with a line "end" would otherwise close its own
    // block.
    EXPECT_EQ(readBack("a\nend\nb"), "a end b");
}

TEST(TextBlock, EveryCutOfABlockIsRefused) {
    // Stops before the cut that takes away just the last line break, since that still leaves a
    // complete block.
    for (std::size_t length = 0; length < kProject.size() - 1; ++length) {
        SCOPED_TRACE(length);
        FBuff file(kProject.substr(0, length));
        // Starts with other content, because a failed load must leave the block as it was.
        TextBlock block = Loaded("begin <old(1.0)>\nend\n");
        EXPECT_FALSE(block.LoadBlock(file));
        EXPECT_TRUE(block.IsType("old"));
        // Up to four characters are no header yet, so there is no end to miss and no error to
        // take.
        if (length < std::strlen("begin")) continue;
        EXPECT_THAT(TakeError(), StartsWith("Missing \"end\" in block beginning\r\nbegin"));
        // A block without an end is not consumed; the buffer goes back to where the load began.
        EXPECT_EQ(file.getPosn(), 0u);
    }
}

TEST(TextBlock, AHugeHeaderGivesAShortMessage) {
    EXPECT_FALSE(TextBlock().LoadBlock(("begin " + std::string(100'000, 'x')).c_str()));
    EXPECT_THAT(TakeError(), testing::EndsWith("x...\r\n"));
}

TEST(TextBlock, DamagedBytesGiveABlockOrAnError) {
    // The fixed seed gives the same damage at each run, so a failure can be repeated.
    std::mt19937 random(1);
    for (int round = 0; round < 3000; ++round) {
        std::string text = kProject;
        // Hits 0 and 2 put in a character with a meaning in the format, hits 1 and 3 an arbitrary
        // byte.
        for (int hit = 0; hit < 4; ++hit)
            text[random() % text.size()] = hit % 2 ? static_cast<char>(random()) : "\n\"<>(./ "[random() % 8];
        FBuff file(text);
        TextBlock block;
        if (block.LoadBlock(file)) ReadAll(block);
        // Damage may go unnoticed, but if there is an error it has to be the missing end.
        if (!error) continue;
        ASSERT_THAT(TakeError(), StartsWith("Missing \"end\"")) << text;
    }
}

}  // namespace
