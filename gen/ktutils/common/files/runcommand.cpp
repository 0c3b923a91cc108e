/*
 * Starts other programs with posix_spawnp, collects their exit status and, through a file in
 * memory, what they print. Both forms of ktRunCommand go through Spawn, which builds the argument
 * and environment arrays and returns a ChildProcess that holds the process id. Statuses come from
 * WaitFor, and ChildProcess keeps the first one it gets, because a process can be collected just
 * once. A ChildOutput given to Spawn receives the child's output, and its owner polls Take for new
 * text. Apart from this, the last function picks an option's values out of a command line.
 */
#include "common/files/runcommand.h"

#include "common/text/ascii.h"

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/stat.h>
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
    SpawnSettings(ProcessGroup group, const ChildOutput* output) {
        posix_spawn_file_actions_init(&files);
        if (output && output->Descriptor() >= 0)
            for (const int stream : {STDOUT_FILENO, STDERR_FILENO})
                posix_spawn_file_actions_adddup2(&files, output->Descriptor(), stream);
        // The actions run in the order they were added, so the output's descriptor is copied to 1
        // and 2 before this closes it.
        posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);

        sigset_t signals;
        posix_spawnattr_init(&attributes);
        sigfillset(&signals);
        // Ignored signals and the signal mask survive an exec, so a child would otherwise inherit
        // ours.
        posix_spawnattr_setsigdefault(&attributes, &signals);
        sigemptyset(&signals);
        posix_spawnattr_setsigmask(&attributes, &signals);
        // The group attribute keeps its default of 0, which makes the child the leader of a new
        // group numbered like its process id. Terminate counts on that.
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

/// Ours, but without those that are set anew.
std::vector<char*> EnvironmentWith(const std::vector<KTString>& variables) {
    std::vector<char*> environment;
    for (const KTString& variable : variables) environment.push_back(const_cast<char*>(variable.Chars()));
    for (char** own = environ; *own; ++own) {
        // The name includes its "=", so that a new "PATH=" replaces "PATH=/bin" but not
        // "PATHS=/bin".
        const std::string_view name(*own, std::strcspn(*own, "=") + 1);
        if (std::ranges::none_of(variables, [&](const KTString& each) { return each.View().starts_with(name); }))
            environment.push_back(*own);
    }
    environment.push_back(nullptr);
    return environment;
}

std::unique_ptr<ChildProcess> Spawn(const KTString& program, const std::vector<KTString>& arguments, ProcessGroup group,
                                    const ChildOutput* output = nullptr, const std::vector<KTString>& variables = {}) {
    std::vector<char*> argv{const_cast<char*>(program.Chars())};
    for (const KTString& argument : arguments) argv.push_back(const_cast<char*>(argument.Chars()));
    argv.push_back(nullptr);
    std::vector<char*> environment = EnvironmentWith(variables);

    const SpawnSettings settings(group, output);
    pid_t id;
    if (posix_spawnp(&id, program, &settings.files, &settings.attributes, argv.data(), environment.data()) != 0)
        return nullptr;
    return std::make_unique<ChildProcess>(id);
}

/// Nothing while the process runs.
std::optional<int> WaitFor(pid_t id, int waitOptions) {
    int status = 0;
    const pid_t ended = TEMP_FAILURE_RETRY(waitpid(id, &status, waitOptions));
    if (ended == 0) return std::nullopt;
    // A failure, such as a child already collected elsewhere, counts as an end; otherwise
    // IsRunning would stay true for ever.
    if (ended < 0) return kUnknownStatus;
    return WIFSIGNALED(status) ? kSignalStatusBase + WTERMSIG(status) : WEXITSTATUS(status);
}

bool IsOption(const char* argument) {
    // A letter must follow, so "-5" and a lone "-" count as values.
    return argument[0] == '-' && IsAsciiLetter(argument[1]);
}

}  // namespace

ChildProcess::~ChildProcess() {
    // The thread touches nothing of ours: it sleeps until it can collect the exit status.
    if (IsRunning()) std::thread(WaitFor, id_, 0).detach();
}

void ChildProcess::Reap(int waitOptions) {
    // Once collected, the id may belong to another process, so it is not waited for again.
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
    // The negative id addresses the whole process group, which includes what the child started in
    // it.
    if (IsRunning()) kill(-id_, SIGTERM);
}

ChildOutput::ChildOutput() : descriptor_(memfd_create("output", MFD_CLOEXEC)) {
    fcntl(descriptor_, F_SETFL, O_APPEND);
}

ChildOutput::~ChildOutput() {
    close(descriptor_);
}

std::string ChildOutput::Take(bool toEnd) {
    struct stat status {};
    if (fstat(descriptor_, &status) != 0 || status.st_size <= taken_) return {};

    std::string text(status.st_size - taken_, '\0');
    // pread leaves alone the file position that we share with the child; its -1 on failure becomes
    // an empty text.
    text.resize(std::max<ssize_t>(pread(descriptor_, text.data(), text.size(), taken_), 0));
    // From "ab\ncd" this keeps "ab\n", and "cd" comes with a later call. Without a line end, npos
    // + 1 is 0 and nothing is taken.
    if (!toEnd) text.resize(text.find_last_of("\n\r") + 1);
    taken_ += std::ssize(text);
    // The file keeps its size, so taken_ and st_size still count from the start of all output.
    fallocate(descriptor_, FALLOC_FL_PUNCH_HOLE | FALLOC_FL_KEEP_SIZE, 0, taken_);  // frees the memory
    return text;
}

std::unique_ptr<ChildProcess> ktRunCommand(const KTString& program, const std::vector<KTString>& arguments,
                                           const ChildOutput* output, const std::vector<KTString>& variables) {
    return Spawn(program, arguments, ProcessGroup::own, output, variables);
}

int ktRunCommand(const KTString& program, const KTString& arguments, bool wait) {
    // The ChildProcess goes at once, and its destructor sees to collecting the exit status.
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
    // For "-f a.txt -1 -g" and the option "-f" this joins "a.txt -1". An option without values
    // gives an empty string, not null.
    for (++next; next != arguments.end() && !IsOption(*next); ++next) joined.Append(*next).Append(' ');
    static KTString values;
    values = Trimmed(joined);
    return values;
}
