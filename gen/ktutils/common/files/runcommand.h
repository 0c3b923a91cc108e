#pragma once

#include "common/text/ktstring.h"

#include <memory>
#include <optional>
#include <vector>

/// A program that we started. It runs on when this object goes, and leaves no zombie.
class ChildProcess {
public:
    explicit ChildProcess(int id) : id_(id) {}
    ~ChildProcess();
    ChildProcess(const ChildProcess&) = delete;
    ChildProcess& operator=(const ChildProcess&) = delete;

    int Id() const { return id_; }
    /// Nothing while it runs; never waits. A program ended by a signal has the status 128 + the signal's number.
    std::optional<int> ExitStatus();
    bool IsRunning() { return !ExitStatus(); }
    /// Waits for its end and returns the exit status.
    int Wait();
    /// Asks it, and what it started, to end.
    void Terminate();

private:
    void Reap(int waitOptions);

    int id_;
    std::optional<int> status_;
};

/// Collects what a program prints. Unlike a pipe it never holds the program up, nor ends one that outlives the reader.
class ChildOutput {
public:
    ChildOutput();
    ~ChildOutput();
    ChildOutput(const ChildOutput&) = delete;
    ChildOutput& operator=(const ChildOutput&) = delete;

    /// What has come since the last call; never waits. Without `toEnd`, an unfinished last line is left for later.
    std::string Take(bool toEnd);
    int Descriptor() const { return descriptor_; }

private:
    int descriptor_;
    long taken_ = 0;
};

/// Starts the program, looked for along PATH, without a shell and in a process group of its own. It inherits only the
/// three standard streams, unless `output` takes the place of the last two, and our environment with the given
/// "NAME=value" in front. Null when it cannot be started.
std::unique_ptr<ChildProcess> ktRunCommand(const KTString& program, const std::vector<KTString>& arguments,
                                           const ChildOutput* output = nullptr,
                                           const std::vector<KTString>& variables = {});

/// With `wait`: runs "program arguments" through the shell (so never pass it text from outside) and returns the exit
/// status. Without: starts the program with `arguments` as its one argument; 0 when it started, else 1.
int ktRunCommand(const KTString& program, const KTString& arguments, bool wait);

/// The arguments between the option and the next one, joined by blanks; null when the option is absent. The result
/// lives until the next call.
const char* ktGetOSCmdLineOpt(const char* option, int argc, const char* const* argv);
