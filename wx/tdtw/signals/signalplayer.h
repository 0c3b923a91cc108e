#pragma once

// A drive signal as a run sees it: plain numbers, fixed at preparation. Times are in ns.

#include <cstddef>
#include <limits>
#include <optional>
#include <variant>
#include <vector>

struct RampShape {
    std::optional<double> start;  ///< none: where the element before ended
    double end;
};

/// Its frequency moves quadratically in time from the first to the second.
struct SineShape {
    double bias, amplitude;
    double startFrequency, endFrequency;  ///< 1/ns
    double startCycles;
};

struct BitPatternShape {
    bool returnsToZero;
    double clockPeriod, riseTime;
    double off, on;
    std::vector<bool> bits;
};

/// Delivers its area within the first step after `time`.
struct ImpulseShape {
    double time;
    double bias, area;
};

/// One element of a signal.
struct SignalPiece {
    double width;
    std::variant<RampShape, SineShape, BitPatternShape, ImpulseShape> shape;
};

/// Plays pieces end to end, over and over, through a first-order filter. A copy plays the same bits.
class SignalPlayer {
public:
    SignalPlayer() = default;
    /// All widths must be above 0. The last step of a run may lie a little behind its end: there a signal that ends
    /// with the run does not start over.
    SignalPlayer(std::vector<SignalPiece> pieces, double riseTime,
                 double endOfRun = std::numeric_limits<double>::infinity());

    bool IsEmpty() const { return pieces_.empty(); }
    /// Expects growing times. The same time gives the same value; an earlier one starts again from 0.
    double ValueAt(double t);
    /// Where the filter stands; null without one. At first it is at the signal's first value.
    double* GetFilterOutput() { return riseTime_ > 0 ? &at_.output : nullptr; }

private:
    struct Position {
        std::size_t piece = 0;
        double pieceStart = 0;
        std::optional<double> previousEnd;  ///< the value at which the piece before ended
        bool impulseFired = false;
        double time = 0;
        double output = 0;
    };

    void Restart();
    double AdvanceTo(double t);
    double SkipWholePeriods(double t);
    double TakeImpulse(double localTime);
    double PieceValue(double localTime) const;

    std::vector<SignalPiece> pieces_;
    double riseTime_ = 0;
    double period_ = 0;
    double lastRestart_ = 0;  ///< no piece begins later
    Position at_;
};
