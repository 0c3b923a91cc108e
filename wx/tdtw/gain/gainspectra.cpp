#include "wx/tdtw/gain/gainspectra.h"

#include <algorithm>

#include "common/numbers/ktnumeric.h"
#include "common/text/ascii.h"
#include "common/text/numbertext.h"
#include "ktnr/functions/ktspline.h"
#include "wx/tdtw/gain/lorentzian.h"
#include "wx/tdtw/gain/lorentztable.h"

namespace {

/// The words of a text, without its comments.
class Words {
public:
    explicit Words(std::string_view text) : rest_(text) {}

    std::string_view Next() {
        while ((rest_ = WithoutLeadingSpace(rest_)).starts_with("//"))
            rest_.remove_prefix(std::min(rest_.find('\n'), rest_.size()));
        std::size_t length = 0;
        while (length < rest_.size() && !IsAsciiSpace(rest_[length]) && rest_.substr(length, 2) != "//") ++length;
        return std::exchange(rest_, rest_.substr(length)).substr(0, length);
    }
    bool Read(double& value) {
        const std::string_view word = Next();
        const auto number = ScanDecimal(word);
        if (number) value = number->value;
        return number && number->length == word.size();
    }
    bool Read(int& value) {
        double number = 0;
        return Read(number) && (value = ktTruncateToInt(number)) == number;
    }
    /// Grows with what is really there, whatever the count claims.
    bool Read(std::vector<double>& values, long count) {
        for (double value = 0; std::ssize(values) < count && Read(value);) values.push_back(value);
        return std::ssize(values) == count;
    }

private:
    std::string_view rest_;
};

struct Header {
    int numLambda = 0, numT = 0, polarisation = 0;
    double minLambda = 0, maxLambda = 0, minT = 0, maxT = 0;
};

struct Isotherm {
    std::vector<double> densities;
    std::vector<double> gains;  // by [wavelength][density]
};

// Each reader gives the fault, or null.

const char* ReadHeader(Words& words, Header& h) {
    int major = 0, minor = 0;
    if (ktScan(std::string(words.Next()).c_str(), "<negainspectrum(%d,%d)>", &major, &minor) != 2)
        return "Invalid signature in gain spectra file - signature format should be <negainspectrum(#,#)>\n";
    if (!(words.Read(h.numLambda) && words.Read(h.minLambda) && words.Read(h.maxLambda) && words.Read(h.numT) &&
          words.Read(h.minT) && words.Read(h.maxT) && words.Read(h.polarisation)))
        return "Invalid gain spectra parameter format: expected 7 parameters at start of spectra datablock.\n";
    if (std::min({h.numLambda, h.numT, h.polarisation}) < 1 || std::min({h.minLambda, h.maxLambda, h.minT, h.maxT}) < 0)
        return "Invalid gain spectra parameters: all 7 parameters at start of gain spectra datablock must be "
               "positive.\n";
    if (h.maxLambda < h.minLambda || h.maxT < h.minT)
        return "Invalid gain spectra parameters: wavelength and/or temperature ranges incorrectly specified.\n";
    if (h.numT != 1 && h.minT == h.maxT)
        return "Invalid gain spectra parameters: number of temperatures not equal to one, yet min and max temperatures "
               "are identical.\n";
    if (h.polarisation != kGainTE && h.polarisation != kGainTM)
        return "Invalid gain spectra parameters: polarisation flag must be set to 1 (TE) or 2 (TM).\n";
    if (h.numLambda < 2) return "Invalid gain spectra parameters: a spectrum needs at least two wavelengths.\n";
    return nullptr;
}

const char* ReadIsotherm(Words& words, int numLambda, Isotherm& isotherm) {
    int numN = 0;
    if (!words.Read(numN) || numN < 1) return "Invalid gain spectra data: number of carrier densities is less < 1.\n";
    const bool complete = words.Read(isotherm.densities, numN);
    if (!std::ranges::is_sorted(isotherm.densities))
        return "Invalid gain spectra data format: carrier densities not listed in ascending order,\nor number of "
               "listed carrier densities does not match stated number.\n";
    if (!complete)
        return "Invalid gain spectra data format: number of listed carrier densities did not match number specified "
               "at start of datablock.\n";
    if (numN < 2 || std::ranges::adjacent_find(isotherm.densities) != isotherm.densities.end())
        return "Invalid gain spectra data: each temperature needs at least two carrier densities, and none twice.\n";
    if (!words.Read(isotherm.gains, static_cast<long>(numN) * numLambda))
        return "Invalid gain spectra data format: number of gain values listed did not match number expected from "
               "parameters specified at start of datablock.\n";
    return nullptr;
}

/// By [density][wavelength].
std::vector<std::vector<double>> GainsAt(const std::vector<double>& densities, const Isotherm& isotherm) {
    std::vector<std::vector<double>> gains(densities.size());
    std::vector<CSplineData> points(isotherm.densities.size());
    for (std::size_t row = 0; row < isotherm.gains.size(); row += points.size()) {
        for (std::size_t i = 0; i < points.size(); ++i) points[i] = {isotherm.densities[i], isotherm.gains[row + i]};
        const CSpline spline(points.data(), static_cast<int>(points.size()), "gainSampleSpline", false);
        for (std::size_t k = 0; k < densities.size(); ++k) gains[k].push_back(spline.CalcY1(densities[k]));
    }
    return gains;
}

void ResampleSpectra(const std::vector<Isotherm>& isotherms, GainSpectra& spectra) {
    spectra.Nlow = isotherms.front().densities.front();
    spectra.Nhigh = isotherms.front().densities.back();
    for (const Isotherm& isotherm : isotherms) {
        spectra.Nlow = std::max(spectra.Nlow, isotherm.densities.front());
        spectra.Nhigh = std::min(spectra.Nhigh, isotherm.densities.back());
    }
    for (const double density : isotherms[isotherms.size() / 2].densities)
        if (density >= spectra.Nlow && density <= spectra.Nhigh) spectra.commonN.push_back(density);
    for (const Isotherm& isotherm : isotherms) spectra.gainData.push_back(GainsAt(spectra.commonN, isotherm));
}

}  // namespace

std::optional<GainSpectra> GainSpectra::Parse(std::string_view tokens, KTString& message) {
    Words words(tokens);
    Header header;
    std::vector<Isotherm> isotherms;
    const char* fault = ReadHeader(words, header);
    while (!fault && std::ssize(isotherms) < header.numT)
        fault = ReadIsotherm(words, header.numLambda, isotherms.emplace_back());
    if (fault) {
        message = fault;
        return std::nullopt;
    }

    GainSpectra spectra;
    spectra.polarisation = header.polarisation;
    spectra.wavelengths = EvenlySpaced(header.minLambda, header.maxLambda, header.numLambda);
    spectra.temperatures = EvenlySpaced(header.minT, header.maxT, header.numT);
    ResampleSpectra(isotherms, spectra);
    return spectra;
}
