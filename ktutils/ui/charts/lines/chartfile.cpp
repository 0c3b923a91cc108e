// The file of a line chart, and the export of its numbers.

#include <wx/clipbrd.h>

#include <numeric>

#include "common/text/ktstring.h"
#include "common/text/numbertext.h"
#include "ui/charts/engine/vzlibrary.h"
#include "ui/charts/lines/vzchartw.h"
#include "ui/charts/windows/chartfiles.h"
#include "ui/toolkit/wxtext.h"

namespace {

// ImportFile accepts a file only when its first word equals this; ExportText writes the same word
// in its own format string, so the two must be changed together.
constexpr std::string_view kSignature = "VZCHART";

/// In the order of the columns.
enum class SetKind { kX, kReal, kComplex };
// Indexed by SetKind: AxisLine looks up the word by the kind, and ReadAxisLine turns the position
// back into the kind, so YREAL at 1 gives kReal.
constexpr std::array<const char*, 3> kKeywords{"XAXIS", "YREAL", "YCOMPLEX"};

using Style = std::array<int, vzChartAxis::kStyleFields.size()>;

// Limits and style stay empty when the axis line ends early; the set then keeps the ones it has
// from AddSet or AddComplexSet. Only the vector that fits the kind is filled.
struct StoredSet {
    SetKind kind;
    int registered = 0;
    std::string title{};
    std::optional<std::pair<std::string, std::string>> limits{};
    std::optional<Style> style{};
    std::vector<double> values{};
    std::vector<std::complex<double>> complexValues{};
};

// Holds the whole file until it proves readable, so that ImportFile can give up without touching
// the chart.
struct StoredChart {
    std::string title, notes;
    int points = 0;
    std::vector<StoredSet> sets;  ///< In the order of the columns.
};

std::string AxisLine(SetKind kind, const std::string& title, const vzChartAxis& axis) {
    std::string line = ktFormat("%s %2d", kKeywords[static_cast<int>(kind)], axis.registered).Str();
    for (const char* text : {title.c_str(), axis.minText, axis.maxText}) line += ' ' + vzQuoted(text);
    // The order of kStyleFields is the order in the file; ReadStyle and ImportFile rely on it, and
    // the column names in the trailing comment must follow it.
    for (const auto field : vzChartAxis::kStyleFields) line += ' ' + std::to_string(axis.*field);
    return line + (kind == SetKind::kX ? " // x" : " // y") +
           " title min max position logscale tickstyle nano linestyle linecolour markstyle plotstyle include "
           "matchscale\n";
}

std::optional<Style> ReadStyle(vzTextCursor& line) {
    Style style;
    for (int& field : style) {
        const std::optional<int> value = line.Integer();
        if (!value) return std::nullopt;
        field = *value;
    }
    return style;
}

/// Nothing for a line of another kind.
std::optional<StoredSet> ReadAxisLine(vzTextCursor line) {
    const auto keyword = std::ranges::find(kKeywords, line.Word());
    if (keyword == kKeywords.end()) return std::nullopt;

    StoredSet set{static_cast<SetKind>(keyword - kKeywords.begin())};
    set.registered = line.Integer().value_or(0);
    set.title = line.Quoted().value_or("");
    const auto min = line.Quoted(), max = line.Quoted();
    // The style numbers follow the limits in the line, so they are read only once both limits were
    // found.
    if (min && max) {
        set.limits.emplace(*min, *max);
        set.style = ReadStyle(line);
    }
    return set;
}

void ReadHeader(vzTextCursor& text, StoredChart& chart) {
    chart.title = vzTextCursor(text.Line()).Quoted().value_or("");
    chart.points = vzTextCursor(text.Line()).Integer().value_or(0);
    text.SkipComments();
    for (;;) {
        if (std::optional<std::string> notes = text.Notes()) {
            chart.notes = std::move(*notes);
            text.SkipComments();
        } else if (std::optional<StoredSet> set = ReadAxisLine(vzTextCursor(vzTextCursor(text).Line()))) {
            chart.sets.push_back(std::move(*set));
            // The line was read through a copy of the cursor and is passed over only now that it
            // is known as an axis line; the first row of numbers thus stays in place for
            // ReadChart.
            text.Line();
        } else {
            break;
        }
    }
    // Rows hold x, then real, then complex columns, whatever the order of the axis lines. A stable
    // sort keeps sets of one kind in their file order, and ReadChart needs the x sets in front.
    std::ranges::stable_sort(chart.sets, {}, &StoredSet::kind);
}

bool ReadCell(vzTextCursor& row, StoredSet& set) {
    // Skipping brackets here lets a row like "1 (2 3)(4 5)" fall into the cells 1, 2 3 and 4 5;
    // the bracket that closes one cell is passed before the next.
    row.Skip(" \t,;(){}");
    const std::optional<double> real = row.Number();
    if (!real) return false;
    if (set.kind != SetKind::kComplex) {
        set.values.push_back(*real);
        return true;
    }
    row.Skip(" \t,");
    const std::optional<double> imaginary = row.Number();
    if (imaginary) set.complexValues.emplace_back(*real, *imaginary);
    return imaginary.has_value();
}

/// Gives what is wrong with the file; empty when it is whole.
std::string ReadChart(vzTextCursor text, StoredChart& chart) {
    text.Line();
    text.SkipComments();
    ReadHeader(text, chart);
    if (chart.points < 1) return "the number of points is missing or less than 1";
    if (chart.sets.empty() || chart.sets.front().kind != SetKind::kX) return "it has no x data";

    for (int point = 1; point <= chart.points; ++point) {
        text.SkipComments();
        // Without a line end the last number may have lost digits.
        if (text.Rest().find('\n') == std::string_view::npos)
            return ktFormat("it ends after %d of %d points", point - 1, chart.points).Str();
        vzTextCursor row(text.Line());
        for (StoredSet& set : chart.sets)
            if (!ReadCell(row, set)) return ktFormat("point %d lacks a number", point).Str();
        if (row.IsAtNumber()) return ktFormat("point %d has a number too many", point).Str();
    }
    return {};
}

void PutOnClipboard(const std::string& text) {
    // The locker offers only operator!, hence the double negation. SetData takes ownership of the
    // new object, and nothing is copied if the clipboard cannot be opened.
    if (const wxClipboardLocker locker; !!locker) wxTheClipboard->SetData(new wxTextDataObject(ToWx(text)));
}

}  // namespace

