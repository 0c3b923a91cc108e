#pragma once

#include <complex>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

#include "common/commands/ktcommandelt.h"
#include "support/errors.h"
#include "support/scratchfolder.h"

class ktCommandObject;

/// The root of the sources.
const std::filesystem::path& SourceFolder();

/// The program without its windows, with one empty project that statements know as `p`. The working folder is
/// `folder`, which holds a copy of the examples' "materials.mat". For tests and benchmarks.
class ScriptedProgram {
public:
    ScriptedProgram();
    ~ScriptedProgram();

    /// Runs statements and returns what they print. A failure throws its message.
    std::string Do(const std::string& statements);
    /// The error that the statements end with; empty when they succeed.
    std::string FailureOf(const std::string& statements);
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

private:
    class Application;

    KTCommandElt Element(const std::string& path);

    std::unique_ptr<Application> application_;
};
