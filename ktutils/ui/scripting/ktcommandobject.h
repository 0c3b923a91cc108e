#pragma once

#include <array>
#include <chrono>
#include <vector>

#include "common/commands/ktcommandbase.h"
#include "ui/scripting/commandlog.h"

class BatchSignal;
class ChildOutput;
class ChildProcess;
class Error;
class FBuff;

/// The options of the command window. An empty path switches its log off.
struct ktCommandOptions {
    KTString commandLogFile = "";  ///< gets every statement, from every source
    KTString outputLogFile = "";   ///< gets results and errors
    bool pauseOnError = true;      ///< errors of typed lines and command files are shown in a box
    bool stopOnError = true;       ///< an error ends its batch, unless that is a remote one
    bool stepByStep = false;       ///< typed lines and command files ask before each statement
    bool enableRecord = false;     ///< Record has an effect
};

/// The application's command interpreter: it echoes and logs statements, runs command files and Python scripts, and
/// answers the command server. After a plain Execute, as editors and dialogs call it, an error stays pending.
class ktCommandObject : public KTCommandBase, public ktCommandOptions {
public:
    enum SourceMode : int { kDirect = 0, kRemote = 1, kCommandLine = 2 };
    enum ScriptLanguage : int { kCommands = 0, kPython = 1 };

    /// The port that scripts expect unless they are told another.
    static constexpr int kDefaultPort = 5101;
    /// The server that is started for a script node takes the first of these that it can get. Scripts try them in this
    /// order; only a privileged process gets the first.
    std::array<int, 2> scriptNodePorts{101, kDefaultPort};

    /// `application` is what "app" names.
    explicit ktCommandObject(KTObject* application);
    ~ktCommandObject() override;

    KTObject* FindInApp(const char* name) override;
    bool IsKeyword(const char* name) override;
    bool OnParseCommand(const char* statement, const char* output, int phase) override;

    /// Errors are echoed, then shown or dropped; only a request to stop between two statements stays pending.
    /// False when one has ended the text.
    bool ExecuteFromCommandLine(const char* text);
    /// The reply: "RETVAL:" and the output of each statement that has one, "ERROR:" and the reason for each that
    /// fails. It is valid until the next such call.
    const char* ExecuteFromRemote(const char* text);
    /// Where the running statement comes from. One that a published function runs by itself is direct.
    SourceMode getSourceMode() const { return getExecuteDepth() == batch_.depth ? batch_.mode : kDirect; }

    /// Runs a command file or, with the suffix "py", a Python script, in the file's folder. Errors stay pending.
    void Runfromfile(const char* path);
    /// Errors stay pending, those of statements with the lines that caused them. `parameters` are the arguments of a
    /// Python script, separated by blanks; quotes keep blanks inside one.
    void RunScript(int language, const FBuff& text, const KTString& parameters);
    void RunScript(int language, const FBuff& text, const std::vector<KTString>& arguments);
    static std::vector<KTString> SplitParameters(const KTString& parameters);

    /// Echoes and logs a statement without running it.
    virtual void Record(const char* statement);
    CommandLog& GetCommandLog() { return commandLog_; }
    bool IsRecordingMacro() const { return !commandLogFile.Empty(); }
    /// Lets the global variables that name an object name the one at the path from now on.
    void RenameInGvars(const KTObject& object, const KTString& successorPath);
    /// Switches the echo of statements, not that of results and errors. Returns the setting before.
    static bool EnableEcho(bool on);

    /// Starts the command server, or starts it again. IsConnectionInitialised tells whether that worked.
    virtual void InitConnection(int port);
    virtual void CloseConnection();
    bool IsConnectionInitialised() const;
    /// A client is being served.
    bool IsConnectionActive() const;
    /// Answers the lines that wait at the command server, unless a statement or a calculation is running. A client
    /// that keeps talking is served for some milliseconds at a time. True when a line was answered.
    bool PeekMsg();
    /// A remote client waits for the running statement: nobody may be there to answer a question.
    bool IsClientWaiting() const { return batch_.hasClient; }

protected:
    /// Where the echoes go, each as a line of its own: here to the standard output.
    virtual void WriteToOutput(const char* text);
    /// For a user who lets the running text go no further than to this statement. Whoever waits for a script is told.
    void StopBefore(const char* statement);

private:
    /// The text that came through one of the entry points. A statement may start another batch inside it.
    struct Batch {
        SourceMode mode = kDirect;
        bool hasClient = false;  ///< it is remote, or inside a remote one
        KTString reply = {};
        BatchSignal* signal = nullptr;
        int depth = 0;          ///< the depth of Execute at which its own statements run
        bool wasEnded = false;  ///< by an error
        bool isScript = false;  ///< its errors name their lines
        /// The running statement fails with what a script that it ran has already written to output and log.
        bool hasScriptTold = false;
        /// Gets the errors of a script that another statement waits for. Null where the user is told at once.
        Error* failures = nullptr;
    };

    /// A statement whose line stands in the command log.
    struct LoggedStatement {
        std::size_t position = 0;
        std::size_t length = 0;
        bool hasRunText = false;
    };

    Batch ExecuteBatch(Batch batch, const char* text);
    bool OnBeforeStatement(const char* statement);
    void FinishLoggedStatement();
    bool OnStatementFailed(const char* statement);
    void AddLineToError(const char* statement) const;
    void OnStatementOutput(const char* output);
    void WriteToCommandLog(const KTString& line);
    void WriteToOutputLog(std::string_view text);
    void CloseLogs();

    bool ServeLine(std::chrono::microseconds patience);
    bool MayRunCommandLog(const KTString& path) const;
    void RunCommandFile(const KTString& path);
    void RunCommandText(const KTString& text);
    void RunPythonFile(const KTString& path);
    void RunPythonText(const FBuff& text, std::vector<KTString> arguments);
    bool DropClientForScript();
    void StartServerForScript();
    void RunInterpreter(const std::vector<KTString>& arguments);
    void ExecuteRemoteScript(ChildProcess& interpreter, ChildOutput& output);
    void DeleteTemporaryScript();

    KTObject* application_;
    Batch batch_;
    bool isSilent_ = false;  ///< tells nobody what it runs
    KTString lastReply_;
    CommandLog commandLog_{commandLogFile};
    std::vector<LoggedStatement> runningStatements_;  ///< the innermost last
    LogFile outputLog_;
    KTString scriptFolder_;  ///< of the last script that was run from text
};
