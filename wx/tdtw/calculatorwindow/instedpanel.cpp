#include "wx/tdtw/calculatorwindow/instedpanel.h"

#include "common/process/ktrun.h"
#include "ui/sheets/propertysheet.h"
#include "wx/tdtw/calculator/scriptnames.h"
#include "wx/tdtw/calculator/tdcalculator.h"
#include "wx/tdtw/calculatorwindow/tdframe.h"
#include "wx/tdtw/instruments/instrumentkinds.h"
#include "wx/tdtw/resultwindows/resultcontrols.h"
#include "wx/tdtw/sheets/instrumentsheet.h"

InstEdPanel::InstEdPanel(wxWindow* parent, TDFrame& frame) : DPanel(parent, "IDD_INSTRUMENTEDITOR"), frame_(frame) {}

void InstEdPanel::SetData() {
    std::vector<KTString> names;
    for (const Instrument* instrument : frame_.GetCalculator()->settings.instruments)
        names.push_back(instrument->getValueName());
    FillItems(*this, "IDC_INSTRUMENTLIST", names, std::min(position_, static_cast<int>(names.size())) - 1);
    FindChild("IDC_EDIT")->Enable(!names.empty());
    DPanel::SetData();
}

void InstEdPanel::OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) {
    const int selected = GetRadioButtonSel("IDC_INSTRUMENTLIST");
    if (running || selected < 0 || !frame_.GetDevice()) return;
    position_ = selected + 1;
    if (name == "IDC_EDIT" || event.GetEventType() == wxEVT_LISTBOX_DCLICK)
        EditInstrument();
    else
        DPanel::OnCommand(control, name, event);
    error.display();
}

void InstEdPanel::EditInstrument() {
    Instrument* instrument = frame_.GetCalculator()->settings.instruments[position_];
    if (!instrument) return;
    const KTString path = GetInstCmdLineName(*frame_.GetDevice(), *instrument);
    if (path.Empty()) return;

    const std::unique_ptr<Instrument> edited = instrument->GetKind().create();
    edited->SetOwner(*instrument->GetOwner(), *instrument->GetOwnerName());  // so that the copy keeps expressions
    edited->CopyFrom(*instrument);
    const auto sheet = CreateInstPropertyEditor(this, *edited, frame_.GetDeviceNameSpace());
    if (sheet && sheet->Execute()) frame_.SubmitDifference(path, *instrument, *edited);
}
