#include "ui/drawing/marks.h"

#include <wx/dc.h>

#include <iterator>

void ktDrawMark(wxDC& dc, const std::function<void()>& draw) {
    static constexpr wxDash kDashes[] = {2, 4};
    const wxPen dashed(wxPenInfo(*wxWHITE, 1, wxPENSTYLE_USER_DASH).Dashes(std::size(kDashes), kDashes).Cap(wxCAP_BUTT));

    dc.SetBrush(*wxTRANSPARENT_BRUSH);
    const wxDCPenChanger restorePen(dc, *wxBLACK_PEN);
    draw();
    dc.SetPen(dashed);
    draw();
}
