/*
 * Keeps the functions and constants that formulas can name, in two lists that registering extends
 * at the end and lookups scan from the front. A new parser starts with the built-in functions and
 * _PI. Registering does not check for an existing name, so duplicates stay side by side.
 */
#include "common/expressions/ktfuncparser.h"

#include <algorithm>
#include <numbers>

#include "common/expressions/builtinfunctions.h"

template <class T>
KTFuncParserT<T>::KTFuncParserT() : functions_(formula::BuiltInFunctions<T>()) {
    RegisterConstant("_PI", std::numbers::pi, "");
}

template <class T>
void KTFuncParserT<T>::RegisterFunction(typename FuncDataEltT<T>::Body function, const KTString& name,
                                        int argumentCount) {
    functions_.push_back({function, name, argumentCount});
}

template <class T>
void KTFuncParserT<T>::RegisterConstant(const KTString& name, const T& value, const KTString& description) {
    constants_.push_back({name, value, description});
}

template <class T>
bool KTFuncParserT<T>::IsFunctionRegistered(const KTString& name) const {
    return std::ranges::find(functions_, name, &FuncDataEltT<T>::name) != functions_.end();
}

template <class T>
const T* KTFuncParserT<T>::FindConstant(const KTString& name) const {
    const auto found = std::ranges::find(constants_, name, &Constant::name);
    // The pointer leads into constants_, so registering another constant may invalidate it.
    return found == constants_.end() ? nullptr : &found->value;
}

template class KTFuncParserT<double>;
template class KTFuncParserT<std::complex<double>>;
