#include "circuit/document/vqdevicenode.h"

#include <filesystem>
#include <functional>

#include "circuit/blocks/vqbbdevice.h"
#include "circuit/blocks/vqbbref.h"
#include "circuit/sections/vqdispwgsection.h"
#include "common/files/ktfiles.h"
#include "common/text/numbertext.h"
#include "ui/projects/ktprojman.h"
#include "wx/tdtw/calculator/tdcalculator.h"
#include "wx/tdtw/gain/lorentzmodeldbase.h"
#include "wx/tdtw/models/intwglist.h"

KT_IMPLEMENT_CLASS(VqDeviceNode, ktEditorNode)

namespace {

// Behind the node's name, in the side file of the project
constexpr const char* kGainModelsSuffix = "-gaindb";
constexpr const char* kWaveguidesSuffix = "-intwglist";
constexpr const char* kDispersionSuffix = "-dispmodel";

/// The tables of the gain models of the node that was copied last.
SFHandler& CopiedGainModels() {
    static SFHandler handler;
    return handler;
}

/// Each dispersion model keeps its own state file; in the side file they stand together, told apart by their numbers.
/// Calls visit(path of its own, path in `together`) for each.
void ForEachDispersionState(const VqDevice& circuit, SFHandler& together, auto visit) {
    for (int number = 0; VqDispWGSection * section : circuit.GetAll<VqDispWGSection>())
        visit(section->dispmodel.GetSFHandler().RegisterSFHandle(DispModel::kStateName),
              together.RegisterSFHandle(DispModel::kStateName + numtoA(++number)));
}

/// Also those of its sub-circuits and of the building blocks in it.
void ForEachGuideSection(const VqDevice& circuit, const std::function<void(VqWGSection&)>& visit) {
    for (VqWGSection* section : circuit.GetAll<VqWGSection>()) visit(*section);
    for (const VqBBRef* block : circuit.GetAll<VqBBRef>())
        if (block->GetDevice()) ForEachGuideSection(*block->GetDevice(), visit);
    for (const auto& inner : circuit.GetSubDevices()) ForEachGuideSection(static_cast<VqDevice&>(*inner), visit);
}

/// Without a cache folder there are no states. One that was tidied away with other old temporary files is computed
/// again, and must not keep the other results from being saved.
bool CopyState(const char* from, const char* to) {
    std::error_code fault;
    std::filesystem::copy_file(from, to, std::filesystem::copy_options::overwrite_existing, fault);
    return !fault || SFHandler::getCacheDir().Empty() || (*from && !ktFileExists(from));
}

}  // namespace

VqDeviceNode::VqDeviceNode() : VqDeviceNode(std::make_unique<VqDevice>(), 16, 8) {}

VqDeviceNode::VqDeviceNode(std::unique_ptr<VqDevice> circuit, double sizeZ, double sizeX)
    : gainModels_(std::make_unique<TdtwLorentzModelDBase>()),
      waveguides_(std::make_unique<IntWGList>()),
      calculator_(std::make_unique<TDCalculator>()) {
    waveguides_->SetOwnerNode(this);
    getEventNode().ListenTo(calculator_->GetEventSource(), KTEVT_PROPCHANGED);
    if (ktProjectManager* manager = ktProjectManager::getProjectManager())
        for (const int id : {KTEVT_NODE_RENAMING, KTEVT_NODE_RENAMED, KTEVT_NODE_REMOVING, KTEVT_NODE_PASTED})
            getEventNode().ListenTo(manager->getEventNode(), id);
    circuit->SetDimensions(0.0, sizeZ, -sizeX / 2, sizeX / 2);
    VqDeviceNode::SetDevice(std::move(circuit));
}

VqDeviceNode::~VqDeviceNode() {
    calculator_->SetDevice(nullptr);
    gainModels_->SetDevice(nullptr);
}

VqDevice* VqDeviceNode::GetCircuit() const {
    return static_cast<VqDevice*>(GetDevice());
}

