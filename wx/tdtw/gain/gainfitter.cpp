#include "wx/tdtw/gain/gainfitter.h"

#include <algorithm>
#include <cmath>

#include "common/errors/kterror.h"
#include "common/numbers/constants.h"
#include "common/process/ktrun.h"

namespace {

constexpr double kFitGainPerInverseCm = 1e-4 * LorentzTable::kFitGainUnit;
constexpr int kFewestSamples = 10;
constexpr int kMostSamples = 100000;
/// One more than a model takes, which says so.
constexpr std::size_t kMostDensities = 501;

const char* FaultOfRange(double shortest, double longest, double centre, double range) {
    if (longest - shortest < range)
        return "Free spectral range greater than wavelength range of sample spectra.\nPlease increase zStep.\n";
    if (longest < centre + range / 2)
        return "Free spectral range extends beyond upper wavelength limit of sample spectra.\nPlease increase zStep "
               "and/or reduce central wavelength.\n";
    if (shortest > centre - range / 2)
        return "Free spectral range extends beyond lower wavelength limit of sample spectra.\nPlease increase zStep "
               "and/or increase central wavelength.\n";
    return nullptr;
}

/// Adds `factor` times the difference of a and b.
void AddDifference(LorentzSpectrum& sum, double factor, const LorentzSpectrum& a, const LorentzSpectrum& b) {
    sum.background += factor * (a.background - b.background);
    for (int k = 0; k < kNumLorentzians; ++k)
        for (const auto number : {&Lorentzian::peak, &Lorentzian::width, &Lorentzian::offset})
            sum.terms[k].*number += factor * (a.terms[k].*number - b.terms[k].*number);
}

}  // namespace

void TdtwGainFitter::Clear() {
    spectra_.reset();
    fitDone_ = false;
    onProgress = nullptr;
    onMessage = nullptr;
}

bool TdtwGainFitter::Tell(const KTString& text, bool outcome) const {
    if (onMessage) onMessage(text);
    return outcome;
}

bool TdtwGainFitter::PrepareFit(KTString& message) {
    fitDone_ = false;
    items_.clear();
    if (!spectra_) return Tell(message = "Fitting error:\nNo spectra are loaded.\n", false);
    if (!settings_.Validate(message)) return Tell(message, false);
    if (settings_.numLambdaSamples < kFewestSamples || settings_.numLambdaSamples > kMostSamples)
        return Tell(message = ktFormat("Fitting error:\nNumSamples must lie between %d and %d.\n", kFewestSamples,
                                       kMostSamples),
                    false);

    // An extrapolation rests on the points before it, so those upwards come in rising order and those downwards last.
    std::vector<Item> items = BuildGrid();
    const auto firstAbove =
        std::ranges::find_if(items, [](const Item& item) { return item.method != Method::kExtrapolateDown; });
    std::reverse(std::rotate(items.begin(), firstAbove, items.end()), items.end());

    const auto numFitted = std::ranges::count(items, Method::kFit, &Item::method);
    if (numFitted < settings_.numExtrapPoints)
        return Tell(message = ktFormat("Fitting error:\nNumExtrapPoints too large. For the current StartN, EndN (or "
                                       "ExtrapBeginN) values, the limit is %d.\n",
                                       static_cast<int>(numFitted)),
                    false);
    items_ = std::move(items);
    table_.temperatures = spectra_->temperatures;
    table_.spectra.assign(table_.temperatures.size() * table_.densities.size(), {});
    statistics_.assign(table_.temperatures.size(), {});
    return true;
}

/// The density 0, the measured ones up to endN, and with extrapUp further ones in steps of the last spacing.
std::vector<TdtwGainFitter::Item> TdtwGainFitter::BuildGrid() {
    std::vector<double>& grid = table_.densities = {0};
    std::vector<Item> items{{0, Method::kExtrapolateDown, std::nullopt}};
    const auto add = [&](double density, std::optional<int> measured) {
        const bool upward = !measured || (settings_.extrapUp && density >= settings_.mExtrapUpStartN);
        const Method method = density <= settings_.extrapDownStartN ? Method::kExtrapolateDown
                              : upward                              ? Method::kExtrapolateUp
                                                                    : Method::kFit;
        items.push_back({static_cast<int>(grid.size()), method, measured});
        grid.push_back(density);
    };

    for (int c = 0; c < std::ssize(spectra_->commonN); ++c) {
        const double density = spectra_->commonN[c] * settings_.NScale;
        if (density > settings_.endN) return items;
        if (density > 0) add(density, c);
        if (density == 0) items.front().measured = c;
    }
    if (!settings_.extrapUp || grid.size() < 3) return items;
    const double last = grid.back(), spacing = last - grid[grid.size() - 2];
    for (int i = 1; last + i * spacing <= settings_.endN * (1 + 1e-12) && grid.size() < kMostDensities; ++i)
        add(last + i * spacing, std::nullopt);
    return items;
}

