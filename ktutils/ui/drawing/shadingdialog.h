/*
 * Offers the shadings as a grid of swatches and gives back the one that is selected.
 */
#pragma once

#include "ui/drawing/shading.h"
#include "ui/drawing/swatchdialog.h"

class ktShadingSwatch : public ktSwatch {
public:
    ktShadingSwatch(ktSwatchDialog& dialog, ktShading shading);

    ktShading GetShading() const { return shading_; }

private:
    void DrawSample(wxDC& dc, const wxRect& area) const override;

    ktShading shading_;
};

/// Picks a shading. ShowModal gives wxID_OK when confirmed.
class ktShadingDialog : public ktSwatchDialog {
public:
    ktShadingDialog(wxWindow* parent, ktShading initial, const wxString& caption,
                    const wxPoint& pos = wxDefaultPosition, const wxSize& size = wxDefaultSize,
                    long style = wxDEFAULT_DIALOG_STYLE);

    /// ktSHADING_NONE when nothing is selected.
    ktShading GetShading() const;

protected:
    // ktSHADING_NONE clears the selection; a number that has no swatch leaves it as it is.
    void SetShading(ktShading shading);

private:
    // Must count with the same number of columns as the grid laid out by the constructor.
    int Neighbour(int position, int key) const override;
};
