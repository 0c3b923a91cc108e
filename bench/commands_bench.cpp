// Statements a second (the aim is 300,000) with few and with many global variables, beside the C library doing the
// bare work of an assignment.

#include <benchmark/benchmark.h>

#include <cstdio>
#include <string>
#include <unordered_map>

#include "common/commands/ktcommand.h"
#include "common/parameters/ktparameter.h"

namespace {

// Runs single statements through a small interpreter and counts how many it manages in a second.
// Interpreter knows one root, "app", which is a Device with 10,000 Sections; a statement walks
// from there, or from a variable, to a member of a section. Statement first defines the wanted
// number of variables and then repeats one text. ScanAndStore does the like with sscanf and a hash
// map.
constexpr int kMembers = 30;

class Section : public KTObject {
protected:
    void OnPublish() override {
        KTObject::OnPublish();
        // Puts 30 entries ahead of "length", so a search in order of publication has to pass them
        // before it finds the wanted one.
        for (int i = 0; i < kMembers; ++i) PublishVar("other", other_, "a member that stands before the wanted one");
        PublishVar("length", length_, "length [um]");
        PublishFunction("move", &Section::Move, "(dx,dy): moves the section");
    }

private:
    void Move(double dx, double dy) { other_ += dx - dy; }

    double other_ = 0;
    ktParameter<double> length_;
};

class Device : public KTObject {
protected:
    void OnPublish() override {
        KTObject::OnPublish();
        PublishList("sections", sections_, "the sections");
    }

private:
    // The number is a count here, as a Section cannot be made from an integer.
    std::vector<Section> sections_{10'000};
};

class Interpreter : public KTCommandBase {
public:
    KTObject* FindInApp(const char* name) override { return IsKeyword(name) ? &device_ : nullptr; }
    bool IsKeyword(const char* name) override { return TextView(name) == "app"; }
    // Answers false once an error is set.
    bool OnParseCommand(const char*, const char*, int) override { return !error; }

private:
    Device device_;
};

void Statement(benchmark::State& state, const char* text) {
    Interpreter interpreter;
    for (int i = 0; i < state.range(); ++i) interpreter.Execute(ktFormat("Ref& v%d=app.sections[1]", i));
    // Defined after the other variables, so s is the newest of up to 100,001.
    interpreter.Execute("Ref& s=app.sections[5000]");
    for (auto _ : state) interpreter.Execute(text);
    // A failed statement may cost far less than a working one, so the run is reported as an error
    // instead of as a time.
    if (error) state.SkipWithError(error.chars(true));
    state.SetItemsProcessed(state.iterations());
}
BENCHMARK_CAPTURE(Statement, Assign, "s.length=12.5")->Arg(1)->Arg(100'000);
BENCHMARK_CAPTURE(Statement, Query, "s.length")->Arg(1)->Arg(100'000);
BENCHMARK_CAPTURE(Statement, Call, "s.move(1.5,2)")->Arg(1)->Arg(100'000);
BENCHMARK_CAPTURE(Statement, AssignByPath, "app.sections[5000].length=12.5")->Arg(1)->Arg(100'000);
BENCHMARK_CAPTURE(Statement, Reference, "Ref& r=app.sections[1]")->Arg(1)->Arg(100'000);

void ScanAndStore(benchmark::State& state) {
    std::unordered_map<std::string, double> values;
    char name[32];
    double value = 0;
    for (auto _ : state) {
        // The width of 31 leaves room in name for the closing zero. Two conversions, "s.length"
        // and 12.5, mean that the text was read in full.
        if (std::sscanf("s.length=12.5", "%31[^=]=%lf", name, &value) == 2) values[name] = value;
    }
    state.SetItemsProcessed(state.iterations());
}
BENCHMARK(ScanAndStore);

}  // namespace
