// Copy, Cut and Paste.

#include <wx/msgdlg.h>

#include <unordered_map>
#include <unordered_set>

#include "common/commands/statement.h"
#include "common/geometry/rectangles.h"
#include "common/numbers/ktnumeric.h"
#include "common/text/numbertext.h"
#include "editor/frame/kteditorframe.h"
#include "editor/history/runstatement.h"
#include "editor/objects/ktclipboard.h"
#include "editor/views/uiappplacedobject.h"
#include "ui/canvas/uilayer.h"
#include "ui/toolkit/wxtext.h"

namespace {

// Measured on the screen, so ChoosePasteOffset gets a smaller step in the document the closer the
// view is zoomed in.
constexpr int kPasteStepPixels = 12;
constexpr int kMostReasons = 5;

/// The selected views, sorted by what Copy can do with them.
struct CopyPlan {
    // Each selected view falls into one of four cases. A part whose parent is selected is counted
    // nowhere, since the parent brings it along; a part without its parent adds to numParts; an
    // object of the document that allows copying is planned; whatever remains is refused.
    CopyPlan(const List<UICObject*>& selection, const ktDevice& device) : numSelected(selection.size()) {
        std::unordered_map<const KTObject*, int> indexOf;
        // Positions count from 1, as the copy statement expects. One map for the whole selection
        // saves searching the document for each view.
        for (int i = 1; i <= device.GetNumObjects(); ++i) indexOf.emplace(device.GetObjectAt(i), i);

        for (UICObject* view : selection) {
            if (const UICObject* parent = view->getParentUi()) {
                numParts += !parent->IsSelected();
            } else if (const auto found = indexOf.find(view->getPrjObject());
                       view->CanCopy() && found != indexOf.end()) {
                // Grows in step with views: objects 3 and 7 give "3,7". The comma depends on views
                // being still empty at the first one, so this must come before the view is added.
                indices += (views.empty() ? "" : ",") + numtoA(found->second);
                views.emplace_back(view);
            } else {
                ++numRefused;
            }
        }
    }

    /// Empty when everything is copied.
    wxString DescribeWhatIsLeft() const {
        if (numParts + numRefused == 0) return {};
        // The reason is given only when parts are all that is left out. As soon as one object was
        // refused for another cause, "is part of another object" would not fit them all.
        const auto sentence = [this](const wxString& start, const char* subject) {
            return start +
                   (numRefused > 0 ? "." : wxString::Format("\nbecause %s is part of another object.", subject));
        };
        if (numSelected == 1) return sentence("The selected object could not be copied to the clipboard", "it");
        if (views.empty()) return sentence("None of the selected objects could be copied to the clipboard", "each");
        if (numParts + numRefused == 1)
            return sentence("One of the selected objects could not be copied to the clipboard", "it");
        return "Some of the selected objects could not be copied to the clipboard.";
    }

    // Weak, because a message box or the copy statement can outlast the window and its views.
    std::vector<wxWeakRef<UICObject>> views;
    KTString indices = "";
    int numSelected;
    int numParts = 0;
    int numRefused = 0;
};

/// Empty when the document takes all objects of the clipboard.
KTString DescribeRefusals(const ktDevice& device) {
    KTString text = "";
    int count = 0;
    for (const auto& object : ktGetClipboard().GetContent()->GetObjects()) {
        KTString reason;
        if (device.CanPasteObject(*object, reason)) continue;
        if (count > 0) text += "\n\n";
        if (++count > kMostReasons)
            return text + ktFormat("Other objects on the clipboard cannot be pasted into this %s for other reasons.",
                                   device.GetTypeName());
        text += ktFormat("The %s on the clipboard cannot be pasted into this %s because\n%s.", object->GetTypeName(),
                         device.GetTypeName(), reason.Chars());
    }
    return text;
}

std::optional<ktPlanRect> BoundsOfClipboard() {
    std::optional<ktPlanRect> all;
    for (const auto& object : ktGetClipboard().GetContent()->GetObjects()) {
        if (const auto* placed = dynamic_cast<const ktAppPlacedObject*>(object.get())) {
            const ktPlanRect bounds = placed->GetPlacedBoundingRect();
            // The first placed object sets the rectangle and is then added to itself, which
            // changes nothing; later ones widen it. Objects without a place have no say, and if
            // there are only such, the result stays empty.
            ktAccumulateRectBasic(all ? *all : all.emplace(bounds), bounds);
        }
    }
    return all;
}

}  // namespace

// Returns the views that were copied, which Cut needs to know what it may delete. An empty list
// means that nothing was copied, that the statement failed or that the window has gone.
std::vector<wxWeakRef<UICObject>> ktEditorFrame::OnCopy() {
    const auto tell = [this](const wxString& text) { wxMessageBox(text, "Copy", wxOK | wxICON_WARNING, this); };
    List<UICObject*> selection;
    canvas_->getSelectionList(selection);
    // The counts differ when some objects have only parts selected. Then nothing is copied at all.
    if (selection.size() != canvas_->GetNumPartSelectedObjects()) {
        tell(wxString(selection.empty() ? "The" : "Some of the") +
             " selected objects could not be copied to the clipboard\nbecause they are parts of other objects.");
        return {};
    }

    CopyPlan plan(selection, *device_);
    const wxWeakRef<ktEditorFrame> alive(this);
    if (!plan.views.empty() && !RunCopyStatement(Call(device_->GetPath(), "copyobjects", Verbatim(plan.indices))))
        return {};
    if (!alive) return {};
    // Lets ChoosePasteOffset recognise the content as coming from this window, so that the first
    // paste does not cover the originals.
    paste_.copiedGeneration = ktGetClipboard().GetGeneration();
    if (const wxString left = plan.DescribeWhatIsLeft(); !left.empty()) tell(left);
    // A member is not moved on return by itself, so the move has to be spelled out.
    return std::move(plan.views);
}

