#pragma once

// Opening, reading, checking and copying files. To write one, see replacefile.h.

#include "common/files/ktpaths.h"
#include "common/text/ktstring.h"

#include <cstdio>
#include <memory>
#include <optional>
#include <string>

struct FileCloser {
    void operator()(FILE* file) const { std::fclose(file); }
};
/// Closes its file: `FilePtr file(efopen(path, "r"));`
using FilePtr = std::unique_ptr<FILE, FileCloser>;

// Only regular files are read, since a pipe or device could keep the program waiting for ever.

/// fopen that records a failure in `error`, and opens nothing while an error is pending. In the modes "r" and "rt" the
/// stream delivers the text as ReadTextFile does.
FILE* efopen(const char* path, const char* mode);
/// efopen of the name with its suffix replaced.
FILE* efopensuffix(const char* name, const char* mode, const char* suffix);

/// Null when it cannot be read; nothing is reported.
FilePtr ktOpenBinaryFile(const char* path);

/// Records in `error` that the file could not be opened, as efopen does.
void RecordOpenFailure(const char* path);

/// The bytes of a file of less than 2 GB. It fails like efopen.
std::optional<std::string> ReadBinaryFile(const char* path);
/// A file as UTF-8 with LF line ends: a byte-order mark is dropped and a NUL becomes a blank. It fails like efopen.
std::optional<std::string> ReadTextFile(const char* path);

/// Compares two signatures of the form name(version). 0 when they agree; else 1, with the reason in `error`.
int checksig(const char* line, const char* expected, const char* path);
/// Checks the file's first line and skips the comments after it.
int checksig(FILE* file, const char* expected, const char* path);

// These report by their result only, and replace `to` whole or not at all.

bool ktCopyFile(const char* from, const char* to);
bool ktRenameFile(const char* from, const char* to);
bool ktConcatFiles(const char* first, const char* second, const char* to);

/// Copies at most `count` bytes and returns how many arrived.
std::size_t ktCopyBytes(FILE* from, FILE* to, std::size_t count);

bool ktFileExists(const char* path);
/// Seconds since 1970; 0 when there is no such file.
long ktFileModDate(const char* path);

/// $TMPDIR, else /tmp.
KTString ktGetTempFolder();
/// Creates an empty file in the temporary folder that only the user can read. Empty when that fails.
KTString ktGetTempFileName(const char* prefix);
/// Creates a folder in the temporary folder that only the user can enter. Empty when that fails.
KTString ktMakeTempFolder(const char* prefix);
