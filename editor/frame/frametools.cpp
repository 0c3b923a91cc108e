// The commands of the tools that turn, align and constrain objects and add texts.

#include "editor/frame/frametools.h"

#include <algorithm>

#include "editor/constraints/ktconstraintmanager.h"
#include "editor/constraints/ktconstraints.h"
#include "editor/constraintwindows/constraintdialogs.h"
#include "editor/constraintwindows/uiconstraints.h"
#include "editor/frame/kteditorframe.h"
#include "editor/objects/ktcopymap.h"
#include "editor/placed/kttext.h"
#include "editor/views/uiobjectfactory.h"
#include "editor/views/uitext.h"
#include "ui/canvas/contextmenu.h"
#include "ui/toolkit/dropdowntool.h"

namespace {

// Connects the tools for rotating, aligning, constraining and adding texts to their commands, and
// registers the views and editors of texts and constraints. The tools live in tools_ and are
// started through ActivateTool. A constraint command turns its id into a prototype, hands that to
// the placement tool and then activates it. The stacking tables serve both the menu and this
// lookup, which keeps labels and alignments together. Editing constraints works on a copy of the
// device and reaches the real one only as a script run after the dialog.
struct StackMenu {
    struct Item {
        const char* label;
        ktStackingConstraint::Alignment alignment;
    };

    int id;
    const char* label;
    std::array<Item, 4> items;
};

constexpr StackMenu kHorizontalStacks{kCmdHorizontalStackMenu,
                                      "Stacking-H&orizontal",
                                      {{{"&Unaligned", ktStackingConstraint::kFree},
                                        {"&Top-Aligned", ktStackingConstraint::kHighEdge},
                                        {"&Centre-Aligned", ktStackingConstraint::kCentre},
                                        {"&Bottom-Aligned", ktStackingConstraint::kLowEdge}}}};
// The same alignment means another edge in each direction: kHighEdge is the top in a horizontal
// stack but the right in a vertical one.
constexpr StackMenu kVerticalStacks{kCmdVerticalStackMenu,
                                    "Stacking-V&ertical",
                                    {{{"&Unaligned", ktStackingConstraint::kFree},
                                      {"&Left-Aligned", ktStackingConstraint::kLowEdge},
                                      {"&Centre-Aligned", ktStackingConstraint::kCentre},
                                      {"&Right-Aligned", ktStackingConstraint::kHighEdge}}}};

/// Null for the id of a sub-menu.
std::unique_ptr<ktConstraint> NewPrototype(int id) {
    if (id == kCmdLock) return std::make_unique<ktLockConstraint>();
    // Dual passes true for both directions, horizontal passes true and false, vertical false and
    // true.
    if (id >= kCmdCartesianDual && id <= kCmdCartesianVertical)
        return std::make_unique<ktCartesianConstraint>(id != kCmdCartesianVertical, id != kCmdCartesianHorizontal);
    // Relies on the order of the ids: those of the horizontal stacks must all lie below
    // kCmdVerticalStackMenu.
    const bool horizontal = id < kCmdVerticalStackMenu;
    const StackMenu& menu = horizontal ? kHorizontalStacks : kVerticalStacks;
    if (id <= menu.id) return nullptr;
    // The items follow their menu's id directly, so the menu id + 2 picks entry 1, which is
    // top-aligned for a horizontal stack. An id past the fourth item makes at() throw.
    return std::make_unique<ktStackingConstraint>(horizontal, menu.items.at(id - menu.id - 1).alignment);
}

// The factory is given pointers to these, so they live at file level, where all windows share
// them.
UICClassData textData, constraintData;

}  // namespace

void ktEditorFrame::BindToolCommands() {
    const auto hasAlignTools = [this] { return HasAlignTools(); };
    const auto rotate = [this] { ActivateTool(kCmdRotateTool, tools_->rotation); };
    // The toolbar button's own id stands for the align tool used last; the other two ids name a
    // tool directly.
    const auto align = [this](int id) { ActivateAlignTool(id == kCmdAlignTools ? tools_->currentAlignTool : id); };
    BindCommand(kCmdRotateTool, rotate, hasAlignTools);
    BindCommands(kCmdAlignTools, kCmdAlignTools, align, hasAlignTools);
    BindCommands(kCmdRotateAlignTool, kCmdResizeAlignTool, align, hasAlignTools);
    const auto tickAlignTool = [this](wxUpdateUIEvent& event) {
        // Both align tools are activated under the id kCmdAlignTools, so currentTool_ alone cannot
        // tell which of them is in use.
        event.Check(currentTool_ == kCmdAlignTools && tools_->currentAlignTool == event.GetId());
        event.Skip();
    };
    Bind(wxEVT_UPDATE_UI, tickAlignTool, kCmdRotateAlignTool, kCmdResizeAlignTool);

    const auto addText = [this] { ActivateTool(kCmdTextTool, tools_->text); };
    BindCommand(kCmdTextTool, addText, [this] { return HasObjectLayerCanvasLayers(); });

    const auto hasConstraints = [this] { return device_->HasConstraints(); };
    const auto canConstrainSelected = [this] {
        const ktAppPlacedObject* object = device_->HasConstraints() ? GetSingleSelectedObject() : nullptr;
        // A constraint cannot itself be constrained, and without a single selected object there is
        // nothing to edit.
        return object && !dynamic_cast<const ktConstraint*>(object);
    };
    // Dereferences the selection without a test, so it may run only while canConstrainSelected
    // holds.
    const auto editSelected = [this] { EditConstraints(*GetSingleSelectedObject()); };
    const auto editClicked = [this] {
        if (ktAppPlacedObject* object = GetLastRightClickPrjObject()) EditConstraints(*object);
    };
    BindCommands(kCmdConstraintMenu, kCmdLastConstraint, std::bind_front(&ktEditorFrame::ActivateConstraintTool, this),
                 hasConstraints);
    BindCommand(kCmdSelectedConstraints, editSelected, canConstrainSelected);
    BindCommand(kCmdClickedConstraints, editClicked, hasConstraints);
}

