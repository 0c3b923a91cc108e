/*
 * Fits a laser's curve of power against current by non-linear least squares. CollectData picks the
 * readings of two instruments within the current limits and hands them to PrepareData, which
 * averages them into the points held in currents_ and powers_, in rising order of a sweep. Fit
 * then guesses starting parameters from these points, lets NL2SOL improve them through the
 * Residuals and Jacobian callbacks, and stores parameters, status and error in the object. Points
 * must be prepared before Fit, and a pending `error` makes Fit return without touching anything.
 */
#include "wx/tdtw/analysis/lifit.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numeric>

#include "common/commands/ktcommand.h"
#include "common/commands/valuelimits.h"
#include "common/errors/kterror.h"
#include "common/numbers/constants.h"
#include "common/numbers/ktnumeric.h"
#include "common/process/ktprocess.h"
#include "common/text/ascii.h"
#include "ktnr/fitting/nl2sol.h"
#include "wx/tdtw/instruments/driveinstruments.h"
#include "wx/tdtw/instruments/portinstruments.h"

namespace {

constexpr int kUsualEvaluations = 10;
/// So many of the highest points give the first guess of the slope.
constexpr std::size_t kPointsForSlope = 8;

/// The solver's places of the parameters, from 1.
enum Parameter { kThreshold = 1, kWidth, kEfficiency, kSaturation, kParameterCount = kSaturation };

/// Runs from 0 to pi/2 while the current above threshold goes from half the width to one and a half.
double TurnOnAngle(double excess, double width) {
    return physics::kPi / 2 * (excess / width - 0.5);
}

// The solver's callbacks. `points` holds the n currents, then the n powers.

void Residuals(int n, int, double* x, int&, double* residuals, int*, double* points, NL2UserFunction) {
    // The solver's arrays count from 1 and `points` from 0, hence residuals[i + 1] beside
    // points[i]. A positive residual means that the model lies above the reading.
    for (int i = 0; i < n; ++i)
        residuals[i + 1] = LIModel(points[i], x[kThreshold], x[kWidth], x[kEfficiency], x[kSaturation]) - points[n + i];
}

// Gives the derivatives of LIModel, one row for each point and one column for each parameter, both
// counted from 1. The branches must test the same limits as LIModel, or the solver gets slopes
// that belong to another part of the curve.
void Jacobian(int n, int, double* x, int&, double** jacobian, int*, double* points, NL2UserFunction) {
    const double width = x[kWidth], efficiency = x[kEfficiency];
    for (int i = 0; i < n; ++i) {
        double* slope = jacobian[i + 1];
        // Clears the row first, because no branch sets all the columns: the line does not depend
        // on the width, the turn-on not on the saturation, and below the turn-on nothing has an
        // effect. The unary plus turns the enumerator into an int count.
        std::fill_n(slope + 1, +kParameterCount, 0.0);
        const double excess = points[i] - x[kThreshold];
        if (excess >= 1.5 * width) {
            // The excess falls as the threshold rises, so this is the slope of the line over the
            // current with its sign reversed.
            slope[kThreshold] = 2 * x[kSaturation] * excess - efficiency;
            slope[kEfficiency] = excess;
            slope[kSaturation] = -excess * excess;
        } else if (excess > 0.5 * width) {
            const double angle = TurnOnAngle(excess, width);
            const double onset = 1 - std::cos(angle);
            // The current also acts through the turn-on angle, and this is that share of the
            // slope: the derivative of the cosine term times pi / (2 * width). The threshold
            // column takes it with a minus sign, and the width column scales it by excess / width,
            // since a wider turn-on lowers the angle.
            const double throughAngle = efficiency * excess * std::sin(angle) * physics::kPi / (2 * width);
            slope[kThreshold] = -efficiency * onset - throughAngle;
            slope[kWidth] = -throughAngle * excess / width;
            slope[kEfficiency] = onset * excess;
        }
    }
}

LIFit::Status StatusOf(int solverStatus) {
    if (nl2::HasConverged(solverStatus)) return LIFit::Status::converged;
    switch (solverStatus) {
        case nl2::kSingularConvergence: return LIFit::Status::singularConvergence;
        case nl2::kFalseConvergence: return LIFit::Status::falseConvergence;
        case nl2::kOutOfEvaluations:
        case nl2::kOutOfIterations: return LIFit::Status::overrun;
        // A solver status with no counterpart here ends as none, which has the same empty text as
        // a fit that has not run.
        default: return LIFit::Status::none;
    }
}

template <class Number>
double Mean(std::span<const Number> values) {
    // The start value 0.0 makes the sum run in double even for float readings. The span must not
    // be empty, as 0 / 0 would give NaN.
    return std::accumulate(values.begin(), values.end(), 0.0) / static_cast<double>(values.size());
}

// `none` is both the fallback and the variable that receives the number, so a blank text returns
// the fallback unchanged. A text that cannot be read sets `error`, which the caller has to check
// before it uses the result.
double LimitOr(const KTString& text, double none) {
    if (!Trimmed(text).empty() && !ktStringToNumber(text, none)) error.set("\"%s\" is not a number.\n", text.Chars());
    return none;
}

bool IsOfDrive(const Instrument* instrument, DrvNodeInstrument::Quantity quantity) {
    // The cast of a null pointer gives null, so a missing instrument counts as not of the drive.
    const auto* drive = dynamic_cast<const DrvNodeInstrument*>(instrument);
    return drive && drive->VorI == quantity;
}

/// Also a current density or a pump's power, but not the voltage, which follows its drive's current in the list.
bool StandsForCurrent(const Instrument* instrument) {
    return instrument && !IsOfDrive(instrument, DrvNodeInstrument::kVoltage);
}

/// Also the current of a photodiode.
bool StandsForPower(const Instrument* instrument) {
    return dynamic_cast<const FacetPInstrument*>(instrument) || IsOfDrive(instrument, DrvNodeInstrument::kCurrent);
}

void AskForInstrument(const char* quantity, const RunList<Instrument>& instruments) {
    // Builds a list such as ": 1 name, 2 name", whose numbers are the positions that currinstidx
    // and powrinstidx expect.
    KTString choices;
    for (int i = 1; i <= instruments.size(); ++i)
        choices += ktFormat("%s %d %s", i == 1 ? ":" : ",", i, instruments[i]->getValueName().Chars());
    error.set("Please choose an instrument for %s%s", quantity, choices.Chars());
}

/// Without the first, which is the state before the run.
std::span<const float> Readings(const Instrument& instrument) {
    const std::span<const float> values = instrument.GetValues();
    // An empty span is returned as it is, because subspan(1) needs at least one element. Current
    // and power both lose their first entry, so equal indices still belong together.
    return values.empty() ? values : values.subspan(1);
}

}  // namespace

