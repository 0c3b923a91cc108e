#pragma once

// The pieces of a material file, for the readers of its keywords.

#include <cstdio>
#include <optional>
#include <string>
#include <string_view>

/// The next run of characters without white space, on this line or a later one; empty at the end of the file.
std::string ReadWord(FILE* file);
/// With the line end, and of any length.
std::string ReadRestOfLine(FILE* file);
/// The next number, behind white space and comments.
std::optional<double> ReadNumber(FILE* file);

/// An argument of the form "name = value".
struct NamedValue {
    std::string name;
    double value;
};
std::optional<NamedValue> TakeNamedValue(std::string_view& text);

void ReportMissingArguments(const char* material, const char* keyword);
