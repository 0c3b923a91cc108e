#pragma once

#include <cstddef>
#include <optional>

class KTString;

/// The values of Error::code that the library sets. The program has further ones; any but 0 is a failure.
enum ErrorCode : int {
    kErrorNone = 0,
    kErrorGeneral = 1,
    kErrorWrongVersion = 2,  ///< A signature had the right name and another version.
    kErrorFileOpen = 500,
    kErrorArithmetic = 501,
    kErrorUserAbort = 503,
    kErrorSyntax = 504,  ///< The bad lines stand in the warnings window.
    kErrorInternal = 507,
    kErrorPlugin = 508,
    kErrorNotAProject = 1000,
    kErrorOutOfRange = 4101,  ///< An argument outside a function's range; `subcode` says which of two.
};

/// The record of a failure. What fails appends its message and returns; whoever began the user's action clears it.
class Error {
public:
    static constexpr std::size_t kTextSize = 1024;

    constexpr Error() = default;
    Error(const Error& other) { *this = other; }
    Error& operator=(const Error& other);

    operator int() const { return code; }

    /// Like append, but silent after a user abort, so that the failures which follow from it do not bury it.
    [[gnu::format(printf, 2, 3)]] void set(const char* format, ...);
    /// Adds to the text; a code of 0 becomes kErrorGeneral.
    [[gnu::format(printf, 2, 3)]] void append(const char* format, ...);
    void reset();

    /// The text. With `take` the record is reset, and the result lives until the next such call.
    char* chars(bool take);
    const char* chars() const { return text; }

    /// Shows the pending error, if any, and returns its code.
    int display(int clear = 1);
    /// Moves text, code and subcode to `other`, behind the text it has.
    void transferto(Error& other);

    int code = kErrorNone;
    int subcode = 0;
    const char* unit = nullptr;     ///< The routine that failed; a literal.
    const char* message = nullptr;  ///< Shown before the text; a literal.
    char text[kTextSize] = {};

private:
    void AppendText(const char* addition);

    char textCopy_[kTextSize] = {};
};

// The symbol is renamed because the C library exports a function called `error`.
extern constinit Error error __asm__("kt_error");

/// Gives a scope a clean `error`. At its end the earlier error is back, with whatever the scope left added to it.
class ErrorSetAside {
public:
    ErrorSetAside() {
        if (error) SetAside();
    }
    ~ErrorSetAside() {
        if (earlier_) PutBack();
    }
    ErrorSetAside(const ErrorSetAside&) = delete;
    ErrorSetAside& operator=(const ErrorSetAside&) = delete;

private:
    void SetAside();
    void PutBack();

    std::optional<Error> earlier_;
};

/// Records an internal fault; pass __FILE__ and __LINE__.
void CodeError(const char* message, const char* file, int line);

// Output channels. Each goes to its hook, or to the console when there is none.

enum MessageChannel : int { kMessageChannel = 0, kWarningChannel = 1 };
enum QuestionKind : int { kAskOk = 0, kAskYesNo = 1, kAskOkCancel = 2 };

/// Shows the text and ends the program.
[[gnu::format(printf, 2, 3), noreturn]] void exitfn(int status, const char* format, ...);
[[noreturn]] void exitfn(const char* text, int status);
/// Shows the text and returns when the user has read it.
[[gnu::format(printf, 1, 2)]] void warnfn(const char* format, ...);
/// Asks a question of a QuestionKind; true for OK or Yes.
[[gnu::format(printf, 2, 3)]] bool ktWarnfn(int kind, const char* format, ...);
/// Writes to the message window; returns the length of the text.
[[gnu::format(printf, 1, 2)]] int lprintf(const char* format, ...);
/// Writes to the warnings window; returns the length of the text.
[[gnu::format(printf, 1, 2)]] int wlprintf(const char* format, ...);

/// Reports a bad line of a file in the warnings window and counts it. It leaves `error` alone.
[[gnu::format(printf, 1, 2)]] void SyntaxErr(const char* format, ...);
void ResetSyntaxErrFlag();
bool GetSyntaxErrFlag();
int GetSyntaxErrCount();

/// Must not return.
using ExitHook = void (*)(const char* text, int status);
using WarningHook = void (*)(const char* text);
using QuestionHook = bool (*)(int kind, const char* text);
/// Gets one line at a time, with its line feed if it has one.
using PrintHook = void (*)(int channel, const char* line);
/// Sounds the warning beep and shows the text.
using ErrorDisplayHook = void (*)(const char* text);

extern constinit ErrorDisplayHook _errorDisplayHook;

/// Names the program and installs its hooks, any of which may be null.
void InitialiseKTUtils(const char* title, const KTString& version, int build, ExitHook exitHook,
                       WarningHook warningHook, QuestionHook questionHook, PrintHook printHook,
                       ErrorDisplayHook errorDisplayHook);
/// Replaces the print hook alone and returns the one before.
PrintHook SetPrintHook(PrintHook hook);

extern KTString ktProgTitle;
/// The version, a blank and the build number.
extern KTString ktApplicationInfo;

/// Starts the debug log of a slot (0 to 9) in an empty file; a null path ends it.
void DbgLogInit(int slot, const char* path);
/// The text is in the file when the call returns.
[[gnu::format(printf, 2, 3)]] void DbgLogWrite(int slot, const char* format, ...);
