/*
 * Draws the bar from its range, value and two colours. The setters only store and invalidate, and
 * OnPaint does all the drawing; FilledWidth serves both it and SetValue, so they agree on what is
 * visible.
 */
#include "ui/dialogs/progressbar.h"

#include <wx/dcclient.h>
#include <wx/settings.h>

#include <algorithm>
#include <cstdint>

#include "ui/toolkit/theme.h"

KTProgressBar::KTProgressBar(wxWindow* parent, int id, const wxPoint& pos, const wxSize& size, int style)
    : wxWindow(parent, id, pos, size, style | wxFULL_REPAINT_ON_RESIZE),
      completed_(ktIsDarkTheme() ? wxSystemSettings::GetColour(wxSYS_COLOUR_HIGHLIGHT) : wxColour(8, 36, 107)),
      uncompleted_(wxSystemSettings::GetColour(wxSYS_COLOUR_BTNFACE)) {
    // OnPaint covers the whole area, so the toolkit need not erase it first, which would flicker.
    SetBackgroundStyle(wxBG_STYLE_PAINT);
    Bind(wxEVT_PAINT, &KTProgressBar::OnPaint, this);
}

void KTProgressBar::SetRange(int range) {
    range_ = range;
    Refresh();
}

void KTProgressBar::SetValue(int value) {
    const int before = FilledWidth();
    value_ = value;
    if (FilledWidth() != before) Refresh();
}

void KTProgressBar::SetCompletedColour(const wxColour& colour) {
    completed_ = colour;
    Refresh();
}

void KTProgressBar::SetUncompletedColour(const wxColour& colour) {
    uncompleted_ = colour;
    Refresh();
}

// A range of 200, a value of 50 and a width of 160 give 40 pixels. Multiplying in 64 bits keeps
// large values from overflowing.
int KTProgressBar::FilledWidth() const {
    if (range_ <= 0) return 0;
    return static_cast<int>(std::int64_t{std::clamp(value_, 0, range_)} * GetClientSize().x / range_);
}

void KTProgressBar::OnPaint(wxPaintEvent&) {
    wxPaintDC dc(this);
    dc.SetBackground(uncompleted_);
    dc.Clear();
    dc.SetPen(*wxTRANSPARENT_PEN);
    dc.SetBrush(completed_);
    dc.DrawRectangle(0, 0, FilledWidth(), GetClientSize().y);
}
