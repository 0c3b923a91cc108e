#include "wx/tdtw/device/clwgsection.h"

#include <cmath>

#include "common/parameters/ktnamedvariable.h"
#include "wx/tdtw/device/refuse.h"
#include "wx/tdtw/filters/dispmodel.h"
#include "wx/wglib/guides/wguide.h"
#include "wx/wglib/modes/wgevlist.h"

bool XSection::PrepareSubModels() {
    return csModel.Check() && eaModel.Prepare() && smModel.Prepare() && thermModel.Check() && !error;
}

void CLWGSection::GetSizeOf(const XSection& crossSection, double& width, double& height) const {
    width = height = 1;
    if (hasWG && crossSection.wg) crossSection.wg->GetSize(width, height);
}

double CLWGSection::GetWidth() const {
    double width, height;
    GetLHSSize(width, height);
    return width;
}

double CLWGSection::GetHeight() const {
    double width, height;
    GetLHSSize(width, height);
    return height;
}

void CLWGSection::SetZ(double z) {
    if (zVar) zVar->SetValue(z);
}

bool CLWGSection::BuildDispersionFilters(double dt, double lambda) {
    if (!dispModel) return TD_REFUSE("Dispersive section \"%s\" has no dispersion model.\n", name.Chars());
    return dispModel->BuildFilters(dispFIR, dt, lambda);
}

bool CLWGSection::Prepare() {
    if (!hasWG) {
        wgRef.wg = nullptr;
        return true;
    }
    if (!wgRef.wg)
        return TD_REFUSE(
            "Failed to find WG Reference \"%s\" for section \"%s\"\nCopy a waveguide, and paste its reference into the "
            "section.\n",
            wgRef.wgPath.Chars(), name.Chars());
    return CheckModeCounts();
}

bool CLWGSection::CheckModeCounts() const {
    if (numModes <= 0)
        return TD_REFUSE("Must have at least 1 mode in section \"%s\", check numTEModes/numTMModes.\n", name.Chars());
    if (numTEModes < 0 || numTMModes < 0)
        return TD_REFUSE("numTEModes and/or numTMModes < 0 in section \"%s\".\n", name.Chars());
    return true;
}

bool CLWGSection::CheckHasModes(const XSection& crossSection, const char* side) const {
    return crossSection.wg->evlist->CountActiveEV() > 0 ||
           TD_REFUSE("No modes found in the %swaveguide of section \"%s\".\n", side, name.Chars());
}

bool CLWGSection::CheckCrossSection() {
    if (!wgRef.PrepareSubModels()) return TD_REFUSE("in section \"%s\"\n", name.Chars());
    if (!hasWG) return true;
    if (!CheckHasModes(wgRef, "")) return false;

    const int shape = wgRef.wg->GetKind();
    if (shape == WGuide::kRectangular) return true;
    if (kind == kSimpleModulatorSection)
        return TD_REFUSE("Simple modulator-detectors only support RWG cross-sections for now.\n");
    return shape == WGuide::kFibre ||
           TD_REFUSE("Waveguide sections only support RWG and FWG cross-sections for now.\n");
}

bool CLWGSection::CheckLength() const {
    return GetLength() > 0 || TD_REFUSE("length of section \"%s\" was <= 0.\n", name.Chars());
}

bool CLWGSection::CheckParameters(const XSection& crossSection) const {
    if (!CheckLength()) return false;
    if (!sponBetaAuto && !(sponBetaNA >= 0)) return TD_REFUSE("sponBetaNA was < 0 for section \"%s\".\n", name.Chars());
    if (!IsActive()) return true;
    if (crossSection.ncellW < 1) return TD_REFUSE("ncellW was < 1 in section \"%s\".\n", name.Chars());
    return hasWG || TD_REFUSE("WGSection with crossSectionDef set to effIndex can only propagate in passive regime.\n");
}

bool CLWGSection::Validate() {
    return CheckCrossSection() && CheckParameters(wgRef);
}

bool CLSimpleModulator::Validate() {
    return CheckCrossSection() && CheckLength() &&
           (resistance >= 0 || TD_REFUSE("Resistance of simple modulator-detector \"%s\" was < 0.\n", name.Chars()));
}

bool CLMZISection::Validate() {
    return CLWGSection::Validate() &&
           (GetArmLength(2) > 0 || TD_REFUSE("length of arm 2 of MZI section \"%s\" was <= 0.\n", name.Chars()));
}

bool CLYJunction::Validate() {
    if (!CLWGSection::Validate()) return false;
    return (couplingEff >= 0 && couplingEff <= 1) ||
           TD_REFUSE("Coupling coefficient [dB] in Y junction must be negative\nin section \"%s\"\n", name.Chars());
}

CLWGCross::Amplitudes CLWGCross::MakeAmplitudes(double reflection, double coupling) {
    const double reflected = std::sqrt(reflection), passed = std::sqrt(1 - reflection);
    const std::complex<double> straight = std::sqrt(1 - coupling), aside(0, std::sqrt(coupling));
    return {reflected * straight, reflected * aside, passed * straight, passed * aside};
}

bool CLWGCross::Validate() {
    return CheckCrossSection() &&
           (armLength > 0 || TD_REFUSE("armLength of waveguide cross \"%s\" was <= 0.\n", name.Chars()));
}
