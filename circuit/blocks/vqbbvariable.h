#pragma once

#include <complex>
#include <memory>

#include "common/parameters/ktparameter.h"

class TextBlock;

/// The definition of one variable of a building block: its name, default, allowed range and help texts.
class VqBBVariableBase {
public:
    /// The codes of statements.
    enum class Type : int { kInteger = 1, kReal = 2, kComplex = 3 };

    /// A variable without a name and with the default 0, entered in the name space. Null for an unknown type.
    static std::unique_ptr<VqBBVariableBase> Create(Type type, ktNameSpace& scope);
    /// The same for the type that the block holds, which is not read yet.
    static std::unique_ptr<VqBBVariableBase> CreateFor(const TextBlock& block, ktNameSpace& scope);
    virtual ~VqBBVariableBase() = default;

    Type GetType() const { return type_; }
    const char* GetTypeName() const;

    const KTString& GetName() const { return variable_->GetName(); }
    /// False, and no change, for a name that is invalid or taken.
    bool SetName(const KTString& name) { return variable_->SetName(name); }
    const KTString& GetDescription() const { return description_; }
    void SetDescription(const KTString& text) { description_ = text; }
    const KTString& GetUnits() const { return units_; }
    void SetUnits(const KTString& text) { units_ = text; }
    /// Whether each reference to the block has a value of its own.
    bool IsEditable() const { return editable_; }
    void SetEditable(bool editable) { editable_ = editable; }

    // Default and bounds are numbers or expressions; an empty bound is none. What does not fit together is taken
    // all the same, with a warning, since the next edit may mend it.

    const KTString& GetDefaultValue() const { return variable_->GetExpression(); }
    void SetDefaultValue(const KTString& text);
    virtual KTString GetRangeMin() const = 0;
    virtual KTString GetRangeMax() const = 0;
    virtual void SetRangeMin(const KTString& text) = 0;
    virtual void SetRangeMax(const KTString& text) = 0;

    /// False when the minimum lies above the maximum.
    virtual bool IsRangeValid() const = 0;
    virtual bool IsDefaultInRange() const = 0;
    void WarnIfDefaultIsOutOfRange() const;

    virtual bool ReadTB(TextBlock& block) = 0;
    virtual void WriteTB(TextBlock& block) const = 0;

protected:
    VqBBVariableBase(Type type, ktNameSpace& scope);

    ktNameSpace* GetScope() const { return variable_->GetNameSpace(); }
    void WarnOfNewBound() const;

    std::unique_ptr<ktNamedVariable> variable_;  ///< holds name and default
    KTString description_;
    KTString units_;
    bool editable_ = true;

private:
    Type type_;
};

/// For int, double and complex values. Complex values are compared with their bounds part by part.
template <class T>
class VqBBVariable final : public VqBBVariableBase {
public:
    explicit VqBBVariable(ktNameSpace& scope);

    /// The value of the default.
    T GetValue() const;
    /// An invalid range admits everything, with a warning.
    bool IsInRange(T value) const;
    /// Evaluates the bounds in the name space of a reference, where they may depend on its other variables.
    bool IsInRange(T value, ktNameSpace& scope) const;

    KTString GetRangeMin() const override { return rangeMin_.GetExactText(); }
    KTString GetRangeMax() const override { return rangeMax_.GetExactText(); }
    void SetRangeMin(const KTString& text) override;
    void SetRangeMax(const KTString& text) override;
    bool IsRangeValid() const override;
    bool IsDefaultInRange() const override;

    bool ReadTB(TextBlock& block) override;
    void WriteTB(TextBlock& block) const override;

private:
    struct Lines;

    ktParameter<T> rangeMin_;
    ktParameter<T> rangeMax_;
};

extern template class VqBBVariable<int>;
extern template class VqBBVariable<double>;
extern template class VqBBVariable<std::complex<double>>;
