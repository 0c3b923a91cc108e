/*
 * Turns the text of a formula into a Program. The text loses its blanks, Translate splits it into
 * elements in which operands come before their operator, and Compiler goes through these once,
 * binding names and appending instructions. While it does so, `operands_` mirrors the values that
 * the code will have on its stack, which lets an operation find, shorten or join the code of its
 * operands. The body of a sum or product is compiled by the same route into a program of its own.
 * A failure at any level goes to `error` and gives a null pointer.
 */
#include "common/expressions/compiler.h"

#include <algorithm>
#include <optional>
#include <string>

#include "common/errors/kterror.h"
#include "common/expressions/builtinfunctions.h"
#include "common/expressions/translator.h"
#include "common/numbers/ktnumeric.h"
#include "common/text/excerpt.h"
#include "common/text/numbertext.h"

namespace formula {
namespace {

/// The forms of an arithmetic operation, by where its other operand is.
struct Arithmetic {
    Op onStack;
    Op rightInMemory;
    Op leftInMemory;
};
constexpr Arithmetic kAddition{Op::kAdd, Op::kAddValue, Op::kAddValue};
// Order matters for subtraction and division, so they need separate forms for a right and a left
// operand in memory. Addition and multiplication use one form for both.
constexpr Arithmetic kSubtraction{Op::kSubtract, Op::kSubtractValue, Op::kSubtractFromValue};
constexpr Arithmetic kMultiplication{Op::kMultiply, Op::kMultiplyValue, Op::kMultiplyValue};
constexpr Arithmetic kDivision{Op::kDivide, Op::kDivideByValue, Op::kDivideValue};

template <class T>
std::optional<T> NumberOf(std::string_view token) {
    const auto number = ScanDecimal(token, ExponentLetters::eOrD);
    if (!number) return std::nullopt;
    // What follows the digits decides. "2.5" is a number in both kinds of formula, and "2.5j" is
    // 0+2.5j in a complex one. With any other ending the token is no number, and AddToken goes on
    // to look it up as a name.
    const std::string_view suffix = token.substr(number->length);
    if (suffix.empty()) return number->value;
    if constexpr (std::is_same_v<T, Complex>)
        if (suffix == "j") return Complex(0, number->value);
    return std::nullopt;
}

// Returns false so that a caller can report and fail in one statement.
bool Refuse(const char* before, std::string_view name, const char* after = "") {
    error.set("%s \"%s\"%s\n", before, Excerpt(name).Chars(), after);
    return false;
}

}  // namespace

/// Binds the names of a translated formula and writes its instructions.
template <class T>
class Compiler {
public:
    static std::unique_ptr<Program<T>> Compile(std::string_view text, int nesting, const Environment<T>& environment) {
        const auto elements = Translate(text, nesting);
        if (!elements) return nullptr;
        Compiler compiler(environment);
        for (const Element& element : *elements)
            if (!compiler.Add(element)) return nullptr;
        compiler.code_.push_back(Op::kReturn);
        // The member must be moved explicitly. On the failing paths above it stays in the
        // compiler, which destroys the unfinished program.
        return std::move(compiler.program_);
    }

private:
    using Instruction = typename Program<T>::Instruction;

    /// A value that the code so far leaves behind.
    struct Operand {
        std::size_t start;  ///< Its first instruction.
        // Set only by EmitConstant. A parameter does not count, because its value may change
        // between two runs.
        bool isConstant = false;
    };

    explicit Compiler(const Environment<T>& environment) : environment_(environment) {}

