#include "ui/toolkit/guihooks.h"

#include <wx/app.h>
#include <wx/msgdlg.h>
#include <wx/utils.h>

#include <cstdlib>

#include "common/errors/kterror.h"
#include "common/text/ktstring.h"
#include "common/text/utf8.h"
#include "ui/toolkit/wxtext.h"

namespace {

/// A message may quote a file in any encoding, or have been cut inside a character.
int ShowBox(const char* text, long style, wxWindow* parent = nullptr) {
    return wxMessageBox(ToWx(ToUtf8(std::string(Trimmed(text)))), ToWx(ktProgTitle), style, parent);
}

long StyleOfQuestion(int kind) {
    switch (kind) {
        case kAskOk: return wxOK;
        case kAskYesNo: return wxYES_NO;
        case kAskOkCancel: return wxOK | wxCANCEL;
        default: return kind;
    }
}

}  // namespace

void exitfnHookGUI(const char* text, int status) {
    ShowBox(text, wxOK | wxCENTRE);
    std::exit(status);
}

void warnfnHookGUI(const char* text) {
    ShowBox(text, wxOK | wxICON_INFORMATION | wxCENTRE);
}

bool ktWarnfnHookGUI(int kind, const char* text) {
    const int answer = ShowBox(text, StyleOfQuestion(kind));
    return answer == wxOK || answer == wxYES;
}

void errorDisplayHookGUI(const char* text) {
    if (std::string_view(text).find(ktStoppedForExit) != std::string_view::npos) return;
    // Over the active window: the main window is disabled, and perhaps covered, while a dialog runs.
    wxWindow* active = wxGetActiveWindow();
    wxBell();
    ShowBox(text, wxOK | wxICON_INFORMATION, active ? wxGetTopLevelParent(active) : wxTheApp->GetTopWindow());
}
