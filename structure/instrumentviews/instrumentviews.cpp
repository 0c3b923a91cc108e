/*
 * Connects the model classes of instruments with their views, right-click menus and menu commands.
 * GetKinds is the common table: FsRegisterInstrumentViews registers its pairs with the object
 * factory and fills one menu for each, and FsAssociateInstrumentEditor assigns an editor to the
 * same view classes. The commands bound by FsBindInstrumentCommands take no object from the menu
 * but act on the one that was right-clicked last, and their conditions look at that object too.
 */
#include "structure/instrumentviews/instrumentviews.h"

#include "editor/history/runstatement.h"
#include "editor/views/uiobjectfactory.h"
#include "editor/views/viewstatement.h"
#include "structure/frame/fseditorframe.h"
#include "structure/instruments/ktdipoleexcitor.h"
#include "structure/instruments/ktelectricalsource.h"
#include "structure/instruments/ktprofileexcitors.h"
#include "structure/instruments/ktsensors.h"
#include "structure/instrumentviews/uiexcitors.h"
#include "structure/instrumentviews/uisensors.h"
#include "ui/canvas/contextmenu.h"

namespace {

constexpr int kCmdSnapToWaveguide = 242;
constexpr int kCmdSelectAsReference = 243;
/// These work on the results of an FDTD calculation, which no document has.
constexpr int kCmdFirstSensorResult = 245, kCmdLastSensorResult = 258;

struct Item {
    int id;
    const char* label;
};

// wxMenu::Append turns an item with this id into a separator line, so separators can sit in the
// tables like other items.
constexpr Item kSeparator{wxID_SEPARATOR, ""};
constexpr Item kConstraints{kCmdClickedConstraints, "&Constraints..."};
constexpr Item kShowExcitation{kCmdShowClicked, "&Show Excitation"};

std::vector<Item> LineExcitorItems() {
    return {kShowExcitation, {kCmdSnapToWaveguide, "Snap to &Waveguide"}, kSeparator, kConstraints};
}

// The optional calculation is the entry that sets mode and box sensors apart. The numbered result
// entries all lie between kCmdFirstSensorResult and kCmdLastSensorResult; one outside that range
// would miss the shared condition that greys them out.
std::vector<Item> SensorItems(std::optional<Item> calculation, bool withConstraints) {
    std::vector<Item> items{{kCmdSelectAsReference, "Select as &Reference"},
                            kSeparator,
                            {245, "Plot &Data..."},
                            {247, "Plot F&arfield..."},
                            {249, "Calculate &Flux..."}};
    if (calculation) items.push_back(*calculation);
    items.insert(items.end(), {{255, "Show &Integrated Flux..."}, {257, "&Export Field Profile..."}, kSeparator});
    if (withConstraints) items.push_back(kConstraints);
    return items;
}

// Pairs a model class with the view that shows it, plus what its menu needs.
struct Kind {
    const ktClassInfo* model;
    const ktClassInfo* view;
    const char* menuTitle;
    /// Between "Properties" and the canvas's own.
    std::vector<Item> items;
};

template <class Model, class View>
Kind KindOf(const char* menuTitle, std::vector<Item> items) {
    return {Model::getStaticClassInfo(), View::getStaticClassInfo(), menuTitle, std::move(items)};
}

auto GetKinds() {
    return std::array{
        KindOf<ktModeExcitorZX, uiModeExcitorZX>("Mode Excitor", LineExcitorItems()),
        KindOf<ktPlaneExcitorZX, uiPlaneExcitorZX>("Plane Wave Excitor", LineExcitorItems()),
        KindOf<ktGaussianExcitorZX, uiGaussianExcitorZX>("Gaussian Excitor", LineExcitorItems()),
        KindOf<ktBeamExcitorY, uiBeamExcitorY>("Beam Excitor", {kShowExcitation, kSeparator, kConstraints}),
        KindOf<ktDipoleExcitor, uiDipoleExcitor>("Dipole Excitor", {kConstraints}),
        KindOf<ktElectricalSource, uiElectricalSource>("Electrical Source", {kConstraints}),
        KindOf<ktSensorZX, uiSensorZX>("Sensor", SensorItems({}, true)),
        KindOf<ktSensorY, uiSensorY>("Sensor", SensorItems({}, true)),
        KindOf<ktModeSensorZX, uiModeSensorZX>("Mode Sensor", SensorItems(Item{251, "Calculate &Mode Power..."}, true)),
        KindOf<ktBoxSensor, uiBoxSensor>("Box Sensor", SensorItems(Item{253, "Calculate Mode &Volume..."}, false)),
    };
}

// Holds the menus of the views, one element for each row of GetKinds and in the same order. The
// size comes from the table's type, so a new row makes room for itself. Static storage keeps the
// addresses given to the factory valid.
std::array<UICClassData, std::tuple_size_v<decltype(GetKinds())>> classData;

/// Of the guide under the excitor that was right-clicked.
std::optional<double> GetWaveguideAngle() {
    // The cast gives null when nothing was right-clicked or when it was no profile excitor in the
    // ZX-plane, and the result is then empty, as it is when no align angle is found.
    const auto* excitor = dynamic_cast<ktProfileExcitorZX*>(GetLastRightClickPrjObject());
    double angle = 0;
    return excitor && excitor->FindAlignAngle(angle) ? std::optional(angle) : std::nullopt;
}

bool CanBecomeReference() {
    const auto* sensor = dynamic_cast<ktSensor*>(GetLastRightClickPrjObject());
    // The present reference sensor is left out, since selecting it again would change nothing.
    return sensor && !sensor->IsReferenceSensor();
}

}  // namespace

