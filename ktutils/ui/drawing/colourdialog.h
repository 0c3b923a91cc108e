#pragma once

#include "ui/drawing/colourdata.h"
#include "ui/drawing/swatchdialog.h"

class ktColourSwatch : public ktSwatch {
public:
    ktColourSwatch(ktSwatchDialog& dialog, const wxColour& colour, const wxString& label = {});

    wxColour GetColour() const { return colour_; }
    void SetColour(const wxColour& colour);

private:
    void DrawSample(wxDC& dc, const wxRect& area) const override;

    wxColour colour_;
    wxString label_;
};

/// Picks a colour from a palette, the caller's default or a custom one. ShowModal gives wxID_OK when confirmed.
class ktColourDialog : public ktSwatchDialog {
public:
    ktColourDialog(wxWindow* parent, const wxColour& colour, const wxColour& defaultColour, const wxString& title,
                   const wxPoint& pos = wxDefaultPosition, const wxSize& size = wxDefaultSize,
                   long style = wxDEFAULT_DIALOG_STYLE);

    /// White when nothing is selected.
    wxColour GetColour() const;

private:
    ktColourSwatch& ColourSwatch(int position) const;
    void SelectColour(const wxColour& colour);
    int Neighbour(int position, int key) const override;
    void OnEditCustom(wxCommandEvent& event);
};
