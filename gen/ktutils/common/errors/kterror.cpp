/*
 * Collects an error as a code, a subcode, two borrowed strings and a text buffer that grows with
 * set and append. A code other than kErrorNone marks it as pending. Display shows it through the
 * hook or on standard output, and ErrorSetAside parks the global error so that other work can
 * start without one and merges the two afterwards.
 */
#include "common/errors/kterror.h"

#include <cstdio>
#include <cstring>
#include <utility>

#include "common/errors/format.h"
#include "common/text/ascii.h"

constinit Error error;
constinit ErrorDisplayHook _errorDisplayHook = nullptr;

namespace {

constexpr std::size_t kOverrunLength = 4095;

void Show(const char* text) {
    if (_errorDisplayHook)
        _errorDisplayHook(text);
    else
        std::fputs(text, stdout);
}

bool HasText(const char* text) {
    return text && *text;
}

// The code comes separately because display has already cleared it in the record.
std::string Describe(const Error& record, int code) {
    std::string shown;
    if (HasText(record.unit)) shown += "ERROR " + std::to_string(code) + " in unit " + record.unit + "()\n";
    if (HasText(record.message)) shown.append(record.message).append("\n");
    if (HasText(record.text)) shown.append(record.text).append("\n");
    return shown;
}

// Both "src/list.cpp" and "C:list.cpp" give "list.cpp".
const char* ShortFileName(const char* file) {
    if (!file) return "(null)";
    const std::size_t separator = std::string_view(file).find_last_of("/\\");
    if (separator != std::string_view::npos) return file + separator + 1;
    const bool hasDrive = IsAsciiLetter(file[0]) && file[1] == ':';
    return hasDrive ? file + 2 : file;
}

}  // namespace

Error& Error::operator=(const Error& other) {
    code = other.code;
    subcode = other.subcode;
    unit = other.unit;
    message = other.message;
    // Copies up to the terminator only; memmove allows self-assignment. The buffer behind
    // chars(true) is left alone.
    std::memmove(text, other.text, std::strlen(other.text) + 1);
    return *this;
}

void Error::set(const char* format, ...) {
    // After a user abort further text is dropped here, whereas append still adds it.
    if (code == kErrorUserAbort) return;
    KT_FORMAT_ARGUMENTS(addition, format);
    AppendText(addition.c_str());
}

void Error::append(const char* format, ...) {
    KT_FORMAT_ARGUMENTS(addition, format);
    AppendText(addition.c_str());
}

void Error::AppendText(const char* addition) {
    if (std::strlen(addition) >= kOverrunLength) {
        // Shows and clears what was pending, so the long addition starts in an empty buffer.
        display(1);
        Show("Overrun error message buffer\n- save your work immediately and restart program");
    }
    const std::size_t used = std::strlen(text);
    // One byte is kept for the terminator; what does not fit is cut off.
    std::strcpy(text + used, CutTo(addition, kTextSize - 1 - used).c_str());
    // A more specific code set earlier is kept.
    if (code == kErrorNone) code = kErrorGeneral;
}

void Error::reset() {
    code = kErrorNone;
    subcode = 0;
    unit = nullptr;
    message = nullptr;
    text[0] = '\0';
}

char* Error::chars(bool take) {
    if (!take) return text;
    // The copy outlives the reset, but the next taking call overwrites it.
    std::strcpy(textCopy_, text);
    reset();
    return textCopy_;
}

int Error::display(int clear) {
    // Nothing is pending while the hook runs, or what it calls would refuse to work.
    const int shownCode = std::exchange(code, kErrorNone);
    if (shownCode == kErrorSyntax) message = "Syntax error - see Message Window";
    if (shownCode != kErrorNone) Show(Describe(*this, shownCode).c_str());
    // With clear at 0 the error stays pending after being shown.
    code = shownCode;
    if (clear) reset();
    return shownCode;
}

void Error::transferto(Error& other) {
    // Passing the text through "%s" keeps its percent signs literal. The codes follow because set
    // may put in the general one.
    other.set("%s", text);
    other.code = code;
    other.subcode = subcode;
    reset();
}

void ErrorSetAside::SetAside() {
    earlier_ = error;
    error.reset();
}

void ErrorSetAside::PutBack() {
    // Read first, since the assignment below overwrites the code. An abort raised in between
    // outranks the earlier code.
    const bool abortedMeanwhile = error.code == kErrorUserAbort;
    earlier_->set("%s", error.text);
    error = *earlier_;
    if (abortedMeanwhile) error.code = kErrorUserAbort;
}

void CodeError(const char* message, const char* file, int line) {
    error.append("Code Error: %s\nAt %s:%d\nPlease contact Velmora", message, ShortFileName(file), line);
    // Assigned after append, which would leave an existing code in place.
    error.code = kErrorInternal;
}