void FsRegisterInstrumentViews(FsEditorFrame& frame) {
    for (auto data = classData.begin(); const Kind& kind : GetKinds()) {
        uiObjectFactory::Get().Register(kind.model, kind.view, &*data);
        // The step to the next element happens here, ahead of the continue below, so that data and
        // kind stay in pace even when a menu is skipped.
        wxMenu& menu = data++->getMenu();
        // The menus outlive a single call, so one that has items was filled before and would
        // otherwise get them twice.
        if (menu.GetMenuItemCount() > 0) continue;
        uiSetMenuTitle(menu, kind.menuTitle);
        menu.Append(uiCanvas::kPropertiesId, "&Properties...");
        for (const Item& item : kind.items) menu.Append(item.id, item.label);
        frame.AppendCanvasMenus(menu);
    }
}

void FsAssociateInstrumentEditor(uiCanvas& canvas, UICObjectEditor* editor) {
    for (const Kind& kind : GetKinds()) canvas.AssociateEditor(editor, kind.view);
}

void FsBindInstrumentCommands(FsEditorFrame& frame) {
    const auto snapToWaveguide = [&frame] {
        // Reads the angle without testing it, relying on the condition bound below that enables
        // the command just while there is one.
        ktRunStatement(frame.GetCommandManager(),
                       uiCall(*GetLastRightClickPrjObject(), "setangle", *GetWaveguideAngle()));
    };
    const auto selectAsReference = [&frame] {
        const ktDevice& document = *frame.GetDevice();
        // The statement names the sensor by its index in the document.
        ktRunStatement(frame.GetCommandManager(),
                       uiCall(document, "setrefsensor", document.GetObjectIndex(GetLastRightClickPrjObject())));
    };
    frame.BindCommand(kCmdSnapToWaveguide, snapToWaveguide, [] { return GetWaveguideAngle().has_value(); });
    frame.BindCommand(kCmdSelectAsReference, selectAsReference, CanBecomeReference);
    // Bound without a handler and with a condition that is always false, so these entries appear
    // greyed out.
    frame.BindCommands(kCmdFirstSensorResult, kCmdLastSensorResult, {}, [] { return false; });
}