// With threshold 10, width 2, efficiency 0.5 and no saturation, a current of 11 gives 0, since the
// excess of 1 is not above half the width. At 12 the angle is pi/4 and the power 0.293 * 0.5 * 2 =
// 0.293; at 14 the line gives 0.5 * 4 = 2. A width of 0 or less never reaches the middle branch,
// so TurnOnAngle does not divide by 0 here.
double LIModel(double current, double threshold, double width, double efficiency, double saturation) {
    const double excess = current - threshold;
    if (excess >= 1.5 * width) return (efficiency - saturation * excess) * excess;
    if (excess > 0.5 * width) return (1 - std::cos(TurnOnAngle(excess, width))) * efficiency * excess;
    return 0;
}

void LIFit::SetInstrumentList(const RunList<Instrument>& instruments) {
    // Points taken from another list are dropped, while setting the same list again keeps points
    // and status. Lists are told apart by address, and only the pointer is kept.
    if (instruments_ != &instruments) Reset();
    instruments_ = &instruments;
}

// The fitted parameters stay as they are; PrepareData is what sets them to 0.
void LIFit::Reset() {
    currents_.clear();
    powers_.clear();
    status_ = Status::none;
}

void LIFit::ChooseDefaultInstruments(int currentOrdinal, int powerOrdinal) {
    int currents = 0, powers = 0;
    for (int position = 1; instruments_ && position <= instruments_->size(); ++position) {
        const auto* drive = dynamic_cast<const DrvNodeInstrument*>((*instruments_)[position]);
        const auto* facet = dynamic_cast<const FacetPInstrument*>((*instruments_)[position]);
        // The counter goes up only for an instrument of the right kind, so the ordinal counts
        // within that kind while the stored position counts the whole list. An ordinal beyond the
        // last match leaves the earlier choice in place.
        if (drive && drive->VorI == DrvNodeInstrument::kCurrent && ++currents == currentOrdinal) currinstidx = position;
        if (facet && facet->dirn == kLeavingField && ++powers == powerOrdinal) powrinstidx = position;
    }
}