/// Not recorded: it changes nothing that could be undone.
bool ktEditorFrame::RunCopyStatement(const KTString& statement) {
    return ktRunStatement(commandManager_, statement, false);
}

// Takes along what rests only on selected objects, copies, and deletes what was both copied and
// free to go. An object with a carrier outside the selection is copied but stays in the document;
// one without carriers passes the test.
void ktEditorFrame::OnCut() {
    List<UICObject*> selection;
    canvas_->getSelectionList(selection);
    std::unordered_set<const KTObject*> selected;
    for (const UICObject* view : selection) selected.insert(view->getPrjObject());
    const auto isSelected = [&](const ktAppObject* object) { return selected.contains(object); };
    const auto carriersOf = [this](const UICObject* view) {
        return GetCarriers(static_cast<ktAppObject&>(*view->getPrjObject()));
    };

    for (int i = GetFirstObjectCanvasLayer(); i <= canvas_->getNumLayers(); ++i)
        for (UICObject* view : canvas_->getLayer(i).getObjects())
            if (view->CanSelect() && !carriersOf(view).empty() && std::ranges::all_of(carriersOf(view), isSelected))
                view->Select();
    canvas_->OnUnorderedSelectionChanged();

    // Only what is on the clipboard is deleted. The views are gone if a message box has outlasted the window.
    List<UICObject*> copied;
    for (UICObject* view : OnCopy())
        if (view && std::ranges::all_of(carriersOf(view), isSelected)) copied.append(view);
    if (copied.empty()) return;
    // DeleteSelection works on the canvas's selection, so this is cut down to the copied views
    // first.
    if (copied.size() != canvas_->GetNumSelectedObjects()) canvas_->setSelectionList(copied);
    DeleteSelection();
}

// One refused object stops the whole paste.
void ktEditorFrame::OnPaste() {
    if (const KTString refusals = DescribeRefusals(*device_); !refusals.Empty()) {
        wxMessageBox(ToWx(refusals), "Paste", wxOK | wxICON_ERROR, this);
        return;
    }

    // The offset is chosen before pastedGeneration is set, because the choice depends on whether
    // this content has been pasted here before.
    const PointT<double> offset = paste_.offset = ChoosePasteOffset();
    paste_.pastedGeneration = ktGetClipboard().GetGeneration();
    const KTString path = device_->GetPath();
    const bool inPlace = DoubleIsZero(offset.x) && DoubleIsZero(offset.y);

    const wxWeakRef<ktEditorFrame> alive(this);
    // The list is open only while the statement runs; the exchange below empties the member again
    // and hands the views over.
    paste_.newViews.emplace();
    ktRunStatement(commandManager_, inPlace ? Call(path, "paste") : Call(path, "paste", offset.x, offset.y));
    if (alive && device_) SelectPasted(*std::exchange(paste_.newViews, std::nullopt));
}

PointT<double> ktEditorFrame::ChoosePasteOffset() const {
    const RectTransform& transform = canvas_->getRectTransform();
    const PointT<double> step(ktRoundToSimpleNumber(transform.ToUsrDistanceX(kPasteStepPixels)),
                              ktRoundToSimpleNumber(-transform.ToUsrDistanceY(kPasteStepPixels)));
    PointT<double> offset(0, 0);
    if (const int generation = ktGetClipboard().GetGeneration(); generation == paste_.pastedGeneration)
        offset = {paste_.offset.x + step.x, paste_.offset.y + step.y};
    else if (generation == paste_.copiedGeneration)
        offset = step;

    // What would land wholly outside the document comes in until it touches the edge.
    const std::optional<ktPlanRect> group = BoundsOfClipboard();
    if (!group) return offset;
    const ktPlanRect extent = device_->GetDeviceRect();
    // For a document from 0 to 100 and a group from 10 to 20, x may run from -20 to 90. An offset
    // of 95 becomes 90, and the group touches the right edge at 100. In y, top is the larger
    // value.
    return {std::clamp(offset.x, extent.left - group->right, extent.right - group->left),
            std::clamp(offset.y, extent.bottom - group->top, extent.top - group->bottom)};
}

void ktEditorFrame::SelectPasted(std::vector<wxWeakRef<UICObject>> views) {
    OnSwitchToNormalTool();
    canvas_->UnselectAll();
    std::erase_if(views, [](const UICObject* view) { return !view || !view->CanSelect(); });
    // Judged after the gone and unselectable views are out, so a view that can only be selected
    // alone is kept if it is the last one left.
    if (views.size() > 1) std::erase_if(views, [](const UICObject* view) { return !view->CanMultiSelect(); });

    for (UICObject* view : views) {
        view->Select();
        view->SelectParts();
    }
    if (views.size() == 1) {
        canvas_->setSelectionFocus(views.front());
        canvas_->getActiveLayer()->setActiveObject(views.front());
    }
    canvas_->OnUnorderedSelectionChanged();
    canvas_->DrawTempObjects(nullptr, true);
}
