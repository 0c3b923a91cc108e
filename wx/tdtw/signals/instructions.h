#pragma once

// Signals, settings and instruments are saved one instruction to a line: a keyword, its values, a comment.

#include "common/parameters/ktparameter.h"
#include "common/records/recordline.h"
#include "common/text/ktstring.h"

enum class TDKeyword : int {
    none = 0,
    tstepout = 106,
    zstepcalc = 107,
    tstepcalc = 108,
    rellambda = 109,
    lambda0 = 110,
    randseed = 111,
    ttot = 112,
    inistate = 113,
    noise = 114,
    carrierAccelFactor = 115,
    attemptMergeActLayers = 117,
};

/// Ignores case.
TDKeyword FindTDKeyword(TextView word);

struct Instruction {
    KTString keyword;
    KTString arguments;  ///< without the comment, which begins outside double quotes
};

Instruction SplitInstruction(TextView line);
/// A text in double quotes is one word.
int CountInstructionWords(KTString arguments);
/// Warns, and gives `error` the code of syntax errors.
void ReportBadInstruction(const char* message, const char* line);

/// Reads values from the front of the text until one fails, and returns how many it has read.
int TakeValues(ktNameSpace* nameSpace, KTString text, auto&... values) {
    int count = 0;
    (void)((ktRecordField::Take(values, text, nameSpace) && ++count) && ...);
    return count;
}
/// The same for an instruction without formulas.
int TakeValues(KTString text, auto&... values) {
    return TakeValues(static_cast<ktNameSpace*>(nullptr), std::move(text), values...);
}

/// A number of an instruction, or the formula that stands for it.
class InstructionNumber {
public:
    InstructionNumber(double number) : number_(number) {}
    InstructionNumber(int number) : number_(number) {}
    template <class T>
    InstructionNumber(const ktParameter<T>& parameter) {
        if (parameter.IsValue())
            number_ = parameter.GetValue();
        else
            formula_ = parameter.Write();
    }
    KTString Text(const char* format) const;

private:
    double number_ = 0;
    KTString formula_;
};

/// The numbers with blanks between them, each in the format or, where that loses digits, in full.
KTString NumbersText(const char* format, std::initializer_list<InstructionNumber> numbers);