    bool Add(const Element& element) {
        switch (element.kind) {
            case Element::kToken: return AddToken(element.name);
            case Element::kVectorElement: return AddVectorElement(element.name);
            case Element::kCall: return AddCall(element.name, element.argumentCount);
            case Element::kSum:
            case Element::kProduct: return AddSeries(element);
            case Element::kAdd: EmitArithmetic(kAddition); break;
            case Element::kSubtract: EmitArithmetic(kSubtraction); break;
            case Element::kMultiply: EmitArithmetic(kMultiplication); break;
            case Element::kDivide: EmitArithmetic(kDivision); break;
            case Element::kPlusSign: break;
            case Element::kMinusSign: Emit(Op::kNegate, 1); break;
            // The skip becomes part of the condition's operand, and the one after the first branch
            // part of that branch. Their distances are not known yet; JoinBranches fills them in.
            case Element::kAfterCondition: Emit(Op::kSkipIfZero, 1); break;
            case Element::kAfterFirstBranch: Emit(Op::kSkip, 1); break;
            case Element::kAfterSecondBranch: JoinBranches(); break;
            case Element::kEqual: Emit(Op::kEqual, 2); break;
            case Element::kNotEqual: Emit(Op::kNotEqual, 2); break;
            case Element::kLess: Emit(Op::kLess, 2); break;
            case Element::kLessOrEqual: Emit(Op::kLessOrEqual, 2); break;
            case Element::kGreater: Emit(Op::kGreater, 2); break;
            case Element::kGreaterOrEqual: Emit(Op::kGreaterOrEqual, 2); break;
        }
        return true;
    }

    // Binding

    const Binding<T>* FindBinding(std::string_view name) const {
        // The first match wins, so the order of the bindings decides which of two equal names is
        // seen.
        const auto found = std::ranges::find(environment_.bindings, name, &Binding<T>::name);
        return found == environment_.bindings.end() ? nullptr : &*found;
    }

    bool AddToken(std::string_view token) {
        if (const std::optional<T> number = NumberOf<T>(token)) {
            EmitConstant(*number);
        } else if (const T* constant = environment_.parser->FindConstant(token)) {
            EmitConstant(*constant);
        } else if (const Binding<T>* binding = FindBinding(token)) {
            // A bare name means index 0. A scalar is bound with the range 0 to 0 and passes; a
            // vector from 1 to 3 is refused, and one from -2 to 2 reads its third value, `first` +
            // 2.
            if (binding->lo > 0 || binding->hi < 0) return Refuse("variable", token, " needs an index");
            // The instruction holds the address of the value and not the value, so new parameter
            // values take effect without compiling again. The array must stay where it is as long
            // as the program is used.
            Emit({Op::kLoad, binding->first - binding->lo}, 0);
        } else if (environment_.nameSpace) {
            // The instruction refers to this entry by its address, so entries must not move when
            // others are added. The same holds for the vectors, constants and series.
            program_->variables_.push_front({token, environment_.nameSpace});
            Emit(&program_->variables_.front(), 0);
        } else {
            return Refuse("undefined variable", token);
        }
        return true;
    }

    bool AddVectorElement(std::string_view name) {
        const Binding<T>* binding = FindBinding(name);
        if (!binding) return Refuse("undefined variable", name);
        if (!binding->isVector) return Refuse("variable", name, " is not a vector");
        program_->vectors_.push_front({name, binding->first, binding->lo, binding->hi});
        // The index is the one operand, and the element takes its place on the stack.
        Emit(&program_->vectors_.front(), 1);
        return true;
    }

    bool AddCall(std::string_view name, int argumentCount) {
        typename FuncDataEltT<T>::Body function = nullptr;
        // The search does not stop at a match, so a later registration of a name replaces an
        // earlier one. A negative count in the entry accepts any number of arguments.
        for (const FuncDataEltT<T>& registered : environment_.parser->GetFunctions()) {
            if (registered.name != name) continue;
            if (registered.argumentCount >= 0 && registered.argumentCount != argumentCount)
                return Refuse("wrong number of arguments in function", name);
            function = registered.function;
        }
        if (!function) return Refuse("undefined function", name);

        // A constant operand is exactly one load at the end of the code, so its value can be read
        // there and the load removed. For x**2 the code "load x, load 2" becomes "load x, square".
        // Two operands are still merged, as `operands_` has an entry for the 2.
        if (function == &Power<T> && argumentCount == 2 && operands_.back().isConstant && *code_.back().value == 2.0) {
            code_.pop_back();
            Emit(Op::kSquare, 2);
        } else {
            Emit({function, argumentCount}, argumentCount);
        }
        return true;
    }

