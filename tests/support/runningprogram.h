#pragma once

#include <wx/frame.h>

#include <string>

#include "support/statementrunner.h"

/// The real program, started in this process with all its windows, with one empty project. Statements come as a remote
/// client's do. For the tests of kt_add_program_tests and the benchmarks of bench/windows.
class RunningProgram : public StatementRunner {
public:
    RunningProgram();
    /// Closes all projects without asking.
    ~RunningProgram() override;

    /// Opens the window of the node at a path, as a double click in the tree does, and waits until it is active.
    template <class Frame = wxFrame>
    Frame& OpenWindow(const std::string& nodePath) {
        return dynamic_cast<Frame&>(OpenNodeFrame(nodePath));
    }

private:
    Outcome Execute(const std::string& statements) override;
    wxFrame& OpenNodeFrame(const std::string& nodePath);
};
