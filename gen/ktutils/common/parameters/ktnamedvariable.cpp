#include "common/parameters/ktnamedvariable.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

#include "common/errors/kterror.h"
#include "common/expressions/ktexpression.h"
#include "common/numbers/ktnumeric.h"
#include "common/objects/ktchecksum.h"
#include "common/parameters/ktnamespace.h"
#include "common/parameters/usednames.h"
#include "common/text/numbertext.h"

namespace {

KTString DisplayText(Complex value) {
    if (!DoubleIsZero(value.imag())) return ktNumberToString(value);
    const int rounded = ktRoundDoubleToNearestInt(value.real());
    return DoublesAreEqual(value.real(), rounded) ? int_to_str(rounded) : ktNumberToString(value.real());
}

KTString ExactText(Complex value) {
    const auto part = [](double x) { return LosslessText(x, "%.8g"); };
    if (value.imag() != 0) return "(" + part(value.real()) + ", " + part(value.imag()) + ")";
    const int rounded = ktRoundDoubleToNearestInt(value.real());
    return value.real() == rounded ? int_to_str(rounded) : part(value.real());
}

}  // namespace

/// The expression of a variable, with the variables it uses and their values at its last evaluation.
class ktNamedVariable::Formula {
public:
    struct Input {
        const ktNamedVariable* variable;  ///< Null for an undefined name.
        Complex* value;                   ///< The parameter of the compiled expression.
    };

    explicit Formula(const ktNamedVariable& owner) : owner_(owner) {}

    const std::vector<Input>& Inputs() const { return inputs_; }

    /// Of this formula, else of the first among those it depends on that has one. They must be up to date.
    /// Answers are kept until any variable changes, so that asking along a chain does not walk it again and again.
    KTString Fault() {
        const Moment now{clock_, ktNameSpace::GetNamesVersion()};
        const auto remember = [&](Formula* formula, const KTString& fault) {
            formula->faultKnownAt_ = now;
            formula->fault_ = fault;
        };
        std::vector<Formula*> found{this};
        std::unordered_set<const Formula*> seen{this};
        for (std::size_t i = 0; i < found.size(); ++i) {
            const bool isKnown = found[i]->faultKnownAt_ == now;
            if (KTString fault = isKnown ? found[i]->fault_ : found[i]->OwnFault(); !fault.Empty())
                return remember(this, fault), fault;
            if (isKnown) continue;
            for (const Input& input : found[i]->inputs_) {
                Formula* used = input.variable->formula_.get();
                if (used && seen.insert(used).second) found.push_back(used);
            }
        }
        for (Formula* sound : found) remember(sound, {});
        return {};
    }

    /// True when the last result stands for a reason that is quick to see.
    bool IsUnaffected() const {
        if (namesVersion_ != ktNameSpace::GetNamesVersion() || evaluating_ || changed_ || circular_) return false;
        for (const Input& input : inputs_)
            if (!input.variable || !input.variable->IsCurrent() || input.variable->value_ != *input.value) return false;
        return true;
    }

    /// Brings the owner up to date, and before it all that it depends on. The formulas that wait for an input are
    /// chained to one another in place of a recursion, so that definitions may be nested to any depth.
    [[gnu::noinline]] void Update() {
        if (evaluating_) return WarnOfCircle();
        for (Formula* formula = Begin(nullptr); formula;) {
            if (Formula* stale = formula->ReadInputs())
                formula = stale->Begin(formula);
            else
                formula = formula->Finish();
        }
    }

private:
    /// Returns the formula to go on with: the waiting one when nothing changed in this one's scopes.
    Formula* Begin(Formula* waiting) {
        if (evaluatedAt_ == owner_.nameSpace_->GetPseudoTime()) {
            owner_.validUntil_ = clock_;
            if (namesVersion_ != ktNameSpace::GetNamesVersion()) Bind();
            return waiting;
        }
        if (evaluatedAt_ == kNever) DeclareInputs();
        if (namesVersion_ != ktNameSpace::GetNamesVersion()) Bind();
        evaluating_ = true;
        circular_ = false;
        waiting_ = waiting;
        nextInput_ = 0;
        return this;
    }

