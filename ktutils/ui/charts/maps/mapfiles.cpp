// The files of array and vector charts.

#include <algorithm>
#include <cmath>

#include "common/text/ktstring.h"
#include "common/text/numbertext.h"
#include "ui/charts/engine/vzlibrary.h"
#include "ui/charts/maps/vzarrayw.h"
#include "ui/charts/maps/vzvectorw.h"
#include "ui/charts/windows/chartfiles.h"

namespace {

constexpr std::string_view kArraySignature = "VZCHART2D(1.0)";
constexpr std::string_view kVectorSignature = "VZVECTORCHART(1.0)";
/// Stands in for a format in a file that cannot be used; it too counts as a default.
constexpr std::string_view kFallbackPairFormat = "(%-11.5g,%-11.5g)";
constexpr char kCorrupt[] = "corrupt chart file?";

/// The text of the file, when it begins with the signature; else the failure is reported.
std::optional<std::string> ReadSigned(const char* path, std::string_view signature, const char* invalid,
                                      wxWindow* parent) {
    // From here on the error flag speaks for this import alone.
    vzClearErrorFlag();
    std::optional<std::string> text = vzReadChartFile(path);
    // The cursor is a temporary, so the returned text still begins with the signature and the
    // importers must pass over that line themselves.
    if (text && vzTextCursor(*text).Word() == signature) return text;
    vzError(text ? KTString(invalid) : ktFormat("failed to open file %s", path), parent);
    return std::nullopt;
}

/// Passes over empty lines and comments. A line that the end of the file has cut may have lost digits: it is empty.
vzTextCursor NextDataLine(vzTextCursor& cursor) {
    cursor.SkipComments();
    // Has to be asked before Line() moves the cursor on. A last data row without a line feed
    // therefore reads as empty and is refused, even when its numbers are complete. The returned
    // cursor covers this one line, so numbers missing from a row are not taken from the next.
    const bool whole = cursor.Rest().find('\n') != std::string_view::npos;
    const std::string_view line = cursor.Line();
    return vzTextCursor(whole ? line : "");
}

std::string ReadTitle(vzTextCursor& cursor) {
    // Takes up the whole line even when nothing quoted is found; the title is then empty and the
    // import goes on.
    return std::string(vzTextCursor(cursor.Line()).Quoted().value_or(""));
}

std::optional<PointT<int>> ReadTwoIntegers(vzTextCursor& cursor) {
    vzTextCursor line = NextDataLine(cursor);
    // Two declarators are evaluated in order, which two arguments of one call need not be.
    const std::optional<int> first = line.Integer(), second = line.Integer();
    return first && second ? std::optional(PointT(*first, *second)) : std::nullopt;
}

/// Each number takes a digit and a blank at least.
bool CanHold(const vzTextCursor& cursor, double nx, double ny) {
    // Checked before anything is allocated, so that absurd counts in a damaged file cannot ask for
    // a huge grid. A grid of 10 by 5 needs at least 100 more characters. The product is taken in
    // double because it could overflow an int.
    return nx >= 1 && ny >= 1 && 2 * nx * ny <= static_cast<double>(cursor.Rest().size());
}

// Leaves the value alone when there is no number. Numbers that are not finite are accepted; where
// they are not allowed, as in coordinates, the caller tests for them.
bool ReadNumber(vzTextCursor& line, float& value) {
    const std::optional<double> number = line.Number();
    if (number) value = vzNarrow(*number);
    return number.has_value();
}

// The range of the axis must be set first, since Count() decides how many numbers the line must
// hold: neither fewer nor more. On failure the axis may be left partly filled, so the callers
// release the data.
bool ReadCoordinates(vzTextCursor& cursor, vzGridAxis& axis) {
    vzTextCursor line = NextDataLine(cursor);
    axis.values.resize(axis.Count());
    const auto take = [&](float& value) { return ReadNumber(line, value) && std::isfinite(value); };
    return std::ranges::all_of(axis.values, take) && !line.IsAtNumber();
}

/// Takes the next number out of the text, whatever brackets and separators a pair format has put before it.
bool ReadComponent(std::string_view& text, float& value) {
    constexpr std::size_t kLongestNumber = 256;
    for (; !text.empty(); text.remove_prefix(1)) {
        // In "(1.5,-2)" the bracket is dropped and 1.5 taken; the next call drops the comma and
        // takes -2. The limited view keeps each attempt short, however long the line is.
        const std::string_view front = text.substr(0, kLongestNumber);
        if (vzTextCursor word(front); ReadNumber(word, value)) {
            // Word and front end at the same place, so the difference of their lengths is what was
            // read: 10 characters with 6 left means 4 are removed.
            text.remove_prefix(front.size() - word.Rest().size());
            return true;
        }
        if (const auto decimal = ScanDecimal(front)) {
            value = vzNarrow(decimal->value);
            text.remove_prefix(decimal->length);
            return true;
        }
    }
    return false;
}

/// For the default formats, which are one conversion twice, with a comma between and a bracket at each end.
std::string LosslessPair(std::string_view format, float u, float v) {
    // From "(%-11.5g,%-11.5g)" this takes the 7 characters between the bracket and the comma,
    // "%-11.5g". A format without that shape would be cut wrongly, so callers must have
    // established that it is a default one.
    const std::string conversion(format.substr(1, format.find(',') - 1));
    return format.front() + LosslessText(u, conversion.c_str()).Str() + ',' +
           LosslessText(v, conversion.c_str()).Str() + format.back();
}

}  // namespace

