#include "ui/toolkit/placement.h"

#include <gtk/gtk.h>
#include <wx/display.h>
#include <wx/sizer.h>
#include <wx/toplevel.h>

#include <algorithm>
#include <vector>

namespace {

/// The work area of the display that shows the corner, or else of the first one.
wxRect UsableAreaAround(const wxPoint& corner) {
    const int display = wxDisplay::GetFromPoint(corner);
    return wxDisplay(static_cast<unsigned>(std::max(display, 0))).GetClientArea();
}

int PulledInside(int start, int length, int areaStart, int areaLength) {
    return std::max(std::min(start, areaStart + areaLength - length), areaStart);
}

/// GTK centres a dialog when it is shown, unless it is told that the user chose the position.
void InsistOnPosition(wxWindow& window, const wxPoint& position) {
    GtkWindow* handle = GTK_WINDOW(window.GetHandle());
    GdkGeometry none{};
    gtk_window_set_position(handle, GTK_WIN_POS_NONE);
    gtk_window_set_geometry_hints(handle, nullptr, &none, GDK_HINT_USER_POS);
    gtk_window_move(handle, position.x, position.y);
}

}  // namespace

void ktCheckWindowOnScreen(wxWindow* window) {
    const wxRect rect = window->GetRect();
    const wxRect area = UsableAreaAround(rect.GetTopLeft());
    const wxPoint position(PulledInside(rect.x, rect.width, area.x, area.width),
                           PulledInside(rect.y, rect.height, area.y, area.height));
    window->Move(position, wxSIZE_ALLOW_MINUS_ONE);
    if (window->IsTopLevel() && !window->IsShown()) InsistOnPosition(*window, position);
}

void ktPlaceDialog(wxTopLevelWindow& window, const wxPoint& position) {
    if (position == wxDefaultPosition) {
        window.Centre();
        return;
    }
    window.Move(position);
    ktCheckWindowOnScreen(&window);
}

void ktPlaceBeside(wxTopLevelWindow& window, const wxWindow& owner) {
    const int titleAndBorders = owner.FromDIP(30);  // the desktop adds them when it shows the window
    const wxRect beside = owner.GetRect(), area = UsableAreaAround(beside.GetTopLeft());
    std::vector<wxRect> occupied{beside, beside};  // the owner counts double
    for (const wxWindow* other : owner.GetChildren())
        if (other->IsTopLevel() && other->IsShown() && other != &window) occupied.push_back(other->GetRect());

    const wxSize size = window.GetSize() + wxSize(0, titleAndBorders);
    const auto hiddenArea = [&](const wxPoint& position) {
        double hidden = 0;
        for (const wxRect& other : occupied) {
            const wxRect common = other.Intersect({position, size});
            hidden += 1.0 * common.width * common.height;
        }
        return hidden;
    };
    const int right = beside.GetRight() + 1, below = beside.GetBottom() + 1;
    std::vector<wxPoint> places{{right, beside.y},    {beside.x, below},  {beside.x - size.x, beside.y},
                                {right, below},       area.GetTopRight(), area.GetBottomRight(),
                                area.GetBottomLeft(), area.GetTopLeft()};
    for (wxPoint& place : places)
        place = {PulledInside(place.x, size.x, area.x, area.width), PulledInside(place.y, size.y, area.y, area.height)};
    window.Move(*std::ranges::min_element(places, {}, hiddenArea));
}

void ktGrowToFit(wxWindow& changed) {
    changed.InvalidateBestSize();
    wxWindow* top = wxGetTopLevelParent(&changed);
    if (wxSizer* sizer = top->GetSizer()) {
        const wxSize needed = sizer->ComputeFittingClientSize(top);
        wxSize size = top->GetClientSize();
        size.IncTo(needed);
        if (size != top->GetClientSize()) {
            top->SetMinClientSize(needed);
            top->SetClientSize(size);
        }
    }
    for (wxWindow* window = &changed; window != top->GetParent(); window = window->GetParent())
        if (window->GetSizer()) window->Layout();
}
