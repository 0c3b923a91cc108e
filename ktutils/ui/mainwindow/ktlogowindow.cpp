/*
 * Paints a window with an optional tiled background and over it a logo, centred or tiled. The
 * setters store state and ask for a repaint, in which OnPaint draws it all anew.
 */
#include "ui/mainwindow/ktlogowindow.h"

#include <wx/dcclient.h>
#include <wx/settings.h>

#include <algorithm>

ktLogoWindow::ktLogoWindow(const wxBitmap& logo, wxWindow* parent, wxWindowID id, const wxPoint& position,
                           const wxSize& size, long style)
    : wxWindow(parent, id, position, size, style | wxFULL_REPAINT_ON_RESIZE) {
    SetBackgroundColour(wxSystemSettings::GetColour(wxSYS_COLOUR_LISTBOX));
    SetLogoBitmap(logo);
    Bind(wxEVT_PAINT, &ktLogoWindow::OnPaint, this);
}

void ktLogoWindow::SetLogoBitmap(const wxBitmap& logo) {
    logo_ = logo;
    // A mask is made only for a logo without mask or alpha, since it would override the
    // transparency that the logo brings.
    if (logo_.IsOk() && !logo_.GetMask() && !logo_.HasAlpha()) logo_.SetMask(new wxMask(logo_, *wxRED));
    Refresh();
}

void ktLogoWindow::SetBackgroundBitmap(const wxBitmap& background) {
    background_ = background;
    Refresh();
}

void ktLogoWindow::SetTiled(bool tiled) {
    tiled_ = tiled;
    Refresh();
}

bool ktLogoWindow::TileBitmap(const wxRect& rect, wxDC& dc, const wxBitmap& bitmap) {
    // The steps are the bitmap's size, so it has to be valid: a width or height of 0 would never
    // reach the edge.
    for (int x = rect.x; x <= rect.GetRight(); x += bitmap.GetWidth())
        for (int y = rect.y; y <= rect.GetBottom(); y += bitmap.GetHeight()) dc.DrawBitmap(bitmap, x, y);
    return true;
}

bool ktLogoWindow::CentreBitmap(const wxRect& rect, wxDC& dc, const wxBitmap& bitmap) {
    // A logo 100 wide in an area 300 wide gets a margin of 100; one 400 wide gets -50, which
    // becomes 0.
    const wxSize margin = (rect.GetSize() - bitmap.GetSize()) / 2;
    dc.DrawBitmap(bitmap, rect.x + std::max(margin.x, 0), rect.y + std::max(margin.y, 0), true);
    return true;
}

void ktLogoWindow::OnPaint(wxPaintEvent& /*event*/) {
    wxPaintDC dc(this);
    const wxRect area(GetClientSize());
    if (background_.IsOk()) TileBitmap(area, dc, background_);
    if (!logo_.IsOk()) return;
    if (tiled_)
        TileBitmap(area, dc, logo_);
    else
        CentreBitmap(area, dc, logo_);
}
