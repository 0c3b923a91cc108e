/*
 * Checks that a file is replaced as a whole or not at all. The new content goes to a second file
 * in the same folder, Finish completes it, and Commit puts it in the place of the old one. An
 * object that goes without a commit takes its file with it. The tests provoke full disks, missing
 * permissions, pending errors and killed processes, then look at both the old content and the
 * number of files in the folder.
 */
#include "common/files/replacefile.h"

#include <gmock/gmock.h>

#include <csignal>

#include "support/errors.h"
#include "support/fulldisk.h"
#include "support/ordinaryuser.h"
#include "support/scratchfolder.h"

namespace fs = std::filesystem;

namespace {

class Replacing : public testing::Test {
protected:
    // Counting the entries shows whether a half-written file was left beside the old one.
    void ExpectOnlyTheOldFile() const {
        EXPECT_EQ(folder.Read("project"), "old");
        EXPECT_EQ(std::ranges::distance(fs::directory_iterator(folder.Path())), 1);
    }

    // Must be declared before `path`, whose initialiser writes into this folder.
    ScratchFolder folder;
    const KTString path = folder.Write("project", "old");
};

TEST_F(Replacing, TheOldFileStaysUntilTheCommit) {
    FileReplacement file(path);
    std::fputs("new", file.Stream());
    EXPECT_TRUE(file.Finish());
    EXPECT_EQ(folder.Read("project"), "old");
    EXPECT_TRUE(file.Commit());
    EXPECT_EQ(folder.Read("project"), "new");
}

// The temporary object is destroyed at the end of its statement, uncommitted.
TEST_F(Replacing, WithoutACommitNothingIsLeft) {
    FileReplacement(path).Write("new");
    ExpectOnlyTheOldFile();
}

TEST_F(Replacing, AFullDiskIsReported) {
    // The small text fails when it is flushed, the large one when it is written.
    for (const std::size_t size : {100, 100'000}) {
        EXPECT_FALSE((FullDisk(10), ReplaceFile(path, std::string(size, 'x'))));
        EXPECT_EQ(TakeError(), "Failed to write file \"" + path.Str() + "\": File too large\n");
        ExpectOnlyTheOldFile();
    }
}

// The failed fputs is noticed by nobody but the stream, so Commit has to ask the stream before it
// replaces anything. A second attempt must not succeed either.
TEST_F(Replacing, AnUncheckedWriteThatFailedStopsTheCommit) {
    {
        FileReplacement file(path, FileReplacement::Failures::silent);
        (FullDisk(10), std::fputs(std::string(100'000, 'x').c_str(), file.Stream()));
        EXPECT_FALSE(file.Commit());
        EXPECT_FALSE(file.Commit());
    }
    ExpectOnlyTheOldFile();
}

// The second case is the less obvious one: renaming over a file needs write permission for the
// folder alone, so a read-only file would be replaced unless its own permissions are looked at.
// OrdinaryUser is needed because root passes such checks.
TEST_F(Replacing, AReadOnlyFileOrFolderIsRespected) {
    for (const auto& [folderMode, fileMode] : {std::pair(0555, 0666), std::pair(0777, 0444)}) {
        fs::permissions(folder.Path(), fs::perms(folderMode));
        fs::permissions(path.Str(), fs::perms(fileMode));
        EXPECT_FALSE((OrdinaryUser(), ReplaceFile(path, "new")));
        EXPECT_EQ(error.code, kErrorFileOpen);
        EXPECT_THAT(TakeError(), testing::StartsWith("Failed to open file \"" + path.Str() + "\"\n"));
        ExpectOnlyTheOldFile();
    }
}

// Content produced after an error may be incomplete, so nothing is replaced, and the earlier
// message stays.
TEST_F(Replacing, APendingErrorKeepsTheOldFile) {
    error.set("earlier");
    EXPECT_FALSE(ReplaceFile(path, "half a project"));
    EXPECT_EQ(TakeError(), "earlier");
    ExpectOnlyTheOldFile();
}

// Writing through a link changes the file it points to. That file keeps its 0640, and a link to
// nothing creates its target with the permissions of any newly created file, which "usual"
// supplies for comparison.
TEST_F(Replacing, LinksAndPermissionsSurvive) {
    fs::permissions(path.Str(), fs::perms(0640));
    fs::create_symlink("project", folder.File("link"));
    fs::create_symlink("later", folder.File("dangling"));
    EXPECT_TRUE(ReplaceFile(folder.File("link").c_str(), "new"));
    EXPECT_TRUE(ReplaceFile(folder.File("dangling").c_str(), "first"));
    EXPECT_EQ(folder.Read("project"), "new");
    EXPECT_EQ(folder.Read("later"), "first");
    EXPECT_EQ(fs::status(path.Str()).permissions(), fs::perms(0640));
    EXPECT_EQ(fs::status(folder.File("later")).permissions(), fs::status(folder.Write("usual", "")).permissions());
}

// A killed process runs no destructor, so its unfinished file stays behind. The next save removes
// it, which is why the count is 2 after both rounds and not 3 after the second.
TEST_F(Replacing, WhatAKilledSaveLeftGoesWithTheNextOneButNotWhatIsBeingSaved) {
    const auto files = [this] { return std::ranges::distance(fs::directory_iterator(folder.Path())); };
    for (int i = 0; i < 2; ++i) {
        const auto save = [this] {
            FileReplacement file(path);
            std::raise(SIGKILL);
        };
        // The save runs in a child process, so the signal does not end the test itself.
        EXPECT_EXIT(save(), testing::KilledBySignal(SIGKILL), "");
        EXPECT_EQ(files(), 2) << "the file and one new one";
    }
    // This name resembles that of an unfinished save but belongs to somebody else, so it must
    // survive.
    folder.Write(".project.notes.tmp", "of somebody else");
    FileReplacement slow(path);
    slow.Write("slow");
    EXPECT_TRUE(slow.Finish());
    EXPECT_TRUE(ReplaceFile(path, "quick"));
    // The old file's successor, the foreign file and the one that `slow` still writes make 3. The
    // quick save must not take the last for a leftover, or the commit below would fail.
    EXPECT_EQ(files(), 3);
    EXPECT_TRUE(slow.Commit());
    EXPECT_EQ(folder.Read("project"), "slow");
    EXPECT_EQ(files(), 2);
}

// 255 bytes is the usual limit for a file name, so the second file's name cannot be this one with
// something added. The "%s" must not act as a format.
TEST_F(Replacing, AnyNameThatAFileCanHaveWorks) {
    for (const std::string& name : {std::string("a \"b\", c; %s"), std::string(255, 'n')}) {
        EXPECT_TRUE(ReplaceFile(folder.File(name).c_str(), "new"));
        EXPECT_EQ(folder.Read(name), "new");
    }
}

// A link to itself, a missing folder, a folder and an empty name all fail with the same plain
// message.
TEST_F(Replacing, WhatCannotBeAFileIsRefused) {
    fs::create_symlink("loop", folder.File("loop"));
    for (const std::string& name : {folder.File("loop"), folder.File("no/f"), folder.Path().string(), std::string()}) {
        EXPECT_FALSE(ReplaceFile(name.c_str(), "new"));
        EXPECT_EQ(TakeError(), "Failed to open file \"" + name + "\"\n");
    }
}

}  // namespace
