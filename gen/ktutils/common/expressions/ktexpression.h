#pragma once

#include <complex>
#include <memory>

#include "common/containers/ktcontainers.h"
#include "common/expressions/ktexpressionparameter.h"
#include "common/expressions/ktfuncparser.h"
#include "common/text/ktstring.h"

class ktNameSpace;

namespace formula {
template <class T>
class Program;
}

/// A real or complex formula, compiled once and evaluated many times: declare the parameters, set the text, then
/// write new values into the parameters before each Evaluate and test `error` after it.
///
/// A name is a constant of the function parser, else a declared parameter, else a borrowed one, else a variable of
/// the name space.
template <class T>
class KTExpressionT {
public:
    using Parameter = KTParameterT<T>;

    KTExpressionT();
    /// A copy is not compiled. It has declared parameters of its own and shares what the source borrows.
    KTExpressionT(const KTExpressionT& other);
    KTExpressionT& operator=(const KTExpressionT& other);
    ~KTExpressionT();

    void setExpression(const KTString& text);
    const KTString& getExpression() const { return source_.text; }

    /// Appends to `paramList`; a scalar has the range 0 to -1. A compiled expression sees it only after Reset.
    void DeclareParam(const KTString& name, const KTString& description, int lo, int hi);

    /// Borrows positions lo to hi of `list` (hi <= 0: to its present end), which must outlive their use.
    void setNameSpace(const List<Parameter>& list, int lo, int hi);
    /// The borrowed list; there must be one.
    const List<Parameter>& getNameSpace() const { return *source_.borrowed; }

    /// May be null.
    void setNameSpace(ktNameSpace* nameSpace);
    ktNameSpace* getVariableNameSpace() const { return source_.nameSpace; }

    /// The parser must outlive the expression.
    void setFuncParser(const KTFuncParserT<T>& parser);

    /// On (as at first): an index outside a vector is an error. Off: such an element reads as 0.
    void EnableBoundsCheck(bool enable) { source_.checkBounds = enable; }

    /// Discards the compiled form; needed after parameters were added, removed or reallocated.
    void Reset();
    /// Failures go to `error`. Nothing is compiled while an error is pending.
    void Compile();
    bool IsCompiled() const { return program_ != nullptr; }

    /// Compiles first when needed. Failures go to `error`, and most give 0.
    T Evaluate();

    /// The declared parameters; the value of the k-th scalar is `paramList[k].values[0]`.
    List<Parameter> paramList;

private:
    struct Source {
        KTString text;
        const List<Parameter>* borrowed = nullptr;
        int borrowedLo = 1;
        int borrowedHi = 0;
        ktNameSpace* nameSpace = nullptr;
        const KTFuncParserT<T>* parser = nullptr;
        bool checkBounds = true;
    };

    Source source_;
    std::unique_ptr<formula::Program<T>> program_;
};

using KTExpressionR = KTExpressionT<double>;
using KTExpressionC = KTExpressionT<std::complex<double>>;
