#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "common/expressions/ktexpressionparameter.h"
#include "common/expressions/program.h"

namespace formula {

/// A parameter or index variable as a formula sees it: the values of the indices lo to hi.
template <class T>
struct Binding {
    std::string_view name;
    const T* first;
    int lo;
    int hi;
    bool isVector;
};

/// What the names of a formula may mean, in the order in which they are looked for.
template <class T>
struct Environment {
    void Add(const KTParameterT<T>& parameter) {
        const int hi = std::min(std::max(parameter.lo, parameter.hi), parameter.lo + (parameter.values.get_dim() - 1));
        bindings.push_back({parameter.name, parameter.values.begin(), parameter.lo, hi, parameter.lo <= parameter.hi});
    }

    const KTFuncParserT<T>* parser = &KTFuncParserT<T>::TheFuncParser;
    std::vector<Binding<T>> bindings;
    const ktNameSpace* nameSpace = nullptr;
};

/// The text as the compiler reads it: blanks, tabs and line feeds separate nothing.
std::string WithoutBlanks(std::string_view text);

/// Null after a failure, which goes to `error`.
template <class T>
std::unique_ptr<Program<T>> Compile(std::string_view text, const Environment<T>& environment);

}  // namespace formula
