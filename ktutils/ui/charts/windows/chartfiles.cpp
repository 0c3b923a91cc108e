/*
 * Asks for, reads and writes the text files of charts. A number format typed by the user is
 * accepted only when its conversions suit the values to be printed with it. vzQuoted and
 * vzNotesBlock write text in a form that vzTextCursor can read back. That cursor holds a view of
 * the text not yet read, which must outlive it, and its methods take pieces off the front, so the
 * order of calls must follow the file.
 */
#include "ui/charts/windows/chartfiles.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "common/errors/kterror.h"
#include "common/files/replacefile.h"
#include "common/text/ascii.h"
#include "common/text/taketext.h"
#include "ui/charts/engine/vzlibrary.h"
#include "ui/dialogs/controls.h"
#include "ui/dialogs/ddialog.h"
#include "ui/toolkit/savedialog.h"
#include "ui/toolkit/wxtext.h"

namespace {

constexpr std::string_view kWhiteSpace = " \t\r\n\v\f";
constexpr std::string_view kDigits = "0123456789";
constexpr std::string_view kNotesBegin = "BEGIN-NOTES", kNotesEnd = "END";
/// Of a width or a precision: more would only serve to exhaust the memory.
constexpr std::size_t kMostFormatDigits = 2;
constexpr int kLongestFormat = 19;

bool BeginsWith(std::string_view text, std::string_view start) {
    return EqualsIgnoringCase(text.substr(0, start.size()), start);
}

/// Takes the leading characters that are among the given ones away; returns how many.
std::size_t TakeAll(std::string_view& text, std::string_view characters) {
    return TakeWhile(text, [&](char c) { return characters.find(c) != characters.npos; }).size();
}

bool TakeOne(std::string_view& text, std::string_view characters) {
    if (text.empty() || characters.find(text.front()) == characters.npos) return false;
    text.remove_prefix(1);
    return true;
}

/// What follows the percent sign.
bool TakeFloatingConversion(std::string_view& format) {
    // In %-12.6g the flag, width 12, precision 6 and g are taken in turn. A * would be left over
    // and fail at the last step, so a format cannot call for an argument that is not passed.
    TakeAll(format, "-+ #0");
    if (TakeAll(format, kDigits) > kMostFormatDigits) return false;
    if (TakeOne(format, ".") && TakeAll(format, kDigits) > kMostFormatDigits) return false;
    TakeOne(format, "l");
    return TakeOne(format, "eEfFgG");
}

std::optional<double> NonFiniteValue(std::string_view word) {
    const double sign = word.starts_with('-') ? -1 : 1;
    TakeOne(word, "+-");
    // Besides inf and nan, the older Microsoft spellings are understood, such as 1.#INF or
    // -1.#IND. Infinity must be tested first, since 1.# begins both.
    if (EqualsIgnoringCase(word, "inf") || BeginsWith(word, "1.#INF"))
        return sign * std::numeric_limits<double>::infinity();
    if (EqualsIgnoringCase(word, "nan") || word.starts_with("1.#")) return std::numeric_limits<double>::quiet_NaN();
    return std::nullopt;
}

class ExportFormatDialog : public DDialog {
public:
    ExportFormatDialog(wxWindow* parent, KTString& format, int numbers)
        : DDialog(parent, "IDD_CHEXPORT"), numbers_(numbers) {
        DConnect(format, "IDC_FORMAT");
    }

    bool CheckEntries() override {
        wxWindow& field = *FindChild("IDC_FORMAT");
        const std::string format = GetEntryText(field).value_or("");
        if (vzIsExportFormat(format, numbers_) && std::ssize(format) <= kLongestFormat * numbers_) return true;
        return RefuseEntry(field, numbers_ == 1 ? "The format must convert one real number, as %-12.6g does."
                                                : "The format must convert two real numbers, as %g %g does.");
    }

private:
    int numbers_;
};

}  // namespace

bool vzIsExportFormat(std::string_view format, int numbers) {
    // C functions would stop at a null character and so see another format than the one checked.
    if (format.find('\0') != format.npos) return false;
    int found = 0;
    for (std::size_t percent; (percent = format.find('%')) != format.npos;) {
        format.remove_prefix(percent + 1);
        if (TakeOne(format, "%")) continue;
        if (!TakeFloatingConversion(format)) return false;
        ++found;
    }
    return found == numbers;
}

bool vzAskExportFormat(wxWindow* parent, std::string& format, int numbers) {
    // The dialog works on a copy, so cancelling leaves the caller's format as it was.
    KTString edited = format;
    if (ExportFormatDialog(parent, edited, numbers).DoExecute() != kDialogOk) return false;
    format = edited.Str();
    return true;
}

