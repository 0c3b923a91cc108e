/*
 * Turns clicks into statements on the circuit. OnLeftDown filters the press, a derived Place
 * writes the call with layer and coordinates, and Run puts the circuit's path before it and hands
 * it to the command manager.
 */
#include "circuit/tools/placementtools.h"

#include <cmath>

#include "circuit/blocks/vqbblibrarylist.h"
#include "circuit/document/vqdevice.h"
#include "circuit/frame/vqeditorframe.h"
#include "common/commands/statement.h"
#include "common/text/numbertext.h"
#include "editor/history/runstatement.h"

namespace {

/// A pointer is not exact enough for more than six decimals.
Verbatim Coordinate(double value) {
    // For example, 12.3456784 is scaled to 12345678.4, rounded to 12345678 and divided back to
    // 12.345678.
    return Verbatim(dtoa(uiWithoutRoundingError(std::round(value * 1e6) / 1e6)));
}

}  // namespace

// uiVqPlacementEditor

uiVqPlacementEditor::uiVqPlacementEditor(VqEditorFrame& frame) : uiPlacementEditor(frame) {}

bool uiVqPlacementEditor::OnLeftDown(wxMouseEvent& event, PointT<double>& point) {
    // The device test comes first because GetCircuit dereferences it without a check. Place comes
    // last because its statement may delete the tool; no member may be used after it.
    return GetFrame().GetDevice() && getCanvas().IsPointOnCanvas(event.GetPosition()) &&
           Place(event.GetPosition(), point);
}

VqDevice& uiVqPlacementEditor::GetCircuit() const {
    return *static_cast<VqDevice*>(GetFrame().GetDevice());
}

int uiVqPlacementEditor::GetObjectLayer() const {
    return GetFrame().GetCurrentObjectLayer();
}

void uiVqPlacementEditor::Run(const KTString& call) const {
    ktRunStatement(GetFrame().GetCommandManager(), GetCircuit().GetPath() + "." + call);
}

// uiVqElementPlacementEditor

uiVqElementPlacementEditor::uiVqElementPlacementEditor(VqEditorFrame& frame, const char* typeWord,
                                                       const char* cursorName)
    : uiVqPlacementEditor(frame), typeWord_(typeWord), cursorName_(cursorName) {}

bool uiVqElementPlacementEditor::Place(const wxPoint&, PointT<double> point) {
    Run(Call("", KTString("add") + typeWord_, GetObjectLayer(), Coordinate(point.x), Coordinate(point.y)));
    return true;
}

// uiVqBBRefPlacementEditor

uiVqBBRefPlacementEditor::uiVqBBRefPlacementEditor(VqEditorFrame& frame, std::function<int()> chosenBlock)
    : uiVqPlacementEditor(frame), chosenBlock_(std::move(chosenBlock)) {}

bool uiVqBBRefPlacementEditor::Place(const wxPoint&, PointT<double> point) {
    const int block = chosenBlock_();
    // Checked at every click, since the libraries may have shrunk after the choice.
    if (block < 1 || block > GetCircuit().GetBBLibraryList().GetNumBBs()) return false;
    // Snaps this method's own copy; the caller's point stays unsnapped.
    getCanvas().Snap(point);
    Run(Call("", "addbbref", GetObjectLayer(), Coordinate(point.x), Coordinate(point.y), block));
    return true;
}
