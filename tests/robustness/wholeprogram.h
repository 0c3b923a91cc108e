#pragma once

#include <functional>
#include <random>

#include "common/process/ktrun.h"
#include "robustness/publishedtree.h"
#include "support/scriptedproject.h"

/// For longer searches by hand.
int FromEnvironment(const char* name, int otherwise);

/// The first line in which two sets of saved files differ, and its block; empty when they are equal.
std::string Difference(const std::vector<std::string>& before, const std::vector<std::string>& after);

/// A project and a library with a node of every type, filled with what their commands can add. Statements reach both
/// through "app".
class WholeProgram : public ScriptedProject, private RunDisplay {
public:
    static constexpr int kFewOfEachClass = 2;

protected:
    WholeProgram();
    ~WholeProgram() override;

    /// All objects, from "app" on.
    std::vector<PublishedObject> Tree(int mostOfOneClass = kFewOfEachClass);

    /// Saves the projects as "1.prj" and so on, and returns the files from the projects' own blocks on.
    std::vector<std::string> SaveAll();
    const std::vector<std::string>& Files() const { return files_; }
    /// Opens them again in the place of what is open.
    void OpenAll();
    /// The same with the filled ones of the start.
    void OpenWhole();

    /// A statement that must come back, whatever it says. Its calculations are stopped as soon as they would let a user
    /// do that. Returns the error.
    std::string Run(const std::string& statement);
    /// What it prints, or its error.
    std::string AnswerTo(const std::string& statement);
    /// The same with its calculations.
    std::string RunToItsEnd(const std::string& statement);

    std::size_t Below(std::size_t limit) { return random() % limit; }
    template <class T>
    const T& OneOf(const std::vector<T>& choices) {
        return choices[Below(choices.size())];
    }

    std::mt19937 random;

private:
    void OnRunStarted() override {}
    void OnRunEnded(bool) override {}
    void OnRunTick() override;
    void OnRunProgress(int) override {}

    void Watched(const std::string& statement, const std::function<void()>& run);
    void Fill();
    void Add(const std::string& path, const PublishedMember& command);

    RunDisplay* usualDisplay_;
    bool stopsRuns_ = false;
    int numNames_ = 0;
    std::vector<std::string> files_;
    std::vector<std::pair<std::string, std::string>> whole_;  ///< files and their texts
};
