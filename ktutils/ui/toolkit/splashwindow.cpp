#include "ui/toolkit/splashwindow.h"

#include <wx/app.h>
#include <wx/display.h>
#include <wx/statbmp.h>

#include "ui/toolkit/pictures.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/wxtext.h"

namespace {

wxPoint SplashPosition(const wxSize& size, double xFraction, double yFraction) {
    constexpr int kRaisedByOneIn = 16;
    const wxDisplay display;
    const wxPoint centred = wxRect(size).CentreIn(display.GetClientArea()).GetTopLeft();
    const int raisedY = centred.y - display.GetGeometry().height / kRaisedByOneIn;
    return {static_cast<int>(size.x * xFraction + centred.x), static_cast<int>(size.y * yFraction + raisedY)};
}

}  // namespace

ktSplashWindow::ktSplashWindow(const wxString& bitmapName, double xFraction, double yFraction)
    : wxDialog(nullptr, wxID_ANY, {}, wxDefaultPosition, wxDefaultSize, wxBORDER_NONE | wxDIALOG_NO_PARENT) {
    // It must not become the parent of the boxes that start-up shows.
    SetExtraStyle(GetExtraStyle() | wxWS_EX_TRANSIENT);

    const wxBitmapBundle picture = ktGetBitmapBundle(FromWx(bitmapName), nullptr);
    if (!picture.IsOk()) return;
    new wxStaticBitmap(this, wxID_ANY, picture);
    SetClientSize(picture.GetDefaultSize());
    ktPlaceDialog(*this, SplashPosition(picture.GetDefaultSize(), xFraction, yFraction));

    Show();
    wxTheApp->Yield(true);
    Update();
}