std::string vzChartW::ExportText(bool wholeChart) const {
    std::vector<int> columns(ySets_.size());
    std::iota(columns.begin(), columns.end(), 1);
    // Moves the real sets before the complex ones to match the reader's sort: if set 1 is complex
    // and sets 2 and 3 are real, columns becomes 2, 3, 1.
    std::ranges::stable_partition(columns, [&](int k) { return !IsComplex(k); });
    const int points = std::max(0, last_ - first_ + 1);

    std::string text;
    if (wholeChart) {
        text = ktFormat("VZCHART // signature\n%s // title\n%d // npoints\n", vzQuoted(title_).c_str(), points).Str();
        text += vzNotesBlock(notes_) + kvzSeparatorLine;
        for (const DataSet& set : xSets_) text += AxisLine(SetKind::kX, set.title, *set.axis);
        for (const int k : columns) {
            // Data sets are numbered by their columns when they are read back.
            vzChartAxis axis = *ySets_[k - 1].axis;
            if (oneYScale_) axis.matchScale = ScaleOf(k);
            const auto match = std::ranges::find(columns, axis.matchScale);
            // In that example a matchScale of 3 is found at position 1 and is written as 2. A
            // number without a column stays as it is.
            if (match != columns.end()) axis.matchScale = static_cast<int>(match - columns.begin()) + 1;
            text += AxisLine(IsComplex(k) ? SetKind::kComplex : SetKind::kReal, ySets_[k - 1].title, axis);
        }
        text += kvzSeparatorLine;
    }

    const char* format = exportFormat_.c_str();
    // A format other than the default is applied as it stands, so numbers may lose digits.
    const bool lossless = exportFormat_ == kDefaultExportFormat;
    const auto number = [&](auto value) {
        return (lossless ? LosslessText(value, format) : ktFormat(format, value)).Str();
    };
    const auto cell = [&](const DataSet& set, int i) {
        if (set.isComplex)
            return '(' + number(set.complexValues[i].real()) + ' ' + number(set.complexValues[i].imag()) + ')';
        return (set.givenAsFloats ? number(static_cast<float>(set.values[i])) : number(set.values[i])) + ' ';
    };
    for (int i = 0; i < points; ++i) {
        for (const DataSet& set : xSets_) text += cell(set, i);
        for (const int k : columns) text += cell(ySets_[k - 1], i);
        text += '\n';
    }
    return text;
}

void vzChartW::ExportData(const char* path, bool wholeChart) {
    if (path)
        vzWriteChartFile(path, ExportText(wholeChart), GetMessageParent());
    else
        PutOnClipboard(ExportText(wholeChart));
}

void vzChartW::CmExport(bool toFile, bool wholeChart) {
    const std::optional<std::string> path = toFile ? vzAskChartFile(DialogParent()) : std::nullopt;
    // A file name or format that is not given ends the command before anything is written.
    if ((toFile && !path) || !vzAskExportFormat(DialogParent(), exportFormat_)) return;
    ExportData(path ? path->c_str() : nullptr, wholeChart);
    vzClearErrorFlag();
}

void vzChartW::ImportFile(const char* path) {
    const std::optional<std::string> text = vzReadChartFile(path);
    if (!text) return vzError("failed to open file", GetMessageParent());
    vzTextCursor cursor(*text);
    if (cursor.Word() != kSignature) return vzError("Invalid Chart file", GetMessageParent());
    StoredChart stored;
    if (const std::string fault = ReadChart(cursor, stored); !fault.empty())
        return vzError(("Invalid Chart file: " + fault).c_str(), GetMessageParent());

    // From here on the old data are gone, so every check of the file must come before this line.
    Unalloc();
    oneYScale_ = false;  // the file tells it by the matching scales
    first_ = 0;
    last_ = stored.points - 1;
    title_ = std::move(stored.title);
    notes_ = std::move(stored.notes);
    for (StoredSet& from : stored.sets) {
        const char* title = from.title.c_str();
        DataSet* set = nullptr;
        if (from.kind != SetKind::kComplex)
            set = AddSet(from.kind == SetKind::kX ? kvzX : kvzY, title, from.registered, std::move(from.values));
        else if (std::ranges::count_if(ySets_, &DataSet::isComplex) < kMaxComplexSets)
            set = AddComplexSet(title, from.registered, std::move(from.complexValues));

        // set stays null for complex sets beyond kMaxComplexSets, which are left out of the chart.
        if (set && from.limits) set->axis->SetLimits(from.limits->first, from.limits->second);
        if (set && from.style)
            for (int i = 0; const auto field : vzChartAxis::kStyleFields) set->axis->*field = (*from.style)[i++];
    }
}
