#pragma once

#include <wx/timer.h>

#include <memory>

#include "ui/scripting/ktcommandobject.h"

/// While off, echoes and results do not reach the command window; the log files still get them.
void ktEnableCommandWindowOutput(bool on);

/// Lets a command object look at the command server: ten times a second, and briskly while a client talks.
/// While a modal dialog is open the client waits, as the user's other windows do: its line could delete what is edited.
class CommandTimer : public wxTimer {
public:
    /// Remote lines also wait for as long as one of these lives, such as during a drag.
    class Hold {
    public:
        Hold() { ++holds_; }
        ~Hold() { --holds_; }
        Hold(const Hold&) = delete;
        Hold& operator=(const Hold&) = delete;
    };

    explicit CommandTimer(ktCommandObject& commandObject) : commandObject_(commandObject) {}

    bool StartPolling();
    void Notify() override;

private:
    void KeepPolling();

    static constinit inline int holds_ = 0;

    ktCommandObject& commandObject_;
    std::chrono::steady_clock::time_point briskUntil_;
    std::chrono::steady_clock::time_point idleDue_;
};

/// The command object of a program with windows: it echoes to the command window, asks the user what the options say
/// to ask, and polls the command server.
class ktCommandObjectGUI : public ktCommandObject {
public:
    using ktCommandObject::ktCommandObject;

    bool OnParseCommand(const char* statement, const char* output, int phase) override;
    void Record(const char* statement) override;
    /// Shows the reason when the server does not start.
    void InitConnection(int port) override;
    void CloseConnection() override;

protected:
    void WriteToOutput(const char* text) override;
    /// Prepares the log files: completes the command log's name and offers, once, to clear old logs.
    void GetData();

private:
    bool logQuestionPending_ = true;
    std::unique_ptr<CommandTimer> timer_;
};
