// The dialog of the chart defaults.

#include <wx/app.h>
#include <wx/choice.h>
#include <wx/msgdlg.h>

#include "ui/charts/engine/vzcolouredit.h"
#include "ui/charts/engine/vzlibrary.h"
#include "ui/dialogs/ddialog.h"

namespace {

/// Works on a copy of the defaults, so that Cancel leaves them all as they were.
class vzConfigDialog : public DDialog {
public:
    explicit vzConfigDialog(wxWindow* parent) : DDialog(parent, "IDD_VZCONFIG") {
        DConnect("Defaults file: ", "IDC_ININAME");
        DConnect(edited_.winx, "IDC_VZWINX");
        DConnect(edited_.winy, "IDC_VZWINY");
        DConnect(edited_.fontnum, "IDC_VZFONT");
        DConnect(edited_.fontsize, "IDC_VZCHARSIZE", "%.3g");
        DConnect(edited_.markerSize, "IDC_VZMARKERSIZE", "%.3g");
        DConnect(edited_.aspect, "IDC_VZASPECT", "%.3g");
        DConnect(edited_.outticks, "IDC_VZOUTTICKS");
        DConnect(edited_.nowinframe, "IDC_VZWINFRAME");
        DConnect(edited_.nxano, "IDC_VZNXANO");
        DConnect(edited_.nyano, "IDC_VZNYANO");
        DConnect(edited_.nzano, "IDC_VZNZANO");
        DConnect(edited_.numspace, "IDC_VZNUMSPACE");
        // choice_ serves as an index into componentColour, so the labels must keep the order of
        // that array.
        DConnect(choice_, "IDC_COLOURCHOICE", {"window background", "graph background"});
        DConnect([this](auto...) { ShowChosenColour(); }, "IDC_COLOURCHOICE");
        DConnect([this](auto...) { EditColour(); }, "IDC_SETCOLOUR");
    }

    const vzDefaults& Edited() const { return edited_; }

    void SetData() override {
        DDialog::SetData();
        // The patch and the transparency box are bound to no field, so they are filled by hand.
        ShowColour();
    }

    void GetData() override {
        DDialog::GetData();
        // Goes to the colour that shown_ names, not to choice_, which the base call may just have
        // changed.
        StoreTransparency();
    }

    // Fetches the controls into edited_ before testing, so the numbers tested are those on the
    // screen. The first one that fails gets the message and the focus.
    bool CheckEntries() override {
        if (!DDialog::CheckEntries()) return false;
        GetData();
        const std::pair<double, const char*> positive[] = {
            {edited_.winx, "IDC_VZWINX"},         {edited_.winy, "IDC_VZWINY"},
            {edited_.fontsize, "IDC_VZCHARSIZE"}, {edited_.markerSize, "IDC_VZMARKERSIZE"},
            {edited_.aspect, "IDC_VZASPECT"},     {edited_.nxano, "IDC_VZNXANO"},
            {edited_.nyano, "IDC_VZNYANO"},       {edited_.nzano, "IDC_VZNZANO"},
            {edited_.numspace, "IDC_VZNUMSPACE"}};
        for (const auto& [value, control] : positive) {
            // A NaN does not compare greater than 0 either, so it is refused as well.
            if (value > 0) continue;
            wxMessageBox("This number must be greater than 0.", GetTitle(), wxOK | wxICON_EXCLAMATION, this);
            FindChild(control)->SetFocus();
            return false;
        }
        return true;
    }

private:
    vzColour& ShownColour() { return edited_.componentColour.at(shown_); }
    void StoreTransparency() { ShownColour().transparent = IsDlgButtonChecked("IDC_ISTRANSPARENT"); }

    void ShowColour() {
        const vzColour colour = ShownColour();
        CheckDlgButton("IDC_ISTRANSPARENT", colour.transparent != 0);
        FindChild("IDC_COLOURPATCH")->SetBackgroundColour({colour.red, colour.green, colour.blue});
        Refresh();
    }

    void ShowChosenColour() {
        // The order matters: GetData files the transparency box under the old shown_, and only
        // then does shown_ move on. The other way round, the old colour's flag would be given to
        // the new colour.
        GetData();
        shown_ = choice_;
        ShowColour();
    }

    void EditColour() {
        // Saved first, since ShowColour would otherwise set the box back to the flag stored
        // earlier.
        StoreTransparency();
        vzColourEdit(this, ShownColour());
        ShowColour();
    }

    // Shared by all these dialogs, so the next one opens on the colour last chosen, even after
    // Cancel.
    static inline int choice_ = kvzWidgetBackground;
    vzDefaults edited_ = vzp();
    // The colour that the patch and the transparency box now show. It lags behind choice_ while a
    // change is under way.
    int shown_ = choice_;
};

}  // namespace

void vzConfig(wxWindow* parent) {
    if (!vzIsInitialised()) vzInitialise(nullptr, nullptr);
    if (!parent) parent = wxTheApp->GetTopWindow();
    if (!parent) return;
    vzConfigDialog dialog(parent);
    if (dialog.DoExecute() == kDialogOk) vzp() = dialog.Edited();
}
