// The part of the command object that runs command files and Python scripts.

#include <wx/cmdline.h>

#include <filesystem>

#include "common/errors/kterror.h"
#include "common/files/fbuff.h"
#include "common/files/runcommand.h"
#include "common/network/ktserver.h"
#include "common/process/ktrun.h"
#include "ui/scripting/ktcommandobject.h"
#include "ui/toolkit/wxtext.h"

using namespace std::chrono_literals;

namespace {

constexpr auto kScriptPatience = 10ms;

void ReportUnreadableScript(const KTString& path) {
    error.set("could not open file:\n%s\n", path.Chars());
}

void AnnounceScript() {
    lprintf("EXECUTING PYTHON SCRIPT...\n");
}

/// The script finds the port of the command server in its environment.
std::unique_ptr<ChildProcess> StartPython(std::vector<KTString> arguments, const ChildOutput* output) {
    const KTString port = ktFormat("TRELION_PORT=%d", commandServer.localport());
    arguments.insert(arguments.begin(), "-u");  // unbuffered, so that lines are shown when they are printed
    for (const char* program : {"python", "python3"})
        if (auto interpreter = ktRunCommand(program, arguments, output, {port})) return interpreter;
    return nullptr;
}

}  // namespace

void ktCommandObject::Runfromfile(const char* path) {
    if (TextView(path).empty()) return;
    const KTString fullPath = sFullPath(sNativePath(path));
    if (!MayRunCommandLog(fullPath)) return;

    const WorkingFolderScope inFolderOfFile(sPathOnly(fullPath));
    if (sSuffix(fullPath) == "py")
        RunPythonFile(fullPath);
    else
        RunCommandFile(fullPath);
}

void ktCommandObject::RunScript(int language, const FBuff& text, const KTString& parameters) {
    RunScript(language, text, SplitParameters(parameters));
}

void ktCommandObject::RunScript(int language, const FBuff& text, const std::vector<KTString>& arguments) {
    switch (language) {
        case kCommands: return RunCommandText(KTString(text.Text()));
        case kPython: return RunPythonText(text, arguments);
        default: return error.set("unknown language type\n");
    }
}

std::vector<KTString> ktCommandObject::SplitParameters(const KTString& parameters) {
    std::vector<KTString> arguments;
    for (const wxString& word : wxCmdLineParser::ConvertStringToArgs(ToWx(Trimmed(parameters)), wxCMD_LINE_SPLIT_DOS))
        arguments.emplace_back(FromWx(word));
    return arguments;
}

/// True also when the file is not the command log.
bool ktCommandObject::MayRunCommandLog(const KTString& path) const {
    std::error_code missing;
    if (!std::filesystem::equivalent(sNativePath(commandLogFile).Str(), path.Str(), missing)) return true;
    if (IsClientWaiting()) return error.set("batch file is also the COMMAND log file\n"), false;
    return ktWarnfn(kAskYesNo, "batch file is also the COMMAND log file\nthis will be overwitten. Continue?");
}

void ktCommandObject::RunCommandFile(const KTString& path) {
    if (const std::optional<std::string> text = ReadTextFile(path))
        ExecuteBatch({.mode = kCommandLine, .isScript = true}, text->c_str());
}

void ktCommandObject::RunCommandText(const KTString& text) {
    Error failures;
    ExecuteBatch({.mode = kCommandLine, .isScript = true, .failures = &failures}, text);
    // The user's request to stop is no failure of a statement, and says enough.
    if (failures && !error) failures.transferto(error);
}

void ktCommandObject::RunPythonFile(const KTString& path) {
    if (!ktFileExists(path)) return ReportUnreadableScript(path);
    if (IsConnectionActive() && !DropClientForScript()) return;
    RunInterpreter({path});
}

void ktCommandObject::RunPythonText(const FBuff& text, std::vector<KTString> arguments) {
    DeleteTemporaryScript();
    // Python imports from the script's folder, so nobody else may put anything there.
    scriptFolder_ = ktMakeTempFolder("ktscript-");
    const KTString script = sJoinPath(scriptFolder_, "script.py");
    if (!scriptFolder_.Empty()) text.SaveFile(script);
    if (error || scriptFolder_.Empty()) return ReportUnreadableScript(script);

    if (IsConnectionActive()) {
        if (!DropClientForScript()) return;
    } else if (!IsConnectionInitialised()) {
        StartServerForScript();
    }

    arguments.insert(arguments.begin(), script);
    RunInterpreter(arguments);
}

/// False when the client is kept: the user wants it so, or it is the client itself that waits for the script.
bool ktCommandObject::DropClientForScript() {
    if (IsClientWaiting())
        return error.set("a client cannot run a python script, which would need its connection\n"), false;
    if (!ktWarnfn(kAskOkCancel,
                  "there is currently another program talking to the application\n"
                  "if you continue you will disconnect them\n"))
        return false;
    AnnounceScript();
    InitConnection(commandServer.localport());
    return true;
}

void ktCommandObject::StartServerForScript() {
    AnnounceScript();
    InitConnection(scriptNodePorts[Server::IsPortAvailable(scriptNodePorts[0]) ? 0 : 1]);
}

void ktCommandObject::RunInterpreter(const std::vector<KTString>& arguments) {
    if (error) return;
    if (!IsConnectionInitialised()) return error.set("Script server not running");

    // Where runs are not counted, nothing would keep the window alive: the script is then left to PeekMsg.
    const RunSignal run;
    const bool isWatched = running > 0;
    ChildOutput output;
    const std::unique_ptr<ChildProcess> interpreter = StartPython(arguments, isWatched ? &output : nullptr);
    if (!interpreter)
        return error.set("unable to run python script\nmake sure the python executable is in your path\n");
    if (isWatched) ExecuteRemoteScript(*interpreter, output);
}

/// Serves the script and shows what it prints, until it has ended and disconnected or the user stops it.
void ktCommandObject::ExecuteRemoteScript(ChildProcess& interpreter, ChildOutput& output) {
    const auto show = [this](std::string text) {
        if (text.empty()) return;
        if (text.back() == '\n') text.pop_back();
        WriteToOutput(text.c_str());
    };
    const int clientsBefore = commandServer.clientCount();

    for (bool over = false; !over && !error;) {
        // Asked first: an interpreter may connect and end between two looks.
        const bool ended = !interpreter.IsRunning();
        show(output.Take(false));
        if (!ServeLine(kScriptPatience)) ktPeekMessage();
        over = ended && !(IsConnectionActive() && commandServer.clientCount() != clientsBefore);
        RunSignal::Spin();
    }
    show(output.Take(true));

    // Else PeekMsg would go on serving the script that the user has just stopped.
    if (error.code == kErrorUserAbort) {
        interpreter.Terminate();
        commandServer.DropClient();
    } else if (const int status = interpreter.ExitStatus().value_or(0); status != 0) {
        error.set("python script failed with exit status %d\n", status);
    }
}

void ktCommandObject::DeleteTemporaryScript() {
    std::error_code leftBehind;
    if (!scriptFolder_.Empty()) std::filesystem::remove_all(scriptFolder_.Str(), leftBehind);
    scriptFolder_ = "";
}
