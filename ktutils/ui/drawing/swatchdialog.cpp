/*
 * Handles framing, selection and closing for a dialog of swatches, leaving the samples and the
 * arrow key steps to derived classes. Each swatch registers itself with the dialog when built and
 * passes clicks and keys back to it. The dialog's `selected_` is the one record of the choice:
 * swatches read it while painting, so a change must repaint both the old and the new one. Build
 * the swatches first, then call FinishLayout.
 */
#include "ui/drawing/swatchdialog.h"

#include <wx/dcclient.h>
#include <wx/graphics.h>
#include <wx/settings.h>

#include <algorithm>

#include "ui/dialogs/buttonrow.h"

namespace {

constexpr int kMargin = 5;  // around the sample; the frame is drawn in it

}  // namespace

ktSwatch::ktSwatch(ktSwatchDialog& dialog, const wxSize& sampleSize)
    : wxWindow(&dialog, wxID_ANY, wxDefaultPosition, sampleSize + wxSize(2 * kMargin, 2 * kMargin),
               wxFULL_REPAINT_ON_RESIZE),
      dialog_(dialog),
      position_(static_cast<int>(dialog.swatches_.size()) + 1) {
    // The position was taken from the size before this, so the first swatch has position 1 and
    // index 0.
    dialog.swatches_.push_back(this);
    Bind(wxEVT_PAINT, &ktSwatch::OnPaint, this);
    Bind(wxEVT_KEY_DOWN, &ktSwatch::OnKeyDown, this);
    Bind(wxEVT_LEFT_DOWN, [this](wxMouseEvent&) { dialog_.SetSelectedSwatch(position_); });
    Bind(wxEVT_LEFT_DCLICK, [this](wxMouseEvent&) {
        dialog_.SetSelectedSwatch(position_);
        dialog_.Confirm();
    });
}

void ktSwatch::OnPaint(wxPaintEvent&) {
    wxPaintDC dc(this);
    const wxRect sample = GetClientRect().Deflate(kMargin);
    dc.SetPen(*wxTRANSPARENT_PEN);
    dc.GetGraphicsContext()->EnableOffset(false);  // else samples stick out of their frames on a dense screen
    DrawSample(dc, sample);
    dc.GetGraphicsContext()->EnableOffset(true);

    dc.SetBrush(*wxTRANSPARENT_BRUSH);
    dc.SetPen(wxSystemSettings::GetColour(wxSYS_COLOUR_GRAYTEXT));
    dc.DrawRectangle(sample);
    if (dialog_.GetSelectedSwatch() != position_) return;
    dc.SetPen(wxPen(wxSystemSettings::GetColour(wxSYS_COLOUR_BTNTEXT), 2));
    dc.DrawRoundedRectangle(GetClientRect().Deflate(1), 3);
}

void ktSwatch::OnKeyDown(wxKeyEvent& event) {
    switch (event.GetKeyCode()) {
        case WXK_RETURN:
        case WXK_NUMPAD_ENTER: return dialog_.Confirm();
        case WXK_LEFT:
        case WXK_RIGHT:
        case WXK_UP:
        case WXK_DOWN: return dialog_.HandleArrowKey(event.GetKeyCode());
        default: event.Skip();
    }
}

ktSwatchDialog::ktSwatchDialog(wxWindow* parent, const wxString& title, const wxPoint& pos, const wxSize& size,
                               long style)
    : wxDialog(parent, wxID_ANY, title, pos, size, style) {}

void ktSwatchDialog::FinishLayout(wxSizer* content, const wxPoint& pos) {
    ktFinishDialog(*this, content, pos);
    // Selects again what is already selected, to set the focus. Without a single swatch, `at`
    // throws here.
    SetSelectedSwatch(selected_);
}

void ktSwatchDialog::SetSelectedSwatch(int position) {
    // This is still the old position: its swatch must be repainted to lose its frame.
    if (selected_ != kNoSwatch) GetSwatch(selected_).Refresh();
    selected_ = position;

    // The swatches are one stop for the Tab key.
    ktSwatch& focused = GetSwatch(std::max(position, 1));
    // With nothing selected, swatch 1 takes the focus without a frame, so that arrow keys still
    // arrive.
    focused.SetCanFocus(true);
    focused.SetFocus();
    focused.Refresh();
    for (ktSwatch* swatch : swatches_)
        if (swatch != &focused) swatch->SetCanFocus(false);
}

void ktSwatchDialog::HandleArrowKey(int key) {
    SetSelectedSwatch(selected_ == kNoSwatch ? 1 : Neighbour(selected_, key));
}

int ktSwatchDialog::NeighbourInGrid(int position, int key, int columns, int count) {
    const int column = (position - 1) % columns;
    int next = position;
    if (key == WXK_LEFT && column > 0) next -= 1;
    if (key == WXK_RIGHT && column < columns - 1) next += 1;
    if (key == WXK_UP) next -= columns;
    if (key == WXK_DOWN) next += columns;
    // In 8 columns with 30 swatches, Down from 22 leads to 30, but from 23 it would be 31 and
    // stays; Up from 3 gives -5 and stays too.
    return next >= 1 && next <= count ? next : position;
}

void ktSwatchDialog::Confirm() {
    EndDialog(wxID_OK);
}
