/*
 * Supports the text records of guides and slabs on both ways. For writing, it turns values into
 * items and starts a block from the kept text or, without one, from the template. For reading, it
 * tells a block's own lines from nested blocks by looking ahead for the word "begin". Lines and
 * blocks that do not belong are reported and passed over, so reading goes on to the end of the
 * block.
 */
#include "wx/wglib/guides/wgrecord.h"

#include <cmath>

#include "common/text/excerpt.h"
#include "common/text/taketext.h"
#include "wx/wglib/guides/wgregion.h"

TextBlockHolder::TextBlockHolder() = default;
TextBlockHolder::~TextBlockHolder() = default;
TextBlockHolder::TextBlockHolder(const TextBlockHolder&) {}

TextBlockHolder& TextBlockHolder::operator=(const TextBlockHolder& other) {
    // Assigning from another object drops the text, while self-assignment keeps it.
    if (this != &other) Clear();
    return *this;
}

TextBlock* TextBlockHolder::Ensure() {
    if (!block_) block_ = std::make_unique<TextBlock>();
    return block_.get();
}

void TextBlockHolder::Clear() {
    block_.reset();
}

void TextBlockHolder::CopyTextOf(const TextBlockHolder& other) {
    block_ = other.block_ ? std::make_unique<TextBlock>(*other.block_) : nullptr;
}

KTString wgParmText(const ktParameter<double>& parameter) {
    // Infinities and NaN are not written as plain numbers but left to the parameter's own Write.
    const bool isNumber = parameter.IsValue() && std::isfinite(parameter.GetValue());
    return isNumber ? LosslessText(parameter.GetValue(), "%.15g") : parameter.Write();
}

bool wgReadQuoted(KTString& line, KTString& out) {
    return std::string_view(WithoutLeadingSpace(line)).starts_with('"') && ktRecordField::Take(out, line);
}

// A result of 0 is ambiguous: in the table 5, 7, -1 the value 7 gives 1, but 5 and 9 both give 0.
int wgIndexOfValue(int value, const int* table) {
    for (int position = 0; table[position] != -1; ++position)
        if (table[position] == value) return position;
    return 0;
}

namespace wgRecord {

KTString Text(KTString text) {
    // A quote inside the text would end it early when wgReadQuoted takes it back.
    text.GSub('"', "");
    return ktRecordField::Text(text);
}

void SettleTemperature(ktParameter<double>& temperature) {
    if (temperature.IsUndefined()) temperature = kTemperatureNotSet;
}

// The view is a copy, so the caller's list stays whole. Position 1 in "nr11 nr22 nr33" drops one
// word and returns nr22.
std::string_view WordAt(std::string_view words, int position) {
    while (position-- > 0) TakeWord(words);
    return TakeWord(words);
}

void StartWrite(TextBlock& block, const TBlockSig& signature, const TextBlockHolder& kept, const char* templateText) {
    const bool hasOldText = kept.Get() && kept.Get()->getLen() > 0;
    // The temporary KTString lives until the end of this statement, so its characters stay valid
    // during the call.
    block.StartWrite(signature, nullptr, hasOldText ? KTString(kept.Get()->Text()).Chars() : templateText);
}

bool HasOwnLine(const TextBlock& block) {
    if (block.EOB()) return false;
    // Only this local view is shortened; the block does not move, and the line can still be read.
    std::string_view rest = block.Text().substr(block.getPosn());
    return !EqualsIgnoringCase(TakeWord(rest), "begin");
}

// NextLine moves the block on although it is const here; the loop in NextBlock ends because of
// that. A "begin" line is left in place for LoadBlock.
KTString NextOwnLine(const TextBlock& block) {
    return HasOwnLine(block) ? KTString(block.NextLine()) : KTString("");
}

void ReportBadLine(const TextBlock& block, const KTString& line) {
    SyntaxErr("Invalid %s parameters in line:\n   %s\n", block.getType(), Excerpt(Trimmed(line)).Chars());
}

bool NextBlock(TextBlock& block, TextBlock& nested) {
    while (HasOwnLine(block)) ReportBadLine(block, NextOwnLine(block));
    return !block.EOB() && nested.LoadBlock(block);
}

void ReportUnexpectedBlock(const TextBlock& block, const TextBlock& nested) {
    SyntaxErr("Unexpected block type %s in %s\n", nested.getType(), block.getType());
}

void SkipBlocks(TextBlock& block) {
    // NextBlock also reports stray lines between and after the nested blocks, so nothing in the
    // rest goes unreported.
    for (TextBlock nested; NextBlock(block, nested);) ReportUnexpectedBlock(block, nested);
}

}  // namespace wgRecord
