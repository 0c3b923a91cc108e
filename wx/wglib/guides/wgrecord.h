#pragma once

// The text records of guides and slabs. A class lists the items of each line once, as a std::tie; writing, reading,
// copying and the check of formulas all go through that list. The comments of a line come from the text that the object
// was read from, or else from its template.

#include <tuple>

#include "common/errors/kterror.h"
#include "common/files/textblock.h"
#include "common/records/recordline.h"
#include "wx/wglib/guides/textblockholder.h"

/// An expression in double quotes, or the constant so that it reads back equal: else stored modes would go stale.
KTString wgParmText(const ktParameter<double>& parameter);
/// Takes a text in double quotes, behind any blanks, from the front of the line.
bool wgReadQuoted(KTString& line, KTString& out);
/// The position (from 0) in a table that ends with -1; 0 when the value is not there.
int wgIndexOfValue(int value, const int* table);

namespace wgRecord {

inline KTString Text(const ktParameter<double>& parameter) {
    return wgParmText(parameter);
}
inline KTString Text(const ktParameter<int>& parameter) {
    return parameter.Write();
}
inline KTString Text(int number) {
    return ktRecordField::Text(number);
}
inline KTString Text(double number) {
    return wgParmText(number);
}
KTString Text(KTString text);

inline bool Take(KTString& text, KTString& line, ktNameSpace*) {
    return wgReadQuoted(line, text);
}
bool Take(auto& item, KTString& line, ktNameSpace* ns) {
    return ktRecordField::Take(item, line, ns);
}

/// Each followed by a blank.
KTString ItemsText(const auto& items) {
    return std::apply([](const auto&... item) { return (KTString() + ... + (Text(item) + " ")); }, items);
}

/// Stops at the first item that is missing; those behind it keep their values.
bool TakeItems(const auto& items, KTString& line, ktNameSpace* ns) {
    return std::apply([&](auto&... item) { return (Take(item, line, ns) && ...); }, items);
}

/// Re-creates the expressions in `ns`.
template <class... To, class... From>
void CopyItems(const std::tuple<To&...>& to, const std::tuple<From&...>& from, ktNameSpace* ns) {
    const auto copyAll = [&]<std::size_t... kAt>(std::index_sequence<kAt...>) {
        (ktRecordField::Copy(std::get<kAt>(to), std::get<kAt>(from), ns), ...);
    };
    copyAll(std::index_sequence_for<To...>());
}

/// The word at a position (from 0) among words that blanks separate.
std::string_view WordAt(std::string_view words, int position);

/// What a blank stands for, as earlier versions could save it. A blank loss, say, is none.
enum Blank { kNoNumber, kZero };

bool Evaluates(const auto&, std::string_view, int, TextView, Blank) {
    return true;
}
template <class T>
bool Evaluates(const ktParameter<T>& item, std::string_view names, int position, TextView owner, Blank blank) {
    return item.IsValue() || (blank == kZero && item.IsUndefined()) ||
           item.CheckEvaluates(WordAt(names, position), owner);
}

/// False, with the reason in `error`, for the first expression that cannot be evaluated. `names` has a word for each.
bool CheckItems(const auto& items, std::string_view names, TextView owner, Blank blank = kNoNumber) {
    int position = 0;
    return std::apply([&](const auto&... item) { return (Evaluates(item, names, position++, owner, blank) && ...); },
                      items);
}

/// A blank one, as earlier versions could save it, is not set.
void SettleTemperature(ktParameter<double>& temperature);

void StartWrite(TextBlock& block, const TBlockSig& signature, const TextBlockHolder& kept, const char* templateText);

void WriteLine(TextBlock& block, const auto& items) {
    block.WriteLine(ItemsText(items));
}

/// The readers report a fault and go on, so that the user learns of all at once. Whoever owns the record asks at the
/// end whether there was any: a guide with a lost line is another guide.
class FaultWatch {
public:
    bool SeesAny() const { return GetSyntaxErrCount() != before_; }

private:
    int before_ = GetSyntaxErrCount();
};

/// Whether a line of the block's own comes next, and not a nested block or the end.
bool HasOwnLine(const TextBlock& block);
/// Empty when there is none.
KTString NextOwnLine(const TextBlock& block);
void ReportBadLine(const TextBlock& block, const KTString& line);

/// Gives the next line to `take`, which removes what it reads, and reports it when that answers false or leaves more
/// than a comment.
void ReadLineWith(const TextBlock& block, auto take) {
    const KTString line = NextOwnLine(block);
    if (KTString rest = line; !take(rest) || !ktIsEndOfLine(rest)) ReportBadLine(block, line);
}

void ReadLine(const TextBlock& block, const auto& items, ktNameSpace* ns) {
    ReadLineWith(block, [&](KTString& line) { return TakeItems(items, line, ns); });
}

/// For walls and layers.
void ReadPart(const TextBlock& block, auto& part, ktNameSpace* ns) {
    ReadLineWith(block, [&](KTString& line) { return part.ReadItems(ns, line); });
}

/// The next nested block; lines before it are reported. False at the end of the block.
bool NextBlock(TextBlock& block, TextBlock& nested);
void ReportUnexpectedBlock(const TextBlock& block, const TextBlock& nested);
/// Reports all nested blocks that are left.
void SkipBlocks(TextBlock& block);

}  // namespace wgRecord
