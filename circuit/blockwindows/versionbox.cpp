#include "circuit/blockwindows/versionbox.h"

#include <wx/button.h>
#include <wx/sizer.h>
#include <wx/statbox.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

#include "circuit/blocks/vqbb.h"
#include "circuit/blocks/vqbblibproject.h"
#include "circuit/blockwindows/vqbbnodeframe.h"
#include "common/commands/statement.h"
#include "common/errors/kterror.h"
#include "common/process/ktrun.h"
#include "common/text/numbertext.h"
#include "ui/dialogs/entries.h"
#include "ui/toolkit/wxtext.h"

namespace {

KTString VersionText(double version) {
    return ktFormat("%.2lf", version);
}

}  // namespace

VqVersionBox::VqVersionBox(wxWindow* parent, const wxString& title, ktProjectNode& node, int fieldId, int buttonId)
    : wxPanel(parent), node_(&node) {
    auto* frame = new wxStaticBoxSizer(wxVERTICAL, this, title);
    wxWindow* box = frame->GetStaticBox();
    field_ = new wxTextCtrl(box, fieldId, {}, wxDefaultPosition, wxDefaultSize, wxTE_PROCESS_ENTER);

    auto* row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(new wxStaticText(box, wxID_ANY, "Version"), wxSizerFlags().CentreVertical().Border(wxRIGHT));
    row->Add(field_, wxSizerFlags(1).CentreVertical().Border(wxRIGHT));
    row->Add(new wxButton(box, buttonId, "Set"), wxSizerFlags().CentreVertical());
    frame->Add(row, wxSizerFlags().Expand().Border());
    SetSizer(frame);

    const auto set = [this](wxCommandEvent&) { SetVersion(); };
    Bind(wxEVT_BUTTON, set, buttonId);
    Bind(wxEVT_TEXT_ENTER, set, fieldId);
    const auto update = [](wxUpdateUIEvent& event) { event.Enable(!running); };
    Bind(wxEVT_UPDATE_UI, update, buttonId);
    ShowVersion();
}

double VqVersionBox::GetVersion() const {
    if (const auto* block = dynamic_cast<const VqBB*>(node_.get())) return block->GetVersion();
    return static_cast<const VqBBLibProject*>(node_.get())->GetVersion();
}

void VqVersionBox::ShowVersion() {
    if (!node_) return;
    field_->ChangeValue(ToWx(VersionText(GetVersion())));
    field_->DiscardEdits();
}

void VqVersionBox::TakeEntry() {
    if (field_->IsModified())
        SetVersion();
    else
        ShowVersion();
}

void VqVersionBox::SetVersion() {
    if (running || !node_) return;
    const wxString entry = field_->GetValue();
    const double typed = ktReadNumberEntry(entry).value_or(0);
    if (const KTString text = VersionText(typed); typed > 0 && atoD(text) != GetVersion())
        VqRunNodeCommand(*node_.get(), Call("", "setversion", Verbatim(text)));
    ShowVersion();
    if (!(typed > 0) && !entry.Strip(wxString::both).empty())
        warnfn("\"%s\" is no version number. Type one above 0, such as 1.2.", FromWx(entry).c_str());
}
