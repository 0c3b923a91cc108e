/*
 * Turns a click on the canvas into an "addtext" statement for the current mask layer. The click is
 * checked against the canvas and the layer, a copy of its point is snapped, and a modal dialog
 * asks for the text. The document is not touched directly: the change is left to the statement,
 * which goes to the frame's command manager.
 */
#include "editor/tools/uitextplacementeditor.h"

#include <wx/msgdlg.h>

#include "common/commands/statement.h"
#include "common/numbers/ktnumeric.h"
#include "common/text/numbertext.h"
#include "editor/frame/kteditorframe.h"
#include "editor/history/runstatement.h"
#include "editor/layers/ktmasklayer.h"
#include "ui/dialogs/messagedialogs.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/wxtext.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(uiTextPlacementEditor, uiPlacementEditor)

namespace {

constexpr double kHeightPixels = 40;
constexpr double kLinesPerHeight = 20;
constexpr int kSerifFont = 1;

Verbatim Real(double value) {
    return Verbatim(dtoa(value));
}

/// Empty when the user cancels. The dialog stands above the point of the screen.
KTString AskForText(wxWindow& parent, const wxPoint& corner) {
    ktTextEntryDialog dialog(&parent, "Text", "Enter text:", "");
    // The dialog's own height is subtracted, so one that is 150 pixels high and belongs to a click
    // at y = 600 is asked to start at 450.
    ktPlaceDialog(dialog, corner - wxPoint(0, dialog.GetSize().y));
    return dialog.ShowModal() == wxID_OK ? KTString(FromWx(dialog.GetText())) : KTString("");
}

}  // namespace

bool uiTextPlacementEditor::OnLeftDown(wxMouseEvent& event, PointT<double>& point) {
    uiCanvas& canvas = getCanvas();
    if (!canvas.IsPointOnCanvas(event.GetPosition())) return false;
    // Held weakly because the modal dialog runs an event loop, in which the frame may be closed.
    const wxWeakRef<ktEditorFrame> frame(&GetFrame());
    const int objectLayer = frame->GetCurrentObjectLayer();
    if (!dynamic_cast<ktMaskLayer*>(frame->GetDevice()->GetObjectLayer(objectLayer))) {
        wxMessageBox("A text can only be added to a mask layer.\nMake one of them the current layer first.", "Text",
                     wxOK | wxICON_INFORMATION, &canvas);
        return true;
    }

    // Snapping works on a copy, which leaves the caller's point as it came in.
    PointT<double> place = point;
    canvas.Snap(place);
    // The height is 40 pixels at the present zoom, rounded. If that gives 4 units, the statement
    // below also carries 4 / 20 = 0.2 as its last argument but one.
    const double height = ktRoundToSimpleNumber(getRectTransform().ToUsrDistanceY(kHeightPixels));
    const KTString text = AskForText(canvas, canvas.ClientToScreen(event.GetPosition()));
    // The weak reference is tested before it is used again, and the document after it. An empty
    // text ends here just like a cancelled dialog.
    if (text.Empty() || !frame || !frame->GetDevice()) return true;
    ktRunStatement(frame->GetCommandManager(),
                   Call(frame->GetDevice()->GetPath(), "addtext", objectLayer, Real(uiWithoutRoundingError(place.x)),
                        Real(uiWithoutRoundingError(place.y)), Real(0), text, Real(height), Real(1),
                        Real(height / kLinesPerHeight), kSerifFont));
    return true;
}
