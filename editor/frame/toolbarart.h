#pragma once

#include <wx/aui/auibar.h>
#include <wx/aui/framemanager.h>

#include <span>

/// The toolkit lightens the picture of a disabled button, which on a dark bar then looks like any other.
class ktFadingToolBarArt : public wxAuiDefaultToolBarArt {
public:
    wxAuiToolBarArt* Clone() override { return new ktFadingToolBarArt; }

    void DrawButton(wxDC& dc, wxWindow* bar, const wxAuiToolBarItem& item, const wxRect& rect) override {
        wxAuiToolBarItem shown = item;
        if (item.GetState() & wxAUI_BUTTON_STATE_DISABLED) shown.SetDisabledBitmap(Faded(item.GetBitmapFor(bar)));
        wxAuiDefaultToolBarArt::DrawButton(dc, bar, shown, rect);
    }

private:
    static wxBitmap Faded(const wxBitmap& picture) {
        wxImage image = picture.ConvertToImage().ConvertToGreyscale();
        if (!image.HasAlpha()) image.InitAlpha();
        for (unsigned char& alpha : std::span(image.GetAlpha(), image.GetWidth() * image.GetHeight())) alpha /= 3;
        return wxBitmap(image, wxBITMAP_SCREEN_DEPTH, picture.GetScaleFactor());
    }
};