std::optional<std::string> vzAskChartFile(wxWindow* parent) {
    const auto answer = ktAskSaveFile(parent, {.title = "Export Data", .wildcard = "*.cht", .extension = "cht"});
    return answer ? std::optional(FromWx(answer->path)) : std::nullopt;
}

bool vzWriteChartFile(const char* path, std::string_view text, wxWindow* parent) {
    FileReplacement file(path, FileReplacement::Failures::silent);
    if (file) {
        file.Write(text);
        if (file.Commit()) return true;
    }
    vzError(ktFormat("failed to open file %s", path), parent);
    return false;
}

std::optional<std::string> vzReadChartFile(const char* path) {
    const ErrorSetAside earlier;
    std::optional<std::string> text = ReadTextFile(path);
    // A failure is told by the empty result alone, so the error it raised is dropped.
    error.reset();
    return text;
}

std::string vzQuoted(std::string_view text) {
    std::string inside(text);
    // Quoted() looks for the next quotation mark and knows no escapes, so marks inside become
    // apostrophes. Line breaks become spaces, which keeps the text on one line.
    std::ranges::replace(inside, '"', '\'');
    std::ranges::replace_if(inside, IsAsciiSpace, ' ');
    return '"' + inside + '"';
}

std::string vzNotesBlock(std::string_view notes) {
    if (notes.empty()) return {};
    std::string block = std::string(kNotesBegin) + '\n';
    for (vzTextCursor cursor(notes); !cursor.AtEnd();) {
        const std::string_view line = cursor.Line();
        // The test is the one by which Notes() finds the end, and it ignores case, so a line such
        // as Ending gets a space too.
        if (BeginsWith(line, kNotesEnd)) block += ' ';  // else it would end the block
        block.append(line) += '\n';
    }
    return block.append(kNotesEnd) + '\n';
}

std::string_view vzTextCursor::Line() {
    return TakeUpTo(rest_, '\n');
}

std::string_view vzTextCursor::Word() {
    return TakeWord(rest_);
}

std::optional<std::string_view> vzTextCursor::Quoted() {
    const std::size_t opening = rest_.find('"');
    if (opening == rest_.npos) return std::nullopt;
    rest_.remove_prefix(opening + 1);
    return TakeUpTo(rest_, '"');
}

std::optional<double> vzTextCursor::Number() {
    Skip(kWhiteSpace);
    const auto endsNumber = [](char c) { return IsAsciiSpace(c) || c == ')' || c == '}' || c == ',' || c == ';'; };
    const std::string_view word(rest_.begin(), std::ranges::find_if(rest_, endsNumber));
    const auto decimal = ScanDecimal(word);
    // The word has to be a number to its end: 3.5,4 gives 3.5 and leaves the comma, while 12abc is
    // refused and stays unread.
    const std::optional<double> value =
        decimal && decimal->length == word.size() ? decimal->value : NonFiniteValue(word);
    if (value) rest_.remove_prefix(word.size());
    return value;
}

std::optional<int> vzTextCursor::Integer() {
    const std::optional<double> value = Number();
    // NaN differs from itself and an infinity exceeds the limit, so neither reaches the cast. The
    // number has been taken even when it is refused.
    if (!value || *value != std::trunc(*value) || std::abs(*value) > std::numeric_limits<int>::max())
        return std::nullopt;
    return static_cast<int>(*value);
}

bool vzTextCursor::IsAtNumber() const {
    // Looks ahead on a copy, so this cursor stays where it is.
    vzTextCursor ahead = *this;
    ahead.Skip(" \t,;(){}[]");
    return ahead.Number().has_value();
}

std::optional<std::string> vzTextCursor::Notes() {
    if (!BeginsWith(rest_, kNotesBegin)) return std::nullopt;
    Line();
    std::string notes;
    // Without an end line the notes run to the end of the text.
    while (!AtEnd()) {
        const std::string_view line = Line();
        if (BeginsWith(line, kNotesEnd)) break;
        notes.append(line) += '\n';
    }
    return notes;
}

void vzTextCursor::Skip(std::string_view characters) {
    TakeAll(rest_, characters);
}

void vzTextCursor::SkipComments() {
    // White space is skipped again after each comment, so that the next // is seen even when
    // indented.
    for (Skip(kWhiteSpace); rest_.starts_with("//"); Skip(kWhiteSpace)) Line();
}
