#include "ui/scripting/ktcommandobjectgui.h"

#include <wx/frame.h>
#include <wx/stattext.h>

#include <algorithm>
#include <cstdio>
#include <utility>

#include "common/errors/kterror.h"
#include "common/text/utf8.h"
#include "ui/application/ktapp.h"
#include "ui/dialogs/ddialog.h"
#include "ui/scripting/ktcmdinput.h"
#include "ui/toolkit/layouts.h"
#include "ui/toolkit/modalwatch.h"
#include "ui/toolkit/wxtext.h"

using namespace std::chrono_literals;

namespace {

constexpr int kPollMilliseconds = 100;
constexpr int kBriskPollMilliseconds = 1;
/// How long after its last line a client counts as talking.
constexpr auto kBriskTime = 500ms;
constexpr auto kLongestWithoutIdleTime = 400ms;

constinit bool commandWindowOutput = true;

void AddDefaultSuffix(KTString& path) {
    if (!path.Empty() && !sFileNameOnly(path).Contains('.')) path += ".sct";
}

void OfferToClearLog(const char* path, const char* kind) {
    if (!*path || !ktFileExists(path)) return;
    if (ktWarnfn(kAskYesNo,
                 "Macro recording is enabled. Clear existing %s log file?\n"
                 "(If you click \"No\" commands will be appended to existing file.)",
                 kind))
        std::remove(sNativePath(path));
}

bool UserAgreesToStep(const char* statement) {
    constexpr char kLayout[] = "IDD_STEPBYSTEP";
    constexpr std::size_t kMostBytesShown = 1000;
    constexpr int kWidestLineInCharacters = 100;

    wxWindow* parent = wxTheApp->GetTopWindow();
    DDialog dialog(parent, kLayout);
    if (!parent && !ktCreateFromLayout(dialog, nullptr, kLayout)) return false;

    auto& label = dynamic_cast<wxStaticText&>(*dialog.FindChild("IDC_COMMAND"));
    label.SetLabelText(ToWx(Utf8Prefix(statement, kMostBytesShown)));
    label.Wrap(kWidestLineInCharacters * label.GetCharWidth());
    wxWindow& question = *dialog.FindChild("IDC_MESSAGE");
    question.SetFont(question.GetFont().Bold());
    dialog.Fit();
    return dialog.DoExecute() == kDialogOk;
}

}  // namespace

void ktEnableCommandWindowOutput(bool on) {
    commandWindowOutput = on;
}

bool CommandTimer::StartPolling() {
    // One shot at a time: the pause then counts from the end of a turn, and the window gets to paint in it.
    return StartOnce(std::chrono::steady_clock::now() < briskUntil_ ? kBriskPollMilliseconds : kPollMilliseconds);
}

void CommandTimer::Notify() {
    const bool served = holds_ == 0 && !ktIsModalDialogOpen() && commandObject_.PeekMsg();
    const auto now = std::chrono::steady_clock::now();
    if (served) briskUntil_ = now + kBriskTime;
    if (!served || now < idleDue_) return KeepPolling();

    // Timers come before idle time, so a client that never pauses would keep it away for good.
    CallAfter([this] {
        idleDue_ = std::chrono::steady_clock::now() + kLongestWithoutIdleTime;
        KeepPolling();
    });
}

void CommandTimer::KeepPolling() {
    if (commandObject_.IsConnectionInitialised()) StartPolling();
}

bool ktCommandObjectGUI::OnParseCommand(const char* statement, const char* output, int phase) {
    GetData();
    const bool asks = stepByStep && phase == kBeforeStatement && getSourceMode() == kCommandLine;
    if (asks && !UserAgreesToStep(statement)) return StopBefore(statement), false;
    return ktCommandObject::OnParseCommand(statement, output, phase);
}

void ktCommandObjectGUI::Record(const char* statement) {
    GetData();
    if (enableRecord) ktCommandObject::Record(statement);
}

void ktCommandObjectGUI::GetData() {
    if (IsClientWaiting()) return;
    AddDefaultSuffix(commandLogFile);
    if (!std::exchange(logQuestionPending_, false)) return;
    OfferToClearLog(commandLogFile, "COMMAND");
    OfferToClearLog(outputLogFile, "OUTPUT");
}

void ktCommandObjectGUI::WriteToOutput(const char* text) {
    if (!commandWindowOutput || !ktApp::getInstance()) return;
    if (KtCommandInputCtrl* window = ktApp::getInstance()->getCommandInputCtrl())
        window->AppendOutputText(ToWx(ToUtf8(text)));
}

void ktCommandObjectGUI::InitConnection(int port) {
    const ErrorSetAside callersError;
    ktCommandObject::InitConnection(port);
    error.display();
    if (!IsConnectionInitialised()) return;

    if (!timer_) timer_ = std::make_unique<CommandTimer>(*this);
    if (!timer_->StartPolling()) lprintf("failed to start timer");
}

void ktCommandObjectGUI::CloseConnection() {
    ktCommandObject::CloseConnection();
    // Not deleted: the statement that closes the connection may have come through it.
    if (timer_) timer_->Stop();
}
