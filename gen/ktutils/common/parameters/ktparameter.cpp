/*
 * Holds a parameter as a constant in value_ or as an expression in variable_, and whether
 * variable_ is set decides which of them counts. SetValue drops the variable, and SetExpression
 * creates one that is bound to a name space but not entered there. Write and Read carry either
 * form through text, where double quotes mark an expression.
 */
#include "common/parameters/ktparameter.h"

#include "common/errors/kterror.h"
#include "common/numbers/ktnumeric.h"
#include "common/objects/ktobject.h"
#include "common/text/ascii.h"
#include "common/text/numbertext.h"

namespace {

/// Removes the characters that a number may consist of from the front of the text, and returns them.
KTString TakeNumberCharacters(KTString& text) {
    const KTString number = text.View().substr(0, text.View().find_first_not_of("0123456789+-.Ee"));
    text.Del(0, number.Length());
    return number;
}

/// A line end or a double quote in the expression would derail the reader of all that follows it. A formula means
/// the same with blanks for its line feeds, and one with quotes of either kind means nothing.
KTString Quoted(KTString expression) {
    expression.GSub('\n', " ");
    expression.GSub('\r', " ");
    expression.GSub('"', "'");
    return '"' + expression + '"';
}

}  // namespace

void SetNameSpace(KTObject* object, ktNameSpace*& nameSpace) {
    if (nameSpace == kQueryNameSpace) {
        nameSpace = object->GetNameSpace();
        return;
    }
    if (nameSpace == kNoNameSpace) nameSpace = nullptr;
    object->SetNameSpace(nameSpace);
}

template <class T>
void ktParameter<T>::CopyFrom(ktNameSpace* nameSpace, const ktParameter& other) {
    // A copy onto itself changes nothing, not even the name space. Without this test,
    // SetExpression could replace the very variable whose text it has been given by reference.
    if (this == &other) return;
    if (other.IsValue() || !IsNameSpace(nameSpace)) return SetValue(other.GetValue());
    SetExpression(nameSpace, other.variable_->GetExpression());
    value_ = other.value_;
}

template <class T>
bool ktParameter<T>::IsUndefined() const {
    return variable_ && Trimmed(variable_->GetExpression()).empty();
}

template <class T>
KTString ktParameter<T>::GetExpression() const {
    return variable_ ? variable_->GetExpression() : ktNumberToString(value_);
}

template <class T>
KTString ktParameter<T>::GetExactText() const {
    if (variable_) return variable_->GetExpression();
    if constexpr (kIsComplex)
        return "(" + LosslessText(value_.real(), "%.8g") + ", " + LosslessText(value_.imag(), "%.8g") + ")";
    else if constexpr (std::is_integral_v<T>)
        return numtoA(value_);
    else
        return LosslessText(value_, "%.8g");
}

template <class T>
bool ktParameter<T>::CheckEvaluates(TextView name, TextView owner) const {
    const KTString fault = GetFault();
    if (fault.Empty()) return true;
    // A TextView need not end in a zero character, which %s relies on, hence the conversions to
    // KTString.
    error.set("%s of \"%s\": %s\n", KTString(name).Chars(), KTString(owner).Chars(), fault.Chars());
    return false;
}

template <class T>
KTString ktParameter<T>::GetValueString() const {
    return IsUndefined() ? KTString("") : ktNumberToString(GetValue());
}

template <class T>
bool ktParameter<T>::SetValue(const KTString& text) {
    T value;
    if (!ktStringToNumber(text, value)) return false;
    SetValue(value);
    return true;
}

template <class T>
void ktParameter<T>::SetExpression(ktNameSpace* nameSpace, const KTString& text) {
    if (!IsNameSpace(nameSpace)) return;
    // A variable keeps the name space it was created with, so another one needs a new variable. A
    // constant reports null here and therefore gets one too; within the same name space the
    // existing variable just takes the new text.
    if (GetNameSpace() != nameSpace)
        variable_ = std::make_unique<ktNamedVariable>(nameSpace, ktNamedVariable::kUnregistered);
    variable_->SetExpression(text);
}

template <class T>
void ktParameter<T>::SetValueOrExpression(ktNameSpace* nameSpace, const KTString& text) {
    // The number is tried first, so "2.5" becomes a constant and "2*a" an expression. Without a
    // name space, a text that is not a number leaves the parameter as it was.
    if (!SetValue(text)) SetExpression(nameSpace, text);
}

template <class T>
bool ktParameter<T>::ExpressionEquals(const ktParameter& other) const {
    if (IsValue() != other.IsValue()) return false;
    // Texts are compared as they stand: "a+b" differs from "a + b", and equal texts match even
    // when their name spaces differ.
    return IsValue() ? value_ == other.value_ : variable_->GetExpression() == other.variable_->GetExpression();
}

template <class T>
ktParameter<T>& ktParameter<T>::operator/=(T value) {
    if constexpr (std::is_integral_v<T>) {
        if (value == 0) {
            error.set("division by zero");
            return *this;
        }
        // Not an integer division, which faults for the smallest int over -1.
        return *this = ktTruncateToInt(static_cast<double>(GetValue()) / value);
    } else {
        // Zero is not refused for these types; the result is then infinite or not a number, which
        // Write puts in quotes.
        return *this = GetValue() / value;
    }
}

template <class T>
KTString ktParameter<T>::Write() const {
    if (variable_) return Quoted(variable_->GetExpression());
    // A bare "inf" or "nan" would make the whole block unreadable; as an expression it only draws a warning.
    const bool isFinite = std::isfinite(std::real(value_)) && std::isfinite(std::imag(value_));
    return isFinite ? ktWriteNumber(value_) : Quoted(ktWriteNumber(value_));
}

template <class T>
bool ktParameter<T>::Read(ktNameSpace* nameSpace, KTString& text) {
    text = WithoutLeadingSpace(text);
    if (text.View().starts_with('"')) {
        // Quoted leaves no double quote inside an expression, so the next one closes it. From
        // "a*2" with its quotes, closing is 4, the expression is the 3 characters from position 1,
        // and 5 characters are removed.
        const int closing = text.Index('"', 1);
        if (closing < 0) return false;
        SetExpression(nameSpace, text.View().substr(1, closing - 1));
        text.Del(0, closing + 1);
        return true;
    }
    if (text.View().starts_with('(')) {
        const int closing = text.Index(')');
        if (closing < 0 || !SetValue(KTString(text.Through(closing)))) return false;
        text.Del(0, closing + 1);
        return true;
    }
    // The characters are removed before the conversion decides, so a failed read has consumed
    // them, unlike the two failures above.
    return SetValue(TakeNumberCharacters(text));
}

template <class T>
bool ktParameter<T>::Read(T& value, KTString& text) {
    text = WithoutLeadingSpace(text);
    return ktStringToNumber(TakeNumberCharacters(text), value);
}

template <class T>
T ktParameter<T>::Convert(Complex value) {
    T converted;
    ktComplexToNumber(value, converted);
    return converted;
}

// The member templates are defined in this source file, so a further number type needs its own
// instantiation here to link.
template class ktParameter<int>;
template class ktParameter<float>;
template class ktParameter<double>;
template class ktParameter<Complex>;