std::unique_ptr<ktDevice> VqDeviceNode::SetDevice(std::unique_ptr<ktDevice> device) {
    auto* circuit = dynamic_cast<VqDevice*>(device.get());
    if (!circuit) {
        CodeError("VqDeviceNode::SetDevice : Not a VqDevice!", __FILE__, __LINE__);
        return device;
    }
    // The windows come last, since they ask the calculator about the circuit as soon as they are drawn.
    circuit->SetParent(this);
    calculator_->SetDevice(circuit);
    gainModels_->SetDevice(circuit);
    circuit->UpdateSigList();
    circuit->UpdateInstList();
    ForEachGuideSection(*circuit, &VqWGSection::RenewNodePaths);  // an undo brings back the old ones
    return ktEditorNode::SetDevice(std::move(device));
}

void VqDeviceNode::OnEvent(ktEvent& event, int datum) {
    ktEditorNode::OnEvent(event, datum);
    const auto forEachSection = [this](auto visit) {
        if (GetCircuit()) ForEachGuideSection(*GetCircuit(), visit);
    };
    switch (event.id) {
        case KTEVT_NODE_RENAMING: forEachSection([](VqWGSection& section) { section.FindNamedNodes(); }); break;
        case KTEVT_NODE_RENAMED:
        case KTEVT_NODE_PASTED: forEachSection(&VqWGSection::RenewNodePaths); break;
        case KTEVT_NODE_REMOVING: {
            // With data2 it is only a question. Another project is closed, and comes back with its waveguides.
            const auto* node = static_cast<const ktProjectNode*>(event.data1);
            if (event.data2 || IsWithin(node) || node->getRootProjectNode() != getRootProjectNode()) break;
            forEachSection([node](VqWGSection& section) {
                section.FindNamedNodes();
                section.ForgetNode(*node);
            });
            break;
        }
        default: break;
    }
}

void VqDeviceNode::OnPublish() {
    ktEditorNode::OnPublish();
    if (PublishesCalculator()) PublishVar("tdcalculator", *calculator_, "TDCalculator of the VqDevice node");
}

bool VqDeviceNode::ReadTB(TextBlock& block) {
    const TDSettings before = calculator_->settings;
    const VqDevice* present = GetCircuit();
    if (ktEditorNode::ReadTB(block) || GetCircuit() != present) return !ktHasFailedBeyondSyntax();
    // The circuit stays, so it keeps its settings and signals too.
    static_cast<TDSettings&>(calculator_->settings) = before;
    GetCircuit()->UpdateSigList();
    GetCircuit()->UpdateInstList();
    return false;
}

// Binary states

void VqDeviceNode::Prepare() {
    gainModels_->LoadState();
    waveguides_->LoadState();
    for (VqDispWGSection* section : GetCircuit()->GetAll<VqDispWGSection>()) section->dispmodel.LoadState();
    ktEditorNode::Prepare();
}

void VqDeviceNode::StoreSFiles(FILE* sideFile) {
    const KTString name = getSFHandlerName(this);
    gainModels_->StoreState();
    gainModels_->stateFiles.StoreSFiles(sideFile, name + kGainModelsSuffix);
    waveguides_->StoreMissingStates();
    waveguides_->GetSFHandler().StoreSFiles(sideFile, name + kWaveguidesSuffix);
    SFHandler dispersion;
    bool copied = true;
    ForEachDispersionState(*GetCircuit(), dispersion,
                           [&](const char* own, const char* stored) { copied = CopyState(own, stored) && copied; });
    if (!copied) dispersion.SetWritten(DispModel::kStateName, false);
    dispersion.StoreSFiles(sideFile, name + kDispersionSuffix);
    ktEditorNode::StoreSFiles(sideFile);
}

void VqDeviceNode::ExtractSFiles(FILE* sideFile) {
    const KTString name = getSFHandlerName(this);
    gainModels_->stateFiles.ExtractSFiles(sideFile, name + kGainModelsSuffix);
    waveguides_->GetSFHandler().ExtractSFiles(sideFile, name + kWaveguidesSuffix);
    SFHandler dispersion;
    dispersion.ExtractSFiles(sideFile, name + kDispersionSuffix);
    ForEachDispersionState(*GetCircuit(), dispersion,
                           [](const char* own, const char* stored) { CopyState(stored, own); });
    ktEditorNode::ExtractSFiles(sideFile);
}

bool VqDeviceNode::Copy() {
    CopiedGainModels() = gainModels_->stateFiles;
    return ktEditorNode::Copy();
}

void VqDeviceNode::OnPaste() {
    gainModels_->stateFiles = CopiedGainModels();
    gainModels_->LoadState();
}
