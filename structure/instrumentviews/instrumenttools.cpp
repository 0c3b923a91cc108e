/*
 * Lets the user add instruments to a structure with the mouse. The table kKinds drives it all: a
 * row joins a command id to its menu label, cursor, script command, factory and drag rule.
 * BuildInstrumentMenu makes the menu entries from the rows, and Activate looks up the row of a
 * chosen id, makes its tool on first use and hands it to the frame. A drag tool shapes a preview
 * by the row's rule and then reads the add command off that preview, whereas the point dipole tool
 * runs its command straight from the click.
 */
#include "structure/instrumentviews/instrumenttools.h"

#include <algorithm>
#include <cmath>

#include "common/commands/statement.h"
#include "common/geometry/vectors.h"
#include "common/numbers/ktnumeric.h"
#include "common/text/numbertext.h"
#include "editor/history/runstatement.h"
#include "editor/tools/uiplacementeditor.h"
#include "editor/tools/uirotationeditor.h"
#include "structure/frame/fseditorframe.h"
#include "structure/instruments/ktdipoleexcitor.h"
#include "structure/instruments/ktelectricalsource.h"
#include "structure/instruments/ktprofileexcitors.h"
#include "structure/instruments/ktsensors.h"
#include "ui/toolkit/pictures.h"

namespace {

using Point = PointT<double>;
using enum FsInstrumentTools::Command;

// What a drag makes of an instrument

struct Footprint {
    // The centre. The size of a line goes into sizeX, with sizeZ at 0.
    Point position;
    double angle = 0;
    double sizeZ = 0, sizeX = 0;
};

using DragRule = Footprint (*)(const Point& start, const Point& drag, bool snapToAxes);

// The centre lies halfway along the drag, and the absolute values let the drag run in any
// direction. From (1, 1) with a drag of (-4, 2) the result is centred on (-1, 2), 4 along Z and 2
// along X.
Footprint Rectangle(const Point& start, const Point& drag, bool) {
    return {ktGetPointAlong(start, drag, 0.5), 0, std::abs(drag.x), std::abs(drag.y)};
}

/// A rectangle that is flat across the nearer axis.
Footprint AxisSegment(const Point& start, const Point& drag, bool) {
    // A drag of (5, 2) becomes (5, 0). When both parts are equal the one along X is kept.
    return Rectangle(start, std::abs(drag.y) < std::abs(drag.x) ? Point(drag.x, 0) : Point(0, drag.y), false);
}

/// From the start on, in a direction [degrees].
Footprint Line(const Point& start, double length, double direction, double angle) {
    return {ktGetPointAlong(start, ktRotateDegrees({length, 0}, direction), 0.5), angle, 0, length};
}

// At angle 0 a line lies along X, which is a quarter turn from the zero direction of a drag, hence
// the 90 degrees. A drag to the right has direction 0 and gives an angle of 90.
Footprint FreeLine(const Point& start, const Point& drag, bool snapToAxes) {
    const double direction = snapToAxes ? uiSnapToAxes(ktGetAngleDegrees(drag)) : ktGetAngleDegrees(drag);
    return Line(start, ktGetDistance(drag), direction, direction + 90);
}

Footprint AxisLine(const Point& start, const Point& drag, bool) {
    // Adding 45 and reducing to a half turn puts directions within 45 degrees of the Z axis,
    // either way, below 90. A drag at 30 degrees gives 75 and one at 170 gives 35, both along Z;
    // one at 100 gives 145 and goes along X.
    if (ktLimitAngle(ktGetAngleDegrees(drag) + 45, 180) < 90)
        return Line(start, std::abs(drag.x), drag.x < 0 ? 180 : 0, drag.x < 0 ? -90 : 90);
    // As in FreeLine the angle is the direction plus 90, written out so that it stays within -90
    // to 180.
    return Line(start, std::abs(drag.y), drag.y > 0 ? 90 : -90, drag.y > 0 ? 180 : 0);
}

/// As long as the whole drag.
Footprint LineAlongX(const Point& start, const Point& drag, bool) {
    // A level drag has no up or down, so its horizontal sense decides: to the right counts as
    // upwards.
    const bool upwards = drag.y > 0 || (drag.y == 0 && drag.x >= 0);
    return Line(start, ktGetDistance(drag), upwards ? 90 : -90, upwards ? 180 : 0);
}

// The tools

template <class Instrument>
std::unique_ptr<ktInstrument> New() {
    return std::make_unique<Instrument>();
}

// One row of the table of tools. The tools keep a reference to their row, which works because the
// table has static storage.
struct Kind {
    /// Whether it spans the physical layer of the highest index.
    enum Height { kOwnHeight, kInCore };