    void DeclareInputs() {
        expression_.setExpression(owner_.text_);
        for (std::string_view name : UsedNames(owner_.text_)) {
            expression_.DeclareParam(name, KTString(), 0, -1);
            inputs_.push_back({nullptr, &expression_.paramList.last_cpt().values[0]});
        }
    }

    const KTString& NameOf(std::size_t input) const { return expression_.paramList[static_cast<int>(input) + 1].name; }

    void Bind() {
        const ktNameSpace& scope = *owner_.nameSpace_;
        for (std::size_t i = 0; i < inputs_.size(); ++i)
            inputs_[i].variable = scope.GetVariable(scope.FindWithin(owner_, NameOf(i)));
        namesVersion_ = ktNameSpace::GetNamesVersion();
    }

    /// Goes on taking the values of the inputs; stops at one that must be evaluated first and returns its formula.
    Formula* ReadInputs() {
        for (; nextInput_ < inputs_.size(); ++nextInput_) {
            const auto [variable, stored] = inputs_[nextInput_];
            Complex value = 0;
            if (variable && variable->IsCurrent())
                value = variable->value_;
            else if (variable && variable->formula_->evaluating_)
                variable->formula_->WarnOfCircle(), circular_ = true;
            else if (variable)
                return variable->formula_.get();
            changed_ |= value != *stored;
            *stored = value;
        }
        return nullptr;
    }

    /// Returns the formula that waited for this one.
    Formula* Finish() {
        if (HasUndefinedNames()) wlprintf("%s\n", UndefinedNamesMessage().Chars());
        if (changed_) Evaluate();
        changed_ = evaluating_ = false;
        evaluatedAt_ = owner_.nameSpace_->GetPseudoTime();
        owner_.validUntil_ = clock_;
        return waiting_;
    }

    void Evaluate() {
        const ErrorSetAside pendingError;
        owner_.value_ = expression_.Evaluate();
        failure_ = error ? error.chars(true) : "";
        const bool isBlankParameter = IsEmpty() && owner_.name_.Empty();  // refused, unless it stands for "automatic"
        if (!failure_.Empty() && !isBlankParameter) wlprintf("%s\n", KTString(Trimmed(FailureMessage())).Chars());
    }

    KTString OwnFault() const {
        if (HasUndefinedNames()) return UndefinedNamesMessage();
        if (circular_) return CircleMessage();
        return failure_.Empty() ? KTString() : KTString(Trimmed(FailureMessage()));
    }

    bool IsEmpty() const { return Trimmed(owner_.text_).empty(); }

    KTString FailureMessage() const {
        if (IsEmpty())
            return owner_.name_.Empty() ? KTString("A blank has no value")
                                        : "Variable " + owner_.name_ + " has no value";
        return Subject() + " could not be evaluated: " + failure_;
    }

    KTString Subject(const char* quote = "") const {
        if (owner_.index_ < 0) return ktFormat("Expression %s%s%s", quote, owner_.text_.Chars(), quote);
        return "Variable " + owner_.name_ + " = " + owner_.text_;
    }

    KTString CircleMessage() const { return Subject() + " is directly or indirectly circular"; }
    void WarnOfCircle() const { wlprintf("%s\n", CircleMessage().Chars()); }

    bool HasUndefinedNames() const {
        return std::ranges::any_of(inputs_, [](const Input& input) { return !input.variable; });
    }

    KTString UndefinedNamesMessage() const {
        KTString names;
        int count = 0;
        for (std::size_t i = 0; i < inputs_.size(); ++i)
            if (!inputs_[i].variable) names += (count++ == 0 ? " " : ", ") + NameOf(i);
        return Subject("\"") + " refers to undefined variable" + (count > 1 ? "s" : "") + names;
    }

    static constexpr std::int64_t kNever = 0;

    const ktNamedVariable& owner_;
    std::vector<Input> inputs_;
    std::uint64_t namesVersion_ = 0;
    std::int64_t evaluatedAt_ = kNever;  // pseudo time of the owner's name space
    bool changed_ = true;
    bool evaluating_ = false;
    bool circular_ = false;  // an input was waiting for this formula, and counted as 0
    std::size_t nextInput_ = 0;
    Formula* waiting_ = nullptr;
    KTExpressionC expression_;
    KTString failure_;  // of the last evaluation

