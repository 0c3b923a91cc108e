/*
 * Connects the result commands of the editor frame with the dialogs for the last run. Bindings
 * pair an action with a rule that tells whether it applies; both find out at the time of the call
 * what was clicked or selected, so no object is remembered here. Actions on a clicked object
 * dereference it without a test and rely on their rule having held.
 */
#include "circuit/results/vqresultcommands.h"

#include <algorithm>

#include "circuit/elements/vqmonitor.h"
#include "circuit/frame/vqeditorframe.h"
#include "circuit/results/runresults.h"
#include "circuit/sections/vqwgsection.h"

namespace {

/// Null unless a command of its menu is at work, and it is of that class.
template <class Object>
const Object* Clicked() {
    // The last clicked object is consulted only during a right-click menu, so that an old click
    // does not steer a command given elsewhere.
    return uiCanvas::IsInRightClickMenu() ? dynamic_cast<const Object*>(GetLastRightClickPrjObject()) : nullptr;
}

/// The selected ones; but a clicked section that is not among them stands alone.
std::vector<const VqSection*> GetChosenSections(const VqEditorFrame& frame) {
    List<UICObject*> views;
    frame.GetCanvas()->getSelectionList(views);
    std::vector<const VqSection*> sections;
    for (const UICObject* view : views) {
        if (const auto* section = dynamic_cast<const VqSection*>(view->getPrjObject())) sections.push_back(section);
    }
    const auto* clicked = Clicked<VqSection>();
    // With A and B selected, a click on B keeps both, and a click on C gives C alone. Outside that
    // menu the selection stands.
    if (clicked && std::ranges::count(sections, clicked) == 0) sections = {clicked};
    return sections;
}

void BindZProfiles(VqEditorFrame& frame) {
    // In the right-click menu the selection is not looked at; if no section results, ShowZProfile
    // reports it.
    const auto hasProfile = [&frame] {
        return CanShowZProfiles(*frame.GetCircuit()) &&
               (uiCanvas::IsInRightClickMenu() || !GetChosenSections(frame).empty());
    };
    const auto bind = [&](int id, ZProfileKind kind) {
        // The kind is captured by value, because the action runs after bind has returned.
        frame.BindCommand(
            id, [&frame, kind] { ShowZProfile(frame, *frame.GetCircuit(), kind, GetChosenSections(frame)); },
            hasProfile);
    };
    frame.BindCommand(kVqIdZProfileMenu, {}, hasProfile);
    bind(kVqIdActiveLayerData, ZProfileKind::activeLayerData);
    bind(kVqIdModePower, ZProfileKind::modePower);
    bind(kVqIdModeData, ZProfileKind::modeData);

    frame.BindCommand(
        kVqIdContactData,
        [&frame] { ShowContactProfile(frame, *Clicked<VqWGSection>(), uiCanvas::GetLastRightClickPositionUsr()); },
        [&frame] { return Clicked<VqWGSection>() && CanShowZProfiles(*frame.GetCircuit()); });
    frame.BindCommand(
        kVqIdXSectionState,
        [&frame] { ShowXSectionState(frame, *Clicked<VqWGSection>(), uiCanvas::GetLastRightClickPosition()); },
        [] { return Clicked<VqWGSection>() && CanShowXSectionState(*Clicked<VqWGSection>()); });
}

void BindMonitorResults(VqEditorFrame& frame) {
    // No run is required by this rule; without a calculator the actions do nothing.
    const auto isMonitor = [] { return Clicked<VqMonitor>() != nullptr; };
    frame.BindCommand(
        kVqIdSpectraResults, [&frame] { ShowMonitorSpectra(frame, *Clicked<VqMonitor>()); }, isMonitor);
    frame.BindCommands(
        kVqIdFirstInstrument, kVqIdLastInstrument,
        [&frame](int id) { ShowMonitorInstrument(frame, *Clicked<VqMonitor>(), id); }, isMonitor);
}

}  // namespace

// The actions hold a reference to the frame, which must live as long as they do.
void VqBindResultCommands(VqEditorFrame& frame) {
    BindZProfiles(frame);
    BindMonitorResults(frame);
}