    int id;
    const char* label;
    const char* cursor;
    const char* command;
    Height height;
    /// Both are null for the tool that takes a click.
    std::unique_ptr<ktInstrument> (*create)();
    DragRule rule;
};

// The order of the rows is the order in the menus. The three dipole rows share a script command
// and differ in the sizes and the polarisation they send.
constexpr Kind kKinds[] = {
    {kModeExcitorZX, "&Mode Excitor in ZX-Plane", "IDC_excitor_mode_zx", "addmodeexcitorzx", Kind::kOwnHeight,
     New<ktModeExcitorZX>, FreeLine},
    {kPlaneExcitorZX, "&Plane Wave Excitor in ZX-Plane", "IDC_excitor_plane_zx", "addplaneexcitorzx", Kind::kInCore,
     New<ktPlaneExcitorZX>, FreeLine},
    {kGaussianExcitorZX, "&Gaussian Excitor in ZX-Plane", "IDC_excitor_gaussian_zx", "addgaussianexcitorzx",
     Kind::kInCore, New<ktGaussianExcitorZX>, FreeLine},
    {kBeamExcitorY, "&Beam Excitor in Y-Direction", "IDC_excitor_beam_y", "addbeamexcitory", Kind::kOwnHeight,
     New<ktBeamExcitorY>, Rectangle},
    {kPointDipole, "P&oint Dipole Excitor", "IDC_excitor_dipole_point", "adddipoleexcitor", Kind::kInCore, nullptr,
     nullptr},
    {kPlaneDipole, "P&lane Dipole Excitor", "IDC_excitor_dipole_plane", "adddipoleexcitor", Kind::kInCore,
     New<ktDipoleExcitor>, AxisSegment},
    {kVolumeDipole, "&Volume Dipole Excitor", "IDC_excitor_dipole_volume", "adddipoleexcitor", Kind::kInCore,
     New<ktDipoleExcitor>, Rectangle},
    {kModeSensorZX, "&Mode Sensor in ZX-Plane", "IDC_sensor_mode_zx", "addmodesensorzx", Kind::kOwnHeight,
     New<ktModeSensorZX>, LineAlongX},
    {kSensorZX, "Sensor in &ZX-Plane", "IDC_sensor_zx", "addsensorzx", Kind::kInCore, New<ktSensorZX>, AxisLine},
    {kSensorY, "Sensor in &Y-Direction", "IDC_sensor_y", "addsensory", Kind::kOwnHeight, New<ktSensorY>, Rectangle},
    {kBoxSensor, "&Box Sensor", "IDC_sensor_y", "addboxsensor", Kind::kInCore, New<ktBoxSensor>, Rectangle},
    {kElectricalSource, "&Electrical Source", "IDC_electrical_source", "addelectricalsource", Kind::kInCore,
     New<ktElectricalSource>, Rectangle},
};

// Joins the numbers with commas and makes them the arguments of the row's command on the document.
// Rounding errors are removed first, so that they don't end up in the statement's text.
KTString AddCommand(const ktDevice& document, const Kind& kind, const std::vector<double>& arguments) {
    KTString list = "";
    for (const double argument : arguments) list += (list.Empty() ? "" : ",") + dtoa(uiWithoutRoundingError(argument));
    return Call(document.GetPath(), kind.command, Verbatim(list));
}

// Draws an instrument by dragging. CreatePreview makes a real instrument from the row's factory,
// UpdatePreview reshapes it to the mouse, and GetAddCommand reads the arguments back from it, so
// the command describes what was on the screen.
class uiInstrumentPlacementEditor : public uiShapePlacementEditor {
public:
    uiInstrumentPlacementEditor(ktEditorFrame& frame, const Kind& kind) : uiShapePlacementEditor(frame), kind_(kind) {}

private:
    ktInstrument& GetInstrument() const { return static_cast<ktInstrument&>(GetPreview()); }

