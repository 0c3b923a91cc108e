#pragma once

#include <wx/scrolwin.h>

#include <vector>

#include "editor/palettes/layerrows.h"

class ktPalette;

/// The rows of a layer palette: a swatch, a name and a text each. Rows count from 1.
class ktLayerPaletteWindow : public wxScrolledCanvas {
public:
    explicit ktLayerPaletteWindow(ktPalette& palette);

    const std::vector<ktLayerRow>& GetRows() const { return rows_; }
    /// False when it shows these already.
    bool SetRows(std::vector<ktLayerRow> rows);
    /// Scrolls to a row that is new in this role; -1 is none.
    void MarkRow(int row);
    /// What all rows need.
    wxSize GetContentSize() const;
    /// In the coordinates of the window as it is scrolled.
    wxRect GetRowRect(int row) const;

private:
    int GetRowHeight() const;
    void OnPaint(wxPaintEvent& event);
    void DrawRow(wxDC& dc, int row) const;
    void OnLeftButton(wxMouseEvent& event);

    ktPalette& palette_;
    std::vector<ktLayerRow> rows_;
    std::vector<wxBitmap> swatches_;
    int markedRow_ = -1;
    int nameWidth_ = 0;
    int dataWidth_ = 0;
};
