/*
 * Plays signals from short texts and compares them with values worked out by hand: ramps, sines,
 * impulses and bit patterns, the rise-time filter behind them, and the optical field made from a
 * power and a wavelength signal. Fill reads the text, prepare readies it for a run, and getValue
 * is then asked at rising times, because an impulse depends on the step since the last call and
 * the filter on what it had reached by then.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <numeric>

#include "common/files/textblock.h"
#include "common/numbers/constants.h"
#include "support/errors.h"
#include "wx/tdtw/signals/optosignal.h"
#include "wx/tdtw/signals/runrandom.h"
#include "wx/tdtw/signals/signalelements.h"

namespace {

using testing::HasSubstr;

void Fill(TDsignal& signal, const std::string& elements, double riseTime = 0) {
    TextBlock block;
    // The ISOURCE line makes the signal a current source and carries the rise time; with 0 the
    // values come out unfiltered.
    block.LoadBlock(ktFormat("begin <tdsignal(1.0)>\nISOURCE %g\n%s\nend\n", riseTime, elements.c_str()));
    // A failed assertion leaves only Fill; the calling test goes on.
    ASSERT_TRUE(signal.Read(block));
}

/// The values at 0, step, 2 step, ...
std::vector<double> Played(const std::string& elements, double step, int count, int runSeed = 1, double riseTime = 0) {
    TDsignal signal;
    Fill(signal, elements, riseTime);
    RunRandom random(runSeed);
    signal.prepare(random);
    std::vector<double> values;
    for (int i = 0; i < count; ++i) values.push_back(signal.getValue(i * step));
    return values;
}

// Pointwise also fails when the two lengths differ.
auto Near(std::vector<double> expected) {
    return testing::Pointwise(testing::DoubleNear(1e-12), std::move(expected));
}

TEST(Signals, ElementsFollowOneAnotherAndRepeat) {
    // At a joint the ending element counts: the first ramp gives 5 at 2, not 1. A ramp without F1
    // starts from the value before it, so "ramp 1 4" is flat at first but falls from 8 to 4 in the
    // second pass, with 6 halfway. An impulse of area 1 adds 1 / 0.25 = 4 for one step; the one at
    // 0.9 falls between 0.75 and 1.5 and adds 3 / 0.75 to the 7 of the ramp.
    const struct {
        const char* elements;
        double step;
        std::vector<double> values;
    } cases[] = {
        {"ramp 2 1 5", 1, {1, 3, 5, 3, 5}},
        {"ramp 1 4\nramp 2 8", 0.5, {4, 4, 4, 5, 6, 7, 8, 6, 4}},
        {"sine 10 1 2 3 0 90", 0.25, {5, 2, -1, 2, 5}},
        {"impulse 1 0 2 1", 0.25, {2, 6, 2, 2, 2, 6}},
        {"impulse 1 0.9 0 3\nramp 1 7 7", 0.75, {0, 0, 7 + 4, 0}},
    };
    for (const auto& each : cases)
        EXPECT_THAT(Played(each.elements, each.step, std::ssize(each.values)), Near(each.values)) << each.elements;
}

TEST(Signals, AnImpulseDeliversItsAreaOnceInEveryPassWhateverTheStep) {
    for (const double step : {0.013, 0.3, 7.7}) {
        const int steps = 100;
        double area = 0;
        for (double value : Played("impulse 1 0.001 0 2", step, steps + 1)) area += value * step;
        // Steps of 0.013 end at 1.3 and pass the impulses at 0.001 and 1.001, which makes an area
        // of 4. A step of 7.7 spans several passes and must gather the impulses of them all.
        EXPECT_NEAR(area, 2 * std::ceil(steps * step - 0.001), 1e-9) << step;
    }
}

TEST(Signals, AnImpulseKeepsItsAreaBehindTheFilter) {
    for (const double time : {0.0, 3.3}) {
        for (const double step : {0.002, 0.3, 7.7}) {
            // This leaves over 70 rise times after either impulse, so what the filter still holds
            // back is negligible. The width of 1000 keeps a second impulse out.
            const auto count = static_cast<int>(40 / step) + 10;
            const std::vector<double> values = Played(ktFormat("impulse 1000 %g 5 2", time).Str(), step, count, 1, 0.5);
            EXPECT_EQ(values[0], 5);
            // Starting the sum at -5 for each value takes the bias off.
            const double area = std::reduce(values.begin(), values.end(), -5.0 * count) * step;
            EXPECT_NEAR(area, 2, 1e-9) << time << " " << step;
        }
    }
}

TEST(Signals, TheLastStepOfARunReadsTheEndOfASignalThatEndsWithIt) {
    for (const int passes : {1, 7, 10}) {
        TDsignal signal;
        Fill(signal, ktFormat("ramp %.17g 0 60", 1.0 / passes).Str());
        RunRandom random;
        signal.prepare(random, 1);
        constexpr double kStep = 1.01e-3;
        for (int step = 0; step < 990; ++step) {
            const double pass = step * kStep * passes;
            EXPECT_NEAR(signal.getValue(step * kStep), 60 * (pass - std::floor(pass)), 1e-9);
        }
        // This is 1.0004, just past the end of the run at 1. The signal must hold its final 60
        // there instead of beginning another pass near 0.
        EXPECT_NEAR(signal.getValue(990.5 * kStep), 60, 1e-9) << passes;
    }
}

TEST(Signals, AFilterGoesOnWhereAnEarlierRunHasLeftIt) {
    RunRandom random;
    KTString carried;
    for (const char* earlier : {"ramp 1 0 0", "ramp 1 0 0\nramp 9 8 8"}) {  // of two drives that share a name
        TDsignal signal;
        Fill(signal, earlier, 2);
        signal.prepare(random);
        // Each call moves the filter on. The second drive stays at 0 until 1, then relaxes towards
        // 8 for 2, one rise time, and leaves 8 * (1 - 1/e), about 5.06.
        for (const double t : {0, 1, 3}) signal.getValue(t);
        carried += signal.GetCarriedLines();
    }
    const auto later = [&](SourceType type) {
        TDsignal signal;
        Fill(signal, "ramp 1 5 5", 2);
        signal.srctype = type;
        signal.prepare(random);
        signal.GoOnFrom(carried);
        return std::vector{signal.getValue(0), signal.getValue(2)};
    };
    const double kept = std::exp(-1), reached = 8 * (1 - kept);
    // The order of these calls matters: a signal takes the first carried state of its own source
    // type and uses it up. The voltage source finds none and begins at its own 5; the first
    // current source gets the 0, the second the 5.06.
    EXPECT_THAT(later(kVoltageSource), Near({5, 5})) << "no volts from mA";
    EXPECT_THAT(later(kCurrentSource), Near({0, 5 * (1 - kept)}));
    EXPECT_THAT(later(kCurrentSource), Near({reached, 5 + (reached - 5) * kept}));
}

TEST(Signals, AChirpedSineEndsAtItsSecondPeriod) {
    // 1 to 4 cycles a ns, quadratically over 10 ns, make 20 cycles; the last quarter of one lasts 1/16 ns.
    const std::vector<double> values = Played("sine 10 1 0 1 0.25", 1.0 / 16, 161);
    // The integral of 1 + 3 (t/10)^2 from 0 to 10 is 10 + 10 cycles, a whole number, so the sine
    // is back at 0.
    EXPECT_NEAR(values[160], 0, 1e-9);
    EXPECT_NEAR(values[159], -1, 1e-3);
}

TEST(Signals, TheFilterRelaxesWithTheRiseTime) {
    const std::vector<double> values = Played("ramp 1 0 0\nramp 9 1 1", 0.25, 13, 1, 2);
    // Sample 12 is at 3, one rise time after the step at 1.
    EXPECT_NEAR(values[12], 1 - std::exp(-1), 1e-12);
}

TEST(Signals, APatternFollowsItsOwnSeedOrElseThatOfTheRun) {
    const auto bits = [](int seed, int runSeed) {
        return Played(ktFormat("nrz 64 1 0 0 1 %d", seed).Str(), 1, 64, runSeed);
    };
    EXPECT_EQ(bits(5, 1), bits(5, 2));
    EXPECT_NE(bits(5, 1), bits(6, 1));
    // A seed of 0 leaves the choice to the seed of the run.
    EXPECT_EQ(bits(0, 1), bits(0, 1));
    EXPECT_NE(bits(0, 1), bits(0, 2));

    TDsignal seeded;
    Fill(seeded, "nrz 1.2 0.1 0 0 1 5");
    RunRandom used(3), untouched(3);
    seeded.prepare(used);
    // Equal next numbers show that a pattern with its own seed draws nothing from the run.
    EXPECT_EQ(used.Next(), untouched.Next());
    // In doubles 1.2 / 0.1 is 11.999999999999998; cutting that off would lose the twelfth bit.
    EXPECT_EQ(std::get<BitPatternShape>(seeded.GetElement(1)->prepare(used)->shape).bits.size(), 12);
}

TEST(Signals, BitsRiseLinearlyAndReturnToZeroOnlyInRZ) {
    const std::vector<double> nrz = Played("nrz 32 1 0.25 2 6 7", 0.125, 256),
                              rz = Played("rz 32 1 0.25 2 6 7", 0.125, 256);
    for (int slot = 0; slot < 32; ++slot) {
        const int at = 8 * slot;
        // A slot has eight samples and a rise takes two, so nrz is halfway at sample 1 and has its
        // next level by sample 7. For a bit of 6, rz runs 2 4 6 6 6 4 2 2.
        const double bit = nrz[at], next = nrz[at + 7], half = (2 + bit) / 2;
        EXPECT_EQ(nrz[at + 1], (bit + next) / 2);
        EXPECT_THAT(std::vector(&rz[at], &rz[at] + 8), Near({2, half, bit, bit, bit, half, 2, 2}));
    }
    // Without both levels in the pattern, the loop would also hold for a flat line.
    EXPECT_THAT(nrz, testing::IsSupersetOf({2, 6}));
}

TEST(Signals, OneThatCannotBePlayedIsRefused) {
    const std::pair<const char*, const char*> cases[] = {
        {"", "no signal elements"},        {"ramp 1 1\nramp 0 1", "Tw<=0 in signal element"},
        {"sine 1 0 0 1", "Tp<=0 in sine"}, {"sine 1 1 0 1 -1", "Tp2<0"},
        {"nrz 0.5 1 0 0 1", "too short"},  {"rz 1e9 1e-9 0 0 1", "too many bits"},
        {"rz 1 1 -1 0 1", "Tr was <0"},    {"impulse 1 -1 0 1", "Ti<0"},
    };
    for (const auto& [elements, message] : cases) {
        // With a count of 0 the signal is read and prepared but not played, and since Fill asserts
        // the reading, the refusal has to come from prepare.
        Played(elements, 1, 0);
        EXPECT_THAT(TakeError(), HasSubstr(message));
    }
}

TEST(Signals, AWidthThatVanishesBesideTheStepDoesNotHang) {
    // One step spans 1e199 passes, and adding 1e-200 to 0.1 changes nothing, so walking pass by
    // pass would never arrive.
    EXPECT_THAT(Played("ramp 1e-200 3 3", 0.1, 3), Near({3, 3, 3}));
}

TEST(OptoSignals, TurnTheFieldByTheFrequencyOfTheirWavelength) {
    for (const int offset : {1, 20, -20}) {
        OptoSignal source;
        Fill(source.powerSignal, "ramp 1 4 4\nramp 1 -1 -1");
        Fill(source.lambdaSignal, ktFormat("ramp 2 %d %d", offset, offset).Str());
        source.lambda0 = 1.55;
        RunRandom random;
        source.prepare(random);
        source.GetFieldAmplitude(0);

        // Metres per second over nanometres give GHz, and times ns give cycles. So short a time
        // keeps an offset of 20 nm to about a quarter turn, where std::arg does not wrap.
        const double time = 1e-4, gigahertz = physics::kLightSpeed / (1550 + offset) - physics::kLightSpeed / 1550;
        const std::complex<double> field = source.GetFieldAmplitude(time);
        EXPECT_NEAR(std::norm(field), 4e-3, 1e-15);
        EXPECT_NEAR(std::arg(field), physics::kTwoPi * gigahertz * time, 1e-11) << offset;
        // Asking again for the same time must not turn the phase further.
        EXPECT_EQ(source.GetFieldAmplitude(time), field);
        EXPECT_EQ(source.GetFieldAmplitude(1.5), 0.0) << "a negative power";
    }
}

}  // namespace