    using Moment = std::pair<std::uint64_t, std::uint64_t>;  // the clock and the version of the names
    Moment faultKnownAt_;
    KTString fault_;
};

ktNamedVariable::ktNamedVariable(ktNameSpace* nameSpace, int flags, int index)
    : nameSpace_(nameSpace), changedAt_(++clock_), temporary_(flags & kTemporary), property_(!(flags & kNotProperty)) {
    if (!(flags & kUnregistered)) index_ = temporary_ ? index : nameSpace_->AddVariable(this);
}

ktNamedVariable::~ktNamedVariable() {
    if (index_ < 0) return;
    WillChange();
    nameSpace_->RemoveVariable(this);
    Changed();
}

bool ktNamedVariable::SetName(const KTString& name) {
    if (name == name_) return true;
    if (!name.Empty() && !(IsNameValid(name) && IsNameUnique(name))) return false;
    if (index_ >= ktNameSpace::kParentStep) {
        error.set("Too many variables: a name space holds at most %d\n", ktNameSpace::kParentStep);
        return false;
    }
    WillChange();
    nameSpace_->RenameVariable(this, name);
    Changed();
    return true;
}

bool ktNamedVariable::IsNameValid(const KTString& name) {
    const KTFuncParserC& parser = KTFuncParserC::TheFuncParser;
    return !name.Empty() && IsStartCharacter(name[0]) && std::ranges::all_of(name.View(), IsContinuationCharacter) &&
           !parser.IsFunctionRegistered(name) && !parser.IsConstantRegistered(name);
}

bool ktNamedVariable::IsNameUnique(const KTString& name) const {
    return nameSpace_->FindVariable(name, false) < 0;
}

void ktNamedVariable::SetValue(Complex value) {
    WillChange();
    value_ = value;
    validUntil_ = kForever;
    formula_.reset();
    Changed();
}

bool ktNamedVariable::SetValue(const KTString& text) {
    Complex value;
    if (!ktStringToNumber(text, value)) return false;
    SetValue(value);
    return true;
}

void ktNamedVariable::SetExpression(const KTString& text) {
    KTString kept = text;  // a listener may change what `text` refers to
    WillChange();
    text_ = std::move(kept);
    validUntil_ = 0;
    formula_ = std::make_unique<Formula>(*this);
    Changed();
}

void ktNamedVariable::SetValueOrExpression(const KTString& text) {
    if (!SetValue(text)) SetExpression(text);
}

void ktNamedVariable::Refresh() const {
    if (formula_->IsUnaffected())
        validUntil_ = clock_;
    else
        formula_->Update();
}

const KTString& ktNamedVariable::GetExpression() const {
    if (IsValue()) {
        // Assigned only when it differs, so that the characters handed out before stay where they are.
        if (KTString text = ExactText(value_); text != text_) text_ = std::move(text);
    }
    return text_;
}

KTString ktNamedVariable::GetValueString() const {
    return DisplayText(GetValue());
}

KTString ktNamedVariable::GetFault() const {
    if (IsValue()) return {};
    GetValue();
    return formula_->Fault();
}

void ktNamedVariable::AppendCheckSum(CheckSum& sum, int mode) const {
    const auto append = [&](Complex value) {
        if (mode == kRealParts)
            sum.Append(value.real());
        else
            sum.Append(value);
    };
    const Complex value = GetValue();
    if (IsValue()) return append(value);
    sum.Append(text_);
    for (const Formula::Input& input : formula_->Inputs()) append(*input.value);
}

void ktNamedVariable::WillChange() {
    if (IsAnnounced()) nameSpace_->NotifyVariableWillChange();
}

void ktNamedVariable::Changed() {
    if (index_ < 0) return;  // nothing can depend on it
    nameSpace_->AdvanceTime();
    changedAt_ = clock_;
    if (IsAnnounced()) nameSpace_->NotifyVariableChanged(this);
}