// The order of the blocks is a contract with ImportFile: notes, four titles, counts, flags, the x
// line if there is one, then the rows. A default format is written without loss; a format chosen
// by the user is applied as it stands, and may round.
void vzArrayW::ExportData(const char* path) {
    if (!HasData()) return ReportError("Code error - vzArrayW has no data");
    const bool withX = !x_.values.empty(), withY = !y_.values.empty(), lossless = HasDefaultFormat();
    const auto cell = [&](float value) {
        return (lossless ? LosslessText(value, GetExportFormat()) : ktFormat(GetExportFormat(), value)).Str() + ' ';
    };

    std::string text(kArraySignature);
    text += " // signature\n";
    text += vzNotesBlock(notes_);
    text += vzQuoted(title_) + "   // title\n" + vzQuoted(x_.title) + "   // x-title\n";
    text += vzQuoted(y_.title) + "   // y-title\n" + vzQuoted(zTitle_) + "   // z-title\n";
    text += ktFormat("%d %d    // nx ny\n", x_.Count(), y_.Count()).Str();
    text += ktFormat("%d %d    // x-data? y-data?\n", withX, withY).Str() + kvzSeparatorLine;
    for (const float value : x_.values) text += cell(value);
    if (withX) (text += '\n') += kvzSeparatorLine;
    // A line of the file is one y node, led by its coordinate if there is one, so j is the outer
    // loop although the grid is indexed by i first.
    for (int j = 0; j < y_.Count(); ++j) {
        if (withY) text += cell(y_.values[j]);
        for (int i = 0; i < x_.Count(); ++i) text += cell(z_[i][j]);
        text += '\n';
    }
    vzWriteChartFile(path, text += kvzSeparatorLine, GetMessageParent());
}

void vzArrayW::ImportFile(const char* path) {
    const auto text = ReadSigned(path, kArraySignature, "Invalid 2DChart file", GetMessageParent());
    if (!text) return;
    // Only after the signature has matched, so that choosing a wrong file leaves the present chart
    // as it is.
    DataInit(nullptr);

    vzTextCursor cursor(*text);
    cursor.Word();
    cursor.Line();
    if (std::optional<std::string> notes = cursor.Notes()) {
        notes_ = std::move(*notes);
        cursor.SkipComments();
    }
    for (std::string* title : {&title_, &x_.title, &y_.title, &zTitle_}) *title = ReadTitle(cursor);
    const auto counts = ReadTwoIntegers(cursor), flags = ReadTwoIntegers(cursor);
    // Counts the z values only; coordinates would need still more room, so the test is a lower
    // bound.
    if (!counts || !flags || !CanHold(cursor, counts->x, counts->y)) return ReportError(kCorrupt);

    x_.SetRange(1, counts->x);
    y_.SetRange(1, counts->y);
    ReadValues(cursor, flags->x, flags->y);
}

