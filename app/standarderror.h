#pragma once

/// For what the program has to say while there is no main window, or nobody to read it there. Not std::cerr, which
/// feeds `error`.
[[gnu::format(printf, 1, 2)]] void TellStandardError(const char* format, ...);

// The same as hooks for InitialiseKTUtils.

[[noreturn]] void ExitWithStandardError(const char* text, int status);
void WarnStandardError(const char* text);
/// Answers no.
bool RefuseOnStandardError(int kind, const char* text);
