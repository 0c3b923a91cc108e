#pragma once

#include <cstdint>
#include <forward_list>
#include <memory>
#include <vector>

#include "common/expressions/ktfuncparser.h"
#include "common/text/ktstring.h"

class ktNamedVariable;
class ktNameSpace;

namespace formula {

template <class T>
class Compiler;

/// The operations of a machine whose newest value is in a register, with the older ones on a stack below it.
/// Arithmetic takes its other operand from the stack or, which saves most pushes, straight from memory.
enum class Op : std::uint8_t {
    kLoad,
    kLoadVariable,
    kElement,
    kAdd,
    kSubtract,
    kMultiply,
    kDivide,
    kAddValue,
    kSubtractValue,
    kMultiplyValue,
    kDivideByValue,
    kSubtractFromValue,
    kDivideValue,
    kNegate,
    kSquare,
    kCall,
    kSeries,
    kEqual,
    kNotEqual,
    kLess,
    kLessOrEqual,
    kGreater,
    kGreaterOrEqual,
    kSkipIfZero,
    kSkip,
    kReturn,
};

/// A compiled formula. It points into the parameters that it was compiled with.
template <class T>
class Program {
public:
    /// Failures go to `error`.
    T Run(bool checkBounds) const;

private:
    friend class Compiler<T>;

    /// A vector parameter.
    struct Vector {
        KTString name;
        const T* first;
        int lo;
        int hi;
    };

    /// A name in a name space, and what it was last found to mean.
    struct Variable {
        KTString name;
        const ktNameSpace* nameSpace;
        mutable const ktNamedVariable* found = nullptr;
        mutable std::uint64_t namesVersion = 0;
    };

    /// A sum or product.
    struct Series {
        bool isProduct;
        mutable T index{};
        std::unique_ptr<Program> body = nullptr;
    };

    struct Instruction {
        Instruction(Op op) : op(op) {}
        Instruction(Op op, const T* value) : op(op), value(value) {}
        Instruction(typename FuncDataEltT<T>::Body function, int argumentCount)
            : op(Op::kCall), count(argumentCount), function(function) {}
        Instruction(const Vector* vector) : op(Op::kElement), vector(vector) {}
        Instruction(const Variable* variable) : op(Op::kLoadVariable), variable(variable) {}
        Instruction(const Series* series) : op(Op::kSeries), series(series) {}

        Op op;
        int count = 0;  ///< Arguments of a call, or instructions to skip.
        union {
            const T* value = nullptr;
            typename FuncDataEltT<T>::Body function;
            const Vector* vector;
            const Variable* variable;
            const Series* series;
        };
    };

    T Execute(T* stack, bool checkBounds) const;
    static bool ReadVariable(const Variable& variable, T& value);
    static bool ReadElement(const Vector& vector, T index, bool checkBounds, T& value);
    static bool RunSeries(const Series& series, T from, T to, T& value);

    std::vector<Instruction> code_;
    std::size_t stackSize_ = 0;

    // What the instructions point to.
    std::forward_list<T> constants_;
    std::forward_list<Vector> vectors_;
    std::forward_list<Variable> variables_;
    std::forward_list<Series> series_;
};

}  // namespace formula
