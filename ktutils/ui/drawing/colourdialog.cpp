/*
 * Lets the user pick a colour from a grid of swatches, a default or a custom colour. Swatches are
 * addressed by position, counting from 1 in order of creation: the palette takes 1 to 49, Default
 * is 50 and Custom is 51. The constructor, SelectColour and Neighbour all depend on that
 * numbering. The chosen colour is not stored separately; GetColour reads it from the selected
 * swatch.
 */
#include "ui/drawing/colourdialog.h"

#include <wx/button.h>
#include <wx/colordlg.h>
#include <wx/dc.h>
#include <wx/sizer.h>

#include <algorithm>

namespace {

constexpr int kColumns = 7;
constexpr int kPaletteSize = 49;
// 49 - 7 + 1 = 43, which holds only while the palette fills whole rows.
constexpr int kLastRow = kPaletteSize - kColumns + 1;  // the position of its first swatch
constexpr int kDefault = kPaletteSize + 1;
constexpr int kCustom = kPaletteSize + 2;
// For the arrow keys, Default lies under the first two columns and Custom under the next two.
constexpr int kColumnsPerNamedSwatch = 2;
constexpr int kEditCustomId = 900;

// clang-format off
constexpr unsigned char kPalette[kPaletteSize][3] = {
    {0, 0, 88},      {88, 0, 0},      {80, 0, 80},     {0, 80, 0},      {0, 88, 88},     {96, 96, 0},     {0, 0, 0},
    {0, 0, 176},     {176, 0, 0},     {160, 0, 160},   {0, 160, 0},     {0, 176, 176},   {192, 192, 0},   {64, 64, 64},
    {88, 88, 176},   {176, 88, 88},   {176, 88, 176},  {88, 176, 88},   {88, 176, 176},  {176, 176, 88},  {128, 128, 128},
    {176, 176, 208}, {208, 176, 176}, {208, 176, 208}, {176, 208, 176}, {176, 208, 208}, {208, 208, 176}, {160, 160, 160},
    {128, 128, 255}, {255, 128, 128}, {255, 128, 255}, {128, 255, 128}, {128, 255, 255}, {255, 255, 128}, {192, 192, 192},
    {64, 64, 255},   {255, 64, 64},   {255, 64, 255},  {64, 255, 64},   {64, 255, 255},  {255, 255, 64},  {224, 224, 224},
    {0, 0, 255},     {255, 0, 0},     {255, 0, 255},   {0, 255, 0},     {0, 255, 255},   {255, 255, 0},   {255, 255, 255},
};
// clang-format on

wxSize SampleSize(const wxWindow& dialog, const wxString& label) {
    constexpr int kLabelledWidth = 74;
    constexpr int kPadding = 4;
    wxSize size = ktSwatch::PlainSampleSize();
    if (label.empty()) return size;
    size.x = kLabelledWidth;
    // IncTo only enlarges: a label 90 pixels wide gives 94, while a short one keeps the width of
    // 74.
    size.IncTo(dialog.GetTextExtent(label) + wxSize(kPadding, kPadding));
    return size;
}

}  // namespace

ktColourSwatch::ktColourSwatch(ktSwatchDialog& dialog, const wxColour& colour, const wxString& label)
    : ktSwatch(dialog, SampleSize(dialog, label)), colour_(colour), label_(label) {}

void ktColourSwatch::SetColour(const wxColour& colour) {
    colour_ = colour;
    Refresh();
}

// A colour that is not valid is drawn as white.
void ktColourSwatch::DrawSample(wxDC& dc, const wxRect& area) const {
    constexpr int kBright = 180;
    const wxColour colour = colour_.IsOk() ? colour_ : *wxWHITE;
    dc.SetBrush(colour);
    dc.DrawRectangle(area);
    // The brightest channel alone decides: (176, 176, 0) gets a white label, (0, 0, 255) a black
    // one.
    dc.SetTextForeground(std::max({colour.Red(), colour.Green(), colour.Blue()}) >= kBright ? *wxBLACK : *wxWHITE);
    dc.DrawLabel(label_, area, wxALIGN_CENTRE);
}