    // FreeLine is the one rule that looks at snapToAxes, so the hint would mislead with the
    // others.
    KTString GetPlacementHelp() const override { return kind_.rule == FreeLine ? kAxisSnappingHelp : ""; }

    std::unique_ptr<ktAppPlacedObject> CreatePreview() override {
        // The instrument that takes the preview's place gets the same number.
        const int nextIdentity = ktIdentity::Get();
        std::unique_ptr<ktInstrument> preview = kind_.create();
        ktIdentity::Set(nextIdentity);

        ktDevice& document = *GetFrame().GetDevice();
        preview->SetParent(&document);
        if (kind_.height == Kind::kInCore)
            preview->SetYRangeToLayer(document.GetPhysicalLayerList()->GetHighestIndexLayer());
        // While the document has no sensors, the preview itself is set as the reference sensor;
        // otherwise the present reference stays.
        if (dynamic_cast<ktSensor*>(preview.get()) && document.GetNumSensors() == 0)
            document.SetReferenceSensor(preview.get());
        return preview;
    }

    void UpdatePreview(const Point& point, bool ctrl) override {
        // Snapping is on by default and held off by Ctrl.
        const auto [position, angle, sizeZ, sizeX] =
            kind_.rule(GetStartPoint(), ktGetVector(GetStartPoint(), point), !ctrl);
        ktInstrument& preview = GetInstrument();
        const ktChange change(preview);
        preview.SetPosition(position.x, position.y, angle);
        preview.SetSize2D(sizeZ, sizeX);
        // A volume dipole points along Y, and a plane one along the axis on which it has its
        // length. AxisSegment turns a drag of (5, 2) into sizeZ 5 and sizeX 0, hence kAlongZ.
        if (auto* dipole = dynamic_cast<ktDipoleExcitor*>(&preview))
            dipole->SetPolarisation(kind_.id == kVolumeDipole ? ktDipoleExcitor::kAlongY
                                    : sizeZ > 0               ? ktDipoleExcitor::kAlongZ
                                                              : ktDipoleExcitor::kAlongX);
    }

    bool IsPreviewDegenerate() const override {
        // Both sizes have to vanish, since a line or a plane dipole rightly has one size of zero.
        return DoubleIsZero(GetPreview().GetSizeZ()) && DoubleIsZero(GetPreview().GetSizeX());
    }

    /// Lines: z, x, angle, [layer,] sizex. The others: z, x, sizez, sizex [, layer [, polarisation]].
    KTString GetAddCommand() const override {
        const ktInstrument& preview = GetInstrument();
        std::vector<double> arguments{preview.GetPosition().x, preview.GetPosition().y};
        if (preview.IsLine())
            arguments.push_back(preview.GetPlacement().angle);
        else
            arguments.insert(arguments.end(), {preview.GetSizeZ(), preview.GetSizeX()});
        // The script command takes its arguments by position, so the order of these steps matters:
        // the layer stands before the size of a line but after both sizes of anything else.
        if (kind_.height == Kind::kInCore) arguments.push_back(preview.GetUpperSpec().GetLayerIndex());
        if (preview.IsLine()) arguments.push_back(preview.GetSizeX());
        if (const auto* dipole = dynamic_cast<const ktDipoleExcitor*>(&preview))
            arguments.push_back(dipole->polarisation);
        return AddCommand(*GetFrame().GetDevice(), kind_, arguments);
    }