void LIFit::CollectData() {
    if (!instruments_) return CodeError("LIFit::CollectData : no instrument list", __FILE__, __LINE__);
    const Instrument* currentInstrument = (*instruments_)[currinstidx];
    const Instrument* powerInstrument = (*instruments_)[powrinstidx];
    // A null entry fails these checks too, and the user then gets the numbered choices instead.
    if (!StandsForCurrent(currentInstrument)) return AskForInstrument("current", *instruments_);
    if (!StandsForPower(powerInstrument)) return AskForInstrument("optical power", *instruments_);

    const std::span<const float> powers = Readings(*powerInstrument);
    std::span<const float> currents = Readings(*currentInstrument);
    // Reading i of one instrument is paired with reading i of the other, so the surplus of a
    // longer current list has no partner and is cut off.
    currents = currents.first(std::min(currents.size(), powers.size()));
    if (currents.empty()) {
        // Preparing nothing clears the points and results of an earlier collection, so they cannot
        // pass for those of the present choice.
        PrepareData({}, {});
        return error.set("The chosen instruments have no readings to fit");
    }

    // In a sweep, the currents out of range stand at the two ends.
    constexpr double kNoLimit = std::numeric_limits<double>::max();
    const double lowest = LimitOr(imin, -kNoLimit), highest = LimitOr(imax, kNoLimit);
    if (error) return;
    const std::size_t below = std::ranges::count_if(currents, [&](double current) { return current < lowest; });
    const std::size_t above = std::ranges::count_if(currents, [&](double current) { return current > highest; });
    // If the lower limit exceeds the upper, each reading is out of range on at least one side and
    // some on both. For 1 to 10 with limits 8 and 3, below and above are 7 each, and 14 >= 10 ends
    // here. The test also keeps the unsigned count below from wrapping around.
    if (below + above >= currents.size()) {
        PrepareData({}, {});
        return error.set("Start and endpoint indices are incorrect");
    }
    // A falling sweep begins with its highest currents, so those above the limit are the ones to
    // skip. For 5, 4, 3, 2, 1 with limits 2 and 4, one is above and one below, which leaves three
    // readings from index 1: 4, 3, 2.
    const std::size_t first = currents.back() < currents.front() ? above : below;
    const std::size_t count = currents.size() - below - above;
    PrepareData(currents.subspan(first, count), powers.subspan(first, count));
}

// `powers` must hold at least as many readings as `currents`, since both are cut at the same
// places.
void LIFit::PrepareData(std::span<const float> currents, std::span<const float> powers) {
    Reset();
    // The results are cleared before the early return, so a failed or empty collection shows zeros
    // and not the last fit.
    rmsErr = ith = epsSat = idelay = dqe = 0;
    if (error || currents.empty()) return;

    const std::size_t available = currents.size();
    const bool reduce = npointsfit > 0 && static_cast<std::size_t>(npointsfit) < available;
    // Rounding makes the number of points approximate: 1000 readings for 300 points give groups of
    // 3 and thus 333 points. The ratio is above 1 when reducing, so a group is never empty. An
    // npointsfit of 0 or less keeps each reading as a point.
    const std::size_t group = reduce ? std::lround(static_cast<double>(available) / npointsfit) : 1;
    const bool falling = currents.back() < currents.front();
    for (std::size_t taken = 0; taken + group <= available; taken += group) {
        // Groups of a falling sweep are taken from the back, which puts the points in rising
        // order. In either direction the readings left over from an incomplete group are those at
        // the high end of the sweep, and they are dropped.
        const std::size_t first = falling ? available - taken - group : taken;
        currents_.push_back(Mean(currents.subspan(first, group)));
        powers_.push_back(Mean(powers.subspan(first, group)));
    }
    // A different limit has to be set after the points are prepared and before Fit.
    maxiter = kUsualEvaluations;
}

/// The threshold lies where the curve is farthest from the straight line between the origin and its upper end.
void LIFit::GuessParameters() {
    // The points must be in rising order, as the last ones are taken for the upper end. For
    // currents 0 to 100 in steps of 1, threshold 10 and slope 0.5, the top eight average 96.5 and
    // 43.25. The chord's slope is then 0.448, the largest distance lies at 10, and the efficiency
    // becomes 43.25 / 86.5 = 0.5.
    const std::size_t top = std::min(kPointsForSlope, currents_.size());
    const double topCurrent = Mean(GetCurrents().last(top)), topPower = Mean(GetPowers().last(top));
    const double chordSlope = topCurrent != 0 ? topPower / topCurrent : 0;
    const auto distance = [&](std::size_t i) { return std::abs(currents_[i] * chordSlope - powers_[i]); };
    std::size_t farthest = 0;
    for (std::size_t i = 1; i < currents_.size(); ++i) {
        if (distance(i) > distance(farthest)) farthest = i;
    }
    ith = currents_[farthest];
    idelay = 0.1 * ith;
    // If the farthest point coincides with the mean of the top points, the difference is 0 and the
    // chord's slope serves instead.
    dqe = topCurrent != ith ? topPower / (topCurrent - ith) : chordSlope;
    epsSat = 0;
}

