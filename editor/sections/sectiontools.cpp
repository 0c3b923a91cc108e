/*
 * Places new sections in a plan and registers the views and menus of those that exist. The editors
 * never insert a section themselves: they turn a click or a drag into a statement on the device,
 * which runs through the command manager. For a drag, a preview section holds the values, and the
 * statement is read from it. ktSectionTools owns one editor of each kind and hands them to the
 * frame by reference.
 */
#include "editor/sections/sectiontools.h"

#include "common/geometry/vectors.h"
#include "common/numbers/ktnumeric.h"
#include "editor/frame/kteditorframe.h"
#include "editor/history/runstatement.h"
#include "editor/placed/ktsection.h"
#include "editor/sections/uisection.h"
#include "editor/views/uiobjectfactory.h"
#include "editor/views/viewstatement.h"
#include "ui/canvas/contextmenu.h"

namespace {

using Point = PointT<double>;

// Each pair of model and view has its own static data, which outlives the frames because the
// factory is given its address. Later calls find the menu filled and leave it, so its items are
// not doubled.
template <class Model, class View>
void RegisterWithMenu(ktEditorFrame& frame, const char* title, const char* showLabel) {
    static UICClassData data;
    uiObjectFactory::Get().Register<Model, View>(&data);
    wxMenu& menu = data.getMenu();
    if (menu.GetMenuItemCount() > 0) return;
    uiSetMenuTitle(menu, title);
    menu.Append(uiCanvas::kPropertiesId, "&Properties...");
    menu.Append(kCmdShowClicked, showLabel);
    menu.AppendSeparator();
    frame.AppendCanvasMenus(menu);
}

}  // namespace

// uiWholeSectionPlacementEditor

uiWholeSectionPlacementEditor::uiWholeSectionPlacementEditor(ktEditorFrame& frame, Kind kind)
    : uiPlacementEditor(frame), kind_(kind) {
    SetCursor(GetNamedCursor(kind == Kind::kSide ? "IDC_section_side" : "IDC_section_end"));
}

bool uiWholeSectionPlacementEditor::OnLeftDown(wxMouseEvent& event, Point& point) {
    if (!getCanvas().IsPointOnCanvas(event.GetPosition())) return false;
    // Snapping changes the point in place, so it works on a copy and the caller's point stays as
    // it was.
    Point place = point;
    getCanvas().Snap(place);
    const bool side = kind_ == Kind::kSide;
    // The canvas shows z to the right and x upright, so a side section, which lies at one x, takes
    // the y of the click, and an end section takes its x.
    ktRunStatement(GetFrame().GetCommandManager(),
                   uiCall(*GetFrame().GetDevice(), side ? "addsidesection" : "addendsection",
                          uiWithoutRoundingError(side ? place.y : place.x)));
    return true;
}

// uiGenericSectionPlacementEditor

uiGenericSectionPlacementEditor::uiGenericSectionPlacementEditor(ktEditorFrame& frame) : uiShapePlacementEditor(frame) {
    SetCursor(GetNamedCursor("IDC_section_generic"));
}

std::unique_ptr<ktAppPlacedObject> uiGenericSectionPlacementEditor::CreatePreview() {
    return std::make_unique<ktGenericSection>();
}

void uiGenericSectionPlacementEditor::UpdatePreview(const Point& point, bool) {
    // The cast holds because CreatePreview makes nothing but generic sections.
    auto& section = static_cast<ktGenericSection&>(GetPreview());
    const Point centre = ktGetMidpoint(GetStartPoint(), point);
    // One change spans both setters, so that position and width belong together. A drag from (0,
    // 0) to (4, 0) gives the centre (2, 0), the angle 0 + 90 = 90 and the width 4.
    const ktChange change(section);
    section.SetPosition(uiWithoutRoundingError(centre.x), uiWithoutRoundingError(centre.y),
                        uiWithoutRoundingError(ktGetAngleDegrees(GetStartPoint(), point) + 90));
    section.SetSectionWidth(uiWithoutRoundingError(ktGetDistance(GetStartPoint(), point)));
}

bool uiGenericSectionPlacementEditor::IsPreviewDegenerate() const {
    // A press without a drag leaves the width at zero, and such a section would have no cut.
    return DoubleIsZero(GetPreview().GetSizeX());
}

KTString uiGenericSectionPlacementEditor::GetAddCommand() const {
    const ktAppPlacedObject& section = GetPreview();
    // The numbers come from the preview, where UpdatePreview has already rid them of rounding
    // errors.
    return uiCall(*GetFrame().GetDevice(), "addgenericsection", section.GetPosition().x, section.GetPosition().y,
                  section.GetPlacement().angle.GetValue(), section.GetSizeX());
}

// ktSectionTools

ktSectionTools::ktSectionTools(ktEditorFrame& frame)
    : frame_(frame),
      side_(frame, uiWholeSectionPlacementEditor::Kind::kSide),
      end_(frame, uiWholeSectionPlacementEditor::Kind::kEnd),
      generic_(frame) {}

void ktSectionTools::BuildMenu(wxMenu& menu) {
    menu.Append(kCmdSideSection, "&Side");
    menu.Append(kCmdEndSection, "&End");
    menu.Append(kCmdGenericSection, "&Generic");
}

// An id that is neither the generic nor the end one selects the side tool. The frame gets
// kCmdSectionTools for all three, not the id of the item.
void ktSectionTools::Activate(int id) {
    frame_.ShowLayerForTool(ktOverlay::kSection);
    if (id == kCmdGenericSection)
        frame_.ActivateTool(kCmdSectionTools, generic_);
    else
        frame_.ActivateTool(kCmdSectionTools, id == kCmdEndSection ? end_ : side_);
}

void ktSectionTools::RegisterViews(ktEditorFrame& frame) {
    RegisterWithMenu<ktSideSection, uiSideSection>(frame, "Side Section", "&Show Side View");
    RegisterWithMenu<ktEndSection, uiEndSection>(frame, "End Section", "&Show End View");
    RegisterWithMenu<ktGenericSection, uiGenericSection>(frame, "Generic Section", "&Show Section View");
}

void ktSectionTools::AssociateEditor(uiCanvas& canvas, UICObjectEditor* shapeEditor) {
    // One shape editor serves all three views; a new kind of section must be added here and in
    // RegisterViews.
    for (const ktClassInfo* view : {uiSideSection::getStaticClassInfo(), uiEndSection::getStaticClassInfo(),
                                    uiGenericSection::getStaticClassInfo()})
        canvas.AssociateEditor(shapeEditor, view);
}
