#pragma once

// What the files of all kinds of chart have in common.

#include <optional>
#include <string>
#include <string_view>

class wxWindow;

/// The comment line between the sections of a file.
inline constexpr char kvzSeparatorLine[] = "//----------------------------------------------------------\n";

/// Whether the text is safe as the printf format of exactly so many doubles.
bool vzIsExportFormat(std::string_view format, int numbers = 1);
/// The dialog "Export Data". False when it was cancelled; else `format` passes vzIsExportFormat.
bool vzAskExportFormat(wxWindow* parent, std::string& format, int numbers = 1);
/// Asks where to save a chart; nothing when cancelled.
std::optional<std::string> vzAskChartFile(wxWindow* parent);

/// Replaces the file whole or not at all; a failure goes to vzError.
bool vzWriteChartFile(const char* path, std::string_view text, wxWindow* parent);
/// The text as ReadTextFile gives it. Nothing is reported, and `error` stays as it is.
std::optional<std::string> vzReadChartFile(const char* path);

/// In double quotes, with what would end them or the line replaced.
std::string vzQuoted(std::string_view text);
/// The lines from BEGIN-NOTES to END; empty without notes.
std::string vzNotesBlock(std::string_view notes);

/// Reads the text of a chart file, or a line of it, from the front.
class vzTextCursor {
public:
    explicit vzTextCursor(std::string_view text) : rest_(text) {}

    std::string_view Rest() const { return rest_; }
    bool AtEnd() const { return rest_.empty(); }

    /// The rest of the line; its line feed is passed over.
    std::string_view Line();
    std::string_view Word();
    /// The text between the next two double quotes, or up to the end when there is one. Nothing when there is none.
    std::optional<std::string_view> Quoted();
    /// After white space. Infinity and not-a-number are read too, in old and new spellings. Nothing for other words.
    std::optional<double> Number();
    std::optional<int> Integer();
    /// Whether another number follows, behind separators and brackets: of "1,5" the 5, where only one was awaited.
    bool IsAtNumber() const;
    /// The notes, when a block of them comes next; each line has its line feed.
    std::optional<std::string> Notes();

    void Skip(std::string_view characters);
    /// White space and lines that begin with "//".
    void SkipComments();

private:
    std::string_view rest_;
};
