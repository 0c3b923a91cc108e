/*
 * Keeps the source of a formula and compiles it when it is first evaluated. Each setter here that
 * changes the source discards the program, and Evaluate builds it again from the text, the
 * parameters and the name space. The program reads parameter values through their addresses, so it
 * belongs to this object's own lists and is never copied.
 */
#include "common/expressions/ktexpression.h"

#include <cmath>

#include "common/errors/kterror.h"
#include "common/expressions/compiler.h"

namespace {

[[gnu::cold]] void ReportNoNumber() {
    // An earlier error stays, as it may be what led to the missing number.
    if (error) return;
    error.set("Math error!\n");
    // Comes after `set`, which turns a code of 0 into the general one.
    error.code = kErrorArithmetic;
}

}  // namespace

template <class T>
KTExpressionT<T>::KTExpressionT() = default;

template <class T>
KTExpressionT<T>::KTExpressionT(const KTExpressionT& other) : paramList(other.paramList), source_(other.source_) {}

template <class T>
KTExpressionT<T>& KTExpressionT<T>::operator=(const KTExpressionT& other) {
    if (this == &other) return *this;
    Reset();
    // A new list, because arrays that are overwritten in place would keep their old bounds.
    paramList = List<Parameter>(other.paramList);
    source_ = other.source_;
    return *this;
}

template <class T>
KTExpressionT<T>::~KTExpressionT() = default;

template <class T>
void KTExpressionT<T>::setExpression(const KTString& text) {
    source_.text = text;
    Reset();
}

template <class T>
void KTExpressionT<T>::DeclareParam(const KTString& name, const KTString& description, int lo, int hi) {
    paramList.append(Parameter(name, description, lo, hi));
}

template <class T>
void KTExpressionT<T>::setNameSpace(const List<Parameter>& list, int lo, int hi) {
    source_.borrowed = &list;
    source_.borrowedLo = lo;
    // The end is fixed now; parameters appended to the list later are not seen.
    source_.borrowedHi = hi > 0 ? hi : list.size();
    Reset();
}

template <class T>
void KTExpressionT<T>::setNameSpace(ktNameSpace* nameSpace) {
    source_.nameSpace = nameSpace;
    Reset();
}

template <class T>
void KTExpressionT<T>::setFuncParser(const KTFuncParserT<T>& parser) {
    source_.parser = &parser;
    Reset();
}

template <class T>
void KTExpressionT<T>::Reset() {
    program_.reset();
}

template <class T>
void KTExpressionT<T>::Compile() {
    // The old program goes even when a pending error then prevents a new one.
    Reset();
    if (error) return;

    formula::Environment<T> environment;
    if (source_.parser) environment.parser = source_.parser;
    // Declared parameters are added before borrowed ones and so win when names are equal.
    for (const Parameter& parameter : paramList) environment.Add(parameter);
    // With the initial range 1 to 0 the loop does not run, so the null `borrowed` is not touched.
    for (int i = source_.borrowedLo; i <= source_.borrowedHi; ++i) environment.Add((*source_.borrowed)[i]);
    environment.nameSpace = source_.nameSpace;
    program_ = formula::Compile(source_.text.View(), environment);
}

template <class T>
T KTExpressionT<T>::Evaluate() {
    if (!program_) [[unlikely]] {
        // After a failed compilation there is still no program, so the next call tries again.
        Compile();
        if (!program_) return 0;
    }
    const T value = program_->Run(source_.checkBounds);
    // Only NaN is reported; an infinite result is returned without an error.
    if (std::isnan(std::real(value)) || std::isnan(std::imag(value))) ReportNoNumber();
    return value;
}

template class KTExpressionT<double>;
template class KTExpressionT<std::complex<double>>;
