#include "wx/tdtw/calculator/tdcalculator.h"

#include <new>
#include <utility>

#include "circuit/blocks/vqbbref.h"
#include "circuit/document/vqdevice.h"
#include "circuit/passives/vqfirsection.h"
#include "common/commands/callchecks.h"
#include "common/commands/valuelimits.h"
#include "common/files/ktpaths.h"
#include "common/process/ktrun.h"
#include "common/text/numbertext.h"
#include "editor/history/previewchange.h"
#include "ui/projects/ktprojnode.h"
#include "wx/tdtw/analysis/lifit.h"
#include "wx/tdtw/analysis/ssanalyser.h"
#include "wx/tdtw/device/cldevice.h"
#include "wx/tdtw/gain/lorentzmodeldbase.h"
#include "wx/tdtw/launcher/launcher.h"
#include "wx/tdtw/models/intwglist.h"
#include "wx/tdtw/preparation/preparerun.h"
#include "wx/tdtw/states/statefile.h"
#include "wx/tdtw/steps/mainloop.h"

KT_IMPLEMENT_CLASS(TDCalculator, KTObject)

namespace {

/// The position that the text names; 0 unless all of it is one, so that "2ndStage" is a name.
int PositionNamedBy(const KTString& text) {
    constexpr int kMostDigits = 9;
    return !text.Empty() && text.IsNumber() && text.Length() <= kMostDigits ? atoI(text) : 0;
}

}  // namespace

/// While it lives the engine device is in use: a change of the circuit stops the run after the present step, and only
/// then takes the device away.
class TDCalculator::RunScope {
public:
    explicit RunScope(TDCalculator& calculator) : calculator_(calculator) {
        calculator_.isRunning_ = true;
        calculator_.source_.RaiseEvent(TDEVT_RUN_STARTED);
    }
    ~RunScope() {
        calculator_.isRunning_ = false;
        if (std::exchange(calculator_.changedDuringRun_, false)) {
            calculator_.Invalidate();
            error.set("The circuit \"%s\" was changed during its run.\n", calculator_.GetCircuitName().Chars());
        }
        calculator_.source_.RaiseEvent(TDEVT_RUN_ENDED);
    }
    RunScope(const RunScope&) = delete;
    RunScope& operator=(const RunScope&) = delete;

private:
    TDCalculator& calculator_;
};

TDCalculator::TDCalculator() {
    listener_.setEventHandler(*this);
    runData.GetLIFit().SetInstrumentList(settings.instruments);
    runData.GetSSAnalyser().SetRun(settings.smallSignal, runData);

    const auto onLossOf = [this](int event) {
        return [this, event] {
            Invalidate();
            source_.RaiseEvent(event);
        };
    };
    settings.signals.onLoss = settings.optoSignals.onLoss = onLossOf(VQEVT_SIGNALS_CHANGED);
    settings.instruments.onLoss = onLossOf(VQEVT_INSTRUMENTS_CHANGED);
}

TDCalculator::~TDCalculator() = default;

// The circuit and its changes

void TDCalculator::SetDevice(VqDevice* circuit) {
    if (circuit == circuit_) return;
    Invalidate();
    listener_.RemoveAllSources();
    settings.signals.clear();
    settings.optoSignals.clear();
    settings.instruments.clear();
    circuit_ = circuit;
    if (circuit_) listener_.ListenTo(circuit_->GetEventNode());
}

void TDCalculator::OnEvent(ktEvent& event, int) {
    if (ktPreviewChange::IsGoingOn()) return;
    switch (event.id) {
        case KTEVT_OBJDELETING:
            if (event.data1 != static_cast<ktAppObject*>(circuit_)) return;
            [[fallthrough]];
        case KTEVT_DELETING: SetDevice(nullptr); [[fallthrough]];
        case KTEVT_PROPCHANGED:
        case KTEVT_CHANGED:
            Invalidate();
            if (source_.RaiseEvent(KTEVT_CHANGED)) source_.RaiseEvent(KTEVT_PROPCHANGED);
            return;
        case VQEVT_SIGNALS_CHANGED:
        case VQEVT_INSTRUMENTS_CHANGED:
            Invalidate();
            source_.RaiseEvent(event.id);
            return;
    }
}

