// How the gain models of a node see its circuit.

#include <algorithm>

#include "circuit/blocks/vqbbdevice.h"
#include "circuit/blocks/vqbbref.h"
#include "circuit/document/vqdevicenode.h"
#include "circuit/sections/timestep.h"
#include "circuit/sections/vqmodulators.h"
#include "common/materials/materbase.h"
#include "wx/tdtw/calculator/tdcalculator.h"
#include "wx/tdtw/gain/lorentzmodeldbase.h"
#include "wx/wglib/guides/rwguide.h"

namespace {

/// Appends the waveguides of the sections with an active region, also inside building blocks, each once.
/// False, with the reason in `error`, when such a section has none.
bool CollectActiveGuides(const VqDevice& circuit, std::vector<WGuide*>& guides) {
    for (const VqElement* element : circuit.GetAll<VqElement>()) {
        if (const auto* reference = dynamic_cast<const VqBBRef*>(element); reference && reference->GetDevice()) {
            if (!CollectActiveGuides(*reference->GetDevice(), guides)) return false;
        } else if (element->IsActive() && !dynamic_cast<const VqSimpleModulator*>(element)) {
            auto* guide = dynamic_cast<RWGuide*>(static_cast<const VqWGSection*>(element)->FindLhsWaveguide());
            if (!guide) {
                error.set("No RWG assigned to active waveguide \"%s\"\n", element->GetName().Chars());
                return false;
            }
            if (std::ranges::find(guides, guide) == guides.end()) guides.push_back(guide);
        }
    }
    return true;
}

class CircuitOfGainModels : public GainModelCircuit {
public:
    explicit CircuitOfGainModels(VqDevice& circuit) : circuit_(circuit) {}

    ktNameSpace* GetNameSpace() override { return circuit_.GetNameSpace(); }
    KTString GetName() override { return circuit_.GetCircuitNode()->getName(); }
    double GetTimeStep() override { return CalcCircuitTimeStep(circuit_); }
    double GetLambdaCentre() override { return circuit_.GetTDCalculator()->settings.lambdacentre; }

    std::vector<const Materbase*> GetActiveDatabases() override {
        std::vector<WGuide*> guides;
        if (!CollectActiveGuides(circuit_, guides)) return {};
        std::vector<const Materbase*> databases;
        for (const WGuide* guide : guides) {
            if (!guide->materbase) continue;
            guide->materbase->Refresh();
            databases.push_back(guide->materbase);
        }
        return databases;
    }

    void OnGainModelsChanged(bool keepResults) override {
        bool& keepsResults = circuit_.GetTDCalculator()->keepPanelState;
        const bool before = std::exchange(keepsResults, keepResults);
        circuit_.NotifyPropChanged();
        keepsResults = before;
    }

private:
    VqDevice& circuit_;
};

}  // namespace

void TdtwLorentzModelDBase::SetDevice(VqDevice* circuit) {
    SetCircuit(circuit ? std::make_unique<CircuitOfGainModels>(*circuit) : nullptr);
}
