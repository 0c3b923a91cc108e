#pragma once

// The hooks for InitialiseKTUtils that turn the core's messages into message boxes.

[[noreturn]] void exitfnHookGUI(const char* text, int status);
void warnfnHookGUI(const char* text);

/// Kind 0 offers OK, 1 Yes and No, 2 OK and Cancel; any other is the box's style. True for OK and Yes.
bool ktWarnfnHookGUI(int kind, const char* text);

void errorDisplayHookGUI(const char* text);

/// The error that stops a calculation when the user quits. It is never shown: the user knows, and the program is still
/// there.
inline constexpr char ktStoppedForExit[] = "Application exited";
