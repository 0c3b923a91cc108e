#include "circuit/blocks/vqbbvariable.h"

#include "common/errors/kterror.h"
#include "common/files/textblock.h"
#include "common/numbers/ktnumeric.h"
#include "common/parameters/expressionfault.h"
#include "common/records/blocktypes.h"
#include "common/records/recordline.h"

namespace {

using Type = VqBBVariableBase::Type;

template <class T>
constexpr Type kTypeOf = std::is_same_v<T, int>      ? Type::kInteger
                         : std::is_same_v<T, double> ? Type::kReal
                                                     : Type::kComplex;

TBlockSig SignatureOf(Type type) {
    if (type == Type::kInteger) return {"VqBBIntVariable", 1, 1};
    return {type == Type::kReal ? "VqBBRealVariable" : "VqBBCmplxVariable", 1, 1};
}

bool IsAtMost(Complex low, Complex high) {
    return low.real() <= high.real() && low.imag() <= high.imag();
}

template <class T>
bool LiesBetween(T value, const ktParameter<T>& min, const ktParameter<T>& max) {
    return (min.IsUndefined() || IsAtMost(min.GetValue(), value)) &&
           (max.IsUndefined() || IsAtMost(value, max.GetValue()));
}

/// The default in the form of the variable's type, as it stands in a record.
template <class T>
struct TypedDefault {
    ktParameter<T> value;
};

}  // namespace

std::unique_ptr<VqBBVariableBase> VqBBVariableBase::Create(Type type, ktNameSpace& scope) {
    switch (type) {
        case Type::kInteger: return std::make_unique<VqBBVariable<int>>(scope);
        case Type::kReal: return std::make_unique<VqBBVariable<double>>(scope);
        case Type::kComplex: return std::make_unique<VqBBVariable<Complex>>(scope);
    }
    return nullptr;
}

std::unique_ptr<VqBBVariableBase> VqBBVariableBase::CreateFor(const TextBlock& block, ktNameSpace& scope) {
    for (const Type type : {Type::kInteger, Type::kReal, Type::kComplex})
        if (block.IsType(SignatureOf(type))) return Create(type, scope);
    return nullptr;
}

VqBBVariableBase::VqBBVariableBase(Type type, ktNameSpace& scope)
    : variable_(std::make_unique<ktNamedVariable>(&scope)), type_(type) {}

const char* VqBBVariableBase::GetTypeName() const {
    return type_ == Type::kInteger ? "integer" : type_ == Type::kReal ? "real" : "complex";
}

void VqBBVariableBase::SetDefaultValue(const KTString& text) {
    if (ktSetFromStatement(*variable_, text)) WarnIfDefaultIsOutOfRange();
}

void VqBBVariableBase::WarnIfDefaultIsOutOfRange() const {
    if (!IsDefaultInRange()) wlprintf("BB variable \"%s\" has defaultValue out of allowed range\n", GetName().Chars());
}

void VqBBVariableBase::WarnOfNewBound() const {
    if (IsRangeValid())
        WarnIfDefaultIsOutOfRange();
    else
        wlprintf("BB variable \"%s\" has invalid range: rangeMin > rangeMax\n", GetName().Chars());
}

// Ranges

template <class T>
VqBBVariable<T>::VqBBVariable(ktNameSpace& scope) : VqBBVariableBase(kTypeOf<T>, scope) {
    rangeMin_.SetExpression(&scope, "");
    rangeMax_.SetExpression(&scope, "");
}

template <class T>
T VqBBVariable<T>::GetValue() const {
    const Complex value = variable_->GetValue();
    if constexpr (kTypeOf<T> == Type::kInteger)
        return ktTruncateToInt(value.real());
    else if constexpr (kTypeOf<T> == Type::kReal)
        return value.real();
    else
        return value;
}

template <class T>
void VqBBVariable<T>::SetRangeMin(const KTString& text) {
    if (ktSetFromStatement(rangeMin_, Trimmed(text), GetScope())) WarnOfNewBound();
}

