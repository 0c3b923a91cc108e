#include "circuit/sections/vqdispwgsection.h"

#include "circuit/document/vqdevice.h"
#include "circuit/sections/sectionlines.h"
#include "circuit/sections/timestep.h"
#include "wx/tdtw/calculator/tdcalculator.h"
#include "wx/tdtw/models/modelblocks.h"

KT_IMPLEMENT_CLASS(VqDispWGSection, VqWGSection)

using namespace section_lines;

VqDispWGSection::VqDispWGSection() {
    wgdef = kByWaveguide;
    dispmodel.SetSection(this);
}

void VqDispWGSection::OnPublish() {
    VqSection::OnPublish();
    PublishModesAndLength();
    PublishWGRef();
    PublishModel("dispmodel", dispmodel, "FIR filter model for dispersive waveguide");
}

std::unique_ptr<DispModel> VqDispWGSection::CopyDispModel() {
    auto copy = std::make_unique<DispModel>();
    copy->CopyFrom(GetNameSpace(), dispmodel);
    copy->SetSection(this);
    return copy;
}

void VqDispWGSection::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    VqWGSection::CopyFrom(source, map);
    dispmodel.CopyFrom(GetNameSpace(), static_cast<const VqDispWGSection&>(source).dispmodel);
}

bool VqDispWGSection::WriteContent(FBuff& out) {
    return VqSection::WriteContent(out) && WriteLines(out, *this, kLength, kModeCounts, kPath) &&
           AppendModelBlock(out, dispmodel);
}

bool VqDispWGSection::ReadContent(TextBlock& in) {
    return VqSection::ReadContent(in) && ReadLine(in, kLength, *this, kPhysical) &&
           ReadLine(in, kModeCounts, *this, kWaveguide) && ReadPath(in, wgnodepath) &&
           ReadModel(in, dispmodel, "DispModel", "dispersion model");
}

std::optional<DispModel::Inputs> VqDispWGSection::GetDispersionInputs() {
    WGuide* guide = FindWaveguide();
    if (!guide) error.set("WG Ref for the dispersive waveguide section \"%s\" could not be found.\n", name_.Chars());
    if (!guide || !CheckFormulas()) return std::nullopt;

    const VqDevice& circuit = *GetCircuit();
    const double timeStep = CalcCircuitTimeStep(circuit);
    if (error) return std::nullopt;
    return DispModel::Inputs{.sectionName = name_,
                             .guide = guide,
                             .cache = circuit.GetIntWGList(),
                             .length = length,
                             .numTEModes = GetNumTEModes(),
                             .numTMModes = GetNumTMModes(),
                             .lambdaCentre = circuit.GetTDCalculator()->settings.lambdacentre,
                             .timeStep = timeStep};
}