ktColourDialog::ktColourDialog(wxWindow* parent, const wxColour& colour, const wxColour& defaultColour,
                               const wxString& title, const wxPoint& pos, const wxSize& size, long style)
    : ktSwatchDialog(parent, title, pos, size, style) {
    // The palette must be created before Default, and Default before Custom, to match the position
    // constants.
    auto* palette = new wxGridSizer(kColumns);
    for (const auto& [red, green, blue] : kPalette)
        palette->Add(new ktColourSwatch(*this, {red, green, blue}), wxSizerFlags().Expand());

    auto* named = new wxBoxSizer(wxHORIZONTAL);
    named->Add(new ktColourSwatch(*this, defaultColour, "Default"), wxSizerFlags().Centre());
    named->Add(new ktColourSwatch(*this, *wxWHITE, "Custom"), wxSizerFlags().Centre());
    named->Add(new wxButton(this, kEditCustomId, "Edit Custom..."), wxSizerFlags(1).Centre().Border(wxLEFT | wxRIGHT));
    Bind(wxEVT_BUTTON, &ktColourDialog::OnEditCustom, this, kEditCustomId);

    auto* content = new wxBoxSizer(wxVERTICAL);
    content->Add(palette, wxSizerFlags().Expand());
    content->Add(named, wxSizerFlags().Expand().Border(wxTOP));
    // Needs all the swatches, since it may look at or recolour any of them.
    SelectColour(colour);
    FinishLayout(content, pos);
}

// The cast holds because this dialog creates no other kind of swatch.
ktColourSwatch& ktColourDialog::ColourSwatch(int position) const {
    return static_cast<ktColourSwatch&>(GetSwatch(position));
}

wxColour ktColourDialog::GetColour() const {
    return GetSelectedSwatch() == kNoSwatch ? *wxWHITE : ColourSwatch(GetSelectedSwatch()).GetColour();
}

// Default is tried first, so a default that is also in the palette selects Default. A colour found
// in neither place overwrites the Custom swatch, which is then selected.
void ktColourDialog::SelectColour(const wxColour& colour) {
    if (colour == ColourSwatch(kDefault).GetColour()) return SetSelectedSwatch(kDefault);
    for (int position = 1; position <= kPaletteSize; ++position)
        if (colour == ColourSwatch(position).GetColour()) return SetSelectedSwatch(position);
    ColourSwatch(kCustom).SetColour(colour);
    SetSelectedSwatch(kCustom);
}

int ktColourDialog::Neighbour(int position, int key) const {
    // Up from Default (50) goes to 43, and from Custom (51) to 45.
    if (key == WXK_UP && position >= kDefault) return kLastRow + (position - kDefault) * kColumnsPerNamedSwatch;
    if (key == WXK_DOWN && position >= kLastRow && position <= kPaletteSize) {
        // Down from 43 or 44 gives 50, and from 45 or 46 gives 51. From 47 on the result would
        // exceed 51, so the selection stays where it is.
        const int below = kDefault + (position - kLastRow) / kColumnsPerNamedSwatch;
        return below <= kCustom ? below : position;
    }
    // All other moves follow the plain grid rule, with Custom as the last position.
    return NeighbourInGrid(position, key, kColumns, kCustom);
}

void ktColourDialog::OnEditCustom(wxCommandEvent&) {
    wxColourData data;
    data.SetChooseFull(true);
    data.SetColour(ColourSwatch(kCustom).GetColour());
    wxColourDialog chooser(this, &data);
    chooser.SetTitle("Custom Colour");
    // Cancel leaves the Custom swatch as it was. OK recolours it but does not move the selection
    // to it.
    if (chooser.ShowModal() == wxID_OK) ColourSwatch(kCustom).SetColour(chooser.GetColourData().GetColour());
}
