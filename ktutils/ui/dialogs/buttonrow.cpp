#include "ui/dialogs/buttonrow.h"

#include <wx/button.h>
#include <wx/sizer.h>

#include "ui/toolkit/placement.h"

void ktFinishDialog(wxDialog& dialog, wxSizer* content, const wxPoint& position,
                    const std::vector<ktDialogButton>& buttons) {
    auto* top = new wxBoxSizer(wxVERTICAL);
    top->Add(content, wxSizerFlags(1).Expand().DoubleBorder());

    // The desktop's order, which the dialogs from layouts have too: the default stands at the right end.
    auto* row = new wxBoxSizer(wxHORIZONTAL);
    for (std::size_t place = 1; place <= buttons.size(); ++place) {
        const auto& [id, label] = buttons[place % buttons.size()];
        auto* button = new wxButton(&dialog, id, label);
        if (place == buttons.size()) button->SetDefault();
        row->Add(button, wxSizerFlags().Border());
    }
    top->Add(row, wxSizerFlags().Right().Border(wxLEFT | wxRIGHT | wxBOTTOM));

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
