/*
 * Draws the rows of a layer palette and passes clicks and keys on to the palette. SetRows stores
 * the rows, prepares a swatch for each and measures both columns; OnPaint later draws from these
 * stored values. rows_ and swatches_ must keep the same length and order, with row r at index r -
 * 1. One scroll unit is one row, which MarkRow relies on.
 */
#include "editor/palettes/layerpalettewindow.h"

#include <wx/dc.h>
#include <wx/dcclient.h>

#include "common/process/ktrun.h"
#include "editor/palettes/ktpalette.h"
#include "ui/grid/gridcolours.h"
#include "ui/toolkit/guiutils.h"
#include "ui/toolkit/pictures.h"
#include "ui/toolkit/theme.h"
#include "ui/toolkit/wxtext.h"

namespace {

constexpr int kRowHeight = 32;
constexpr int kSwatchLeft = 6;
constexpr int kNameLeft = 40;
constexpr int kGap = 12;
constexpr int kLeastColumnWidth = 96;
constexpr int kMostColumnWidth = 260;  // longer texts end in dots
constexpr double kShareOfSelectionColour = 0.28;

/// Its pure blue stands for the colour of the layer.
const char* PictureOf(ktLayerRow::Kind kind) {
    // Each kind has its own case; a new kind needs one too, or it ends up with the empty name
    // below.
    switch (kind) {
        case ktLayerRow::kPhysical: return "IDB_physical_layer";
        case ktLayerRow::kMask: return "IDB_mask_layer";
        case ktLayerRow::kObject3D: return "IDB_object_3d_layer";
        case ktLayerRow::kSymbols: return "IDB_picsymbol_layer";
        case ktLayerRow::kBackground: return "IDB_background_layer";
    }
    return "";
}

wxBitmap MakeSwatch(const ktLayerRow& row) {
    const wxBitmap picture = ktGetBitmap(PictureOf(row.kind), nullptr);
    // The background row carries no colour of a layer, so its picture is used as it is.
    if (row.kind == ktLayerRow::kBackground) return picture;
    return ktChangeBlueBitmapColour(picture, wxColour(row.colour.red, row.colour.green, row.colour.blue));
}

// The font must be set in the dc beforehand, since it decides both where the text is cut and how
// it is centred. In a cell 32 high, a text 16 high starts 8 below the top.
void DrawCutText(wxDC& dc, const KTString& text, const wxRect& cell) {
    const wxString shown = wxControl::Ellipsize(ToWx(text), dc, wxELLIPSIZE_END, cell.width, wxELLIPSIZE_FLAGS_NONE);
    dc.DrawText(shown, cell.x, cell.y + (cell.height - dc.GetCharHeight()) / 2);
}

}  // namespace

ktLayerPaletteWindow::ktLayerPaletteWindow(ktPalette& palette) : palette_(palette) {
    // Comes before Create, so that the window starts without the system erasing its background;
    // OnPaint fills the whole area itself.
    SetBackgroundStyle(wxBG_STYLE_PAINT);
    Create(&palette, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxVSCROLL | wxWANTS_CHARS | wxBORDER_NONE);
    SetScrollRate(0, GetRowHeight());
    DisableKeyboardScrolling();
    Bind(wxEVT_PAINT, &ktLayerPaletteWindow::OnPaint, this);
    Bind(wxEVT_LEFT_DOWN, &ktLayerPaletteWindow::OnLeftButton, this);
    // The second press of a double click arrives as this event, not as another wxEVT_LEFT_DOWN.
    Bind(wxEVT_LEFT_DCLICK, &ktLayerPaletteWindow::OnLeftButton, this);
    Bind(wxEVT_KEY_DOWN, [this](wxKeyEvent& key) { palette_.OnPaletteKey(key); });
}

bool ktLayerPaletteWindow::SetRows(std::vector<ktLayerRow> rows) {
    // Equal rows leave the swatches, the widths and the screen alone, which saves work and
    // flicker.
    if (rows == rows_) return false;
    rows_ = std::move(rows);
    swatches_.clear();
    std::ranges::transform(rows_, std::back_inserter(swatches_), MakeSwatch);

    const auto measure = [this](KTString ktLayerRow::*column, const wxFont& font) {
        int widest = FromDIP(kLeastColumnWidth);
        for (const ktLayerRow& row : rows_) {
            int width = 0;
            GetTextExtent(ToWx(row.*column), &width, nullptr, nullptr, nullptr, &font);
            // At a scale of 100%, a widest text of 150 gives a column of 151, one of 40 gives 96
            // and one of 300 gives 260.
            widest = std::max(widest, width + 1);
        }
        return std::min(widest, FromDIP(kMostColumnWidth));
    };
    nameWidth_ = measure(&ktLayerRow::name, GetFont());
    // Measured in the font in which DrawRow writes this column; another would give a width that
    // does not fit the text.
    dataWidth_ = measure(&ktLayerRow::data, ktFixedPitchFont());
    SetVirtualSize(GetContentSize());
    Refresh();
    return true;
}

