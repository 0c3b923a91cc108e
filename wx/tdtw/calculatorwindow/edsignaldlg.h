#pragma once

#include "ui/dialogs/ddialog.h"

class OptoSignal;
class TDsignal;
class wxNotebook;

/// Edits the time profile of a drive, or the two of an optical source. Call one of the two Make operations, then
/// DoExecute. The signal is changed while the user works, so hand it a copy and keep that after kDialogOk.
class EdSignalDlg : public DDialog {
public:
    explicit EdSignalDlg(wxWindow* parent);

    void MakeElecEditor(TDsignal& signal);
    void MakeOptoEditor(OptoSignal& signal);

private:
    void AddPage(TDsignal& signal, const wxString& title);

    wxNotebook* notebook_;
};