    /// The body sees its index, the parameters and the built-in functions and constants, but no name space.
    bool AddSeries(const Element& element) {
        program_->series_.push_front({element.kind == Element::kProduct});
        auto& series = program_->series_.front();
        Environment<T> inner{.bindings = environment_.bindings};
        // In front of the other bindings the index hides a parameter or an outer index of the same
        // name. The body reads it through its address in `series`, which must therefore stay in
        // place.
        inner.bindings.insert(inner.bindings.begin(), {element.name, &series.index, 0, 0, false});
        series.body = Compile(element.body, element.nesting, inner);
        Emit(&series, 2);
        return series.body != nullptr;
    }

    // Writing instructions

    /// Appends an instruction that makes one value of the last `operandCount`.
    void Emit(const Instruction& instruction, int operandCount) {
        // Merge must come first: for an instruction without operands it takes the present end of
        // the code as the start of the new value.
        Merge(operandCount);
        code_.push_back(instruction);
    }

    void Merge(int operandCount) {
        const std::size_t first = operands_.size() - operandCount;
        // The new value starts where the first of its operands did, so its range covers all the
        // code that computes it.
        const std::size_t start = operandCount > 0 ? operands_[first].start : code_.size();
        operands_.resize(first);
        operands_.push_back({start});
        program_->stackSize_ = std::max(program_->stackSize_, operands_.size() + 1);
    }

    void EmitConstant(const T& value) {
        // The program keeps its own copy, so a constant of the parser is fixed at the time of
        // compiling.
        program_->constants_.push_front(value);
        Emit({Op::kLoad, &program_->constants_.front()}, 0);
        // Must follow Emit, which has just pushed a fresh operand with the flag off.
        operands_.back().isConstant = true;
    }

    /// An operand that is a mere load becomes part of the operation.
    void EmitArithmetic(const Arithmetic& forms) {
        const std::size_t left = operands_.end()[-2].start;
        const std::size_t right = operands_.back().start;
        // The right operand is tried first; if both are loads, the left one stays as the value to
        // work on. "a-b" becomes "load a, subtract value b". In "a-b*c" only the left is a mere
        // load, which gives "load b, multiply by value c, subtract from value a".
        if (IsMereLoad(right, code_.size()))
            Emit({forms.rightInMemory, TakeLoad(right)}, 2);
        else if (IsMereLoad(left, right))
            Emit({forms.leftInMemory, TakeLoad(left)}, 2);
        else
            Emit(forms.onStack, 2);
    }

    bool IsMereLoad(std::size_t start, std::size_t end) const {
        return end == start + 1 && code_[start].op == Op::kLoad;
    }

    const T* TakeLoad(std::size_t position) {
        const T* value = code_[position].value;
        // The code behind the load moves up by one. Skips inside it stay correct because they hold
        // distances and not positions.
        code_.erase(code_.begin() + position);
        return value;
    }

    /// The condition ends by skipping the first branch, and that by skipping the second.
    void JoinBranches() {
        const std::size_t first = operands_.end()[-2].start;
        const std::size_t second = operands_.back().start;
        // For if(c,a,b) the code is: load c, skip if zero, load a, skip, load b. The branches
        // start at 2 and 4, so the first skip gets 4 - 2 = 2, which also passes over the second
        // skip, and the second gets 5 - 4 = 1.
        code_[first - 1].count = static_cast<int>(second - first);
        code_[second - 1].count = static_cast<int>(code_.size() - second);
        // Condition and branches count as one value from here on, and no instruction is needed for
        // that.
        Merge(3);
    }

    const Environment<T>& environment_;
    std::unique_ptr<Program<T>> program_ = std::make_unique<Program<T>>();
    // Refers into `program_`, so it must be declared after it: members are initialised in the
    // order of declaration.
    std::vector<Instruction>& code_ = program_->code_;
    std::vector<Operand> operands_;
};

std::string WithoutBlanks(std::string_view text) {
    std::string compact(text);
    std::erase_if(compact, [](char c) { return c == ' ' || c == '\t' || c == '\n'; });
    return compact;
}

template <class T>
std::unique_ptr<Program<T>> Compile(std::string_view text, const Environment<T>& environment) {
    // The stripped text lives only until this call returns, so the program must not keep views
    // into it.
    return Compiler<T>::Compile(WithoutBlanks(text), 0, environment);
}

template std::unique_ptr<Program<double>> Compile(std::string_view, const Environment<double>&);
template std::unique_ptr<Program<Complex>> Compile(std::string_view, const Environment<Complex>&);

}  // namespace formula
