// The keywords that a laser material adds to a material file.

#include <algorithm>
#include <cmath>
#include <span>

#include "common/errors/kterror.h"
#include "common/materials/keywordarguments.h"
#include "common/text/taketext.h"
#include "ktnr/special/nearestmath.h"
#include "wx/tdtw/materials/mater.h"

namespace {

constexpr double kPerCubicMicronPerCm3 = 1e-12;
constexpr double kSquareMicronsPerCm2 = 1e8;
constexpr double kPerPsPerHz = 1e-12;
constexpr int kMaxShiftCoefficients = 9;

/// A keyword that ends in _TE or _TM sets that polarisation alone.
struct Polarisations {
    bool te = true;
    bool tm = true;
};

Polarisations TakePolarisations(KTString& keyword) {
    const Polarisations set{!keyword.View().ends_with("_TM"), !keyword.View().ends_with("_TE")};
    if (!set.te || !set.tm) keyword.Remove(keyword.Length() - 3);
    return set;
}

}  // namespace

/// Reads the arguments of one keyword.
class Mater::LaserKeywordReader {
public:
    LaserKeywordReader(Mater& material, const char* keyword, FILE* file)
        : m_(material), keyword_(keyword), file_(file) {}

    /// False when the keyword is left to MaterB.
    bool Read() { return ReadCommon(Upcase(keyword_)) || ReadPolarised(Upcase(keyword_)); }

private:
    bool ReadCommon(const KTString& word);
    bool ReadPolarised(KTString word);

    void ReadPeakFunction(bool perLength);
    void ReadPeakPolynomial();
    void ReadWavelengthPolynomial();
    void ReadImportName();
    void ReadIndexShift();
    void ReadNoisePolynomial(CarrierLaw& law);
    /// The type word stands in `line`, the definition in the lines behind it.
    void ReadFunction(MatFunction2D& function, const std::string& line);

    bool ReadNumbers(std::span<double> numbers);
    double ReadOneNumber();
    std::string ReadLine();
    void ReportTooFew(std::size_t expected) const;
    void ForChosenLaws(auto action) {
        if (chosen_.te) action(m_.gainTE);
        if (chosen_.tm) action(m_.gainTM);
    }
    /// Reads a function once, for the polarisations chosen.
    void ReadChosenFunctions(auto functionOf, const std::string& line) {
        MatFunction2D& first = functionOf(chosen_.te ? m_.gainTE : m_.gainTM);
        ReadFunction(first, line);
        if (chosen_.te && chosen_.tm) functionOf(m_.gainTM) = first;
    }

    Mater& m_;
    const char* keyword_;
    FILE* file_;
    Polarisations chosen_;
};

bool Mater::ReadDef(const char* keyword, FILE* file) {
    return LaserKeywordReader(*this, keyword, file).Read() ? !error : MaterB::ReadDef(keyword, file);
}

bool Mater::LaserKeywordReader::ReadCommon(const KTString& word) {
    if (word == "NSPON") {
        m_.nsp = ReadOneNumber();
    } else if (word == "DOSCB") {
        m_.Nc = ReadOneNumber() * kPerCubicMicronPerCm3;
    } else if (word == "DOSVB") {
        m_.Nv = ReadOneNumber() * kPerCubicMicronPerCm3;
    } else if (word == "RIXNESHIFT_POLYN") {
        ReadIndexShift();
    } else if (word == "EGAP_FUNCXY") {
        ReadFunction(m_.egapFuncXY, ReadLine());
        m_.egFn = static_cast<ScalarModel>(&Mater::FuncXYEg);
    } else if (word == "EGAP_POLYT") {
        m_.egapPolyT.ReadDefLine(ReadLine().c_str());
    } else if (word == "EGAP_POLYN") {
        m_.egapPolyN.ReadDefLine(ReadLine().c_str());
    } else if (word == "NOISE_LAMFUNC") {
        ReadNoisePolynomial(m_.noiseLambda);
    } else if (word == "NOISE_WIDTHFUNC") {
        ReadNoisePolynomial(m_.noiseWidth);
    } else if (word == "NOISELAMPK_FUNCNT") {
        ReadFunction(m_.noiseLambda.function, ReadLine());
    } else if (word == "NOISEWIDTH_FUNCNT") {
        ReadFunction(m_.noiseWidth.function, ReadLine());
    } else {
        return false;
    }
    return true;
}

bool Mater::LaserKeywordReader::ReadPolarised(KTString word) {
    chosen_ = TakePolarisations(word);
    if (word == "GAIN_LAMFUNC") {
        ReadPeakPolynomial();
    } else if (word == "GAIN_POLYL") {
        ReadWavelengthPolynomial();
    } else if (word == "GAINT_FUNCNT" || word == "GAINL_FUNCNT") {
        ReadPeakFunction(word == "GAINL_FUNCNT");
    } else if (word == "GAIN_LAMNT") {
        ReadChosenFunctions(
            [](GainSpectrumLaw & law) -> auto& { return law.peakLambda.function; }, ReadLine());
    } else if (word == "GAIN_CURVNT") {
        ReadChosenFunctions(
            [](GainSpectrumLaw & law) -> auto& { return law.curvFunc; }, ReadLine());
    } else if (word == "IMPORT_GAIN_SPECTRA") {
        ReadImportName();
    } else {
        // These laws of MaterB replace a function given earlier, or inherited, which would otherwise hide them.
        if (word == "GAIN_LOGN" || word == "GAINL_LOGN" || word == "GAIN_POLYN" || word == "GAINL_POLYN")
            ForChosenLaws([](GainSpectrumLaw& law) { law.gainPeakFunc.SetUndefined(); });
        return false;
    }
    return true;
}

