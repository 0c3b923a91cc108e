/*
 * Checks the functions that take paths apart, join, complete and relate them. Most of them work on
 * the text alone and accept both kinds of separator as well as drive letters. Completing a path
 * also depends on the current folder, and converting to a native path depends on what exists on
 * disk.
 */
#include "common/files/ktpaths.h"

#include <gtest/gtest.h>

#include "support/scratchfolder.h"

namespace {

// The suffix follows the last dot of the file name, so a dot in a folder name does not count, nor
// does one that begins the name. "a.." loses one dot and has an empty suffix. Blanks at the end
// are ignored for the suffix but stay in the file name. A file in the root keeps "/" as its
// folder.
TEST(Paths, AreTakenApart) {
    const struct {
        const char *path, *folder, *name, *withoutSuffix, *suffix;
    } cases[] = {
        {"/a/b.c/d.tar.gz", "/a/b.c", "d.tar.gz", "/a/b.c/d.tar", "gz"},
        {"/top.prj", "/", "top.prj", "/top", "prj"},
        {"a.b/c", "a.b", "c", "a.b/c", ""},
        {"a.b\\c", "a.b", "c", "a.b\\c", ""},
        {"run[1].mat", "", "run[1].mat", "run[1]", "mat"},
        {"C:name", "C:.", "name", "C:name", ""},
        {".hidden", "", ".hidden", ".hidden", ""},
        {"a/.hidden", "a", ".hidden", "a/.hidden", ""},
        {"a..", "", "a..", "a.", ""},
        {"a.x \t", "", "a.x \t", "a", "x"},
        {"", "", "", "", ""},
    };
    for (const auto& c : cases) {
        // Names the path of the case in the message of each failure below.
        SCOPED_TRACE(c.path);
        EXPECT_STREQ(sPathOnly(c.path), c.folder);
        EXPECT_STREQ(sFileNameOnly(c.path), c.name);
        EXPECT_STREQ(sNoSuffix(c.path), c.withoutSuffix);
        EXPECT_STREQ(sSuffix(c.path), c.suffix);
    }
}

TEST(Paths, GetAnotherSuffixAtAnyLength) {
    const std::string longName(1000, 'x');
    EXPECT_EQ(sAddSuffix(longName + ".prj", ".sta"), longName + ".sta");
    EXPECT_EQ(sAddSuffix("v1.2/a", ".sta"), "v1.2/a.sta");
    // Eight bytes hold seven characters and the terminating zero, so "name.long" is cut to
    // "name.lo".
    char buffer[8] = "name.c";
    EXPECT_STREQ(addsuffix(buffer, ".long", sizeof buffer), "name.lo");
}

TEST(Paths, AreJoinedWithOneSeparator) {
    EXPECT_EQ(sJoinPath("a", "b"), "a/b");
    EXPECT_EQ(sJoinPath("a/", "/b"), "a/b");
    EXPECT_EQ(sJoinPath("", "b"), "b");
}

// The current folder belongs to the whole process, so it is set back at the end for the tests that
// follow. Blanks and line ends around a path are dropped, but ".." is not resolved. A letter and a
// colon make a path absolute only with a separator after them, so "a:b" is an ordinary name.
TEST(Paths, AreCompletedFromTheCurrentFolder) {
    const KTString before = sGetCWD();
    ASSERT_TRUE(sSetCWD("/"));
    EXPECT_EQ(sFullPath(" ../a\n"), "/../a");
    EXPECT_EQ(sFullPath("a:b"), "/a:b");
    for (const char* absolute : {"/a", "\\a", "C:\\a", "c:/a"}) EXPECT_EQ(sFullPath(absolute), absolute);
    EXPECT_FALSE(sSetCWD("/no/such/folder"));
    ASSERT_TRUE(sSetCWD(before));
}

// The base is a folder, and whole names are compared: "b" and "bb" share nothing, so "/a/b/c" to
// "/a/bb/f" goes two steps up. Doubled separators, "." and ".." are resolved first. Across drives
// or servers the path comes back unchanged, and a rooted path without a drive gives an empty
// result against a base with one.
TEST(Paths, AreMadeRelative) {
    const struct {
        const char *path, *base, *relative;
    } cases[] = {
        {"/a/b/c/f", "/a/b/", "c/f"},
        {"/a/bb/f", "/a/b/c", "../../bb/f"},
        {"/a//b/f", "/a/./x/../b", "f"},
        {"/12:30/f", "/12:45", "../12:30/f"},
        {"/a", "/a", "."},
        {"/a", "/a/b", ".."},
        {"/a/f", "/", "a/f"},
        {"C:\\a\\f", "C:\\b", "../a/f"},
        {"D:\\a\\f", "C:\\a", "D:\\a\\f"},
        {"\\\\one\\a\\f", "\\\\one\\a", "f"},
        {"\\\\one\\a\\f", "\\\\two\\a", "\\\\one\\a\\f"},
        {"\\a\\f", "C:\\a", ""},
    };
    for (const auto& c : cases) EXPECT_STREQ(sRelPath(c.path, c.base), c.relative) << c.path << " from " << c.base;
}

// Here a folder really has a backslash in its name, so that one is kept, even for a file in it
// that does not exist yet. No folder or file explains the backslash in "sub\f", so it becomes a
// slash.
TEST(Paths, ABackslashSeparatesUnlessItIsPartOfARealName) {
    const ScratchFolder folder;
    folder.Write("odd\\name/f", "");
    EXPECT_EQ(sNativePath(folder.File("sub\\f")), folder.File("sub/f"));
    EXPECT_EQ(sNativePath(folder.File("odd\\name/new")), folder.File("odd\\name/new"));
}

}  // namespace
