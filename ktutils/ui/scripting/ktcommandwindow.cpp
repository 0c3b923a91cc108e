#include "ui/scripting/ktcommandwindow.h"

#include <wx/colordlg.h>
#include <wx/fontdlg.h>
#include <wx/textctrl.h>

#include "ui/scripting/ktcmdinput.h"
#include "ui/scripting/ktcommandobject.h"

ktCommandWindow::ktCommandWindow(wxWindow* parent, const char* name)
    : DDialog(parent, name), style_(ktApp::getInstance()->commandWindowStyle) {
    ktCommandOptions& options = *ktAppBase::getCommandObj();
    for (KTString* path : {&options.commandLogFile, &options.outputLogFile}) *path = path->Strip();

    DConnect(options.commandLogFile, "IDC_COMMANDLOGFILE");
    DConnect(options.outputLogFile, "IDC_OUTPUTLOGFILE");
    DConnect(options.pauseOnError, "IDC_PAUSEONERROR");
    DConnect(options.stopOnError, "IDC_STOPONERROR");
    DConnect(options.stepByStep, "IDC_STEPBYSTEP");
    DConnect([this](const char*, DDialogB*, void*) { ChooseFont(); }, "ID_SELECTFONT");
    DConnect([this](const char*, DDialogB*, void*) { ChooseColour(style_.backgroundColour); }, "ID_SELECTBG");
    // The font chooser of this desktop has no colour.
    DConnect([this](const char*, DDialogB*, void*) { ChooseColour(style_.textColour); }, "ID_SELECTFG");
}

void ktCommandWindow::SetupWindow() {
    DDialog::SetupWindow();
    UpdatePreview();
}

void ktCommandWindow::GetData() {
    DDialog::GetData();
    ktApp& app = *ktApp::getInstance();
    app.commandWindowStyle = style_;
    if (KtCommandInputCtrl* window = app.getCommandInputCtrl()) window->ApplyFont();
}

void ktCommandWindow::ChooseFont() {
    wxFontData start;
    start.SetInitialFont(style_.font);
    start.SetColour(style_.textColour);
    wxFontDialog chooser(this, start);
    if (chooser.ShowModal() != wxID_OK) return;

    const wxFontData& chosen = chooser.GetFontData();
    if (chosen.GetChosenFont().IsOk()) style_.font = chosen.GetChosenFont();
    if (chosen.GetColour().IsOk()) style_.textColour = chosen.GetColour();
    UpdatePreview();
}

void ktCommandWindow::ChooseColour(wxColour& colour) {
    const wxColour chosen = wxGetColourFromUser(this, colour);
    if (!chosen.IsOk()) return;
    colour = chosen;
    UpdatePreview();
}

void ktCommandWindow::UpdatePreview() {
    auto& preview = dynamic_cast<wxTextCtrl&>(*FindChild("ID_CMDWINPREVIEW"));
    preview.ChangeValue("help app.subnodes[1]");
    ktApplyCommandWindowStyle(preview, style_);
}