/// No a TYPE, then the function
void Mater::LaserKeywordReader::ReadPeakFunction(bool perLength) {
    const std::string line = ReadLine();
    std::string_view rest = line;
    const auto N0 = TakeNumber(rest);
    const auto slope = TakeNumber(rest);
    if (!N0 || !slope || Trimmed(rest).empty()) return ReportTooFew(3);

    // A slope per time needs no conversion: cm^3/s equals um^3/ps.
    const auto constants =
        std::tuple(*N0 * kPerCubicMicronPerCm3, *slope * (perLength ? kSquareMicronsPerCm2 : 1), perLength);
    if (chosen_.te) std::tie(m_.gainN0TE, m_.gainSlopeTE, m_.gainPerLengthTE) = constants;
    if (chosen_.tm) std::tie(m_.gainN0TM, m_.gainSlopeTM, m_.gainPerLengthTM) = constants;

    ReadChosenFunctions(
        [](GainSpectrumLaw & law) -> auto& { return law.gainPeakFunc; }, std::string(rest));
    if (error) return;
    ForChosenLaws([&](GainSpectrumLaw& law) {
        law.gainPeakFunc.Rescale(perLength ? 1 / kMicronsPerCm : kPerPsPerHz);
        law.gainPeakFunc.Prepare();
    });
}

/// k c0 c1 c2 c3 c4
void Mater::LaserKeywordReader::ReadPeakPolynomial() {
    std::array<double, 6> numbers;
    if (!ReadNumbers(numbers)) return;
    ForChosenLaws([&](GainSpectrumLaw& law) {
        law.curvCoef = numbers[0];
        std::ranges::copy(std::span(numbers).subspan(1), law.peakLambda.c.begin());
        law.curvFunc.SetUndefined();
        law.peakLambda.function.SetUndefined();
    });
}

/// n p1 .. pn
void Mater::LaserKeywordReader::ReadWavelengthPolynomial() {
    if (m_.lambdaRef == 0)
        return error.set("Must define LAMBDA_REF before GAIN_POLYL_%s (GAIN_POLYL) in material \"%s\"",
                         chosen_.te ? "TE" : "TM", m_.name.Chars());
    const double count = ReadOneNumber();
    if (error) return;
    if (count < 0 || count > kMaxMaterialCoefficients)
        return error.set("%s takes 0 to %d coefficients in material \"%s\"", keyword_, kMaxMaterialCoefficients,
                         m_.name.Chars());
    std::vector<double> coefficients(static_cast<int>(count));
    if (!ReadNumbers(coefficients)) return;
    if (chosen_.te) {
        m_.gainLambdaCountTE = static_cast<int>(count);
        std::ranges::copy(coefficients, m_.gainLambdaPolyTE);
    }
    if (chosen_.tm) {
        m_.gainLambdaCountTM = static_cast<int>(count);
        std::ranges::copy(coefficients, m_.gainLambdaPolyTM);
    }
}

/// Without an ending the keyword means TE alone.
void Mater::LaserKeywordReader::ReadImportName() {
    const std::string line = ReadLine();
    std::string_view rest = line;
    const std::string_view name = TakeWord(rest);
    if (name.empty() || name.starts_with("//"))
        return error.set("IMPORT_GAIN_SPECTRA_xx must be followed by the name of a datablock or file");
    GainSpectrumLaw& law = chosen_.te ? m_.gainTE : m_.gainTM;
    law.import = true;
    law.spectraName = name;
}

/// N0 n c1 .. cn, for densities per cm^3
void Mater::LaserKeywordReader::ReadIndexShift() {
    std::array<double, 2> head;
    if (!ReadNumbers(head)) return;
    const auto [N0, count] = head;
    std::vector<double> coefficients(static_cast<int>(std::clamp<double>(count, 0, kMaxShiftCoefficients)));
    if (!ReadNumbers(coefficients)) return;
    if (count > kMaxShiftCoefficients) ReadLine();

    for (std::size_t k = 1; k <= coefficients.size(); ++k) coefficients[k - 1] /= NearestPow(kPerCubicMicronPerCm3, k);
    m_.nShiftN0 = N0 * kPerCubicMicronPerCm3;
    m_.nShiftCoef = std::move(coefficients);
}

void Mater::LaserKeywordReader::ReadNoisePolynomial(CarrierLaw& law) {
    if (ReadNumbers(law.c)) law.function.SetUndefined();
}

void Mater::LaserKeywordReader::ReadFunction(MatFunction2D& function, const std::string& line) {
    const int type = MatFunction2D::DecideFuncType(line.c_str());
    if (type < 0) return error.set("Expected POLY2D or SPLINE2D\n");
    function.LoadMatFunc(file_, type, keyword_, m_.name);
}

bool Mater::LaserKeywordReader::ReadNumbers(std::span<double> numbers) {
    for (double& number : numbers) {
        const std::optional<double> read = ReadNumber(file_);
        if (!read) {
            ReportTooFew(numbers.size());
            return false;
        }
        number = *read;
    }
    return true;
}

double Mater::LaserKeywordReader::ReadOneNumber() {
    double number = 0;
    ReadNumbers({&number, 1});
    return number;
}

/// The database's reader must then not skip another line.
std::string Mater::LaserKeywordReader::ReadLine() {
    m_.skipRestOfLine = false;
    return ReadRestOfLine(file_);
}

void Mater::LaserKeywordReader::ReportTooFew(std::size_t expected) const {
    error.set("Expected %zu parameters reading param %s in material \"%s\"", expected, keyword_, m_.name.Chars());
}
