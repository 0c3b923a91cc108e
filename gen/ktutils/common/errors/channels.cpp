/*
 * Formats messages and hands them to the hooks set by InitialiseKTUtils, or to standard output
 * where a hook is null. Printed text travels line by line through PrintLines, while boxes,
 * questions and exit texts go out whole after being cut to a byte limit. Syntax errors are also
 * counted until the next reset. Log slots bypass the hooks and append to their own files.
 */
#include <algorithm>
#include <array>
#include <cstdlib>
#include <fstream>
#include <utility>

#include "common/errors/format.h"
#include "common/errors/kterror.h"
#include "common/text/ktstring.h"

namespace {

constexpr std::size_t kLongestBoxText = 499;
constexpr std::size_t kLongestSyntaxText = 999;
constexpr std::size_t kLongestLogText = 4999;
constexpr int kLogSlots = 10;

struct Hooks {
    ExitHook exit = nullptr;
    WarningHook warning = nullptr;
    QuestionHook question = nullptr;
    PrintHook print = nullptr;
};

// Constant initialisation makes the hooks null before any constructor of a static object runs, so
// early messages reach standard output.
constinit Hooks hooks;
constinit int syntaxErrorCount = 0;

void PrintAndWaitForKey(const std::string& text) {
    std::printf("%spress any key to continue...", text.c_str());
    // The prompt has no newline and could otherwise sit in the buffer while the program waits.
    std::fflush(stdout);
    std::getchar();
}

void PrintLines(MessageChannel channel, std::string_view text) {
    while (!text.empty()) {
        // The newline stays with its line: "ab\ncd" gives "ab\n", then "cd". Taking the minimum
        // before adding 1 keeps a failed find from wrapping to length 0, which would loop forever.
        const std::string line(text.substr(0, std::min(text.find('\n'), text.size() - 1) + 1));
        text.remove_prefix(line.size());
        if (hooks.print)
            hooks.print(channel, line.c_str());
        else
            std::fputs(line.c_str(), stdout);
    }
}

/// The path of a slot's log, empty while the slot is off; null when there is no such slot.
std::string* LogPath(int slot) {
    // Never destroyed, so that destructors of other static objects can still write.
    static auto& paths = *new std::array<std::string, kLogSlots>;
    return slot >= 0 && slot < kLogSlots ? &paths[slot] : nullptr;
}

}  // namespace

void InitialiseKTUtils(const char* title, const KTString& version, int build, ExitHook exitHook,
                       WarningHook warningHook, QuestionHook questionHook, PrintHook printHook,
                       ErrorDisplayHook errorDisplayHook) {
    hooks = {exitHook, warningHook, questionHook, printHook};
    _errorDisplayHook = errorDisplayHook;
    ktProgTitle = title;
    ktApplicationInfo = version + " " + std::to_string(build).c_str();
}

PrintHook SetPrintHook(PrintHook hook) {
    // Hands back the previous hook so that the caller can restore it.
    return std::exchange(hooks.print, hook);
}

void exitfn(int status, const char* format, ...) {
    KT_FORMAT_ARGUMENTS(text, format);
    // The argument order picks the other overload, which takes finished text, so percent signs in
    // it are not interpreted again.
    exitfn(CutTo(text, kLongestBoxText).c_str(), status);
}

void exitfn(const char* text, int status) {
    if (hooks.exit)
        hooks.exit(text, status);
    else
        std::fputs(text, stdout);
    // Reached also when the hook returns. Static objects are destroyed, but locals on the stack
    // are not.
    std::exit(status);
}

void warnfn(const char* format, ...) {
    KT_FORMAT_ARGUMENTS(text, format);
    const std::string shown = CutTo(text, kLongestBoxText);
    if (hooks.warning)
        hooks.warning(shown.c_str());
    else
        PrintAndWaitForKey(shown);
}

bool ktWarnfn(int kind, const char* format, ...) {
    KT_FORMAT_ARGUMENTS(text, format);
    const std::string shown = CutTo(text, kLongestBoxText);
    if (hooks.question) return hooks.question(kind, shown.c_str());
    PrintAndWaitForKey(shown);
    // Without a question hook, any key counts as agreement.
    return true;
}

int lprintf(const char* format, ...) {
    KT_FORMAT_ARGUMENTS(text, format);
    PrintLines(kMessageChannel, text);
    // The length in bytes of the whole text, however many lines it was split into.
    return static_cast<int>(text.size());
}

int wlprintf(const char* format, ...) {
    KT_FORMAT_ARGUMENTS(text, format);
    PrintLines(kWarningChannel, text);
    return static_cast<int>(text.size());
}

void SyntaxErr(const char* format, ...) {
    KT_FORMAT_ARGUMENTS(text, format);
    PrintLines(kWarningChannel, CutTo(text, kLongestSyntaxText));
    ++syntaxErrorCount;
}

void ResetSyntaxErrFlag() {
    syntaxErrorCount = 0;
}

bool GetSyntaxErrFlag() {
    return syntaxErrorCount > 0;
}

int GetSyntaxErrCount() {
    return syntaxErrorCount;
}

void DbgLogInit(int slot, const char* path) {
    // Opening the file empties it and proves that it can be written. A null path or a failed open
    // switches the slot off.
    if (std::string* logPath = LogPath(slot)) *logPath = path && std::ofstream(path) ? path : "";
}

void DbgLogWrite(int slot, const char* format, ...) {
    const std::string* logPath = LogPath(slot);
    // Tested before formatting, so a slot that is off costs little.
    if (!logPath || logPath->empty()) return;
    KT_FORMAT_ARGUMENTS(text, format);
    // The file is closed again after each write, so nothing waits in a stream buffer between
    // calls.
    std::ofstream(*logPath, std::ios::app) << CutTo(text, kLongestLogText);
}
