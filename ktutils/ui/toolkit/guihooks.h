#pragma once

// The hooks for InitialiseKTUtils that turn the core's messages into message boxes.

[[noreturn]] void exitfnHookGUI(const char* text, int status);
void warnfnHookGUI(const char* text);

/// Says for as long as it exists whether messages open a box or, since nobody may be there to close one, go to the
/// Warnings pane. Questions always open a box, and so do the messages of what the user does meanwhile.
class ktMessageBoxScope {
public:
    explicit ktMessageBoxScope(bool open);
    ~ktMessageBoxScope();
    ktMessageBoxScope(const ktMessageBoxScope&) = delete;
    ktMessageBoxScope& operator=(const ktMessageBoxScope&) = delete;

private:
    int outerQuietDepth_;
};

/// Kind 0 offers OK, 1 Yes and No, 2 OK and Cancel; any other is the box's style. True for OK and Yes.
bool ktWarnfnHookGUI(int kind, const char* text);

void errorDisplayHookGUI(const char* text);

/// The error that stops a calculation when the user quits. It is never shown: the user knows, and the program is still
/// there.
inline constexpr char ktStoppedForExit[] = "Application exited";
