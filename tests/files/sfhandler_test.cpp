/*
 * Checks how SFHandler gives named states a file in a cache folder and carries them to and from
 * one side file. Handlers form a tree in which a child's names reach the root with the child's own
 * name and "@" in front, and storing and extracting are done by the root. The cache folder is
 * shared by the handlers, so it has to be set before a name is registered. The helpers build the
 * side file's bytes by hand, which lets the tests cut and damage them at chosen places.
 */
#include "common/files/sfhandler.h"

#include <gmock/gmock.h>

#include "common/files/replacefile.h"
#include "support/errors.h"
#include "support/fulldisk.h"
#include "support/scratchfolder.h"

namespace fs = std::filesystem;
using testing::HasSubstr;

namespace {

// Puts the length in front as four bytes, lowest first: "one" becomes 3, 0, 0, 0 and the text.
// Only the first byte is filled, so the text must be shorter than 256 bytes.
std::string Counted(const std::string& bytes) {
    return std::string{static_cast<char>(bytes.size()), 0, 0, 0} + bytes;
}

// One entry of the side file: a fixed mark, then the storage name, the id and the data, each with
// its length.
std::string Record(const std::string& storageName, const std::string& id, const std::string& data) {
    return "FILENAME_VER2" + Counted(storageName) + Counted(id) + Counted(data);
}

void Put(SFHandler& handler, const char* name, std::string_view bytes) {
    ASSERT_TRUE(ReplaceFile(handler.RegisterSFHandle(name), bytes));
}

// Asking for an unknown name registers it and creates an empty file. So "" means that there is no
// state, and "unreadable" that there is no file to read.
std::string Get(SFHandler& handler, const char* name) {
    return ReadBinaryFile(handler.RegisterSFHandle(name)).value_or("unreadable");
}

class SubFiles : public testing::Test {
protected:
    // The folder is a setting of the class and not of one handler, so the destructor clears it for
    // whatever runs next.
    SubFiles() { SFHandler::InitialiseCacheDir(folder.File("cache").c_str()); }
    ~SubFiles() override { SFHandler::InitialiseCacheDir(""); }

    std::string Stored() {
        // The file is closed at the end of this statement, so its bytes are on disk when they are
        // read back.
        root.StoreSFiles(FilePtr(std::fopen(folder.File("side").c_str(), "wb")).get(), "node");
        return folder.Read("side");
    }
    void Extract(const std::string& bytes) {
        root.ExtractSFiles(FilePtr(std::fopen(folder.Write("side", bytes).c_str(), "rb")).get(), "node");
    }
    long CacheFileCount() const { return std::ranges::distance(fs::directory_iterator(folder.File("cache"))); }

