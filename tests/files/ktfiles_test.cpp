/*
 * Checks how files are opened, read, copied, joined and renamed, mostly inside a scratch folder of
 * the test's own. Text is converted on reading while binary access leaves the bytes alone.
 * Failures are reported through the global `error`, which has to be taken before the next file is
 * opened, since a pending error blocks opening. Operations that fail must leave existing files as
 * they were.
 */
#include "common/files/ktfiles.h"

#include <gmock/gmock.h>
#include <sys/stat.h>

#include "common/files/replacefile.h"
#include "support/errors.h"
#include "support/fulldisk.h"
#include "support/scratchfolder.h"

namespace fs = std::filesystem;
using namespace std::string_literals;

namespace {

class Files : public testing::Test {
protected:
    KTString Path(const char* name) const { return folder.File(name); }

    ScratchFolder folder;
};

// Only a CR directly before an LF is dropped, so the lone one in "b\rc" stays. A byte order mark
// goes, a byte that is not valid UTF-8 is converted (B5 becomes µ), and a zero byte becomes a
// blank. The `s` suffix is needed because a plain literal would end at that zero.
TEST_F(Files, TextArrivesAsUtf8WithPlainLineEnds) {
    const std::pair<std::string, std::string> cases[] = {{"a\r\n\r\nb\rc\r\n", "a\n\nb\rc\n"},
                                                         {"\xEF\xBB\xBFµ", "µ"},
                                                         {"1 \xB5m\r\nx", "1 µm\nx"},
                                                         {"a\0b"s, "a b"},
                                                         {"", ""}};
    for (const auto& [stored, expected] : cases) {
        folder.Write("sub/f", stored);
        EXPECT_EQ(ReadBinaryFile(Path("sub/f")), stored);
        // The backslash names the same file as the slash above.
        EXPECT_EQ(ReadTextFile(Path("sub\\f")), expected);

        // A stream opened for text must deliver the same conversion as reading the file in one go.
        const FilePtr file(efopen(Path("sub/f"), "r"));
        ASSERT_TRUE(file);
        char bytes[32];
        EXPECT_EQ(std::string(bytes, std::fread(bytes, 1, sizeof bytes, file.get())), expected);
    }
}

// Files under /proc report a size of 0, so reading has to go on until the end instead of trusting
// the size.
TEST_F(Files, AFileThatDoesNotTellItsSizeIsReadWhole) {
    EXPECT_THAT(ReadTextFile("/proc/self/status").value_or(""), testing::HasSubstr("Threads:"));
}

TEST_F(Files, AFolderIsNoFile) {
    for (const char* mode : {"r", "rb", "w"}) {
        EXPECT_EQ(efopen(folder.Path().c_str(), mode), nullptr);
        EXPECT_EQ(error.code, kErrorFileOpen);
        EXPECT_EQ(TakeError(), "Failed to open file \"" + folder.Path().string() + "\"\n");
    }
}

// Opening a pipe without a writer would block, and /dev/zero never ends. Both must be refused
// before any reading starts, or the test hangs.
TEST_F(Files, APipeOrDeviceIsRefusedAndDoesNotHoldUsUp) {
    const std::string pipe = folder.File("pipe");
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    for (const std::string& path : {pipe, std::string("/dev/zero")}) {
        EXPECT_FALSE(ReadTextFile(path.c_str()));
        EXPECT_THAT(TakeError(), testing::HasSubstr("no ordinary file"));
        EXPECT_FALSE(ktOpenBinaryFile(path.c_str()));
        EXPECT_FALSE(ktCopyFile(path.c_str(), folder.File("copy").c_str()));
    }
    // Opening this pipe for writing would wait for a reader that never comes.
    EXPECT_FALSE(ReplaceFile(pipe.c_str(), "for nobody"));
    EXPECT_THAT(TakeError(), testing::HasSubstr("Failed to open"));
}

// Of the 5000 characters, the message keeps 400 and adds "...".
TEST_F(Files, AnEndlessPathDoesNotOverrunTheMessage) {
    EXPECT_EQ(efopen(std::string(5000, 'p').c_str(), "r"), nullptr);
    EXPECT_EQ(TakeError(), "Failed to open file \"" + std::string(400, 'p') + "...\"\n");
}

// With an error pending, the call returns null, creates no file, and keeps the earlier message.
// The same call succeeds once the error has been taken.
TEST_F(Files, NothingIsOpenedWhileAnErrorIsPending) {
    error.set("earlier");
    EXPECT_EQ(efopensuffix(Path("f.a"), "w", ".b"), nullptr);
    EXPECT_EQ(TakeError(), "earlier");
    EXPECT_EQ(ktFileModDate(Path("f.b")), 0);
    EXPECT_TRUE(FilePtr(efopensuffix(Path("f.a"), "w", ".b")));
    EXPECT_GT(ktFileModDate(Path("f.b")), 0);
}

// Upper and lower case are equal in the name, and the rest of the signature's line is ignored
// however long it is. The comment and the blank line after it are passed over too, so the next
// character read is the 'd' of the data. A result of 0 means a match.
TEST_F(Files, SignaturesAreCheckedByNameAndVersion) {
    folder.Write("f", "<MaterBase(2.21)>" + std::string(300, '-') + "\r\n// comment\r\n\r\ndata");
    const FilePtr file(efopen(Path("f"), "r"));
    EXPECT_EQ(checksig(file.get(), "<materbase(2.21)>", "f"), 0);
    EXPECT_EQ(std::getc(file.get()), 'd');

    // The version has to match in full: 2.2 is a wrong version although 2.21 begins with it. This
    // error is not taken, and the next failed check replaces it.
    EXPECT_EQ(checksig("<materbase(2.2)>", "<materbase(2.21)>", "f"), 1);
    EXPECT_EQ(error.code, kErrorWrongVersion);
    EXPECT_STREQ(error.text, "Invalid version number in file f\r\nExpected version 2.21");
    EXPECT_EQ(checksig("", "<materbase(2.21)>", "f"), 1);
    EXPECT_EQ(error.code, kErrorGeneral);
    EXPECT_EQ(TakeError(), "Invalid signature in file \"f\" - wrong file?\nExpected signature \"<materbase(2.21)>\" ");
}

// Zero bytes and a CR LF show that copying converts nothing. The joined file is also the first of
// its two sources, so that source must be read before it is overwritten. The rename at the end
// replaces an existing file.
TEST_F(Files, AreCopiedJoinedAndRenamed) {
    const std::string bytes = std::string(200'000, '\0') + "\r\n";
    folder.Write("a", bytes);
    EXPECT_TRUE(ktCopyFile(Path("a"), Path("b")));
    EXPECT_TRUE(ktConcatFiles(Path("b"), Path("a"), Path("b")));
    EXPECT_TRUE(ktRenameFile(Path("b"), Path("a")));
    EXPECT_TRUE(folder.Read("a") == bytes + bytes);
    EXPECT_FALSE(ktFileExists(Path("b")));
    EXPECT_FALSE(ktFileExists(nullptr));
}

// Each call fails in its own way: the target is a link to the source itself, the second source is
// missing, the target folder is missing, and the disk is full. "old" is the target or the source
// each time and must keep its content.
TEST_F(Files, AFailedCopyLosesNothing) {
    folder.Write("big", std::string(200'000, 'x'));
    folder.Write("old", "old");
    fs::create_symlink("old", folder.File("link"));
    EXPECT_FALSE(ktCopyFile(Path("old"), Path("link")));
    EXPECT_FALSE(ktConcatFiles(Path("big"), Path("missing"), Path("old")));
    EXPECT_FALSE(ktRenameFile(Path("old"), Path("missing/new")));
    // The FullDisk object lives until the end of the full expression, so its limit covers the copy
    // and nothing after it. The inner parentheses keep the macro from taking the comma as an
    // argument separator.
    EXPECT_FALSE((FullDisk(1000), ktCopyFile(Path("big"), Path("old"))));
    EXPECT_EQ(folder.Read("old"), "old");
}

// The folders in the requested name must not lead out of the temporary folder, and the same name
// must give two different files. The files really exist, readable by their owner alone, so the
// test has to remove them.
TEST_F(Files, TemporaryFilesArePrivateAndStayInTheirFolder) {
    const KTString first = ktGetTempFileName("../a/b");
    const KTString second = ktGetTempFileName("../a/b");
    EXPECT_NE(first, second);
    EXPECT_TRUE(fs::equivalent(sPathOnly(first).Str(), ktGetTempFolder().Str()));
    EXPECT_EQ(fs::status(first.Str()).permissions(), fs::perms(0600));
    fs::remove(first.Str());
    fs::remove(second.Str());
}

}  // namespace