bool TdtwGainFitter::FitAll(KTString& message) {
    RunSignal run;
    Tell("Fitting...\n", true);
    int done = 0;
    for (int t = 0; t < std::ssize(table_.temperatures); ++t) {
        for (const Item& item : items_) {
            if (!FitItem(t, item, message)) return Tell(message = "Fitting error:\n" + message, false);
            if (++done; onProgress) onProgress(done, GetNumItems());
            run.Progress(static_cast<double>(done) / GetNumItems());
            if (error) return Tell(message = error.chars(), false);
        }
    }
    fitDone_ = done > 0;
    return fitDone_;
}

bool TdtwGainFitter::FitItem(int t, const Item& item, KTString& message) {
    LorentzSpectrum& result = table_.At(t, item.n);
    if (item.method != Method::kFit) result = Extrapolate(t, item.n, item.method == Method::kExtrapolateDown ? 1 : -1);
    if (!item.measured) return true;

    const std::optional<Target> target = PrepareTarget(t, *item.measured, message);
    if (!target) return item.method != Method::kFit;
    result.background = target->background;
    if (item.method != Method::kFit && !settings_.extrapAndRefit) return true;

    auto terms = result.terms;
    const FitStart start = item.method == Method::kExtrapolateUp ? FitStart::kFromGivenTerms : FitStart::kFromGuesses;
    const std::optional<double> squares = FitLorentzians(*target, settings_, start, terms, message);
    if (!squares) return item.method != Method::kFit;
    statistics_[t].fitError += *squares;
    for (Lorentzian& term : terms) term.offset += target->centre;
    result.terms = terms;
    return true;
}

std::optional<TdtwGainFitter::Target> TdtwGainFitter::PrepareTarget(int t, int measured, KTString& message) {
    std::vector<double> wavelengths = spectra_->wavelengths, gains = spectra_->gainData[t][measured];
    for (double& lambda : wavelengths) lambda += settings_.lambdaShift;
    for (double& gain : gains) gain *= settings_.gainScale * kFitGainPerInverseCm;
    if (wavelengths.front() <= 0) {
        message = "Wavelength shift too large - minLambda shifted to below zero.\n";
        return std::nullopt;
    }

    const std::optional<int> peak = LastLocalMaximum(gains);
    const bool centresOnPeak = settings_.givePriorityToPeak && peak && gains[*peak] > 0;
    const double centre = centresOnPeak ? wavelengths[*peak] : settings_.lambdaCentre;
    const double range = FreeSpectralRange(centre, settings_.tStep);
    if (const char* fault = FaultOfRange(wavelengths.front(), wavelengths.back(), centre, range)) {
        message = fault;
        return std::nullopt;
    }
    statistics_[t].lamRange = range;

    std::vector<CSplineData> points;
    for (std::size_t l = gains.size(); l-- > 0;)
        points.push_back({NormalisedFrequency(wavelengths[l], centre, settings_.tStep), gains[l]});
    const CSpline spline(points.data(), static_cast<int>(points.size()), "gainSampleSpline", false);

    Target target;
    target.x = EvenlySpaced(-physics::kPi, physics::kPi, settings_.numLambdaSamples);
    for (const double x : target.x) target.gain.push_back(spline.CalcY1(x));
    target.background = std::ranges::max(target.gain);
    for (double& gain : target.gain) gain -= target.background;
    target.centre = NormalisedFrequency(centre, settings_.lambdaCentre, settings_.tStep);
    return target;
}

/// From the neighbour at n + step, with the mean slope of the points that follow it.
LorentzSpectrum TdtwGainFitter::Extrapolate(int t, int n, int step) const {
    const std::vector<double>& grid = table_.densities;
    const int numSlopes = settings_.numExtrapPoints - 1;
    const double distance = grid[n] - grid[n + step];
    LorentzSpectrum spectrum = table_.At(t, n + step);
    for (int j = 1; j <= numSlopes; ++j) {
        const int a = n + j * step, b = a + step;
        AddDifference(spectrum, distance / (grid[a] - grid[b]) / numSlopes, table_.At(t, a), table_.At(t, b));
    }
    return spectrum;
}

void TdtwGainFitter::ReportSummary(KTString& text) const {
    for (int t = 0; t < std::ssize(statistics_); ++t) {
        double transparency = 0;
        for (int n = static_cast<int>(table_.densities.size()); n-- > 0;)
            if (table_.At(t, n).background > 0) transparency = table_.densities[n];
        text += ktFormat("T = %g Celsius\n error    = %g\n N0       = %gx10^18 cm-3\n lamRange = %g µm\n",
                         table_.temperatures[t], statistics_[t].fitError, transparency / 1e18, statistics_[t].lamRange);
    }
}
