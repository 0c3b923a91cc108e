#include "common/materials/materb.h"

#include <algorithm>
#include <cmath>

#include "common/errors/kterror.h"
#include "common/text/utf8.h"

namespace {

double MechanicalConstant(double value, const char* description, const KTString& material) {
    if (value == MaterB::kNotSet) error.append("No %s set in material \"%s\"", description, material.Chars());
    return value;
}

}  // namespace

MaterB::MaterB(const char* materialName) : name(Utf8Prefix(TextView(materialName), kLongestName)) {
    MaterB::Init();
}

void MaterB::Init() {
    MaterialDefinition::operator=({});
    thermalExpansion = poissonRatio = youngsModulus = kNotSet;
    kind = kPlainMaterial;

    rixFn = &MaterB::polyRIX;
    lossFn = &MaterB::polyALPHA;
    epsFn = &MaterB::PolyPermittivity;
    muFn = &MaterB::PolyPermeability;
    egFn = &MaterB::UndefinedEg;
    ngFn = &MaterB::NgroupFromRIX;
    chi2Fn = &MaterB::UndefinedChi2;
    chi3Fn = &MaterB::UndefinedChi3;
    ddifFn = &MaterB::LinearDdif;
}

void MaterB::Copy(const MaterB& base) {
    MaterialDefinition::operator=(base);
}

bool MaterB::useEpsilonFn() const {
    return epsFn == &MaterB::epsDebye || epsFn == &MaterB::epsDrudeLorentz;
}

bool MaterB::HasPolynomialIndex() const {
    return rixFn == &MaterB::polyRIX || rixFn == &MaterB::FuncXYRIX;
}

bool MaterB::HasPoleIndex() const {
    return rixFn == &MaterB::anal1RIX || rixFn == &MaterB::anal2RIX;
}

void MaterB::EOCoefs(CouplingTable& out) const {
    for (int i = 1; i <= 6; ++i) std::copy_n(&eoCoef[i][1], 3, &out[i][1]);
}

void MaterB::PhotoElasticTensor(CouplingTable& out) const {
    for (int i = 1; i <= 6; ++i) std::copy_n(&photoElastic[i][1], 3, &out[i][1]);
}

double MaterB::alpha(double mx, double my, double lambda, double T, int pol) const {
    const double weight = pol == kMaterialTE ? 2 - eyFraction : pol == kMaterialTM ? eyFraction : 1;
    return weight * Run(lossFn, mx, my, lambda, T).xx.GetValue();
}

DStensor MaterB::alphaani(double mx, double my, double lambda, double T) const {
    DStensor loss = Run(lossFn, mx, my, lambda, T);
    if (anisoLoss) {
        loss.xx *= 2 - eyFraction;
        loss.yy *= eyFraction;
    }
    return loss;
}

double MaterB::Gainz(double N, double lambda, double, int pol) const {
    return Gain(N, lambda, pol, true);
}

double MaterB::Gaint(double N, double lambda, double, int pol) const {
    return Gain(N, lambda, pol, false);
}

double MaterB::Gain(double N, double lambda, int pol, bool perLength) const {
    const bool te = pol == kMaterialTE;
    if ((!te && pol != kMaterialTM) || (te ? gainPerLengthTE : gainPerLengthTM) != perLength) {
        error.append("%s_xxx expected in material\n", perLength ? "GAINL" : "GAINT");
        return 0;
    }
    const double N0 = te ? gainN0TE : gainN0TM;
    const double slope = te ? gainSlopeTE : gainSlopeTM;
    const int order = te ? gainOrderTE : gainOrderTM;
    const double peakGain = order != 0 ? poly(N, order, te ? gainPolyTE : gainPolyTM)
                            : N > N0   ? slope * N0 * std::log(N / N0)
                                       : slope * (N - N0);

    const int corrections = te ? gainLambdaCountTE : gainLambdaCountTM;
    if (corrections == 0) return peakGain;
    const double detuning = lambda / lambdaRef - 1;
    return peakGain - slope * detuning * poly(detuning, corrections - 1, te ? gainLambdaPolyTE : gainLambdaPolyTM);
}

double MaterB::ThExp(double, double) const {
    return MechanicalConstant(thermalExpansion, "Termal Expantion Coeff.", name);
}

double MaterB::PR(double, double) const {
    return MechanicalConstant(poissonRatio, "Poisson Ratio", name);
}

double MaterB::YM(double, double) const {
    return MechanicalConstant(youngsModulus, "Youngs Modulus", name);
}

void MaterB::eo_dnr(DStensor& change, const DStensor& n, double Ex, double Ey, double Ez) const {
    for (int i : {1, 2}) {
        const double index = n[i];
        change[i] = -0.5 * index * index * index * (eoCoef[i][1] * Ex + eoCoef[i][2] * Ey + eoCoef[i][3] * Ez);
    }
}

void MaterB::str_dnr(DStensor& change, const DStensor& n, double sx, double sy, double sz) const {
    const double p11 = photoElastic[1][1];
    const double p12 = photoElastic[1][2];
    if (p11 == 0 && p12 == 0) {
        change.xx = change.yy = 0.0;
        return;
    }
    const double nu = PR(0, 0);
    const double index = n.xx;
    const double scale = index * index * index / (2 * YM(0, 0));
    const double along = scale * (p11 - 2 * nu * p12);
    const double across = scale * (p12 * (1 - nu) - p11 * nu);
    change.xx = -along * sx - (sy + sz) * across;
    change.yy = -along * sy - (sx + sz) * across;
}
