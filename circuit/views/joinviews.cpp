/*
 * Draws the boxes of the joins, fills their context menus and vets the edits of their sheets.
 * DrawSymbol paints the box and sets the pen, and DrawPaths of the class at hand adds the lines.
 * FindRefusal hands the element and its edited copy to a shared check, and the text that comes
 * back is the refusal, empty when there is none.
 */
#include "circuit/views/joinviews.h"

#include <wx/menu.h>

#include "circuit/frame/vqcommandids.h"
#include "circuit/joins/vqfacet.h"
#include "circuit/joins/vqpowercoupler.h"
#include "circuit/joins/vqpowersplitter.h"
#include "circuit/sheets/joinsheets.h"
#include "circuit/views/editchecks.h"
#include "circuit/views/symbolpainter.h"
#include "ui/canvas/uicanvas.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(uiVqJoin, uiVqElement)
VQ_IMPLEMENT_VIEW(VqGeneralJoin, uiVqJoin)
VQ_IMPLEMENT_VIEW(VqFacet, uiVqJoin)
VQ_IMPLEMENT_VIEW(VqPowerSplitter, uiVqJoin)
VQ_IMPLEMENT_VIEW(VqPowerCoupler, uiVqJoin)

// Symbols. One port of a side lies at v = 0, two lie at 0.25 and -0.25.

void uiVqJoin::DrawSymbol(VqSymbolPainter& painter) {
    painter.DrawBox(kBody, VqColours::kJoin);
    if (!painter.ShowsDetailOf(GetElement().GetSymbolLength())) return;
    painter.SetLine(VqColours::kBlack, VqSymbolPainter::kOutlineThickness);
    DrawPaths(painter);
}

void uiVqFacet::DrawPaths(VqSymbolPainter& painter) {
    // v counts in symbol widths, so half the length is divided by the width to give the cross four
    // equal arms. With length 10 and width 40, reach is 0.125, and 0.125 * 40 = 5 is half the
    // length.
    const double reach = GetElement().GetSymbolLength() / GetElement().GetSymbolWidth() / 2;
    painter.DrawLine({{-0.5, 0}, {0.5, 0}});
    painter.DrawLine({{0, -reach}, {0, reach}});
}

void uiVqPowerSplitter::DrawPaths(VqSymbolPainter& painter) {
    painter.DrawLine({{-0.5, 0}, {0, 0}});
    painter.DrawLine({{0.5, 0.25}, {0, 0}, {0.5, -0.25}});
}

void uiVqPowerCoupler::DrawPaths(VqSymbolPainter& painter) {
    for (const double side : {1, -1}) {
        painter.DrawLine({{-0.5, side * 0.25}, {0.5, side * 0.25}});
        painter.DrawLine({{-0.3, side * 0.15}, {0.3, side * -0.15}});
    }
}

// The menu

void uiVqJoin::AddContextMenuItems(wxMenu& menu) {
    // A VqJoinMma takes a matrix for each polarisation, the other joins a single one.
    if (dynamic_cast<const VqJoinMma*>(&GetElement())) {
        menu.Append(kVqIdPasteSMatrixTE, "Paste T&E S Matrix");
        menu.Append(kVqIdPasteSMatrixTM, "Paste T&M S Matrix");
    } else {
        menu.Append(kVqIdPasteSMatrix, "P&aste S Matrix");
    }
}

// Their sheets

KTString uiVqGeneralJoin::FindRefusal(const ktAppObject& copy) const {
    return VqCheckPortCounts(static_cast<VqGeneralJoin&>(GetElement()), static_cast<const VqGeneralJoin&>(copy));
}

KTString uiVqPowerSplitter::FindRefusal(const ktAppObject& copy) const {
    return VqCheckCouplings(static_cast<VqPowerSplitter&>(GetElement()), static_cast<const VqPowerSplitter&>(copy));
}
