#pragma once

#include <complex>
#include <memory>
#include <type_traits>

#include "common/parameters/ktnamedvariable.h"
#include "common/text/ktstring.h"

class KTObject;

/// Markers that the access to published parameters passes in the place of a name space.
inline ktNameSpace* const kNoNameSpace = reinterpret_cast<ktNameSpace*>(1);
inline ktNameSpace* const kQueryNameSpace = reinterpret_cast<ktNameSpace*>(2);

/// False for null and for the markers.
inline bool IsNameSpace(const ktNameSpace* nameSpace) {
    return nameSpace && nameSpace != kNoNameSpace && nameSpace != kQueryNameSpace;
}

/// With kQueryNameSpace, `nameSpace` receives the object's name space. Anything else becomes the object's name space,
/// kNoNameSpace after being replaced by null.
void SetNameSpace(KTObject* object, ktNameSpace*& nameSpace);

/// A number (int, float, double or complex) that is a constant or an expression over the variables of a name space.
/// The name space must outlive the expression.
template <class T>
class ktParameter {
    static constexpr bool kIsComplex = !std::is_arithmetic_v<T>;

public:
    ktParameter() = default;
    ktParameter(T value) : value_(value) {}
    ktParameter(double value) requires kIsComplex : value_(value) {}
    ktParameter(const ktParameter& other) { *this = other; }
    ktParameter(ktParameter&&) noexcept = default;
    ktParameter(ktNameSpace* nameSpace, const ktParameter& other) { CopyFrom(nameSpace, other); }

    ktParameter& operator=(const ktParameter& other) {
        if (other.IsValue())
            SetValue(other.value_);
        else
            CopyFrom(other.GetNameSpace(), other);
        return *this;
    }
    ktParameter& operator=(ktParameter&&) noexcept = default;
    ktParameter& operator=(T value) {
        SetValue(value);
        return *this;
    }
    ktParameter& operator=(double value) requires kIsComplex { return *this = T(value); }

    /// An expression is re-created in `nameSpace`; with null or a marker the copy is its present value.
    void CopyFrom(ktNameSpace* nameSpace, const ktParameter& other);

    bool IsValue() const { return variable_ == nullptr; }
    /// True for an expression without text.
    bool IsUndefined() const;
    /// Null for a constant.
    ktNameSpace* GetNameSpace() const { return variable_ ? variable_->GetNameSpace() : nullptr; }

    T GetValue() const {
        if (IsValue()) [[likely]]
            return value_;
        return GetExpressionValue();
    }
    operator T() const { return GetValue(); }

    /// The expression, or the constant with eight digits.
    KTString GetExpression() const;
    /// The expression, or the constant without loss. Into statements it goes through Assign and Call.
    KTString GetExactText() const;
    /// Why the expression cannot be evaluated, so that it reads as 0; empty when it can. A blank cannot.
    KTString GetFault() const { return variable_ ? variable_->GetFault() : KTString(); }
    /// False when there is such a fault; then `error` gives it, with the parameter's name and its owner's.
    bool CheckEvaluates(TextView name, TextView owner) const;
    /// The value with eight digits; empty when undefined.
    KTString GetValueString() const;

    void SetValue(T value) {
        variable_.reset();
        value_ = value;
    }
    /// False, and no change, when the text is not a number.
    bool SetValue(const KTString& text);
    /// Does nothing without a name space.
    void SetExpression(ktNameSpace* nameSpace, const KTString& text);
    void SetValueOrExpression(ktNameSpace* nameSpace, const KTString& text);

    /// Equal constants, or expressions of equal text.
    bool ExpressionEquals(const ktParameter& other) const;
    bool ValueEquals(const ktParameter& other) const { return GetValue() == other.GetValue(); }
    bool operator==(const ktParameter& other) const { return ExpressionEquals(other); }
    bool operator==(T value) const { return GetValue() == value; }
    template <class Number>
    requires std::is_arithmetic_v<Number>
    bool operator==(Number value) const {
        using Common = std::conditional_t<std::is_integral_v<T>, double, T>;
        return static_cast<Common>(GetValue()) == static_cast<Common>(value);
    }

    /// Arithmetic leaves a constant. Dividing an int parameter by 0 is an error and changes nothing.
    ktParameter& operator+=(T value) { return *this = GetValue() + value; }
    ktParameter& operator-=(T value) { return *this = GetValue() - value; }
    ktParameter& operator*=(T value) { return *this = GetValue() * value; }
    ktParameter& operator/=(T value);

    /// The form for text blocks: the expression in double quotes, or the constant without loss.
    KTString Write() const;
    /// Reads what Write wrote from the front of `text`, and removes it there.
    bool Read(ktNameSpace* nameSpace, KTString& text);
    /// Reads a plain number from the front of `text`, and removes it there.
    static bool Read(T& value, KTString& text);

protected:
    T GetExpressionValue() const {
        if constexpr (std::is_same_v<T, double>)
            return variable_->GetValue().real();
        else
            return Convert(variable_->GetValue());
    }

private:
    static T Convert(std::complex<double> value);

    std::unique_ptr<ktNamedVariable> variable_;
    T value_{};
};