void ktEditorFrame::ActivateAlignTool(int id) {
    tools_->currentAlignTool = id;
    if (tools_->alignButton) tools_->alignButton->ShowItem(id);
    if (id == kCmdRotateAlignTool)
        ActivateTool(kCmdAlignTools, tools_->rotateAlign);
    else
        ActivateTool(kCmdAlignTools, tools_->resizeAlign);
}

// Constraints

void ktEditorFrame::BuildConstraintMenu(wxMenu& menu) {
    menu.Append(kCmdLock, "&Lock");
    menu.Append(kCmdCartesianDual, "Cartesian-&Dual");
    menu.Append(kCmdCartesianHorizontal, "Cartesian-&Horizontal");
    menu.Append(kCmdCartesianVertical, "Cartesian-&Vertical");
    for (const StackMenu& stacks : {kHorizontalStacks, kVerticalStacks}) {
        auto* inner = new wxMenu;
        // Numbers the items from the menu's id + 1 upwards; NewPrototype reverses this, so the two
        // must change together.
        for (int id = stacks.id; const StackMenu::Item& item : stacks.items) inner->Append(++id, item.label);
        menu.Append(stacks.id, stacks.label, inner);
    }
}

void ktEditorFrame::ActivateConstraintTool(int id) {
    std::unique_ptr<ktConstraint> prototype = NewPrototype(id);
    // The bound range of ids includes those of the sub-menus, which have no prototype and leave
    // the current tool as it is.
    if (!prototype) return;
    ShowLayerForTool(ktOverlay::kConstraint);
    tools_->constraintPlacement.SetPrototype(std::move(prototype));
    ActivateTool(kCmdConstraintTools, tools_->constraintPlacement);
}

void ktEditorFrame::EditConstraints(ktAppPlacedObject& object) {
    // The frame can be closed while the dialog is running, and this reference then turns null.
    const wxWeakRef<ktEditorFrame> alive(this);
    KTString script;
    {
        // The block ends before the change is run, so the dialog, the resting solver and the copy
        // are gone by then; only the script is kept.
        ktCopyMap map;
        const std::unique_ptr<ktDevice> copy = ktCopyOf(*device_, map);
        // The objects of the copy stay put: the document's own solver judges all changes together.
        const ktConstraintManager::Rest rest(copy->GetConstraintManager());
        // The dialog gets the counterpart of the object in the copy, so its edits do not touch the
        // document.
        ktMultiConstraintDialog dialog(this, uiGetDialogPosition(), *copy, map.Map(&object));
        script = dialog.RunFor(
            *device_, [&]() -> KTString { return alive && device_ ? device_->GetChangeScript(*copy, map) : ""; });
    }
    // The order of the tests matters: device_ is a member of the frame and must not be read once
    // the frame is gone.
    if (alive && device_) ktRunConstraintChange(*device_, commandManager_, script, this);
}

// The views of texts and constraints

void ktEditorFrame::RegisterViewClasses() {
    uiObjectFactory& factory = uiObjectFactory::Get();
    factory.Register<ktText, uiText>(&textData);
    factory.Register<ktLockConstraint, uiLockConstraint>(&constraintData);
    factory.Register<ktCartesianConstraint, uiCartesianConstraint>(&constraintData);
    factory.Register<ktStackingConstraint, uiStackingConstraint>(&constraintData);
    // The menus are shared, so only the first call fills them. The text menu is tested on behalf
    // of both, which requires that both are filled together.
    if (textData.getMenu().GetMenuItemCount() > 0) return;

    wxMenu& textMenu = textData.getMenu();
    uiSetMenuTitle(textMenu, "Text");
    textMenu.Append(uiCanvas::kPropertiesId, "&Properties...");
    textMenu.Append(kCmdClickedConstraints, "&Constraints...");
    AppendCanvasMenus(textMenu);

    wxMenu& constraintMenu = constraintData.getMenu();
    uiSetMenuTitle(constraintMenu, "Constraint");
    constraintMenu.Append(uiCanvas::kPropertiesId, "&Properties...");
    constraintMenu.AppendSeparator();
    // The qualified name runs this class's version even if a derived frame overrides it.
    ktEditorFrame::SetupCanvasClassData(constraintData);
}

void ktEditorFrame::AssociateTextAndConstraintEditors() {
    canvas_->AssociateEditor(GetShapeEditor(), uiText::getStaticClassInfo());
    // One editor serves all three kinds of constraint. The canvas is given its address, so tools_
    // must stay alive as long as the canvas uses it.
    for (const ktClassInfo* view : {uiLockConstraint::getStaticClassInfo(), uiCartesianConstraint::getStaticClassInfo(),
                                    uiStackingConstraint::getStaticClassInfo()})
        canvas_->AssociateEditor(&tools_->constraint, view);
}
