#pragma once

#include <wx/bitmap.h>
#include <wx/window.h>

/// Fills the middle of the main frame with the program's logo.
class ktLogoWindow : public wxWindow {
public:
    ktLogoWindow(const wxBitmap& logo, wxWindow* parent, wxWindowID id, const wxPoint& position = wxDefaultPosition,
                 const wxSize& size = wxDefaultSize, long style = 0);

    /// Pure red is transparent in a logo that has no transparency of its own.
    void SetLogoBitmap(const wxBitmap& logo);
    const wxBitmap& GetLogoBitmap() const { return logo_; }
    /// Tiled behind the logo.
    void SetBackgroundBitmap(const wxBitmap& background);
    /// Whether the logo is tiled too, rather than centred.
    void SetTiled(bool tiled);
    bool GetTiled() const { return tiled_; }

    static bool TileBitmap(const wxRect& rect, wxDC& dc, const wxBitmap& bitmap);
    /// A bitmap that is larger than the rectangle starts at its top left corner.
    static bool CentreBitmap(const wxRect& rect, wxDC& dc, const wxBitmap& bitmap);

    bool AcceptsFocus() const override { return false; }

private:
    void OnPaint(wxPaintEvent& event);

    wxBitmap logo_;
    wxBitmap background_;
    bool tiled_ = false;
};
