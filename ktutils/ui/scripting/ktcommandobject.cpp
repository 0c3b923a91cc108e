// Statements with their echoes, logs and replies. Files and scripts are run in scriptrunning.cpp.

#include "ui/scripting/ktcommandobject.h"

#include <iostream>
#include <utility>

#include "common/errors/kterror.h"
#include "common/network/ktserver.h"
#include "common/process/ktrun.h"
#include "common/text/excerpt.h"
#include "ui/toolkit/guihooks.h"

using namespace std::chrono_literals;

namespace {

constexpr std::string_view kApplicationName = "app";
constexpr char kIndent[] = "    ";

/// A client's next line comes microseconds after a reply: worth waiting for.
constexpr auto kPatienceAfterReply = 2ms;
/// How long a client may keep the window waiting.
constexpr auto kServingTurn = 25ms;

constinit bool echoStatements = true;

KTString Indented(const char* text) {
    KTString indented = text;
    indented.GSub('\n', KTString('\n') + kIndent);
    return kIndent + indented;
}

/// The comment "// \nocr" lets the next output continue the line.
std::string_view OutputForLog(std::string_view output) {
    const std::size_t comment = output.find("//");
    const bool continued = comment != std::string_view::npos && Trimmed(output.substr(comment + 2)) == "\\nocr";
    return continued ? output.substr(0, comment) : output;
}

}  // namespace

ktCommandObject::ktCommandObject(KTObject* application) : application_(application) {}

ktCommandObject::~ktCommandObject() {
    commandServer.Close();
    DeleteTemporaryScript();
}

KTObject* ktCommandObject::FindInApp(const char* name) {
    return TextView(name) == kApplicationName ? application_ : nullptr;
}

bool ktCommandObject::IsKeyword(const char* name) {
    return TextView(name) == kApplicationName;
}

bool ktCommandObject::EnableEcho(bool on) {
    return std::exchange(echoStatements, on);
}

// Batches

bool ktCommandObject::ExecuteFromCommandLine(const char* text) {
    return !ExecuteBatch({.mode = kCommandLine}, text).wasEnded;
}

const char* ktCommandObject::ExecuteFromRemote(const char* text) {
    KTString reply = ExecuteBatch({.mode = kRemote}, text).reply;
    lastReply_ = reply.Empty() ? KTString("RETVAL:\n") : std::move(reply);
    return lastReply_;
}

/// Returns the batch as its statements have left it.
ktCommandObject::Batch ktCommandObject::ExecuteBatch(Batch batch, const char* text) {
    BatchSignal signal;
    const ktMessageBoxScope noBoxes(false);
    batch.hasClient = batch.mode == kRemote || batch_.hasClient;
    batch.signal = &signal;
    batch.depth = getExecuteDepth() + 1;
    Batch outer = std::exchange(batch_, std::move(batch));
    CloseLogs();
    if (!runningStatements_.empty()) runningStatements_.back().hasRunText = true;
    Execute(text);
    CloseLogs();
    return std::exchange(batch_, std::move(outer));
}

void ktCommandObject::RenameInGvars(const KTObject& object, const KTString& successorPath) {
    const ErrorSetAside pendingError;
    isSilent_ = true;
    for (KTString name; !error && !(name = getGVARCommandName(&object)).Empty();)
        Execute("Ref& " + name + " = " + successorPath);
    isSilent_ = false;
}

bool ktCommandObject::OnParseCommand(const char* statement, const char* output, int phase) {
    if (isSilent_) return !error;
    if (phase == kBeforeStatement) return OnBeforeStatement(statement);
    if (phase != kAfterStatement) return true;
    FinishLoggedStatement();
    if (error) return OnStatementFailed(statement);
    if (*output) OnStatementOutput(output);
    return true;
}

bool ktCommandObject::OnBeforeStatement(const char* statement) {
    if (getSourceMode() != kDirect) {
        batch_.signal->Spin();
        if (error.code == kErrorUserAbort && getSourceMode() == kCommandLine) return !(batch_.wasEnded = true);
    }
    if (echoStatements) WriteToOutput(statement);
    const std::size_t position = commandLog_.GetPosition();
    if (*commandLogFile) WriteToCommandLog(KTString(statement) + '\n');
    runningStatements_.push_back({position, commandLog_.GetPosition() - position});
    return true;
}

