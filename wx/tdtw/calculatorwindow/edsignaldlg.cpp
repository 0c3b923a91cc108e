#include "wx/tdtw/calculatorwindow/edsignaldlg.h"

#include <wx/notebook.h>
#include <wx/sizer.h>

#include "common/errors/kterror.h"
#include "ui/dialogs/controls.h"
#include "wx/tdtw/calculatorwindow/edsignalpnl.h"
#include "wx/tdtw/signals/optosignal.h"

EdSignalDlg::EdSignalDlg(wxWindow* parent)
    : DDialog(parent, "IDD_EDSIGNAL"), notebook_(&DDTrapClass<wxNotebook>(*FindChild("IDC_DUMMY"))) {}

void EdSignalDlg::MakeElecEditor(TDsignal& signal) {
    SetTitle("Signal Editor - Electrical");
    const bool isElectrical = signal.srctype == kVoltageSource || signal.srctype == kCurrentSource;
    if (!isElectrical) CodeError("EdSignalDlg::MakeElecEditor : Incorrect electric signal type", __FILE__, __LINE__);
    AddPage(signal, !isElectrical ? "" : signal.srctype == kCurrentSource ? "I(t)" : "V(t)");
}

void EdSignalDlg::MakeOptoEditor(OptoSignal& signal) {
    SetTitle("Signal Editor - Optical");
    AddPage(signal.powerSignal, "Power(t)");
    AddPage(signal.lambdaSignal, "Lambda(t)");
}

void EdSignalDlg::AddPage(TDsignal& signal, const wxString& title) {
    auto* page = new EdSignalPnl(notebook_, signal);
    notebook_->AddPage(page, title);
    AddSlavePanel(page);
    GetSizer()->SetSizeHints(this);
}
