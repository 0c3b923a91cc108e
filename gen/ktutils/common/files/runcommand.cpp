#include "common/files/runcommand.h"

#include "common/text/ascii.h"

#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <span>
#include <thread>

namespace {

constexpr int kSignalStatusBase = 128;
constexpr int kUnknownStatus = -1;

enum class ProcessGroup { own, ours };

/// What a started program gets from us: the standard streams only, and every signal as by default.
struct SpawnSettings {
    explicit SpawnSettings(ProcessGroup group) {
        posix_spawn_file_actions_init(&files);
        posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);

        sigset_t signals;
        posix_spawnattr_init(&attributes);
        sigfillset(&signals);
        posix_spawnattr_setsigdefault(&attributes, &signals);
        sigemptyset(&signals);
        posix_spawnattr_setsigmask(&attributes, &signals);
        posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETSIGMASK |
                                                  (group == ProcessGroup::own ? POSIX_SPAWN_SETPGROUP : 0));
    }
    ~SpawnSettings() {
        posix_spawnattr_destroy(&attributes);
        posix_spawn_file_actions_destroy(&files);
    }

    posix_spawn_file_actions_t files;
    posix_spawnattr_t attributes;
};

std::unique_ptr<ChildProcess> Spawn(const KTString& program, const std::vector<KTString>& arguments,
                                    ProcessGroup group) {
    std::vector<char*> argv{const_cast<char*>(program.Chars())};
    for (const KTString& argument : arguments) argv.push_back(const_cast<char*>(argument.Chars()));
    argv.push_back(nullptr);

    const SpawnSettings settings(group);
    pid_t id;
    if (posix_spawnp(&id, program, &settings.files, &settings.attributes, argv.data(), environ) != 0) return nullptr;
    return std::make_unique<ChildProcess>(id);
}

/// Nothing while the process runs.
std::optional<int> WaitFor(pid_t id, int waitOptions) {
    int status = 0;
    const pid_t ended = TEMP_FAILURE_RETRY(waitpid(id, &status, waitOptions));
    if (ended == 0) return std::nullopt;
    if (ended < 0) return kUnknownStatus;
    return WIFSIGNALED(status) ? kSignalStatusBase + WTERMSIG(status) : WEXITSTATUS(status);
}

bool IsOption(const char* argument) {
    return argument[0] == '-' && IsAsciiLetter(argument[1]);
}

}  // namespace

ChildProcess::~ChildProcess() {
    // The thread touches nothing of ours: it sleeps until it can collect the exit status.
    if (IsRunning()) std::thread(WaitFor, id_, 0).detach();
}

void ChildProcess::Reap(int waitOptions) {
    if (!status_) status_ = WaitFor(id_, waitOptions);
}

std::optional<int> ChildProcess::ExitStatus() {
    Reap(WNOHANG);
    return status_;
}

int ChildProcess::Wait() {
    Reap(0);
    return status_.value_or(kUnknownStatus);
}

void ChildProcess::Terminate() {
    if (IsRunning()) kill(-id_, SIGTERM);
}

std::unique_ptr<ChildProcess> ktRunCommand(const KTString& program, const std::vector<KTString>& arguments) {
    return Spawn(program, arguments, ProcessGroup::own);
}

int ktRunCommand(const KTString& program, const KTString& arguments, bool wait) {
    if (!wait) return Spawn(program, {arguments}, ProcessGroup::own) ? 0 : 1;
    // In a group of its own, a command that reads from the terminal would be stopped and we would wait for ever.
    const auto shell = Spawn("/bin/sh", {"-c", program + " " + arguments}, ProcessGroup::ours);
    return shell ? shell->Wait() : kUnknownStatus;
}

const char* ktGetOSCmdLineOpt(const char* option, int argc, const char* const* argv) {
    if (argc < 2) return nullptr;
    const std::span arguments(argv + 1, argv + argc);
    auto next = std::ranges::find_if(arguments, [option](TextView argument) { return argument == TextView(option); });
    if (next == arguments.end()) return nullptr;

    KTString joined;
    for (++next; next != arguments.end() && !IsOption(*next); ++next) joined.Append(*next).Append(' ');
    static KTString values;
    values = Trimmed(joined);
    return values;
}
