#pragma once

// File names. "/" separates folders; "\" and drive letters are understood too, as stored files may hold them.

#include "common/text/ktstring.h"

KTString sGetCWD();
/// False when the folder cannot be entered.
bool sSetCWD(TextView path);

/// Makes a folder the working folder for a scope. One that cannot be entered, or an empty name, changes nothing.
class WorkingFolderScope {
public:
    explicit WorkingFolderScope(TextView folder) { sSetCWD(folder); }
    ~WorkingFolderScope() { sSetCWD(before_); }
    WorkingFolderScope(const WorkingFolderScope&) = delete;
    WorkingFolderScope& operator=(const WorkingFolderScope&) = delete;

private:
    KTString before_ = sGetCWD();
};

/// Begins with a separator, or with a drive letter, ":" and a separator.
bool sIsAbsolutePath(TextView path);
/// The trimmed path, behind the current folder unless it is absolute. "." and ".." stay.
KTString sFullPath(TextView path);
/// The two with one separator between them; the name alone when the folder is empty.
KTString sJoinPath(TextView folder, TextView name);
/// The path to hand to the operating system: "\" becomes "/", unless something exists under the name as it stands.
KTString sNativePath(TextView path);
/// The way from the folder `base` to the path, written with "/". The path itself when they are on different drives.
KTString sRelPath(TextView path, TextView base);

KTString sFileNameOnly(TextView path);
/// The folder, without its last separator: "/" for a file in the root, empty for a bare name.
KTString sPathOnly(TextView path);
KTString sNoSuffix(TextView path);
/// Without its dot.
KTString sSuffix(TextView path);
/// Replaces the suffix; `suffix` includes its dot.
KTString sAddSuffix(TextView path, TextView suffix);

/// Points into the name, behind the dot of its suffix; "" when it has none.
const char* getsuffix(const char* name);
/// sAddSuffix in place, in a buffer of `size` bytes.
char* addsuffix(char* name, const char* suffix, int size);

inline KTString CtoS(const char* text) {
    return text;
}
