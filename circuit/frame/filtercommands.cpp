// The command that tries out the filter of a FIR section or of a dispersive one, and takes its settings over.

#include "circuit/document/vqdevice.h"
#include "circuit/frame/objectcommands.h"
#include "circuit/passives/vqfirsection.h"
#include "circuit/sections/timestep.h"
#include "circuit/sections/vqdispwgsection.h"
#include "common/commands/statement.h"
#include "editor/history/runstatement.h"
#include "wx/tdtw/calculator/tdcalculator.h"
#include "wx/tdtw/filters/filtertest.h"
#include "wx/tdtw/modelwindows/filterdialogs.h"

namespace {

constexpr double kSecondsPerNanosecond = 1e-9;

/// For a VqFIRSection or a DispModel. Without a time step the reason is in `error`.
FmFilterTest NewBench(const VqEditorFrame& frame, const auto& filter, const SmatSpectrum& spectrum) {
    const TDCalculator& calculator = *frame.GetCalculator();
    const bool hasRun = calculator.runData.status != RunStatus::none;
    const double timeStep = hasRun ? calculator.runData.dt : CalcCircuitTimeStep(*frame.GetCircuit());
    return {filter.firlength,
            filter.tailwidth,
            filter.tailtype,
            timeStep * kSecondsPerNanosecond,
            calculator.settings.lambdacentre,
            spectrum};
}

/// Only of the settings that differ, so that the others keep their expressions.
KTString AssignSettings(const KTString& path, const auto& filter, const FmFilterTest& bench) {
    KTString script;
    if (filter.firlength != bench.firLength) script += Assign(path, "firlength", bench.firLength) + ";\n";
    if (filter.tailwidth != bench.tailWidth) script += Assign(path, "tailwidth", bench.tailWidth) + ";\n";
    if (filter.tailtype != bench.tailType) script += Assign(path, "tailtype", bench.tailType) + ";\n";
    return script;
}

/// Both answer the statements for the settings that the user has accepted.
KTString Inspect(VqEditorFrame& frame, const VqFIRSection& section) {
    FmFilterTest bench = NewBench(frame, section, section.smatspectrum);
    if (error || !InspectFIRFilter(&frame, bench)) return "";

    KTString script = AssignSettings(section.GetPath(), section, bench);
    if (bench.extrapolate != section.smatspectrum.extrapolate)
        script += Assign(section.GetPath(), "smatspectrum.extrapolate", bench.extrapolate);
    return script;
}

/// The spectrum was costly to compute, and no statement carries it. The settings stay for statements to change.
void TakeOverSpectrum(VqEditorFrame& frame, VqDispWGSection& section, DispModel& computed) {
    computed.firlength = section.dispmodel.firlength;
    computed.tailwidth = section.dispmodel.tailwidth;
    computed.tailtype = section.dispmodel.tailtype;
    section.dispmodel.CopyFrom(section.GetNameSpace(), computed);
    frame.GetCommandManager()->RecordChange();
}

KTString Inspect(VqEditorFrame& frame, VqDispWGSection& section) {
    const std::unique_ptr<DispModel> model = section.CopyDispModel();
    FmFilterTest bench = NewBench(frame, *model, model->GetSpectrum());
    if (error || !InspectDispersionFilter(&frame, bench, *model) || error) return "";

    if (!model->GetSpectrum().EqualsTo(section.dispmodel.GetSpectrum())) TakeOverSpectrum(frame, section, *model);
    return AssignSettings(section.GetPath() + ".dispmodel", section.dispmodel, bench);
}

}  // namespace

void VqBindFilterCommand(VqEditorFrame& frame) {
    const auto inspect = [&frame](VqSection& section) {
        const auto* fir = dynamic_cast<const VqFIRSection*>(&section);
        const KTString script = fir ? Inspect(frame, *fir) : Inspect(frame, static_cast<VqDispWGSection&>(section));
        if (!error.display() && !script.Empty()) ktRunStatement(frame.GetCommandManager(), script);
    };
    const auto hasFilter = [](VqSection& section) {
        const auto* dispersive = dynamic_cast<const VqDispWGSection*>(&section);
        return dispersive ? dispersive->IsDefinedByWaveguide() : dynamic_cast<const VqFIRSection*>(&section) != nullptr;
    };
    VqBindForClicked<VqSection>(frame, kVqIdInspectFilters, VqAccess::kEdits, inspect, hasFilter);
}
