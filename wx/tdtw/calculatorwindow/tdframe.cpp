#include "wx/tdtw/calculatorwindow/tdframe.h"

#include <wx/notebook.h>
#include <wx/sizer.h>

#include "circuit/document/vqdevice.h"
#include "circuit/document/vqdevicenode.h"
#include "common/process/ktprocess.h"
#include "common/process/ktrun.h"
#include "editor/history/runstatement.h"
#include "editor/objects/diffscript.h"
#include "editor/objects/ktcopymap.h"
#include "ui/dialogs/controls.h"
#include "ui/toolkit/windowowner.h"
#include "ui/toolkit/wxtext.h"
#include "wx/tdtw/calculator/tdcalculator.h"
#include "wx/tdtw/calculatorwindow/instedpanel.h"
#include "wx/tdtw/calculatorwindow/tdpanel.h"
#include "wx/tdtw/calculatorwindow/tdstatepanel.h"

/// Keeps the window in step with its calculator, whoever changes or runs that.
class TDEventNode : public ktEventNode {
public:
    TDEventNode(TDFrame& frame, TDCalculator& calculator) : frame_(frame), calculator_(&calculator) {
        ListenTo(calculator.GetEventSource());
    }

    TDCalculator* GetCalculator() const { return calculator_; }

    void OnEvent(ktEvent& event, int) override {
        // Within a statement, drawing must not pass for a fault of the calculation.
        const FPFlagsKeeper forDrawing;
        TDPanel& runPanel = frame_.GetRunPanel();
        switch (event.id) {
            case KTEVT_DELETING:
                calculator_ = nullptr;
                frame_.Hide();
                return;
            case TDEVT_RUN_STARTED: return runPanel.OnRunStarted();
            case TDEVT_RUN_ENDED: return runPanel.OnRunEnded();
            case VQEVT_SIGNALS_CHANGED:
            case VQEVT_INSTRUMENTS_CHANGED:
            case KTEVT_PROPCHANGED: return runPanel.OnCalculatorChanged();
        }
    }

private:
    TDFrame& frame_;
    TDCalculator* calculator_;
};

TDFrame::TDFrame(wxWindow* parent, const wxPoint& position, VqDevice& circuit, TDCalculator& calculator)
    : wxFrame(parent, wxID_ANY, {}, position, wxDefaultSize, ktFrameStyle(parent)),
      circuit_(&circuit),
      eventNode_(std::make_unique<TDEventNode>(*this, calculator)) {
    SetExtraStyle(GetExtraStyle() | wxWS_EX_BLOCK_EVENTS);  // the circuit's window means other things by the same ids
    UpdateTitle();
    auto* notebook = new wxNotebook(this, wxID_ANY);
    runPanel_ = new TDPanel(notebook, *this);
    instrumentPanel_ = new InstEdPanel(notebook, *this);
    statePanel_ = new TDStatePanel(notebook, *this);
    notebook->AddPage(runPanel_, "Main");
    notebook->AddPage(instrumentPanel_, "Instruments");
    notebook->AddPage(statePanel_, "Control");
    runPanel_->AddSlavePanel(statePanel_);
    runPanel_->AddSlavePanel(instrumentPanel_);
    runPanel_->SetupWindow();

    auto* sizer = new wxBoxSizer(wxVERTICAL);
    sizer->Add(notebook, wxSizerFlags(1).Expand());
    SetSizerAndFit(sizer);
    Bind(wxEVT_SHOW, [this](wxShowEvent& event) {
        if (!event.IsShown()) return;
        RefreshPanels();
        BringToUser(*runPanel_->FindChild("IDC_TTOT"));  // selects it, so that typing replaces it
    });
    Bind(wxEVT_CLOSE_WINDOW, &TDFrame::OnClose, this);
    Bind(wxEVT_ACTIVATE, &TDFrame::OnActivate, this);
}

TDFrame::~TDFrame() {
    Unbind(wxEVT_ACTIVATE, &TDFrame::OnActivate, this);
    DestroyChildren();
}

void TDFrame::SetDevice(VqDevice* circuit) {
    circuit_ = circuit;
    RefreshPanels();
}

void TDFrame::RefreshPanels() {
    runPanel_->SetData();
    runPanel_->RefreshPreview();
}

void TDFrame::UpdateTitle() {
    const VqDeviceNode* node = GetDevice() ? GetDevice()->GetCircuitNode() : nullptr;
    if (node) SetTitle(ToWx("TDTW Calculator: " + node->getName()));
}

ktEventSource& TDFrame::GetEventSource() {
    return *eventNode_;
}

VqDevice* TDFrame::GetDevice() const {
    return GetCalculator() && GetCalculator()->GetDevice() == circuit_ ? circuit_ : nullptr;
}

TDCalculator* TDFrame::GetCalculator() const {
    return eventNode_->GetCalculator();
}

ktNameSpace* TDFrame::GetDeviceNameSpace() const {
    return GetDevice() ? GetDevice()->GetNameSpace() : nullptr;
}

ktProject* TDFrame::GetProject() const {
    const VqDeviceNode* node = GetDevice() ? GetDevice()->GetCircuitNode() : nullptr;
    return node ? node->getRootProject() : nullptr;
}

void TDFrame::SubmitDifference(const KTString& path, KTObject& original, KTObject& edited) {
    VqDeviceNode* node = GetDevice() ? GetDevice()->GetCircuitNode() : nullptr;
    if (!node || path.Empty()) return;
    KTString script;
    ktWriteDiffScript(script, path, original, edited, ktCopyMap(), true);
    if (!script.Empty()) ktRunStatement(node->GetCommandManager(), script);
}

bool TDFrame::CommitEdit() {
    if (!runPanel_->CheckEntries()) return false;
    runPanel_->GetData();
    return true;
}

void TDFrame::OnClose(wxCloseEvent& event) {
    if (event.CanVeto() && (running || !runPanel_->CheckEntries())) return event.Veto();
    runPanel_->GetData();
    Hide();
    if (GetParent()) GetParent()->Raise();
}

void TDFrame::OnActivate(wxActivateEvent& event) {
    event.Skip();
    if (!event.GetActive()) runPanel_->GetData();
}
