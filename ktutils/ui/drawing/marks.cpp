/*
 * Runs a caller's drawing twice over the same outline, first in black and then in white dashes.
 * The pass under way is kept in a file-wide record, so that a nested call on the same dc draws
 * once, with the outer pass's pen.
 */
#include "ui/drawing/marks.h"

#include <wx/dc.h>

#include <iterator>
#include <optional>
#include <utility>

namespace {

struct Pass {
    const wxDC* dc = nullptr;
    const wxPen* pen = nullptr;
};

Pass passInProgress;

const wxPen& DashedPen() {
    static constexpr wxDash kDashes[] = {2, 4};
    static const wxPen pen(
        wxPenInfo(*wxWHITE, 1, wxPENSTYLE_USER_DASH).Dashes(std::size(kDashes), kDashes).Cap(wxCAP_BUTT));
    return pen;
}

void DrawPass(wxDC& dc, const wxPen& pen, const std::function<void()>& draw) {
    const Pass outer = std::exchange(passInProgress, {&dc, &pen});
    // A mark within a mark mostly finds both selected, and selecting them is slow.
    std::optional<wxDCPenChanger> restorePen;
    if (outer.dc != &dc || !dc.GetPen().IsSameAs(pen)) restorePen.emplace(dc, pen);
    if (!dc.GetBrush().IsSameAs(*wxTRANSPARENT_BRUSH)) dc.SetBrush(*wxTRANSPARENT_BRUSH);
    draw();
    // A nested mark on another dc has replaced the record, so the outer pass must be put back.
    passInProgress = outer;
}

}  // namespace

void ktDrawMark(wxDC& dc, const std::function<void()>& draw) {
    if (passInProgress.dc == &dc) return DrawPass(dc, *passInProgress.pen, draw);
    DrawPass(dc, *wxBLACK_PEN, draw);
    DrawPass(dc, DashedPen(), draw);
}
