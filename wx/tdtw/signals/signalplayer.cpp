#include "wx/tdtw/signals/signalplayer.h"

#include <algorithm>
#include <cmath>

#include "common/numbers/constants.h"
#include "ktnr/special/widemath.h"

namespace {

/// Of the sum of a signal's widths against the length of its run.
constexpr double kRoundingOfWidths = 1e-9;

/// Where in its piece a shape is asked for its value.
struct Moment {
    double t;
    double width;
    std::optional<double> previousEnd;
};

double Level(const RampShape& ramp, const Moment& now) {
    const double start = ramp.start.value_or(now.previousEnd.value_or(ramp.end));
    return start + (ramp.end - start) * (now.t / now.width);
}

double Level(const SineShape& sine, const Moment& now) {
    const double share = now.t / now.width;
    const double meanFrequency = sine.startFrequency + (sine.endFrequency - sine.startFrequency) * share * share / 3;
    const double cycles = sine.startCycles + now.t * meanFrequency;
    return sine.bias + sine.amplitude * WideSin(physics::kTwoPi * (cycles - std::floor(cycles)));
}

double Level(const BitPatternShape& pattern, const Moment& now) {
    const auto slot = static_cast<std::size_t>(now.t / pattern.clockPeriod);
    const double inSlot = now.t - static_cast<double>(slot) * pattern.clockPeriod;
    const auto level = [&](std::size_t bit) {
        return pattern.bits[bit % pattern.bits.size()] ? pattern.on : pattern.off;
    };
    const auto edge = [&](double from, double to, double since) {
        return pattern.riseTime > 0 && since < pattern.riseTime ? std::lerp(from, to, since / pattern.riseTime) : to;
    };
    if (!pattern.returnsToZero) return edge(level(slot), level(slot + 1), inSlot);
    const double half = pattern.clockPeriod / 2;
    return inSlot <= half ? edge(pattern.off, level(slot), inSlot) : edge(level(slot), pattern.off, inSlot - half);
}

double Level(const ImpulseShape& impulse, const Moment&) {
    return impulse.bias;
}

}  // namespace

SignalPlayer::SignalPlayer(std::vector<SignalPiece> pieces, double riseTime, double endOfRun)
    : pieces_(std::move(pieces)), riseTime_(riseTime), lastRestart_(endOfRun * (1 - kRoundingOfWidths)) {
    for (const SignalPiece& piece : pieces_) period_ += piece.width;
    Restart();
}

void SignalPlayer::Restart() {
    at_ = {};
    at_.output = PieceValue(0);
}

double SignalPlayer::ValueAt(double t) {
    t = std::max(t, 0.0);
    if (t < at_.time) Restart();
    if (t == at_.time) return at_.output;

    const double step = t - at_.time;
    const double impulseArea = AdvanceTo(t);
    double value = PieceValue(t - at_.pieceStart);
    if (impulseArea != 0) value += impulseArea / step;

    if (riseTime_ > 0) value = std::lerp(value, at_.output, WideExp(-step / riseTime_));
    at_.time = t;
    at_.output = value;
    return value;
}

/// Moves on to the piece that holds t, whose end belongs to it. Returns the area of the impulses on the way.
double SignalPlayer::AdvanceTo(double t) {
    double area = SkipWholePeriods(t);
    const double reached = std::min(t, lastRestart_);
    // The bound only matters for widths that vanish beside t.
    for (std::size_t left = 3 * pieces_.size(); left > 0; --left) {
        const double width = pieces_[at_.piece].width;
        if (at_.pieceStart + width >= reached) break;
        area += TakeImpulse(width);
        at_.previousEnd = PieceValue(width);
        at_.pieceStart += width;
        at_.piece = (at_.piece + 1) % pieces_.size();
        at_.impulseFired = false;
    }
    return area + TakeImpulse(t - at_.pieceStart);
}

/// A signal much shorter than the step must not be walked piece by piece.
double SignalPlayer::SkipWholePeriods(double t) {
    if (t - at_.pieceStart < 2 * period_) return 0;
    const double periods = std::floor((t - at_.pieceStart) / period_) - 1;
    at_.pieceStart += periods * period_;
    double area = 0;
    for (const SignalPiece& piece : pieces_) {
        const auto* impulse = std::get_if<ImpulseShape>(&piece.shape);
        if (impulse && impulse->time < piece.width) area += periods * impulse->area;
    }
    return area;
}

double SignalPlayer::TakeImpulse(double localTime) {
    const SignalPiece& piece = pieces_[at_.piece];
    const auto* impulse = std::get_if<ImpulseShape>(&piece.shape);
    if (!impulse || at_.impulseFired || std::min(localTime, piece.width) <= impulse->time) return 0;
    at_.impulseFired = true;
    return impulse->area;
}

double SignalPlayer::PieceValue(double localTime) const {
    const SignalPiece& piece = pieces_[at_.piece];
    const Moment now{std::clamp(localTime, 0.0, piece.width), piece.width, at_.previousEnd};
    return std::visit([&](const auto& shape) { return Level(shape, now); }, piece.shape);
}
