// From an empty project to the curves of a ring and of two lasers, by the statements that a user would write. What the
// lasers are compared with comes from examples/laser_theory.py.

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <numeric>

#include "common/numbers/constants.h"
#include "support/scriptedcircuit.h"
#include "wx/tdtw/analysis/spectrumanalyser.h"

namespace {

class Roads : public testing::Test, public ScriptedCircuit {
protected:
    struct Spectrum {
        double At(double place) const {
            return y[std::ranges::min_element(x, {}, [&](double each) { return std::abs(each - place); }) - x.begin()];
        }
        double PlaceOfPeak() const { return x[std::ranges::max_element(y) - y.begin()]; }

        std::vector<double> x, y;
    };

    Spectrum BuildSpectrum() {
        Do("a.buildspectrum()");
        // A statement prints six digits, too few to place the flank of a resonance.
        const Array1d<float>& x = At<TDSpectrumAnalyser>("a").xdata;
        return {{x.begin(), x.end()}, Numbers("a.data[1]")};
    }

    /// Gives both drives of the DFB laser one element.
    void DriveBothWith(const std::string& type, const std::string& settings) {
        for (const std::string drive : {"i", "j"}) {
            if (Number(drive + ".elecsig.nelt") > 0) Do(drive + ".elecsig.delete(1)");
            Do("Ref& e = " + drive + ".elecsig.insert(" + type + ",1);" + settings);
        }
    }
};

TEST_F(Roads, OneImpulseGivesTheWholeSpectrumOfARing) {
    Do("Ref& s = d.addwgsection(1,4,2); s.length=100; s.effindexte=2.48; s.effgroupindexte=4.2; s.efflosste=3;"
       "Ref& k = d.addpowercoupler(1,4,0); k.coupcoeffl1r2te=0.1;"
       "d.addlink(1,2,4,1,1); d.addlink(1,1,2,2,2); d.addoptosource(1,2,1);"
       "Ref& m = d.addmonitor(1,2,1); m.enablespecmeas=2; Ref& m = d.addmonitor(1,2,3); m.enablespecmeas=1;"
       "t.totaltime=0.5");
    ASSERT_EQ(Number("t.run()"), 0);
    Do("a.monitorchoice=1; a.referencechoice=1; a.magnitudetype=0");
    const Spectrum through = BuildSpectrum();
    EXPECT_NEAR(through.At(0), 0.3099, 1e-4);

    // The all-pass ring, at every point: resonances 5.72 nm apart.
    const double straight = std::sqrt(0.9), roundTrip = std::exp(-3e-4 * 100 / 2);
    for (std::size_t i = 0; i < through.x.size(); ++i) {
        const double phase = physics::kTwoPi * 4.2 * 100 * (1 / (1.55 + through.x[i] * 1e-3) - 1 / 1.55);
        const std::complex<double> turn = std::polar(roundTrip, -phase);
        ASSERT_NEAR(through.y[i], std::norm((straight - turn) / (1.0 - straight * turn)), 1e-4) << through.x[i];
    }

    SaveAndReopen();
    NameCircuit();
    Do("t.run(); a.monitorchoice=1; a.referencechoice=1; a.magnitudetype=0");
    EXPECT_EQ(BuildSpectrum().y, through.y);
}

TEST_F(Roads, AnInterferometerIsDarkWhereItsArmsDifferByHalfAWave) {
    Do("Ref& s = d.addmzi(1,4,2); s.arm1length=100; s.deltalength=50; s.effindexte=2.48; s.effgroupindexte=4.2;"
       "d.addoptosource(1,1,1);"
       "Ref& m = d.addmonitor(1,1,1); m.enablespecmeas=2; Ref& m = d.addmonitor(1,1,2); m.enablespecmeas=1;"
       "t.totaltime=0.05; t.run(); a.monitorchoice=1; a.referencechoice=1; a.magnitudetype=0");
    const Spectrum through = BuildSpectrum();
    for (std::size_t i = 0; i < through.x.size(); ++i) {
        const double phase = physics::kTwoPi * 4.2 * 50 * (1 / (1.55 + through.x[i] * 1e-3) - 1 / 1.55);
        ASSERT_NEAR(through.y[i], std::pow(std::cos(phase / 2), 2), 1e-4) << through.x[i];
    }
}

TEST_F(Roads, TheSpectrumOfTMLightIsReadByItsModeAtBothMonitors) {
    AddGuide(200);
    Do("s.modepol=2; s.effindextm=3; s.effgroupindextm=3.6; s.efflosstm=20;"
       "Ref& o = d.addoptosource(1,1,1); o.modepol=1;"
       "Ref& m = d.addmonitor(1,1,1); m.enablespecmeas=2; Ref& m = d.addmonitor(1,1,2); m.enablespecmeas=1;"
       "t.totaltime=0.05; t.run(); a.monitorchoice=1; a.referencechoice=1; a.magnitudetype=0;"
       "a.modeindex=2; a.referencemode=2");
    for (const double passed : BuildSpectrum().y) ASSERT_NEAR(passed, std::exp(-0.4), 1e-4);
}

TEST_F(Roads, ARampGivesThresholdAndSlopeOfAFabryPerotLaser) {
    AddFabryPerotLaser();
    EXPECT_NEAR(Number("v.list[1].neff()"), 3.2324, 2e-4);
    Do("v.list[1].modedata.update(0)");
    EXPECT_NEAR(Number("v.list[1].modedata.gammaE"), 0.086, 1e-3);

    // Coarse cells keep the run short. The ramp ends with it, but a little before its last step, and all are read.
    Do("Ref& e = i.elecsig.insert(RAMP,1); e.tw=40; e.usef1=1; t.zstep=30; t.totaltime=0.001; t.run()");
    const double step = Number("t.rundata.tt[1]"), duration = (std::floor(40 / step) + 0.6) * step;
    Do(ktFormat("e.tw=%.17g; e.f2=%.17g; t.totaltime=%.17g", duration, 1.5 * duration, duration).Str());
    Do("t.graphstep=0; t.run(); Ref& q = t.rundata.lifit; q.currinstidx=1; q.powrinstidx=2; q.runfit()");
    EXPECT_NEAR(Readings("i.currinst").back(), 1.5 * Times("w").back(), 1e-3);
    const auto powerAt = [&](int current) {
        return Number("q.fitpower(" + std::to_string(current) + "); q.fitpowerval");
    };
    EXPECT_NEAR(powerAt(40), 9.61, 0.05 * 9.61);
    EXPECT_LT(Number("q.rmsErr"), 0.1);

    // The straight line through the curve. The fit's own threshold belongs to the tangent there.
    const double slope = (powerAt(60) - powerAt(20)) / 40, threshold = 20 - powerAt(20) / slope;
    EXPECT_NEAR(slope, 0.307, 0.05 * 0.307);
    EXPECT_NEAR(threshold, 8.52, 0.05 * 8.52);
    EXPECT_NEAR(Number("q.dqe"), slope, 0.05 * slope);
    EXPECT_NEAR(Number("q.ith"), threshold, 0.05 * threshold);
    Do("q.powrinstidx=1; q.runfit()");
    EXPECT_NEAR(powerAt(40), 40, 0.1) << "a drive's current stands for power, as that of a photodiode does";
    Do("q.powrinstidx=2");
    EXPECT_THAT(FailureOf("q.imin=\"0,5\"; q.runfit()"), testing::HasSubstr("\"0,5\" is not a number"));
    EXPECT_THAT(FailureOf("i.enablevoltinst=1; t.totaltime=0.1; t.run(); q.imin=\"\"; q.runfit()"),
                testing::HasSubstr("2 CurrentDrive-1 Voltage [V], 3 Monitor-1"));
}

TEST_F(Roads, APhaseShiftedDFBLaserHasOneLineAResonanceAndAnOpenEye) {
    AddRidgeGuide();
    for (int half = 0; half < 2; ++half) {
        AddGainSection(150);
        Do("Ref& k = s.insertcouplingparms(1); k.gperiod=0.23976; k.realkappa=(0.006,0)");
    }
    Do("s.gratphaseshift=180; d.addlink(1,1,2,2,1); Ref& i = d.addcurrdrive(1,1,1); Ref& j = d.addcurrdrive(1,2,1);"
       "Ref& m = d.addmonitor(1,2,2); m.enablespecmeas=1; Ref& w = m.instrumentlist.insert(facetP,1)");
    DriveBothWith("RAMP", "e.tw=100; e.f2=20");
    Do("t.totaltime=5; t.run(); t.inistatefile=on; t.savestate(); a.tstart=3; a.fftsize1D=16384; a.filterwidth=11");
    const double power = MeanReading("w", 3);
    EXPECT_NEAR(power, 9.28, 0.05 * 9.28);
    EXPECT_NEAR(BuildSpectrum().PlaceOfPeak(), -1.1, 0.1);
    EXPECT_NEAR(Number("a.smsr"), 50, 5);

    DriveBothWith("IMPULSE", "e.tw=100; e.ti=0.5; e.bias=20; e.ampl=0.1");
    Do("t.inistatetype=1; t.enoptonoise=0; t.enelecnoise=0; t.ennenoise=0; t.totaltime=2.5; t.run();"
       "a.spectrumtype=4; a.referencechoice=1; a.magnitudetype=0; a.filterwidth=1; a.tstart=0.45; a.xaxismax=20000");
    EXPECT_NEAR(Readings("w")[1], power, 0.05 * power) << "no jump from the saved state";
    const Spectrum response = BuildSpectrum();
    EXPECT_NEAR(response.PlaceOfPeak(), 8900, 0.05 * 8900);
    EXPECT_NEAR(std::ranges::max(response.y) / response.At(1000), 2.17, 0.05 * 2.17);
    EXPECT_NEAR(response.y.front(), 2 * 0.321e-3, 0.05 * 2 * 0.321e-3) << "W per mA of one of the two drives";

    DriveBothWith("NRZ", "e.tw=20; e.tp=0.1; e.tr=0.03; e.f1=15; e.f2=30; e.seed=5");
    Do("t.enoptonoise=1; w.responsetime=0.02; t.graphstep=0.002; t.totaltime=4; i.enablecurrinst=1; t.run()");
    const std::vector<double> times = Times("w"), powers = Readings("w"), currents = Readings("i.currinst");
    // Late in each bit. The levels are those of bits that repeat the one before; some ringing is left even then.
    std::vector<double> all[2], settled[2];
    for (std::size_t i = 0; i < times.size(); ++i) {
        const double inBit = std::fmod(times[i], 0.1);
        if (times[i] < 0.3 || inBit < 0.09 || inBit > 0.099) continue;
        const std::size_t bitBefore = std::ranges::lower_bound(times, times[i] - 0.1) - times.begin();
        const bool on = currents[i] > 22;
        all[on].push_back(powers[i]);
        if (currents[bitBefore] == currents[i]) settled[on].push_back(powers[i]);
    }
    const auto mean = [](const auto& values) { return std::reduce(values.begin(), values.end()) / values.size(); };
    EXPECT_LT(std::ranges::max(all[0]), 0.6 * std::ranges::min(all[1]));
    EXPECT_NEAR(mean(settled[0]), 6.07, 0.1 * 6.07);
    EXPECT_NEAR(mean(settled[1]), 15.8, 0.1 * 15.8);
}

}  // namespace