/// The engine device no longer stands for the circuit.
void TDCalculator::Invalidate() {
    ResetRunStatus();
    if (!isRunning_) return DropEngineDevice();
    // Before the device is built, as when gain models are fitted, a change does no harm.
    if (engineDevice_) changedDuringRun_ = runData.pauseRequested = true;
}

void TDCalculator::DropEngineDevice() {
    settings.device = nullptr;
    engineDevice_.reset();
}

// Settings

bool TDCalculator::WriteTB(TextBlock& block) const {
    settings.Write(block, "TDCalculator");
    return true;
}

bool TDCalculator::ReadTB(TextBlock& block) {
    Invalidate();
    return settings.Read(block);
}

void TDCalculator::SetZStepRefSection(const KTString& name) {
    if (name == settings.zstepsectionname) return;
    settings.zstepsectionname = name;
    Invalidate();
    if (source_.RaiseEvent(KTEVT_PROPCHANGED)) source_.RaiseEvent(TDEVT_ZSTEPREF_CHANGED);
}

VqSection* TDCalculator::FindZStepRefSection(bool report) const {
    const KTString& name = settings.zstepsectionname;
    const auto fail = [&](const KTString& message) -> VqSection* {
        if (report) error.set("%s", message.Chars());
        return nullptr;
    };
    const int wantedPosition = PositionNamedBy(name);
    int position = 0;
    VqSection* inBlock = nullptr;
    for (VqElement* element : circuit_ ? circuit_->GetAll<VqElement>() : std::vector<VqElement*>()) {
        if (auto* section = dynamic_cast<VqSection*>(element)) {
            if (++position != wantedPosition && section->GetName() != name) continue;
            if (!dynamic_cast<VqFIRSection*>(section)) return section;
            return fail("zStepRefSection \"" + name +
                        "\" is an FIR section. FIR sections cannot be used to define the zStep.\n"
                        "Please change the zStepRefSection.\n");
        }
        auto* block = dynamic_cast<VqBBRef*>(element);
        if (!block || block->GetName() != name) continue;
        inBlock = block->GetSingleSection();
        if (!inBlock) {
            return fail("Building block reference \"" + name +
                        "\" cannot be used to define the zStep.\n"
                        "Only building blocks with one section (excluding FIR sections) in the referee device may be "
                        "used.\nPlease change the zStepRefSection.\n");
        }
    }
    if (inBlock) return inBlock;
    return fail("zStepRefSection \"" + name +
                "\" not found.\nPlease set zstepRefSection to the name of a section in the circuit.\n");
}

// Running

void TDCalculator::Run() {
    if (!CanStart()) return;
    ResetRunStatus();
    DropEngineDevice();

    const RunScope scope(*this);
    const RunSignal signal;
    DropWhenOutOfMemory([this] { RunFromTheStart(); });
}

/// Failing for want of memory must not end the program, nor leave it without any.
void TDCalculator::DropWhenOutOfMemory(const std::function<void()>& run) {
    try {
        run();
    } catch (const std::bad_alloc&) {
        const bool hasResults = runData.status == RunStatus::prepared;
        ResetRunStatus();
        DropEngineDevice();
        if (!hasResults) runData.Reset();
        error.set("Not enough memory for the run\n");
    }
}

void TDCalculator::RunFromTheStart() {
    circuit_->GetLorentzModelDBase()->Update();
    circuit_->SetLam0(settings.lambdacentre);
    if (error || !BuildEngineDevice()) return;
    {
        const WorkingFolderScope forStateFile(GetProjectFolder());
        PrepareRun(*engineDevice_, settings, runData);
    }
    if (error || changedDuringRun_) return;
    CopyBackCouplingParms(*engineDevice_, *circuit_);
    circuit_->GetIntWGList()->PruneUnused();
    RunMainLoop(*engineDevice_, settings, runData);
}

void TDCalculator::Resume() {
    if (!CanStart()) return;
    if (!engineDevice_ || runData.status != RunStatus::prepared) return error.set("There is no paused run.\n");
    const RunScope scope(*this);
    const RunSignal signal;
    DropWhenOutOfMemory([this] { RunMainLoop(*engineDevice_, settings, runData); });
}

