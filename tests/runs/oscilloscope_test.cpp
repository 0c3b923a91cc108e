#include <gmock/gmock.h>

#include <cmath>
#include <functional>
#include <numbers>

#include "support/errors.h"
#include "wx/tdtw/analysis/oscopeanalyser.h"
#include "wx/tdtw/calculator/tdsettings.h"
#include "wx/tdtw/signals/signalelements.h"

namespace {

class Oscilloscope : public testing::Test {
protected:
    Oscilloscope() {
        settings.trigger = kManualPeriod;
        settings.period = 1;
    }

    /// Readings 0.01 ns apart, from column 1 on.
    void Record(int count, const std::function<double(int column)>& power) {
        values.clear();
        for (int column = 1; column <= count; ++column) values.push_back(static_cast<float>(power(column)));
    }
    void RecordPulses() {
        Record(2000, [](int column) { return column % 100 >= 30 && column % 100 < 70 ? 10 : 0; });
    }
    std::optional<OScopeAnalyser> Analyse() { return OScopeAnalyser::Analyse({values, 1, 0.01}, settings, run); }

    std::vector<float> values;
    OScopeSettings settings;
    TDist run;
    CapturedLines lines;
};

TEST_F(Oscilloscope, RectangularPulsesMeasureTheSameAtEveryPhaseShift) {
    RecordPulses();
    for (int hundredths = 0; hundredths <= 100; ++hundredths) {
        settings.phaseShift = hundredths / 100.0;
        SCOPED_TRACE(settings.phaseShift);
        const OScopeAnalyser analysis = Analyse().value();
        EXPECT_NEAR(analysis.GetHistogram(kPulseWidth).GetMean(), 400, 1e-6);
        EXPECT_NEAR(analysis.GetHistogram(kPulseWidth).GetRms(), 0, 1e-6);
        EXPECT_NEAR(analysis.GetHistogram(kPulseEnergy).GetMean(), 4000, 1e-6);
        EXPECT_EQ(analysis.GetHistogram(kPeakPower).GetBins().back(), 20);
        EXPECT_NEAR(analysis.GetHistogram(kTurnOnTime).GetMean(), (295 + 10 * hundredths) % 1000, 1e-6);
    }
}

TEST_F(Oscilloscope, AReadingOnTheSwitchLevelIsOn) {
    RecordPulses();
    settings.switchLevel = "10";
    EXPECT_NEAR(Analyse()->GetHistogram(kPulseWidth).GetMean(), 390, 1e-6);
}

TEST_F(Oscilloscope, AWindowThatBeginsWithinAPulseKeepsTheLevelsApart) {
    Record(2000, [](int column) { return column % 100 < 40 ? 10 : 2; });
    settings.startTime = "3.1";
    const OScopeAnalyser analysis = Analyse().value();
    EXPECT_EQ(analysis.GetSwitchLevel(), 6);
    EXPECT_EQ(analysis.GetHistogram(kOffLevel).GetMean(), 2);
    EXPECT_EQ(analysis.GetHistogram(kOnLevel).GetMean(), 10);
    EXPECT_EQ(analysis.GetHistogram(kPulseWidth).GetNumSamples(), 16);
    // A period has 0.4 ns of 10 mW and 0.6 ns of 2 mW; one reading at its end does not count.
    EXPECT_NEAR(analysis.GetHistogram(kPulseEnergy).GetMean(), 5200 - 20, 1e-6);
}

TEST_F(Oscilloscope, ThePeakOfARingingPulseIsItsOvershoot) {
    constexpr double kPulse[] = {0, 20, 12, 15, 13, 14, 0, 0, 0, 0};
    Record(200, [&](int column) { return kPulse[column % 10]; });
    settings.period = 0.1;
    settings.switchLevel = "5";
    EXPECT_EQ(Analyse()->GetHistogram(kPeakPower).GetMean(), 20);
}

TEST_F(Oscilloscope, FindsTheClockInTheTrace) {
    settings.trigger = kTriggerOnTrace;
    Record(2000, [](int column) { return 5 + std::sin(2 * std::numbers::pi * column / 37.3); });
    ASSERT_TRUE(Analyse());
    EXPECT_NEAR(settings.period, 0.373, 1e-5);

    const std::string bits = "0101100101101000";
    Record(1999, [&](int column) { return bits[column / 25 % bits.size()] == '1' ? 8 : 1; });
    ASSERT_TRUE(Analyse());
    EXPECT_NEAR(settings.period, 0.25, 1e-9);
}

TEST_F(Oscilloscope, TheChosenDriveGivesTheClock) {
    RecordPulses();
    TDsignal drives[2];
    for (double width = 3; TDsignal & drive : drives) {
        drive.InsertElement(std::make_unique<TDramp>()).tw = width--;
        run.signals.append(&drive);
    }
    settings.trigger = kFirstDriveTrigger + 1;
    EXPECT_EQ(Analyse()->GetDisplayPeriod(), 2);

    for (double bit = 0.25; TDsignal & drive : drives) {
        static_cast<TDnrz&>(drive.InsertElement(std::make_unique<TDnrz>())).tp = bit;
        bit *= 2;
    }
    const OScopeAnalyser analysis = Analyse().value();
    EXPECT_EQ(settings.period, 0.5);
    EXPECT_EQ(analysis.GetDisplayPeriod(), 1);
    EXPECT_DOUBLE_EQ(analysis.GetSwitchLevel(), 4);
}

TEST_F(Oscilloscope, AnEyeLaysAllPeriodsOverEachOther) {
    RecordPulses();
    const OScopeAnalyser analysis = Analyse().value();
    const std::vector<unsigned char> hits =
        FillHitGrid(analysis.GetTrace(), analysis.GetDisplayOrigin(), analysis.GetDisplayPeriod(),
                    analysis.GetPlotRange({}, settings).value(), 101, 2);
    // Shifted by half a period, the pulse lies over the two edges.
    for (int column = 1; column < 100; ++column) {
        const bool on = column < 20 || column >= 80;
        EXPECT_EQ(hits[column], on) << column;
        EXPECT_EQ(hits[101 + column], !on) << column;
    }
}

TEST_F(Oscilloscope, SaysWhyItCannotAnalyseOrPlot) {
    const struct {
        std::function<void()> spoil;
        const char* message;
    } cases[] = {
        {[&] { settings.startTime = "30"; }, "No data to analyse!"},
        {[&] { settings.endTime = "-1e300"; }, "No data to analyse!"},
        {[&] { values.clear(); }, "No data to analyse!"},
        {[&] { Record(100, [](int) { return 0.1; }); }, "no peak or no trough"},
        {[&] { settings.trigger = kTriggerOnTrace, settings.endTime = "1"; }, "Failed to sync!"},
        {[&] { settings.period = 0; }, "Clock period was zero"},
        {[&] { settings.switchLevel = "0"; }, "switchLevel unknown!"},
        {[&] { settings.numBins = 1; }, "numBins was 1!"},
        {[&] { settings.numBins = 2'000'000'000; }, "numBins was"},
        {[&] { settings.endTime = "1.9"; }, "No histogram data to plot!"},
        {[&] { settings.xMin = settings.xMax = "3"; }, "Scale error!"},
    };
    const OScopeSettings sound = settings;
    for (const auto& [spoil, message] : cases) {
        settings = sound;
        RecordPulses();
        spoil();
        const std::optional<OScopeAnalyser> analysis = Analyse();
        EXPECT_FALSE(analysis && analysis->GetPlotRange(kPulseWidth, settings)) << message;
        EXPECT_THAT(TakeError(), testing::HasSubstr(message));
    }
}

}  // namespace
