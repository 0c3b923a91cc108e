/*
 * Shows the shadings as a grid of black samples and turns the selected position back into a
 * shading. Selection, keys and closing are left to the base dialog; the table below alone decides
 * which shading sits at which position.
 */
#include "ui/drawing/shadingdialog.h"

#include <wx/dc.h>
#include <wx/sizer.h>

#include <algorithm>
#include <array>

namespace {

constexpr int kColumns = 8;

constexpr std::array kShadings{
    1,  30, 29, 28, 27, 26, 25, 24,  // solid and dots
    8,  12, 16, 20, 9,  13, 17, 21,  // tight stripes
    10, 14, 18, 22, 11, 15, 19, 23,  // loose stripes
    2,  3,  4,  5,  6,  7,           // hatches
};

}  // namespace

ktShadingSwatch::ktShadingSwatch(ktSwatchDialog& dialog, ktShading shading)
    : ktSwatch(dialog, PlainSampleSize()), shading_(shading) {}

void ktShadingSwatch::DrawSample(wxDC& dc, const wxRect& area) const {
    // White goes first, because the gaps of a pattern are transparent.
    dc.SetBrush(*wxWHITE_BRUSH);
    dc.DrawRectangle(area);
    dc.SetBrush(ktMakeShadingBrush(*wxBLACK, shading_));
    dc.DrawRectangle(area);
}

ktShadingDialog::ktShadingDialog(wxWindow* parent, ktShading initial, const wxString& caption, const wxPoint& pos,
                                 const wxSize& size, long style)
    : ktSwatchDialog(parent, caption, pos, size, style) {
    auto* grid = new wxGridSizer(kColumns);
    for (const int shading : kShadings) grid->Add(new ktShadingSwatch(*this, static_cast<ktShading>(shading)));
    // The swatches must exist before this, since selecting looks them up by position.
    SetShading(initial);
    FinishLayout(grid, pos);
}

ktShading ktShadingDialog::GetShading() const {
    if (GetSelectedSwatch() == kNoSwatch) return ktSHADING_NONE;
    return static_cast<const ktShadingSwatch&>(GetSwatch(GetSelectedSwatch())).GetShading();
}

void ktShadingDialog::SetShading(ktShading shading) {
    if (shading == ktSHADING_NONE) return SetSelectedSwatch(kNoSwatch);
    const auto found = std::ranges::find(kShadings, static_cast<int>(shading));
    // Index 8 holds shading 8, the start of the second row, which is position 9. A number that is
    // not in the table leaves the selection alone.
    if (found != kShadings.end()) SetSelectedSwatch(static_cast<int>(found - kShadings.begin()) + 1);
}

int ktShadingDialog::Neighbour(int position, int key) const {
    return NeighbourInGrid(position, key, kColumns, kShadings.size());
}