/// A macro must not repeat what was refused, nor a text twice whose own statements have been logged.
void ktCommandObject::FinishLoggedStatement() {
    const LoggedStatement statement = runningStatements_.back();
    runningStatements_.pop_back();
    if (error || statement.hasRunText) commandLog_.Remove(statement.position, statement.length);
}

/// True when the batch goes on.
bool ktCommandObject::OnStatementFailed(const char* statement) {
    const SourceMode mode = getSourceMode();
    if (mode == kDirect) return !stopOnError;

    const KTString reason = error.chars();
    WriteToOutput(Indented(reason));
    WriteToOutputLog("ERROR: " + reason);
    if (mode == kRemote) batch_.reply += "ERROR:" + reason + '\n';

    if (batch_.isScript) AddLineToError(statement);
    if (batch_.failures) {
        error.transferto(*batch_.failures);
    } else if (mode == kCommandLine && pauseOnError) {
        const ktMessageBoxScope boxes(!IsClientWaiting());
        error.display();
    }
    error.reset();
    batch_.wasEnded = mode != kRemote && stopOnError;
    return !batch_.wasEnded;
}

void ktCommandObject::AddLineToError(const char* statement) const {
    const char* separator = TextView(error.text).ends_with('\n') ? "" : "\n";
    error.append("%sin line %d: %s\n", separator, getLineNumber(), Excerpt(statement).Chars());
}

void ktCommandObject::StopBefore(const char* statement) {
    if (!batch_.failures) return;
    error.set("stopped by the user\n");
    AddLineToError(statement);
    error.code = kErrorUserAbort;
}

void ktCommandObject::OnStatementOutput(const char* output) {
    WriteToOutput(Indented(output));
    if (getSourceMode() == kRemote) batch_.reply.Append("RETVAL:").Append(output);
    WriteToOutputLog(OutputForLog(output));
}

// Echoes and logs

void ktCommandObject::Record(const char* statement) {
    WriteToOutput(">");
    WriteToOutput(statement);
    WriteToOutput("\n");
    WriteToCommandLog(KTString(statement) + ";\n");
}

void ktCommandObject::WriteToOutput(const char* text) {
    std::cout << text << std::endl;
}

// A log stays open only during a batch, so that the user may move or delete it at any other time.

void ktCommandObject::WriteToCommandLog(const KTString& line) {
    commandLog_.Append(line);
    if (batch_.mode == kDirect) commandLog_.Close();
}

void ktCommandObject::WriteToOutputLog(std::string_view text) {
    if (*outputLogFile) outputLog_.Append(outputLogFile, text);
    if (batch_.mode == kDirect) outputLog_.Close();
}

void ktCommandObject::CloseLogs() {
    commandLog_.Close();
    outputLog_.Close();
}

// The command server

void ktCommandObject::InitConnection(int port) {
    CloseConnection();
    commandServer.Init(port);
}

void ktCommandObject::CloseConnection() {
    commandServer.Close();
}

bool ktCommandObject::IsConnectionInitialised() const {
    return commandServer.isInitialised();
}

bool ktCommandObject::IsConnectionActive() const {
    return commandServer.isConnected();
}

bool ktCommandObject::PeekMsg() {
    if (running > 0 || getExecuteDepth() > 0) return false;
    const ErrorSetAside usersError;
    const auto turnEnd = std::chrono::steady_clock::now() + kServingTurn;
    if (!ServeLine(0us)) return false;
    while (std::chrono::steady_clock::now() < turnEnd && ServeLine(kPatienceAfterReply)) continue;
    return true;
}

/// False when no line came in that time.
bool ktCommandObject::ServeLine(std::chrono::microseconds patience) {
    const char* line = commandServer.getMessage(0, static_cast<int>(patience.count()));
    if (!line) return false;
    // The line may run a script, which takes its client's place.
    const int client = commandServer.clientCount();
    const char* reply = ExecuteFromRemote(line);
    if (commandServer.clientCount() == client) commandServer.sendMessage(reply);
    return true;
}