template <class T>
void VqBBVariable<T>::SetRangeMax(const KTString& text) {
    if (ktSetFromStatement(rangeMax_, Trimmed(text), GetScope())) WarnOfNewBound();
}

template <class T>
bool VqBBVariable<T>::IsRangeValid() const {
    return rangeMin_.IsUndefined() || rangeMax_.IsUndefined() || IsAtMost(rangeMin_.GetValue(), rangeMax_.GetValue());
}

template <class T>
bool VqBBVariable<T>::IsInRange(T value) const {
    if (IsRangeValid()) return LiesBetween(value, rangeMin_, rangeMax_);
    wlprintf("BB variable \"%s\" has %s; range ignored\n", GetName().Chars(),
             kTypeOf<T> == Type::kComplex ? "invalid range" : "rangeMin > rangeMax");
    return true;
}

template <class T>
bool VqBBVariable<T>::IsInRange(T value, ktNameSpace& scope) const {
    return LiesBetween(value, ktParameter<T>(&scope, rangeMin_), ktParameter<T>(&scope, rangeMax_));
}

template <class T>
bool VqBBVariable<T>::IsDefaultInRange() const {
    // Without bounds the default is not evaluated: it may name variables that only a circuit will define.
    return (rangeMin_.IsUndefined() && rangeMax_.IsUndefined()) || IsInRange(GetValue());
}

// The record

template <class T>
struct VqBBVariable<T>::Lines {
    static constexpr ktRecordLine kDescription{"description", &VqBBVariable::description_};
    static constexpr ktRecordLine kUnits{"units", &VqBBVariable::units_};
    static constexpr ktRecordLine kDefault{"defaultValue", &TypedDefault<T>::value};
    static constexpr ktRecordLine kRange{"rangeMin rangeMax", &VqBBVariable::rangeMin_, &VqBBVariable::rangeMax_};
    static constexpr ktRecordLine kEditable{"isEditable", &VqBBVariable::editable_};  // since 1.1
};

template <class T>
void VqBBVariable<T>::WriteTB(TextBlock& block) const {
    TypedDefault<T> initial;
    initial.value.SetValueOrExpression(GetScope(), GetDefaultValue());

    block.StartWrite(SignatureOf(GetType()), GetName());
    WriteLines(block, *this, Lines::kDescription, Lines::kUnits);
    Lines::kDefault.Write(block, initial);
    WriteLines(block, *this, Lines::kRange, Lines::kEditable);
    block.EndWrite();
}

template <class T>
bool VqBBVariable<T>::ReadTB(TextBlock& block) {
    if (!block.CheckStartRead(SignatureOf(GetType()), false)) return false;
    const ktOlderRecord age(!block.IsVersion(SignatureOf(GetType())));
    SetName(block.getName());

    const auto readText = [&](const auto& line) {
        const KTString text = ktNextRecordLine(block);
        return Trimmed(text).starts_with('"') && line.ParseWhole(text, *this, nullptr);
    };
    if (!readText(Lines::kDescription) || !readText(Lines::kUnits))
        return ktRefuseLine("Invalid VqBBVariable description in line:\n   %s", block.getLastLine());

    TypedDefault<T> initial;
    if (!Lines::kDefault.Read(block, initial, GetScope()))
        return ktRefuseLine("Invalid VqBBVariable default value (expression) in line:\n   %s", block.getLastLine());
    variable_->SetValueOrExpression(initial.value.GetExactText());

    if (!Lines::kRange.Read(block, *this, GetScope()) ||
        !(block.IsBeforeVersion(1, 1) || Lines::kEditable.Read(block, *this)))
        return ktRefuseLine("Invalid VqBBVariable parameter in line:\n   %s", block.getLastLine());
    return ktCheckAllRead(block, block.getType());
}

template class VqBBVariable<int>;
template class VqBBVariable<double>;
template class VqBBVariable<Complex>;
