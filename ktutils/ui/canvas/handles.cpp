/*
 * Draws the marks for deforming and turning an object, centred on a device position.
 */
#include "ui/canvas/handles.h"

#include <wx/dc.h>

#include "ui/toolkit/pictures.h"

namespace {

void DrawDisc(wxDC& dc, const wxPen& pen, const wxPoint& centre, int radius) {
    dc.SetPen(pen);
    // DrawEllipse takes the top left corner: radius 3 about (10, 10) starts at (7, 7) with size 6.
    dc.DrawEllipse(centre.x - radius, centre.y - radius, 2 * radius, 2 * radius);
}

void DrawPicture(wxDC& dc, const wxBitmap& picture, const wxPoint& centre) {
    constexpr int kPictureCentre = 7;
    // Pixel (7, 7) of the picture lands on the centre.
    dc.DrawBitmap(picture, centre.x - kPictureCentre, centre.y - kPictureCentre, true);
}

}  // namespace

void ktDrawDeformHandle(wxDC* dc, const wxPoint& centre) {
    constexpr int kRadius = 3;
    // The larger white disc comes first, or its filling would cover the black one. The black pen
    // stays selected afterwards.
    DrawDisc(*dc, *wxWHITE_PEN, centre, kRadius + 1);
    DrawDisc(*dc, *wxBLACK_PEN, centre, kRadius);
}

void ktDrawRotationCentre(wxDC* dc, const wxPoint& centre) {
    static const wxBitmap picture = ktGetMaskedBitmap("IDB_rotation_centre", ktCoreDLLInstanceHandle);
    DrawPicture(*dc, picture, centre);
}

void ktDrawDisabledHandle(wxDC* dc, const wxPoint& centre) {
    static const wxBitmap picture = ktGetMaskedBitmap("IDB_disabled_handle", ktCoreDLLInstanceHandle);
    DrawPicture(*dc, picture, centre);
}
