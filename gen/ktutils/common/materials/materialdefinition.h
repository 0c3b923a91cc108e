#pragma once

// What a material file says about one material. Wavelengths are in um, temperatures in degrees Celsius, energies in
// eV, losses per um and carrier densities per um^3.

#include <memory>
#include <vector>

#include "common/materials/matfunction2d.h"
#include "common/parameters/tensors.h"
#include "common/text/ktstring.h"
#include "ktnr/functions/userdeffunction.h"

class MaterB;
template <class T>
class KTExpressionT;

inline constexpr int kMaxMaterialCoefficients = 10;
/// Losses are given per cm and held per um.
inline constexpr double kMicronsPerCm = 1e4;

/// Without coefficients it is not defined and gives 0.
struct MaterialPolynomial {
    double operator()(double x) const { return count == 0 ? 0 : poly(x, count - 1, coef); }

    double coef[kMaxMaterialCoefficients] = {};
    int count = 0;
};

/// A formula in x, y, lambda and T. It is compiled when first evaluated; failures go to `error`.
class MaterialExpression {
public:
    MaterialExpression();
    MaterialExpression(const MaterialExpression& other);
    MaterialExpression& operator=(const MaterialExpression& other);
    ~MaterialExpression();

    void SetText(const KTString& text);
    /// 0 without a text.
    double operator()(double mx, double my, double lambda, double T) const;

private:
    std::unique_ptr<KTExpressionT<double>> expression_;
};

/// The permittivity or the permeability. Frequencies are in 1e12 rad/s.
struct MaterialResponse {
    enum class Kind { none, varying, constant, debye, drudeLorentz };
    struct Pole {
        double strength = 0;
        double tau = 0;  ///< Debye's relaxation time
        double gamma = 0;
        double omega = 0;
    };

    Kind kind = Kind::none;
    MaterialPolynomial polyX, polyL, polyT;
    MaterialExpression expression;
    double infinity = 1;  ///< the value at infinite frequency
    double drudeGamma = 0;
    double drudePlasma = 0;
    std::vector<Pole> poles;
};

/// The bits of mxFlags and myFlags.
enum CompositionFlag : int { kCompositionInUse = 1, kCompositionHasRange = 2 };

/// The items that a material takes over from the one it inherits from.
struct MaterialDefinition {
    // A model takes (mx, my, lambda, T); those of band gap and diffusion may take a carrier density for lambda.
    template <class Result>
    using Model = Result (MaterB::*)(double, double, double, double) const;
    using ScalarModel = Model<double>;
    using TensorModel = Model<const DStensor&>;
    using ComplexModel = Model<const CStensor&>;

    /// Indexed from 1.
    using CouplingTable = double[7][4];

    MaterialDefinition();

    double temperature = 25;
    double lambdaRef = 0;
    double tRef = 25;
    double thermalConductivity = 0;
    double rho = 0;
    double lef = 0;  ///< linewidth enhancement factor

    // Composition
    double mxDefault = 0, mxMin = 0, mxMax = 0;
    double myDefault = 0, myMin = 0, myMax = 0;
    int mxFlags = 0, myFlags = 0;
    KTString mxName, myName;
    int bandgapInput = 0;  ///< Not 0: mx is the band-gap wavelength.

    // Refractive index. Arrays of three hold xx, yy and zz.
    MaterialPolynomial rixPolyX[3], rixPolyL, rixPolyT, ngPolyL;
    MaterialExpression rixExpr, ngExpr;
    MatFunction2D rixFuncXY{"RIX_FUNCXY", "mxFrac", "myFrac"};
    const CSpline* metalTable = nullptr;
    bool anisoIndex = false, anisoPolyX = false;
    double dn[3] = {};
    DStensor nDC;
    int crystalCut = -1;  ///< A CrystalCut, or -1.

    // Loss
    MaterialPolynomial lossPolyX, lossPolyL, lossPolyT;
    MaterialExpression lossExpr;
    MatFunction2D lossFuncXY{"MATLOSS_FUNCXY", "mxFrac", "myFrac"};
    bool anisoLoss = false;
    double da[3] = {};
    double eyFraction = 1;

    MaterialResponse permittivity, permeability;

    // Fields, stress and non-linearity
    CouplingTable eoCoef = {};  ///< um/V
    double photoElastic[7][7] = {};
    double chi2 = 0, chi3 = 0;

    // Carriers
    double bandGap = 0;
    double recombRad[3] = {}, recombNonRad[3] = {};
    double recombTotal[3] = {};  ///< Their sum; 0 as long as there is no non-radiative part.
    double diffA = 0, diffB = 0;
    MatFunction2D diffFuncXY{"DIFFUSE_FUNCXY", "mxFrac", "myFrac"};
    UserDefFunction diffPolyT, diffPolyN;  ///< Defined when prepared.

    // Gain. The order 0 selects the logarithmic law; the wavelength corrections are for derived classes to fill.
    double gainN0TE = 0, gainN0TM = 0;
    double gainSlopeTE = 0, gainSlopeTM = 0;
    int gainPerLengthTE = 0, gainPerLengthTM = 0;
    int gainOrderTE = 0, gainOrderTM = 0;
    double gainPolyTE[kMaxMaterialCoefficients] = {}, gainPolyTM[kMaxMaterialCoefficients] = {};
    int gainLambdaCountTE = 0, gainLambdaCountTM = 0;
    double gainLambdaPolyTE[kMaxMaterialCoefficients] = {}, gainLambdaPolyTM[kMaxMaterialCoefficients] = {};
    double gainEps = 0, tEps = 0;

    // The model chosen for each quantity. A derived class casts its own: static_cast<ScalarModel>(&Derived::Model).
    TensorModel rixFn = nullptr, lossFn = nullptr;
    ComplexModel epsFn = nullptr, muFn = nullptr;
    ScalarModel egFn = nullptr, ngFn = nullptr, chi2Fn = nullptr, chi3Fn = nullptr, ddifFn = nullptr;
};