bool TDCalculator::CanStart() const {
    if (error) return false;
    if (!circuit_)
        error.set("The calculator has no circuit.\n");
    else if (isRunning_)
        error.set("The circuit \"%s\" is running already.\n", GetCircuitName().Chars());
    return !error;
}

bool TDCalculator::BuildEngineDevice() {
    runData.Reset();
    std::unique_ptr<CLDevice> device = TDTWEngineLauncher().Build(*circuit_, settings, runData);
    if (!device || !CheckZStepRefSection()) return false;
    engineDevice_ = std::move(device);
    settings.device = engineDevice_.get();
    return true;
}

bool TDCalculator::CheckZStepRefSection() {
    const VqSection* section = FindZStepRefSection(true);
    if (section) settings.refSectionIndex = section->elementNumber;
    return section != nullptr;
}

void TDCalculator::SaveDeviceState(const char* fileName) {
    if (!engineDevice_) return error.set("save failed - device not found");
    KTString carried;
    const auto note = [&](const auto& members) {
        for (RunMember* member : members) carried += member->GetCarriedLines();
    };
    note(settings.signals);
    note(settings.optoSignals);
    note(settings.instruments);
    engineDevice_->curState.carried = carried;

    const WorkingFolderScope folder(GetProjectFolder());
    SaveDeviceStateFile(fileName, *engineDevice_);
}

/// Empty for a project without a file.
KTString TDCalculator::GetProjectFolder() const {
    return circuit_ ? sPathOnly(circuit_->GetProjectFileName()) : KTString("");
}

KTString TDCalculator::GetCircuitName() const {
    const ktProjectNode* node = circuit_ ? circuit_->GetProjectNode() : nullptr;
    return node ? node->getName() : KTString("");
}

// Commands

void TDCalculator::SetParam(KTCommandElt& element, const char* value, const char* path) {
    if (isRunning_) return error.set("The settings cannot change during a run: %s\n", path);
    const TDSettings before = settings;
    KTObject::SetParam(element, value, path);
    if (before == settings || !source_.RaiseEvent(KTEVT_PROPCHANGED)) return;
    if (before.zstepsectionname != settings.zstepsectionname) source_.RaiseEvent(TDEVT_ZSTEPREF_CHANGED);
}

void TDCalculator::OnPublish() {
    KTObject::OnPublish();
    PublishVar("totaltime", settings.totaltime, "[ns] total simulation time");
    PublishVar("graphstep", settings.graphstep, "[ns]");
    PublishVar("zstep", settings.zstep, "[um]");
    PublishVar("zstepsectionname", settings.zstepsectionname, "[-] section-name for zStep");
    PublishVar("lambdacentre", settings.lambdacentre, "[um] ");
    PublishVar("nxtransparency", settings.nxtransparency, "[-] ");
    PublishVar("randseed", settings.randseed, "[-] 0=another one for each run");
    ktPublishInRange(*this, "enoptonoise", settings.enoptonoise, ktSwitch, "[-] 0=OFF 1=ON");
    ktPublishInRange(*this, "enelecnoise", settings.enelecnoise, ktSwitch, "[-] 0=OFF 1=ON");
    ktPublishInRange(*this, "ennenoise", settings.ennenoise, ktSwitch, "[-] 0=OFF 1=ON");
    ktPublishInRange(*this, "attemptMergeActLayers", settings.attemptMergeActLayers, ktSwitch, "[-] 0=OFF 1=ON");
    PublishVar("inistatefile", settings.inistatefile, "[-] ");
    ktPublishInRange(*this, "inistatetype", settings.inistatetype, {0, 1}, "[] 0=NxTransparency 1=iniStateFile");
    ktPublishInRange(*this, "carrieraccelfactor", settings.carrieraccelfactor, {0, 4},
                     "[-] 0=1x 1=2x 2=4x 3=10x 4=20x");
    PublishVar("rundata", runData, "computed data");
    PublishFunction(
        "setzsteprefsection",
        [this](KTCommandArgList& args) {
            if (ktCheckCount(args, 1)) SetZStepRefSection(args[1].Text());
        },
        "( sectionname ): set zstep reference section");
    PublishFunction(
        "savestate", [this] { SaveDeviceState(settings.inistatefile); }, "save device state");
    PublishFunction(
        "run",
        [this] {
            Run();
            return error ? 1 : 0;
        },
        "run calculation");
}
