#pragma once

#include <wx/dialog.h>

#include <vector>

class ktSwatchDialog;

/// One field of a ktSwatchDialog; it draws a frame around itself while it is selected.
class ktSwatch : public wxWindow {
public:
    /// Appends itself to the dialog's swatches.
    ktSwatch(ktSwatchDialog& dialog, const wxSize& sampleSize);

    static wxSize PlainSampleSize() { return {32, 26}; }

protected:
    virtual void DrawSample(wxDC& dc, const wxRect& area) const = 0;

private:
    void OnPaint(wxPaintEvent& event);
    void OnKeyDown(wxKeyEvent& event);

    ktSwatchDialog& dialog_;
    int position_;
};

/// A dialog in which one of a grid of swatches is picked with the mouse or the arrow keys. Run it with ShowModal.
class ktSwatchDialog : public wxDialog {
public:
    static constexpr int kNoSwatch = -1;

    /// Positions count from 1, row by row.
    int GetSelectedSwatch() const { return selected_; }
    ktSwatch& GetSwatch(int position) const { return *swatches_.at(position - 1); }

protected:
    ktSwatchDialog(wxWindow* parent, const wxString& title, const wxPoint& pos, const wxSize& size, long style);

    /// Puts OK and Cancel under `content`, then sizes and places the dialog.
    void FinishLayout(wxSizer* content, const wxPoint& pos);

    void SetSelectedSwatch(int position);
    void HandleArrowKey(int key);

    /// Where an arrow key leads from `position`; `position` itself at an edge.
    virtual int Neighbour(int position, int key) const = 0;
    static int NeighbourInGrid(int position, int key, int columns, int count);

private:
    friend class ktSwatch;

    void Confirm();

    int selected_ = kNoSwatch;
    std::vector<ktSwatch*> swatches_;
};
