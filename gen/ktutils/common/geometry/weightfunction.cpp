#include "common/geometry/weightfunction.h"

#include "common/commands/ktcommand.h"
#include "common/files/ktfiles.h"
#include "common/text/taketext.h"

KT_IMPLEMENT_CLASS(WeightFunc, Updatable)

namespace {

/// Reads a weight function's definition into its factors.
class DefinitionReader {
public:
    explicit DefinitionReader(WeightFunc& function) : function_(function), rest_(function.string.Str()) {}

    /// False when there were mistakes.
    bool ReadAll() {
        bool sound = true;
        for (std::string_view word; !(word = TakeWord(rest_)).empty();) sound &= ReadClause(word);
        return sound;
    }

    /// How many parameters the formulas have besides their variables.
    int GetParamCount() const { return paramCount_; }

private:
    bool ReadClause(std::string_view word) {
        const auto is = [&](const char* keyword) { return EqualsIgnoringCase(word, keyword); };
        if (is("RANGE")) return ReadRange();
        if (word.find_first_of(",:;") == 0) word.remove_prefix(1);
        if (word.empty()) return true;

        if (is("D")) return Select(function_.dFactor);
        if (is("X")) return Select(function_.xFactor = function_.dFactor);
        if (is("Y")) return Select(function_.yFactor = function_.dFactor);
        if (is("LIN")) return SetKind(DWeightFac::kLinear);
        if (is("FLAT")) return SetKind(DWeightFac::kFlat, ReadNumber(target_->a));
        if (is("EXP")) return SetKind(DWeightFac::kExponential, ReadNumber(target_->a));
        if (is("POWER")) return SetKind(DWeightFac::kPower, ReadNumber(target_->a));
        if (is("SFUNC")) return SetKind(DWeightFac::kSine);
        if (is("FILE")) return SetKind(DWeightFac::kFile, ReadFileName());
        if (is("FORMULA")) return SetKind(DWeightFac::kFormula, ReadFormula());

        lprintf("Unrecognised symbol \"%s\"\n", KTString(word).Chars());
        return false;
    }

    bool Select(DWeightFac& factor) {
        target_ = &factor;
        return true;
    }

    /// A keyword that lacks its arguments leaves the factor's kind alone.
    bool SetKind(DWeightFac::Kind kind, bool complete = true) {
        if (complete) target_->kind = kind;
        Select(function_.dFactor);
        return complete;
    }

    bool ReadNumber(double& value) {
        const auto number = TakeNumber(rest_);
        if (number) value = *number;
        return number.has_value();
    }

    bool ReadRange() {
        double lo = 0, hi = 0;
        if (!ReadNumber(lo) || !ReadNumber(hi)) return false;
        const bool silly = lo == hi || lo < 0 || hi > 1;
        if (silly) lprintf("WARNING: silly range in Weighting Function\n");
        target_->lo = silly ? 0 : lo;
        target_->hi = silly ? 1 : hi;
        return true;
    }

    bool ReadFileName() {
        TakeWhile(rest_, IsAsciiSpace);
        const bool quoted = rest_.starts_with('"');
        if (quoted) rest_.remove_prefix(1);
        const KTString name = quoted ? TakeUpTo(rest_, '"') : TakeWord(rest_);
        if (name.Empty()) return false;
        target_->fileName = sPathOnly(name).Empty() ? sJoinPath(function_.folder, name) : name;
        return true;
    }

    bool ReadFormula() {
        KTExpressionR formula;
        TakeUpTo(rest_, '(');
        for (bool closed = false; !closed;) {
            std::string_view word = TakeWord(rest_);
            if (word.empty()) return false;
            closed = word.ends_with(')');
            if (closed) word.remove_suffix(1);
            if (!word.empty() && !Declare(formula, word)) return false;
        }
        const std::string_view text = TakeWord(rest_);
        if (text.empty()) return false;

        formula.setExpression(text);
        formula.setNameSpace(function_.GetNameSpace());
        target_->expression = formula;
        paramCount_ += std::max(formula.paramList.size() - 1, 0);
        return true;
    }

    /// "name" or "name=value".
    static bool Declare(KTExpressionR& formula, std::string_view word) {
        const std::string_view name = TakeUpTo(word, '=');
        formula.DeclareParam(name, "", 0, -1);
        const auto value = TakeNumber(word);
        if (value) formula.paramList.last_cpt().values[0] = *value;
        return value || word.empty();
    }

    WeightFunc& function_;
    std::string_view rest_;
    DWeightFac* target_ = &function_.dFactor;
    int paramCount_ = 0;
};

}  // namespace

void WeightFunc::CopyFrom(ktNameSpace* ns, const WeightFunc& other) {
    ::SetNameSpace(this, ns);
    string = other.string;
    folder = other.folder;
    dFactor = other.dFactor;
    xFactor = other.xFactor;
    yFactor = other.yFactor;
    for (DWeightFac* factor : Factors()) factor->expression.setNameSpace(ns);
    ResizeParams(other.params.size());
    for (int i = 1; i <= params.size(); ++i) params[i].CopyFrom(ns, other.params[i]);
    SetCheckSum({});
}

WeightType WeightFunc::WeightVal(double s) {
    const double d = dFactor.Value(s);
    const auto valueOf = [&](DWeightFac& factor) {
        return factor.kind == DWeightFac::kSameAsDefault ? d : factor.Value(s);
    };
    return {.x = valueOf(xFactor), .y = valueOf(yFactor), .d = d};
}

void WeightFunc::ParseCmdString() {
    for (DWeightFac* factor : Factors()) factor->Init();
    dFactor.kind = DWeightFac::kLinear;

    DefinitionReader reader(*this);
    if (!reader.ReadAll()) lprintf("There were syntax error(s) in interpolation command:\n   \"%s\"\n", string.Chars());
    ResizeParams(reader.GetParamCount());
}

void WeightFunc::ResizeParams(int count) {
    while (params.size() > count) params.erase(params.size());
    while (params.size() < count) params.append(0.0);
}

void WeightFunc::UpdateParamValues() {
    List<KTParameterR>& declared = dFactor.expression.paramList;
    const int count = std::min(declared.size() - 1, params.size());
    for (int i = 1; i <= count; ++i) declared[i + 1].values[0] = params[i];
}

void WeightFunc::SetParam(KTCommandElt& element, const char* value, const char* path) {
    Updatable::SetParam(element, value, path);
    if (error || element.getScalarPtr() != &string) return;
    ParseCmdString();
    // The formula has lost the values of `params`, even when the text is the same as before.
    SetCheckSum({});
}

void WeightFunc::OnDeclareChildren() {
    CheckSum* inputs = getEvtCsum();
    if (!inputs) return;
    for (const DWeightFac* factor : Factors())
        if (factor->kind == DWeightFac::kFile) inputs->Append(ktFileModDate(factor->fileName));
    inputs->Append(string.Chars());
    for (const ktParameter<double>& param : params) inputs->Append(param.GetValue());
    if (!folder.Empty()) inputs->Append(folder.Chars());
}

void WeightFunc::OnEvaluate() {
    ParseCmdString();
    for (DWeightFac* factor : Factors())
        if (factor->kind != DWeightFac::kSameAsDefault) factor->Prepare();
    UpdateParamValues();
}

void WeightFunc::OnPublish() {
    Updatable::OnPublish();
    PublishVar("string", string, "definition");
    PublishList("params", params, "parameters used if a FORMULA is used");
}
