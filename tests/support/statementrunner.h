#pragma once

#include <complex>
#include <stdexcept>
#include <string>
#include <vector>

#include "common/commands/ktcommandelt.h"
#include "common/files/ktpaths.h"
#include "support/errors.h"
#include "support/scratchfolder.h"

class ktCommandObject;

/// The root of the sources.
const std::filesystem::path& SourceFolder();

/// Drives the program by statements, which know its one project as `p`. The working folder is `folder`, which holds a
/// copy of the examples' "materials.mat". Tests and benchmarks use ScriptedProgram or RunningProgram.
class StatementRunner {
public:
    virtual ~StatementRunner() = default;

    /// Runs statements and returns what they print. A failure throws its message.
    std::string Do(const std::string& statements);
    /// The error that the statements end with; empty when they succeed.
    std::string FailureOf(const std::string& statements) { return Execute(statements).failure; }
    /// What the statements print, as a real or complex number.
    double Number(const std::string& statements);
    std::complex<double> ComplexNumber(const std::string& statements);
    /// The real numbers of the published list, or of the row of a matrix, at a path.
    std::vector<double> Numbers(const std::string& path);

    /// The object at a path.
    template <class T>
    T& At(const std::string& path) {
        auto* object = dynamic_cast<T*>(Element(path).getObject());
        if (!object) throw std::runtime_error("no such object: " + path);
        return *object;
    }

    /// Saves the project as "p.prj" and returns the file from the project's own block on.
    std::string Saved();
    /// Closes all projects and opens "p.prj", which becomes `p`.
    void Open();
    void SaveAndReopen();

    ktCommandObject& Commands();

    ScratchFolder folder;
    CapturedLines lines;

protected:
    struct Outcome {
        std::string printed;
        std::string failure;
    };

    StatementRunner();
    void AddProject();

private:
    virtual Outcome Execute(const std::string& statements) = 0;
    KTCommandElt Element(const std::string& path);

    WorkingFolderScope workingFolder_;
};