    const Kind& kind_;
};

// Places a point dipole on a single click, without preview or drag, which is why its row has
// neither factory nor rule.
class uiPointDipoleExcitorPlacementEditor : public uiPlacementEditor {
public:
    uiPointDipoleExcitorPlacementEditor(ktEditorFrame& frame, const Kind& kind)
        : uiPlacementEditor(frame), kind_(kind) {}

    bool OnLeftDown(wxMouseEvent& event, Point& point) override {
        if (!getCanvas().IsPointOnCanvas(event.GetPosition())) return false;
        // Snapping works on a copy, so the caller's point stays as it was.
        Point place = point;
        getCanvas().Snap(place);
        const ktDevice& document = *GetFrame().GetDevice();
        const double layer = document.GetPhysicalLayerList()->GetHighestIndexLayerIndex();
        // The same argument order as for the other dipoles: z, x, two zero sizes, layer,
        // polarisation.
        ktRunStatement(GetFrame().GetCommandManager(),
                       AddCommand(document, kind_, {place.x, place.y, 0, 0, layer, ktDipoleExcitor::kAlongY}));
        return true;
    }

    /// A second dipole would hide under the first.
    bool OnLeftDoubleClick(wxMouseEvent&, Point&) override { return true; }

private:
    const Kind& kind_;
};

std::unique_ptr<uiPlacementEditor> NewTool(ktEditorFrame& frame, const Kind& kind) {
    std::unique_ptr<uiPlacementEditor> tool;
    // A row without a rule cannot be dragged and gets the click tool.
    if (kind.rule)
        tool = std::make_unique<uiInstrumentPlacementEditor>(frame, kind);
    else
        tool = std::make_unique<uiPointDipoleExcitorPlacementEditor>(frame, kind);
    tool->SetCursor(ktGetCursor(kind.cursor, nullptr));
    return tool;
}

}  // namespace

FsInstrumentTools::FsInstrumentTools(FsEditorFrame& frame) : frame_(frame) {
    const auto takesInstruments = [&frame] {
        return frame.GetDevice()->HasInstruments() && !frame.GetDevice()->IsSubDevice();
    };
    // The range also takes in the ids of the menu and its two submenus, so these share the
    // condition of the tools. Activate ignores them, as no row has their ids.
    frame.BindCommands(kMenu, kElectricalSource, std::bind_front(&FsInstrumentTools::Activate, this), takesInstruments);
}

// Defined here because the header just declares uiPlacementEditor, and destroying the map of
// unique pointers needs the complete type.
FsInstrumentTools::~FsInstrumentTools() = default;

void FsInstrumentTools::BuildInstrumentMenu(wxMenu& menu) {
    auto* excitors = new wxMenu;
    auto* sensors = new wxMenu;
    menu.Append(kExcitorMenu, "E&xcitor", excitors);
    menu.Append(kSensorMenu, "&Sensor", sensors);
    // The ids sort the rows: those below kModeSensorZX go to the excitors, those below
    // kElectricalSource to the sensors, and the rest straight into the menu. A new command
    // therefore has to be put in the right place in the enumeration.
    for (const Kind& kind : kKinds)
        (kind.id < kModeSensorZX       ? *excitors
         : kind.id < kElectricalSource ? *sensors
                                       : menu)
            .Append(kind.id, kind.label);
}

void FsInstrumentTools::Activate(int id) {
    const auto kind = std::ranges::find(kKinds, id, &Kind::id);
    if (kind == std::end(kKinds)) return;
    // Looked up after the check above, so that an unknown id leaves no empty entry in the map. The
    // reference lets the new tool be stored in place.
    std::unique_ptr<uiPlacementEditor>& tool = tools_[id];
    if (!tool) tool = NewTool(frame_, *kind);
    frame_.ShowLayerForTool(ktOverlay::kInstrument);
    frame_.ActivateTool(kCmdInstrumentTools, *tool);
}
