#pragma once

#include "ui/application/ktapp.h"
#include "ui/dialogs/ddialog.h"

/// The dialog for the options of the command window. OK stores them in the application and its command object.
class ktCommandWindow : public DDialog {
public:
    explicit ktCommandWindow(wxWindow* parent, const char* name = "IDD_CMDLINEOPTIONS");

    void SetupWindow() override;
    void GetData() override;

private:
    void ChooseFont();
    void ChooseColour(wxColour& colour);
    void UpdatePreview();

    ktCommandWindowStyle style_;
};