void ktLayerPaletteWindow::MarkRow(int row) {
    if (std::exchange(markedRow_, row) == row) return;
    // numShown is at least 1 even in a window lower than a row; otherwise the lower bound of the
    // clamp below could exceed the upper one.
    const int first = GetViewStart().y + 1, numShown = std::max(GetClientSize().y / GetRowHeight(), 1);
    // Scrolls no further than needed. With rows 3 to 7 in view, row 9 gives clamp(3, 5, 9) = 5, so
    // rows 5 to 9 show; row 2 gives 2, and row 6 leaves the view at 3.
    if (row >= 1) Scroll(0, std::clamp(first, row - numShown + 1, row) - 1);
    Refresh();
}

int ktLayerPaletteWindow::GetRowHeight() const {
    return std::max(FromDIP(kRowHeight), GetCharHeight());
}

wxSize ktLayerPaletteWindow::GetContentSize() const {
    // One gap lies between the columns, the other at the right edge.
    return {FromDIP(kNameLeft + 2 * kGap) + nameWidth_ + dataWidth_, static_cast<int>(rows_.size()) * GetRowHeight()};
}

wxRect ktLayerPaletteWindow::GetRowRect(int row) const {
    return {CalcScrolledPosition(wxPoint(0, (row - 1) * GetRowHeight())), wxSize(GetClientSize().x, GetRowHeight())};
}

void ktLayerPaletteWindow::OnPaint(wxPaintEvent&) {
    wxPaintDC dc(this);
    dc.SetBackground(ktGridColours().ground);
    dc.Clear();
    // GetRowRect already allows for scrolling, so the dc is not prepared for it as well; that
    // would shift the rows twice.
    for (int row = 1; row <= std::ssize(rows_); ++row)
        if (IsExposed(GetRowRect(row))) DrawRow(dc, row);
}

void ktLayerPaletteWindow::DrawRow(wxDC& dc, int row) const {
    const ktGridColours colours;
    const ktLayerRow& layer = rows_[row - 1];
    const wxRect band = GetRowRect(row);
    // The band comes first, because the swatch and the texts are drawn over it.
    if (row == markedRow_) {
        dc.SetPen(*wxTRANSPARENT_PEN);
        dc.SetBrush(ktMixColours(colours.ground, colours.selection, kShareOfSelectionColour));
        dc.DrawRectangle(band);
    }
    if (layer.kind == ktLayerRow::kBackground) {
        dc.SetPen(colours.line);
        dc.DrawLine(band.GetTopLeft(), band.GetTopRight());
    }

    const wxBitmap& swatch = swatches_[row - 1];
    dc.DrawBitmap(swatch, FromDIP(kSwatchLeft), band.y + (band.height - swatch.GetHeight()) / 2, true);
    dc.SetTextForeground(layer.visible ? colours.text : colours.dimText);
    const wxRect nameCell(FromDIP(kNameLeft), band.y, nameWidth_, band.height);
    dc.SetFont(GetFont());
    DrawCutText(dc, layer.name, nameCell);
    dc.SetFont(ktFixedPitchFont());
    DrawCutText(dc, layer.data, {nameCell.GetRight() + FromDIP(kGap), band.y, dataWidth_, band.height});
}

void ktLayerPaletteWindow::OnLeftButton(wxMouseEvent& event) {
    SetFocus();
    // With rows 32 high, y = 70 in the unscrolled content gives 70 / 32 + 1 = 3. A click below the
    // last row gives a number beyond the count, which is then ignored.
    const int row = CalcUnscrolledPosition(event.GetPosition()).y / GetRowHeight() + 1;
    if (running || row > palette_.GetItemCount()) return;
    palette_.SelectItem(row);
    if (event.LeftDClick()) palette_.EditItemProperties(row);
}
