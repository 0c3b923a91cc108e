#pragma once

#include <complex>
#include <cstdint>
#include <limits>
#include <memory>

#include "common/text/ascii.h"
#include "common/text/ktstring.h"

class CheckSum;
class ktNameSpace;

/// A variable of a name space: a complex value, or an expression over other variables that is evaluated on demand.
/// Circular definitions, undefined names and failed evaluations are printed as warnings and never touch `error`.
class ktNamedVariable {
public:
    enum Flags {
        kUnregistered = 1,  ///< Sees the name space but is not in it, and belongs to its creator.
        kTemporary = 2,     ///< Has the given index but is not entered; belongs to its creator.
        kNotProperty = 4,   ///< Its changes raise no events.
    };
    enum CheckSumMode { kRealParts = 0, kComplexValues = 1 };

    /// The value 0, without a name. Unless the flags say otherwise the variable enters the name space, which deletes
    /// it at its own end if nobody has before: create it with `new`.
    explicit ktNamedVariable(ktNameSpace* nameSpace, int flags = 0, int index = -1);
    ktNamedVariable(const ktNamedVariable&) = delete;
    ktNamedVariable& operator=(const ktNamedVariable&) = delete;
    ~ktNamedVariable();

    /// False, and no change, for a name that is neither empty nor valid and unique.
    bool SetName(const KTString& name);
    const KTString& GetName() const { return name_; }

    /// A letter, then letters, digits or '_', and not the name of a built-in function or constant.
    static bool IsNameValid(const KTString& name);
    /// Parent scopes are not searched.
    bool IsNameUnique(const KTString& name) const;
    /// Every character beyond ASCII counts as a letter.
    static bool IsStartCharacter(char c) { return IsNameLetter(c); }
    static bool IsContinuationCharacter(char c) { return IsStartCharacter(c) || IsAsciiDigit(c) || c == '_'; }

    void SetValue(std::complex<double> value);
    void SetValue(double value) { SetValue(std::complex<double>(value)); }
    /// False, and no change, when the text is not a number.
    bool SetValue(const KTString& text);
    void SetExpression(const KTString& text);
    void SetValueOrExpression(const KTString& text);
    bool IsValue() const { return formula_ == nullptr; }

    std::complex<double> GetValue() const {
        if (!IsCurrent()) [[unlikely]]
            Refresh();
        return value_;
    }
    /// The expression, or a text of the value that reads back exactly.
    const KTString& GetExpression() const;
    /// The value for display, with eight digits.
    KTString GetValueString() const;
    /// Why the expression, or one that it uses, cannot be evaluated; empty when it can, and for a parameter without
    /// text, which is undefined on purpose. A variable without text is a fault.
    KTString GetFault() const;

    /// Appends the value, or the expression's text and the values it uses.
    void AppendCheckSum(CheckSum& sum, int mode = kRealParts) const;

    ktNameSpace* GetNameSpace() const { return nameSpace_; }
    /// The 0-based position in the name space; -1 for an unregistered variable.
    int GetNameSpaceIndex() const { return index_; }
    bool IsTemporary() const { return temporary_; }
    bool IsProperty() const { return property_; }

    /// A mark for loaders, which create all variables before they read anything else.
    void SetPreloaded() { preloaded_ = true; }
    void ResetPreloaded() { preloaded_ = false; }
    bool IsPreloaded() const { return preloaded_; }

private:
    friend class ktNameSpace;
    friend class ktNameSpaceSnapshot;
    class Formula;

    static constexpr std::uint64_t kForever = std::numeric_limits<std::uint64_t>::max();

    bool IsCurrent() const { return validUntil_ >= clock_; }
    void Refresh() const;
    bool IsAnnounced() const { return property_ && !temporary_ && index_ >= 0; }
    void WillChange();
    void Changed();

    /// Ticks at every change of any name space of the process.
    static inline std::uint64_t clock_ = 1;

    mutable std::uint64_t validUntil_ = kForever;
    mutable std::complex<double> value_;
    std::unique_ptr<Formula> formula_;
    ktNameSpace* nameSpace_;
    std::uint64_t changedAt_ = 0;
    KTString name_;
    mutable KTString text_;
    int index_ = -1;
    bool temporary_;
    bool property_;
    bool preloaded_ = false;
};
