/*
 * Adds three drop-down buttons to the toolbar, for instruments, constraints and sections. Each
 * table lists the items of one button, and AddGroup makes the button and ties it to their
 * commands. When the window gets the command of an item, that item moves to the face of its
 * button, and a click on the face sends the command again. The code here only sends and follows
 * commands; it places nothing itself.
 */
#include "structure/frame/placementbuttons.h"

#include "editor/frame/frametools.h"
#include "editor/frame/toolbuttons.h"
#include "structure/frame/fseditorframe.h"
#include "structure/instrumentviews/instrumenttools.h"

namespace {

using enum FsInstrumentTools::Command;

// The order counts, since the items are laid out in seven columns: the seven excitors come first,
// then the four sensors and the electrical source.
constexpr ktToolButton kInstruments[] = {
    {kModeExcitorZX, "IDB_excitor_mode_zx", "Mode excitor in zx-plane",
     "Add a mode excitor in the zx-plane to the device"},
    {kPlaneExcitorZX, "IDB_excitor_plane_zx", "Plane wave excitor in zx-plane",
     "Add a plane wave excitor in the zx-plane to the device"},
    {kGaussianExcitorZX, "IDB_excitor_gaussian_zx", "Gaussian excitor in zx-plane",
     "Add a Gaussian excitor in the zx-plane to the device"},
    {kBeamExcitorY, "IDB_excitor_beam_y", "Beam excitor in y-direction",
     "Add a beam excitor in the y-direction to the device"},
    {kPointDipole, "IDB_excitor_dipole_point", "Point dipole excitor", "Add a point dipole excitor to the device"},
    {kPlaneDipole, "IDB_excitor_dipole_plane", "Plane dipole excitor", "Add a plane dipole excitor to the device"},
    {kVolumeDipole, "IDB_excitor_dipole_volume", "Volume dipole excitor", "Add a volume dipole excitor to the device"},
    {kModeSensorZX, "IDB_sensor_mode_zx", "Mode sensor in zx-plane", "Add a mode sensor in the zx-plane to the device"},
    {kSensorZX, "IDB_sensor_zx", "Sensor in zx-plane", "Add a sensor in the zx-plane to the device"},
    {kSensorY, "IDB_sensor_y", "Sensor in y-direction", "Add a sensor in the y-direction to the device"},
    {kBoxSensor, "IDB_sensor_vol", "Box sensor", "Add a box sensor to the device"},
    {kElectricalSource, "IDB_electrical_source", "Electrical source", "Add an electrical source to the device"},
};

// A stacking command is the id of its menu plus 1 to 4, for unaligned, top or left, centre, and
// bottom or right. Centre-aligned vertical stacking is thus kCmdVerticalStackMenu + 3.
constexpr ktToolButton kConstraints[] = {
    {kCmdLock, "IDB_constraint_lock", "Lock constraint", "Add a lock constraint"},
    {kCmdCartesianDual, "IDB_constraint_cart_dual", "Dual Cartesian constraint", "Add a dual Cartesian constraint"},
    {kCmdCartesianHorizontal, "IDB_constraint_cart_horiz", "Horizontal Cartesian constraint",
     "Add a horizontal Cartesian constraint"},
    {kCmdCartesianVertical, "IDB_constraint_cart_vert", "Vertical Cartesian constraint",
     "Add a vertical Cartesian constraint"},
    {kCmdHorizontalStackMenu + 1, "IDB_constraint_stack_horiz_unaligned", "Unaligned horizontal stacking constraint",
     "Add an unaligned horizontal stacking constraint"},
    {kCmdHorizontalStackMenu + 2, "IDB_constraint_stack_horiz_top", "Top-aligned horizontal stacking constraint",
     "Add a top-aligned horizontal stacking constraint"},
    {kCmdHorizontalStackMenu + 3, "IDB_constraint_stack_horiz_centre", "Centre-aligned horizontal stacking constraint",
     "Add a centre-aligned horizontal stacking constraint"},
    {kCmdHorizontalStackMenu + 4, "IDB_constraint_stack_horiz_bottom", "Bottom-aligned horizontal stacking constraint",
     "Add a bottom-aligned horizontal stacking constraint"},
    {kCmdVerticalStackMenu + 1, "IDB_constraint_stack_vert_unaligned", "Unaligned vertical stacking constraint",
     "Add an unaligned vertical stacking constraint"},
    {kCmdVerticalStackMenu + 2, "IDB_constraint_stack_vert_left", "Left-aligned vertical stacking constraint",
     "Add a left-aligned vertical stacking constraint"},
    {kCmdVerticalStackMenu + 3, "IDB_constraint_stack_vert_centre", "Centre-aligned vertical stacking constraint",
     "Add a centre-aligned vertical stacking constraint"},
    {kCmdVerticalStackMenu + 4, "IDB_constraint_stack_vert_right", "Right-aligned vertical stacking constraint",
     "Add a right-aligned vertical stacking constraint"},
};

constexpr ktToolButton kSections[] = {
    {kCmdEndSection, "IDB_section_end", "End section", "Add an end section to the device"},
    {kCmdSideSection, "IDB_section_side", "Side section", "Add a side section to the device"},
    {kCmdGenericSection, "IDB_section_generic", "Generic section", "Add a generic section to the device"},
};

void AddGroup(FsEditorFrame& frame, int buttonId, std::span<const ktToolButton> group, int columns, int shownFirst,
              std::function<bool()> rule = {}) {
    ktDropDownTool& button = frame.AddDropDownButton(buttonId, ktDropDownItemsOf(group), columns, wxITEM_CHECK);
    // Has to be an item of the group, as a click repeats it until another tool has been chosen.
    button.ShowItem(shownFirst);

    // A click arrives with the id of the button and is sent on as if the shown item had been
    // chosen in a menu. The captures refer to the frame and the button themselves, so they hold
    // after AddGroup has returned, as long as those two exist.
    const auto repeat = [&frame, &button] {
        wxCommandEvent command(wxEVT_MENU, button.GetShownItem());
        frame.ProcessWindowEvent(command);
    };
    frame.BindCommand(buttonId, repeat, std::move(rule));
    const auto show = [&button](wxCommandEvent& event) {
        // Without Skip the event would end here, and the tool's own handler would not run.
        event.Skip();
        button.ShowItem(event.GetId());
    };
    // One binding for each id, as the ids need not follow one another. Once kPointDipole has
    // arrived, the face shows it, and the next click sends kPointDipole again.
    for (const ktToolButton& item : group) frame.Bind(wxEVT_MENU, show, item.id);
}

}  // namespace

void FsAddPlacementButtons(FsEditorFrame& frame) {
    // Asked at each call, since the window's device can be replaced. The button is ruled out for a
    // sub-device; the other two buttons get no rule.
    const auto takesInstruments = [&frame] { return !frame.GetDevice()->IsSubDevice(); };
    AddGroup(frame, kCmdInstrumentTools, kInstruments, 7, kModeExcitorZX, takesInstruments);
    AddGroup(frame, kCmdConstraintTools, kConstraints, 4, kCmdCartesianDual);
    AddGroup(frame, kCmdSectionTools, kSections, 3, kCmdEndSection);
}