// The flags arrive as integers, and any value but 0 means that coordinates are present. Bad x
// coordinates release everything, whereas a bad row ends the reading but keeps the grid with the
// rows before it. Coordinates must be finite; z values need not be.
void vzArrayW::ReadValues(vzTextCursor& cursor, bool withX, bool withY) {
    if (withX && !ReadCoordinates(cursor, x_)) {
        Unalloc();
        return ReportError(kCorrupt);
    }
    if (withY) y_.values.resize(y_.Count());
    z_ = vzFloatGrid(x_.Count(), y_.Count());
    for (int j = 0; j < y_.Count(); ++j) {
        vzTextCursor line = NextDataLine(cursor);
        bool read = !withY || (ReadNumber(line, y_.values[j]) && std::isfinite(y_.values[j]));
        for (int i = 0; read && i < x_.Count(); ++i) read = ReadNumber(line, z_[i][j]);
        if (!read || line.IsAtNumber()) return ReportError(ktFormat("(reading data row %d) %s", j + 1, kCorrupt));
    }
}

void vzVectorW::ExportData(const char* path) {
    if (!CheckGrid()) return;
    const char* format = GetExportFormat();
    // The fallback that ImportFile puts in place of an unusable format has the default shape, so
    // LosslessPair can take it apart as well.
    const bool lossless = HasDefaultFormat() || format == kFallbackPairFormat;
    const auto cell = [&](float u, float v) {
        return (lossless ? LosslessPair(format, u, v) : ktFormat(format, u, v).Str()) + '\t';
    };

    std::string text(kVectorSignature);
    text += "\t//signature\n";
    text += vzQuoted(title_) + "\t//title\n";
    text += vzQuoted(x_.title) + "\t//x-title\n" + vzQuoted(y_.title) + "\t//y-title\n";
    text += vzQuoted(format) + "\t//format-string\n";
    // The file holds the last index, not the count: 11 nodes are written as 10, and ReadField
    // starts its ranges at 0 to get 11 back.
    text += ktFormat("%d\t%d\t//nx and ny\n", x_.Count() - 1, y_.Count() - 1).Str();
    for (const vzGridAxis* axis : {&x_, &y_}) {
        for (const float value : axis->values) text.append(LosslessText(value, "%f").Str()) += '\t';
        text += '\n';
    }
    for (int j = 0; j < y_.Count(); ++j) {
        for (int i = 0; i < x_.Count(); ++i) text += cell(u_[i][j], v_[i][j]);
        text += '\n';
    }
    vzWriteChartFile(path, text, GetMessageParent());
}

void vzVectorW::ImportFile(const char* path) {
    const auto text = ReadSigned(path, kVectorSignature, "Invalid Vector Chart file", GetMessageParent());
    if (!text) return;
    Unalloc();

    vzTextCursor cursor(*text);
    cursor.Word();
    cursor.Line();
    for (std::string* title : {&title_, &x_.title, &y_.title}) *title = ReadTitle(cursor);
    const std::string format = ReadTitle(cursor);
    // The format comes from the file and is later handed to ktFormat with two numbers, so it is
    // adopted only if it passes as a format for two. The data() of the fallback ends with a null
    // because the view covers a whole literal.
    SetExportFormat(vzIsExportFormat(format, 2) ? format.c_str() : kFallbackPairFormat.data());
    if (ReadField(cursor)) return;
    Unalloc();
    ReportError(kCorrupt);
}

// May stop with the axes or grids half filled; ImportFile then releases them, so a failed import
// leaves no partial field.
bool vzVectorW::ReadField(vzTextCursor& cursor) {
    const auto last = ReadTwoIntegers(cursor);
    // Adding 1.0 instead of 1 avoids overflow at the largest int. A last index of -1 makes 0
    // nodes, which CanHold refuses.
    if (!last || !CanHold(cursor, last->x + 1.0, last->y + 1.0)) return false;
    x_.SetRange(0, last->x);
    y_.SetRange(0, last->y);
    if (!ReadCoordinates(cursor, x_) || !ReadCoordinates(cursor, y_)) return false;
    OnCoordinatesSet(kvzX);
    OnCoordinatesSet(kvzY);

    u_ = vzFloatGrid(x_.Count(), y_.Count());
    v_ = vzFloatGrid(x_.Count(), y_.Count());
    for (int j = 0; j < y_.Count(); ++j) {
        std::string_view line = NextDataLine(cursor).Rest();
        for (int i = 0; i < x_.Count(); ++i)
            if (!ReadComponent(line, u_[i][j]) || !ReadComponent(line, v_[i][j])) return false;
        // A number left over means that the row does not match nx, so the file is refused.
        if (float surplus = 0; ReadComponent(line, surplus)) return false;
    }
    return true;
}
