#include "ui/toolkit/guihooks.h"

#include <wx/msgdlg.h>
#include <wx/utils.h>

#include <cstdlib>
#include <utility>

#include "common/errors/kterror.h"
#include "common/text/ktstring.h"
#include "common/text/utf8.h"
#include "ui/toolkit/messagepump.h"
#include "ui/toolkit/modalwatch.h"
#include "ui/toolkit/windowowner.h"
#include "ui/toolkit/wxtext.h"

namespace {

constexpr int kNowhere = -1;

/// The depth of the message pump at which no message opens a box. What runs deeper is the user's.
constinit int quietDepth = kNowhere;

/// Puts the text into the Warnings pane if nobody may be there to close a box.
bool WarnsInstead(const char* text) {
    if (quietDepth != ktGetMessagePumpDepth() || ktIsModalDialogOpen()) return false;
    wlprintf("%s\n", KTString(Trimmed(text)).Chars());
    return true;
}

/// A message may quote a file in any encoding, or have been cut inside a character.
int ShowBox(const char* text, long style) {
    return wxMessageBox(ToWx(ToUtf8(std::string(Trimmed(text)))), ToWx(ktProgTitle), style, ktDialogOwner());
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

ktMessageBoxScope::ktMessageBoxScope(bool open)
    : outerQuietDepth_(std::exchange(quietDepth, open ? kNowhere : ktGetMessagePumpDepth())) {}

ktMessageBoxScope::~ktMessageBoxScope() {
    quietDepth = outerQuietDepth_;
}

void exitfnHookGUI(const char* text, int status) {
    ShowBox(text, wxOK | wxCENTRE);
    std::exit(status);
}

void warnfnHookGUI(const char* text) {
    if (!WarnsInstead(text)) ShowBox(text, wxOK | wxICON_INFORMATION | wxCENTRE);
}

bool ktWarnfnHookGUI(int kind, const char* text) {
    const int answer = ShowBox(text, StyleOfQuestion(kind));
    return answer == wxOK || answer == wxYES;
}

void errorDisplayHookGUI(const char* text) {
    if (std::string_view(text).find(ktStoppedForExit) != std::string_view::npos || WarnsInstead(text)) return;
    wxBell();
    ShowBox(text, wxOK | wxICON_INFORMATION);
}
