#include "ui/dialogs/buttonrow.h"

#include <wx/button.h>
#include <wx/sizer.h>

#include "ui/toolkit/placement.h"

void ktFinishDialog(wxDialog& dialog, wxSizer* content, const wxPoint& position,
                    const std::vector<ktDialogButton>& buttons) {
    auto* top = new wxBoxSizer(wxVERTICAL);
    top->Add(content, wxSizerFlags(1).Expand().DoubleBorder());

    auto* row = new wxBoxSizer(wxHORIZONTAL);
    for (const auto& [id, label] : buttons) {
        auto* button = new wxButton(&dialog, id, label);
        if (row->IsEmpty()) button->SetDefault();
        row->Add(button, wxSizerFlags().Border());
    }
    top->Add(row, wxSizerFlags().Centre().Border(wxLEFT | wxRIGHT | wxBOTTOM));

    dialog.SetSizerAndFit(top);
    dialog.Layout();
    ktPlaceDialog(dialog, position);
}

void ktCloseOnEscape(wxDialog& dialog) {
    dialog.Bind(wxEVT_CHAR_HOOK, [&dialog](wxKeyEvent& event) {
        if (event.GetKeyCode() == WXK_ESCAPE)
            dialog.Close();
        else
            event.Skip();
    });
}