    ScratchFolder folder;
    CapturedLines lines;
    SFHandler root;
};

// A name that tries to leave the folder, or one longer than a file name can be, must still give a
// private file in the cache. The same handler gets the same file again, and another handler gets a
// different one.
TEST_F(SubFiles, ANameIsClaimedOncePrivatelyAndInsideTheCache) {
    SFHandler other;
    for (const std::string& name : {std::string("a"), std::string("../..\\up"), std::string(1000, 'n')}) {
        const fs::path file = root.RegisterSFHandle(name.c_str());
        EXPECT_EQ(file.parent_path(), folder.File("cache"));
        EXPECT_EQ(fs::status(file).permissions(), fs::perms(0600));
        EXPECT_EQ(root.RegisterSFHandle(name.c_str()), file);
        EXPECT_NE(other.RegisterSFHandle(name.c_str()), file);
    }
}

// File names end in "~" and a number that counts up. If the first was "@a~7", the test occupies
// "@a~8" and expects the handler to pass over it.
TEST_F(SubFiles, AFileOfAnotherProgramIsLeftAlone) {
    const KTString first = root.RegisterSFHandle("a");
    root.DeleteSFHandle("a");
    const std::string next = "cache/@a~" + std::to_string(std::stol(std::string(first.After('~', -1))) + 1);
    folder.Write(next, "theirs");
    Put(root, "a", "ours");
    EXPECT_EQ(folder.Read(next), "theirs");
}

// Without a folder the result is empty and there is no warning. The second path lies below an
// ordinary file, so the folder cannot be created, and that is reported.
TEST_F(SubFiles, WithoutACacheFolderThereIsNoName) {
    SFHandler::InitialiseCacheDir("");
    EXPECT_STREQ(root.RegisterSFHandle("a"), "");
    EXPECT_EQ(lines.warnings, "");
    SFHandler::InitialiseCacheDir((folder.Write("file", "") + "/cache").c_str());
    EXPECT_STREQ(root.RegisterSFHandle("a"), "");
    EXPECT_THAT(lines.warnings, HasSubstr("could not create cache directory"));
}

// The child's state is stored as "c@a". A released name is left out, but its file remains and is
// found again when the name is registered anew.
TEST_F(SubFiles, OnlyThoseInUseAndNotEmptyAreStored) {
    SFHandler child;
    root.RegisterChild(child, "c");
    Put(root, "a", "one");
    Put(root, "empty", "");
    Put(root, "released", "gone");
    Put(child, "a", "two");
    root.ReleaseSFHandle("released");
    EXPECT_EQ(Stored(), Record("node", "a", "one") + Record("node", "c@a", "two"));
    EXPECT_EQ(Get(root, "released"), "gone");
}

TEST_F(SubFiles, ExtractingPassesOverForeignAndEmptyRecords) {
    Put(root, "before", "old");
    Extract(Record("other", "a", "foreign") + Record("node", "none", "") + Record("node", "c@a", "two"));
    // The one file is that of "c@a". The old state was dropped, and the foreign and the empty
    // record created nothing. The child that is registered afterwards finds its state waiting.
    EXPECT_EQ(CacheFileCount(), 1);
    SFHandler child;
    root.RegisterChild(child, "c");
    EXPECT_EQ(Get(child, "a"), "two");
    EXPECT_EQ(lines.warnings, "");
}

// Cuts the second record at each possible length. From the position of its data onwards the header
// is whole, and the message differs. The first record must arrive either way, and no part of the
// second may be kept.
TEST_F(SubFiles, ACutSideFileIsReportedAndGivesNoHalfState) {
    const std::string first = Record("node", "a", "one"), second = Record("node", "b", "two");
    for (std::size_t length = 1; length < second.size(); ++length) {
        lines.warnings.clear();
        Extract(first + second.substr(0, length));
        const bool inData = length >= second.find("two");
        EXPECT_EQ(lines.warnings, inData ? "unexpected end of file\n" : "***WARNING*** invalid project state file\n");
        EXPECT_EQ(Get(root, "a"), "one");
        EXPECT_EQ(Get(root, "b"), "");
    }
}

TEST_F(SubFiles, DamagedLengthsAreRefused) {
    // These are the highest bytes of the three lengths: the mark takes 13 bytes, so the first
    // length ends at 16, the second at 24 after "node", and the third at 29 after "a". 7F makes a
    // length of about two thousand million, and FF a negative one if it is read as signed.
    for (const std::size_t highByte : {16, 24, 29}) {
        for (const char damage : {'\x7F', '\xFF'}) {
            std::string record = Record("node", "a", "one");
            record[highByte] = damage;
            lines.warnings.clear();
            Extract(record);
            EXPECT_NE(lines.warnings, "");
            EXPECT_EQ(Get(root, "a"), "");
        }
    }
}

// The record needs 30 bytes before its data, so a limit of 35 breaks off within the data.
TEST_F(SubFiles, WhatCannotBeStoredIsAnError) {
    Put(root, "a", "more than there is room for");
    (FullDisk(35), Stored());
    EXPECT_THAT(TakeError(), HasSubstr("Failed to write the state \"a\""));

    // 2^31 is one more than a signed 32-bit length can express, so the state is refused before
    // anything is written.
    fs::resize_file(root.RegisterSFHandle("a"), 1ULL << 31);
    EXPECT_EQ(Stored(), "");
    EXPECT_THAT(TakeError(), HasSubstr("too large"));
}

// "g" is the beginning of "gg", so releasing the grandchild's names must not be done by comparing
// beginnings alone. Its file stays in the cache, which makes 2, until deleting with a null name
// clears whatever lies below `child`.
TEST_F(SubFiles, AHandlerThatGoesReleasesOnlyItsOwn) {
    SFHandler child, sibling;
    root.RegisterChild(child, "c");
    child.RegisterChild(sibling, "gg");
    Put(sibling, "a", "kept");
    {
        SFHandler grandchild;
        child.RegisterChild(grandchild, "g");
        Put(grandchild, "a", "released");
    }
    EXPECT_EQ(Stored(), Record("node", "c@gg@a", "kept"));
    EXPECT_EQ(CacheFileCount(), 2);
    child.DeleteSFHandle(nullptr);
    EXPECT_EQ(CacheFileCount(), 0);
}

// The files go with the root. The child can still register names afterwards, but it gets a new,
// empty file.
TEST_F(SubFiles, AChildOutlivesItsRoot) {
    SFHandler child;
    {
        SFHandler parent;
        parent.RegisterChild(child, "c");
        Put(child, "a", "one");
    }
    EXPECT_EQ(CacheFileCount(), 0);
    EXPECT_EQ(Get(child, "a"), "");
}

// The copy must have files of its own, because deleting those of `root` would otherwise empty it
// too. Assigning it to itself must not lose them first.
TEST_F(SubFiles, AssignedRootsShareNoFile) {
    Put(root, "a", "one");
    SFHandler copy;
    copy = root;
    copy = std::as_const(copy);
    root.DeleteAll();
    EXPECT_EQ(Get(copy, "a"), "one");
}

// Deleting everything is left to the root, and a child that took its own root as a child would
// close a loop. Both calls set an error and change nothing.
TEST_F(SubFiles, AChildMayNotActAsARoot) {
    SFHandler child;
    root.RegisterChild(child, "c");
    Put(child, "a", "one");
    child.DeleteAll();
    EXPECT_THAT(TakeError(), HasSubstr("SFHandler::DeleteAll"));
    child.RegisterChild(root, "loop");
    EXPECT_THAT(TakeError(), HasSubstr("SFHandler::RegisterChild"));
    EXPECT_EQ(Get(child, "a"), "one");
}

}  // namespace
