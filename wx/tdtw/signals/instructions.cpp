/*
 * Splits a saved line into keyword and arguments, and turns numbers or formulas back into the text
 * of such a line. SplitInstruction drops the comment, FindTDKeyword gives the code of the keyword,
 * and the arguments are left for TakeValues to read from the front. No state is kept here; only
 * ReportBadInstruction touches the global `error`.
 */
#include "wx/tdtw/signals/instructions.h"

#include <utility>

#include "common/errors/kterror.h"
#include "common/text/taketext.h"

namespace {

constexpr std::pair<const char*, TDKeyword> kKeywords[] = {
    {"tstepout", TDKeyword::tstepout},
    {"lambda0", TDKeyword::lambda0},
    {"zstepcalc", TDKeyword::zstepcalc},
    {"ttot", TDKeyword::ttot},
    {"tstepcalc", TDKeyword::tstepcalc},
    {"rellambda", TDKeyword::rellambda},
    {"randseed", TDKeyword::randseed},
    {"inistate", TDKeyword::inistate},
    {"noise", TDKeyword::noise},
    {"carrierAccelFactor", TDKeyword::carrierAccelFactor},
    {"attemptMergeActLayers", TDKeyword::attemptMergeActLayers},
};

// Each double quote flips the state, so in `ramp "a//b" 1 // Tw` only the second pair of slashes
// ends the text. A quote left open keeps the whole rest of the line.
std::string_view WithoutComment(std::string_view line) {
    bool quoted = false;
    for (std::size_t i = 0; i < line.size(); ++i) {
        if (line[i] == '"') quoted = !quoted;
        if (!quoted && line.substr(i).starts_with("//")) return line.substr(0, i);
    }
    return line;
}

}  // namespace

TDKeyword FindTDKeyword(TextView word) {
    for (const auto& [keyword, code] : kKeywords) {
        if (EqualsIgnoringCase(word, keyword)) return code;
    }
    return TDKeyword::none;
}

Instruction SplitInstruction(TextView line) {
    std::string_view rest = WithoutComment(line);
    // TakeWord cuts the keyword off the front of `rest`, so it has to run before the remainder is
    // trimmed.
    const std::string_view keyword = TakeWord(rest);
    return {keyword, Trimmed(rest)};
}

int CountInstructionWords(KTString arguments) {
    int count = 0;
    for (KTString word; ktRecordField::Take(word, arguments);) ++count;
    return count;
}

void ReportBadInstruction(const char* message, const char* line) {
    wlprintf("%s. Instruction was:\n%s\n", message, KTString(Trimmed(line)).Chars());
    error.code = kErrorSyntax;
}

KTString InstructionNumber::Text(const char* format) const {
    return formula_.Empty() ? LosslessText(number_, format) : formula_;
}

KTString NumbersText(const char* format, std::initializer_list<InstructionNumber> numbers) {
    KTString text;
    for (const InstructionNumber& number : numbers) {
        if (!text.Empty()) text += ' ';
        text += number.Text(format);
    }
    return text;
}
