#pragma once

#include <complex>
#include <vector>

#include "common/text/ktstring.h"

/// The arguments of a function call in a formula, counted from 0 in the order written.
template <class T>
struct ParListT {
    const T& operator[](int i) const { return first[i]; }
    const T* begin() const { return first; }
    const T* end() const { return first + count; }

    int count;
    const T* first;
};

/// A function that formulas may call. A body that fails reports through `error` and returns 0.
template <class T>
struct FuncDataEltT {
    using Body = T (*)(const ParListT<T>&);

    Body function;
    KTString name;
    int argumentCount;
};

/// The argument count of a function whose body checks the number of its arguments itself.
inline constexpr int kAnyArgumentCount = -1;

/// The functions and named constants that formulas may use. A new parser knows all the built-in ones.
template <class T>
class KTFuncParserT {
public:
    KTFuncParserT();

    /// Of several functions of one name the last is called.
    void RegisterFunction(typename FuncDataEltT<T>::Body function, const KTString& name, int argumentCount);
    /// Of several constants of one name the first is used.
    void RegisterConstant(const KTString& name, const T& value, const KTString& description);

    bool IsFunctionRegistered(const KTString& name) const;
    bool IsConstantRegistered(const KTString& name) const { return FindConstant(name) != nullptr; }

    const std::vector<FuncDataEltT<T>>& GetFunctions() const { return functions_; }
    /// Null when there is none.
    const T* FindConstant(const KTString& name) const;

    /// The parser of every expression that was not given another.
    static KTFuncParserT TheFuncParser;

private:
    struct Constant {
        KTString name;
        T value;
        KTString description;
    };

    std::vector<FuncDataEltT<T>> functions_;
    std::vector<Constant> constants_;
};

using ParListR = ParListT<double>;
using ParListC = ParListT<std::complex<double>>;
using FuncDataEltR = FuncDataEltT<double>;
using FuncDataEltC = FuncDataEltT<std::complex<double>>;
using KTFuncParserR = KTFuncParserT<double>;
using KTFuncParserC = KTFuncParserT<std::complex<double>>;

template <>
KTFuncParserR KTFuncParserR::TheFuncParser;
template <>
KTFuncParserC KTFuncParserC::TheFuncParser;
