// Formulas against muparser, and parameters against a plain double.

#include <benchmark/benchmark.h>
#include <muParser.h>

#include <array>

#include "common/expressions/ktexpression.h"
#include "common/parameters/ktnamespace.h"
#include "common/parameters/ktparameter.h"

namespace {

// Compares evaluating a formula in KTExpressionR with muparser, and reading a ktParameter with
// reading a double. The first pair keeps the formula and nudges x before each evaluation. Scope
// holds named variables for the parameters' formulas: SetAndRead changes one before each read,
// while ReadParameters leaves them alone and reads 256 parameters in a row, as ReadDoubles does
// with plain numbers.
constexpr std::array kNames = {"x", "y", "z"};
constexpr const char* kArithmetic = "(x+1.5)*(y-z)/(x*y+2)-z*(x-0.25)+y";
constexpr const char* kWithFunctions = "sqrt(1+x*y/(y*z+0.01))+sin(x)*z-y";

void Muparser(benchmark::State& state, const char* text) {
    std::array values = {1.5, 1.5, 1.5};
    mu::Parser parser;
    // The parser keeps the address of the value, so the loop can change x by writing to the array.
    // The array is declared first and so outlives the parser.
    for (std::size_t i = 0; i < kNames.size(); ++i) parser.DefineVar(kNames[i], &values[i]);
    parser.SetExpr(text);
    for (auto _ : state) {
        values[0] += 1e-9;
        benchmark::DoNotOptimize(parser.Eval());
    }
}
BENCHMARK_CAPTURE(Muparser, arithmetic, kArithmetic);
BENCHMARK_CAPTURE(Muparser, functions, kWithFunctions);

void Expression(benchmark::State& state, const char* text) {
    KTExpressionR expression;
    for (const char* name : kNames) {
        expression.DeclareParam(name, "", 0, -1);
        expression.paramList.last_cpt().values[0] = 1.5;
    }
    expression.setExpression(text);
    // This list counts from 1, so element 1 is x, the first name declared.
    double& x = expression.paramList[1].values[0];
    for (auto _ : state) {
        // The same small step as in Muparser, so that both evaluate with a changed input in every
        // pass.
        x += 1e-9;
        benchmark::DoNotOptimize(expression.Evaluate());
    }
}
BENCHMARK_CAPTURE(Expression, arithmetic, kArithmetic);
BENCHMARK_CAPTURE(Expression, functions, kWithFunctions);

struct Scope : ktNameSpace {
    Scope() {
        // None of the formulas mentions "unused", so setting it changes a variable without
        // changing a result.
        for (const char* name : {"x", "y", "z", "unused"}) {
            auto* variable = new ktNamedVariable(this, ktNamedVariable::kNotProperty);
            variable->SetName(name);
            variable->SetValue(1.5);
        }
    }
};

/// Sets one variable, then reads a parameter.
void SetAndRead(benchmark::State& state, const char* name, const char* text) {
    Scope scope;
    ktNamedVariable* variable = scope.GetVariable(scope.FindVariable(name));
    ktParameter<double> parameter;
    parameter.SetValueOrExpression(&scope, text);
    double value = 1.5;
    for (auto _ : state) {
        variable->SetValue(value += 1e-9);
        benchmark::DoNotOptimize(parameter.GetValue());
    }
}
// The three cases build on one another: setting a variable and reading a constant, then reading a
// formula that does not use the variable, then one that does and has to be worked out again.
BENCHMARK_CAPTURE(SetAndRead, setting_alone, "unused", "1");
BENCHMARK_CAPTURE(SetAndRead, unused_variable, "unused", kArithmetic);
BENCHMARK_CAPTURE(SetAndRead, used_variable, "x", kArithmetic);

template <class Numbers>
void ReadAll(benchmark::State& state, Numbers& numbers) {
    for (auto _ : state) {
        // Passing out the address makes the compiler assume that the numbers may have changed, so
        // they are loaded again in each pass and not kept in registers.
        benchmark::DoNotOptimize(numbers.data());
        // Reading into a double makes a ktParameter convert itself, which is the work to be
        // measured.
        for (double number : numbers) benchmark::DoNotOptimize(number);
    }
    state.SetItemsProcessed(state.iterations() * numbers.size());
}

constexpr std::size_t kCount = 256;

void ReadDoubles(benchmark::State& state) {
    std::array<double, kCount> numbers;
    numbers.fill(1.5);
    ReadAll(state, numbers);
}
BENCHMARK(ReadDoubles);

void ReadParameters(benchmark::State& state, const char* text) {
    // Declared before the parameters whose formulas refer to it, so it is destroyed after them.
    Scope scope;
    std::array<ktParameter<double>, kCount> parameters;
    for (ktParameter<double>& parameter : parameters) parameter.SetValueOrExpression(&scope, text);
    ReadAll(state, parameters);
}
BENCHMARK_CAPTURE(ReadParameters, constant, "1.5");
BENCHMARK_CAPTURE(ReadParameters, unchanged_expression, kArithmetic);

}  // namespace
