#pragma once

// For the sources of this folder only.

#include <string>

#include "common/files/ktfiles.h"

class MaterB;
class Materbase;

/// The full path without links, "." and "..".
KTString RealPath(TextView path);
/// What stands before the arguments in parentheses, cut to the length of a material's name.
KTString MaterialNamePart(TextView text);

/// Reads one material file into a database.
class DatabaseReader {
public:
    /// A failure is recorded in `error` with its file and line; what came before it stays in the database.
    static void Read(Materbase& database, const KTString& path, const DatabaseReader* includer = nullptr);

private:
    DatabaseReader(Materbase& database, const KTString& path, std::string text, const DatabaseReader* includer);

    bool IsReading(const KTString& path) const;
    void ReadEntries();
    void Include(std::string_view name);
    // These are false after a syntax error, but not when the file ends too early.
    bool ReadMaterBlock(const std::string& header);
    bool Inherit(MaterB& material, std::string_view clause);
    bool ReadKeywords(MaterB& material);
    bool ReadDataBlock(const std::string& header);

    /// Skips comments and notes where the next entry or keyword starts; false at the end of the file.
    bool GoToNextItem();
    void ReportPlace() const;

    Materbase& database_;
    KTString path_;
    std::string text_;
    FilePtr file_;  ///< reads text_
    const DatabaseReader* includer_;
    std::size_t itemStart_ = 0;
};