void LIFit::Fit() {
    if (error || currents_.empty()) return;
    const int count = static_cast<int>(currents_.size());
    if (count < kParameterCount)
        return error.set("The fit needs at least %d points, but has %d", kParameterCount, count);
    // Each run starts from the points alone, so calling Fit again does not continue from the last
    // parameters.
    GuessParameters();

    std::vector<int> control(NL2IntCount(kParameterCount));
    std::vector<double> work(NL2RealCount(count, kParameterCount));
    // The defaults fill both arrays, so the settings below must come after this call or they would
    // be overwritten.
    DFAULT(control.data(), work.data());
    control[nl2::kEvaluationLimit] = maxiter;
    control[nl2::kCovarianceKind] = control[nl2::kPrintCovariance] = control[nl2::kPrintSwitch] = 0;

    // Joins both halves in the layout that the callbacks read, with power i at points[n + i]. It
    // is a copy, since the solver takes a pointer to non-const data.
    std::vector<double> points = currents_;
    points.insert(points.end(), powers_.begin(), powers_.end());
    // Element 0 is only padding for the count from 1, and the order must follow the enum
    // Parameter.
    std::array<double, kParameterCount + 1> x{0, ith, idelay, dqe, epsSat};
    {
        // The braces end the keeper's life right after the solver, so the error sum below runs
        // outside it.
        const FPFlagsKeeper trialSteps;
        NL2SOL(count, kParameterCount, x.data(), Residuals, Jacobian, control.data(), work.data(), nullptr,
               points.data(), nullptr);
    }
    ith = x[kThreshold];
    idelay = x[kWidth];
    dqe = x[kEfficiency];
    epsSat = x[kSaturation];
    status_ = StatusOf(control[nl2::kStatus]);

    double squares = 0;
    // FitPower reads the members, so they must have been stored before this sum. The error refers
    // to the averaged points, not to the single readings.
    for (int i = 0; i < count; ++i) squares += std::pow(FitPower(currents_[i]) - powers_[i], 2);
    rmsErr = std::sqrt(squares / count);
}

const char* LIFit::GetStatusText() const {
    switch (status_) {
        case Status::none: return "";
        case Status::converged: return "Converged";
        case Status::singularConvergence: return "Singular convergence";
        case Status::falseConvergence: return "False convergence";
        case Status::overrun: return "Overrun";
    }
    return "";
}

void LIFit::OnPublish() {
    KTObject::OnPublish();
    // Status is an enum, so its text is put into a string member that can be published, and is
    // refreshed at each call.
    publishedStatus_ = GetStatusText();
    PublishVar("ith", ith, "threshold current [mA]", kReadOnly);
    PublishVar("epsSat", epsSat, "saturation [mW/mA^2]", kReadOnly);
    PublishVar("idelay", idelay, "turn-on delay [mA]", kReadOnly);
    PublishVar("dqe", dqe, "differential quantum efficiency at Ith [W/A]", kReadOnly);
    PublishVar("rmsErr", rmsErr, "fitting error [mW]", kReadOnly);
    PublishVar("fitpowerval", fitpowerval_, "result of FitPower func [mW]", kReadOnly);
    PublishVar("currinstidx", currinstidx, "place of the current instrument in the list of TDTW Results");
    PublishVar("powrinstidx", powrinstidx, "place of the facet-power instrument in that list");
    PublishVar("imin", imin, "min current to fit [mA]");
    PublishVar("imax", imax, "max current to fit [mA]");
    PublishVar("npointsfit", npointsfit, "num of points to fit");
    ktPublishInRange(*this, "maxiter", maxiter, ktNotNegative, "maximum num of iterations");
    PublishVar("statusmsg", publishedStatus_, "fitting status", kReadOnly);
    // Collecting comes first because it replaces the points. If it fails, `error` is set and Fit
    // returns at once.
    PublishFunction(
        "runfit",
        [this] {
            CollectData();
            Fit();
        },
        "start the fit routine");
    PublishFunction(
        "fitpower", [this](double current) { fitpowerval_ = FitPower(current); },
        "(I [mA]) - calc fit power at I, return in FitPowerVal");
}
