#include "wx/wglib/panels/wgpanels.h"

#include <wx/sizer.h>

#include "common/errors/kterror.h"
#include "ui/dialogs/controls.h"
#include "wx/wglib/guides/wgregion.h"

WGPanel::WGPanel(wxWindow* parent, const char* layout, ktNameSpace* nameSpace) : DPanel(parent, layout) {
    SetNameSpace(nameSpace);
}

void wgPlacePanel(wxWindow& panel, wxWindow& placeholder) {
    // The hidden placeholder moves into a sizer of its own, where the panels join it.
    if (placeholder.Hide()) {
        auto* place = new wxBoxSizer(wxVERTICAL);
        wxSizerItem* item = placeholder.GetContainingSizer()->GetItem(&placeholder);
        item->AssignSizer(place);
        item->SetFlag(item->GetFlag() | wxRESERVE_SPACE_EVEN_IF_HIDDEN);
        placeholder.SetContainingSizer(nullptr);
        place->Add(&placeholder);
    }
    panel.Reparent(placeholder.GetParent());
    panel.MoveBeforeInTabOrder(&placeholder);

    wxSizer& place = *placeholder.GetContainingSizer();
    wxSize room = place.GetMinSize();
    room.IncTo(panel.GetBestSize());
    place.SetMinSize(room);
    place.Add(&panel, wxSizerFlags(1).Expand());
}

void wgStackPanels(std::initializer_list<wxWindow*> panels, wxWindow& placeholder) {
    for (wxWindow* panel : panels) {
        wgPlacePanel(*panel, placeholder);
        panel->Hide();
    }
}

ktParameter<double> wgShownTemperature(const ktParameter<double>& stored, ktNameSpace* nameSpace) {
    ktParameter<double> shown = stored;
    if (stored.IsValue() && stored == kTemperatureNotSet) shown.SetExpression(nameSpace, "");
    return shown;
}

ktParameter<double> wgStoredTemperature(const ktParameter<double>& shown) {
    return shown.IsUndefined() ? ktParameter<double>(kTemperatureNotSet) : shown;
}

std::optional<double> wgTypedTemperature(const DDialogB& dialog) {
    const ErrorSetAside earlier;
    ktParameter<double> typed;
    typed.SetValueOrExpression(dialog.GetNameSpace(), GetEntryText(*dialog.FindChild("IDC_TSUB")).value_or(""));
    typed = wgStoredTemperature(typed);
    const bool isRight = !error && typed.GetFault().Empty();
    error.reset();
    return isRight ? std::optional(typed.GetValue()) : std::nullopt;
}
