// Passive sections and gratings against their closed forms.

#include "circuit/document/vqdevice.h"
#include "simulator.h"
#include "wx/tdtw/device/clwgsection.h"

namespace {

using namespace std::complex_literals;
using physics::kPi;
using physics::kTwoPi;
using testing::HasSubstr;

using PassiveSections = Simulator;

// Two monitors sit at the ends of one guide, and each recorded output sample is compared with the
// input sample ten steps earlier, so delay, loss and phase are tested together.
TEST_F(PassiveSections, AWaveguideDelaysAttenuatesAndTurnsWhatEnters) {
    AddGuide(100);
    Do("s.efflosste=10; d.addoptosource(1,1,1); Ref& m = d.addmonitor(1,1,1); m.enablespecmeas=2;"
       "Ref& m = d.addmonitor(1,1,2); m.enablespecmeas=1");
    RunFor(0.005);

    // The step in ns is the time light needs for 10 um at group index 3.6: 10 * 3.6 / 299792.458 =
    // 1.2008307e-4. A guide of 100 um is thus ten steps long.
    EXPECT_NEAR(Record().dt, 1.2008307e-4, 1e-11);
    const auto &in = Record().monitors[1].fields[0], &out = Record().monitors[2].fields[0];
    // The tolerance below scales with the input, so a source that gave nothing would satisfy it
    // with zeros. This line rules that out.
    ASSERT_GT(std::abs(in[1]) + std::abs(in[2]), 0);
    // A loss of 10/cm over 100 um takes exp(-0.1) of the power, hence exp(-0.05) = 0.95122942 of
    // the field. The bound is written k + 10 < size because size() - 10 would wrap round for a
    // short record.
    for (std::size_t k = 1; k + 10 < in.size(); ++k)
        EXPECT_LE(std::abs(out[k + 10] - std::polar(0.95122942, -2.8375676) * in[k]), 1e-7 * std::abs(in[k])) << k;
}

TEST_F(PassiveSections, AnEtalonFollowsTheAiryFormula) {
    AddGuide(100, 3.1);
    // The guide is object 1 and the facets are objects 2 and 3. The links run from facet 2 through
    // the guide to facet 3, so the source has to enter at object 2.
    Do("Ref& f = d.addfacet(1,2,0); f.reflcoeffte=0.3; Ref& f = d.addfacet(1,6,0); f.reflcoeffte=0.3;"
       "d.addlink(1,2,2,1,1); d.addlink(1,1,2,3,1)");
    AddSteadySource(2, 1);
    // Each facet's reflection turns the field by a quarter wave, so a round trip of whole waves is
    // the minimum: at index 3.1 and 1.55 um, 100 um gives 400 waves and 0.7^2 / 1.3^2 = 0.28994.
    // The extra 0.125 um adds half a wave and gives full transmission.
    for (const auto& [length, transmission] : {std::pair(100.0, 0.2899408), std::pair(100.125, 1.0)}) {
        Set(ktFormat("s.length=%g", length));
        RunFor(0.05);
        // Power is read in the guide, before the second facet, which lets 0.7 of it out.
        EXPECT_NEAR(0.7 * Power(1, 2), transmission, 1e-6);
    }
}

// Object and port numbers start at 1. The powers are fractions of the launched power in port
// order, and they need not add up to 1 where a device loses light.
struct Splitting {
    const char* section;
    int sourcePort;
    std::vector<double> powers;  // leaving each port
};

class Splitters : public Simulator, public testing::WithParamInterface<Splitting> {};

// The indices are set after the section's own parameters and so apply to every kind. With index
// 3.1, 100 um holds 200 whole waves, which leaves just the intended phase differences.
TEST_P(Splitters, ShareThePowerAsTheirClosedFormsSay) {
    Do(std::string("Ref& s = d.") + GetParam().section + "; s.effindexte=3.1; s.effgroupindexte=3.6");
    AddSteadySource(1, GetParam().sourcePort);
    RunFor(0.005);
    for (int port = 0; const double power : GetParam().powers) EXPECT_NEAR(Power(1, ++port), power, 1e-9) << port;
}

// Light entering at port 1 divides into 0.8 and 0.2. Backwards from port 3 just 0.2 reaches port
// 1, and the other 0.8 leaves by no port.
constexpr char kJunction[] = "addyjunction(1,0,0); s.length=50; s.couplingcoeff11=0.8";
// The straight path keeps cos^2(pi/3) = 0.25 and the cross path gets sin^2(pi/3) = 0.75.
constexpr char kCoupler[] = "adddirecoupler(1,0,0); s.length=100; s.coeffkappate=0.010471975511966";  // pi/3 in all
// Reflection and crossing multiply: 0.1 * 0.2 = 0.02 and 0.1 * 0.8 = 0.08 go back, 0.9 * 0.2 =
// 0.18 and 0.9 * 0.8 = 0.72 go on.
constexpr char kCrossing[] = "addwgcross(1,0,0); s.wgdef=1; s.armlength=20; s.reflCoeffTE=0.1; s.coupcoeffl1r2TE=0.8";

INSTANTIATE_TEST_SUITE_P(
    Kinds, Splitters,
    testing::Values(Splitting{kJunction, 1, {0, 0.8, 0.2}}, Splitting{kJunction, 3, {0.2, 0, 0}},
                    Splitting{kCoupler, 1, {0, 0, 0.25, 0.75}}, Splitting{kCoupler, 4, {0.75, 0.25, 0, 0}},
                    Splitting{kCrossing, 1, {0.02, 0.08, 0.18, 0.72}},
                    Splitting{kCrossing, 3, {0.18, 0.72, 0.02, 0.08}},
                    // Arms that differ by a sixth of a wave; then by 200 more, which doubles the length.
                    Splitting{"addmzi(1,0,0); s.arm1length=100; s.deltalength=0.0833333333333333", 1, {0, 0.75}},
                    Splitting{"addmzi(1,0,0); s.arm1length=100; s.deltalength=100.0833333333333333", 2, {0.75, 0}}));

// One copy of the solved guide is pasted into all three sections, at both ends of the taper, so
// they describe the same straight guide. The fields are compared as complex numbers, which makes a
// phase error count as much as an error in power.
TEST_F(PassiveSections, ATaperBetweenEqualGuidesAndADispersiveSectionPassLightAsTheStraightGuideDoes) {
    AddRidgeGuide();
    Do("g.copy(); Ref& s = d.addwgsection(1,0,0); s.wgdef=0; s.length=100; s.pastewgref();"
       "Ref& s = d.addtapersection(1,0,2); s.length=100; s.numsubsecs=3; s.pastelhswgref(); s.pasterhswgref();"
       "Ref& s = d.adddispwgsection(1,0,4); s.length=100; s.pastewgref(); s.dispmodel.firlength=16");
    for (const int section : {1, 2, 3}) AddSteadySource(section, 1);
    RunFor(0.005);

    EXPECT_NEAR(Power(1, 2), std::exp(-10.9e-4 * 100), 2e-3);
    EXPECT_LT(std::abs(Leaving(2, 2) - Leaving(1, 2)), 1e-3);
    EXPECT_LT(std::abs(Leaving(3, 2) - Leaving(1, 2)), 1e-3);
}

// The coupler is object 2, and its ports 4 and 2 close the ring through section 1. Of the light,
// 0.1 crosses into the ring.
TEST_F(PassiveSections, ARingWithADispersiveSectionHoldsNoMoreThanItsResonanceGathers) {
    AddRidgeGuide();
    Do("g.copy(); Ref& s = d.adddispwgsection(1,4,-1); s.setangle(180); s.length=56; s.pastewgref();"
       "Ref& k = d.addpowercoupler(1,4,0.5); k.coupcoeffl1r2te=0.1; d.addlink(1,2,4,1,1); d.addlink(1,1,2,2,2)");
    AddSteadySource(2, 1);
    RunFor(0.5);
    // What a round trip takes from the field: sqrt(0.9) stays at the coupler and exp(-0.0305)
    // survives the guide, so lost is about 0.08. The upper bound is then 0.1 / 0.08^2, nearly 16
    // times the launched power. The lower bound shows that light got into the ring at all.
    const double lost = 1 - std::sqrt(0.9) * std::exp(-10.9e-4 * 56 / 2);
    EXPECT_GT(Power(1, 2), 1e-3);
    EXPECT_LT(Power(1, 2), 0.1 / (lost * lost));
}

/// A ring of one dispersive section `s` on a straight guide, into which one impulse runs.
class DispersiveRings : public Simulator {
protected:
    static constexpr double kStraight = 0.9;  // of the power, past the ring

    /// With the loss of its material in 1/cm.
    void AddRing(double loss) {
        Do("p.addsubnode(rwguideNode,G); Ref& g = p.findnode(G); g.insertslice(1); g.slices[1].width=10");
        for (const auto& [layer, size, index] : {std::tuple(1, 2.0, 3.17), {2, 0.3, 3.4}, {3, 2.0, 3.17}})
            Set(
                ktFormat("g.slices[1].insertlayer(%d); Ref& l = g.slices[1].layers[%d]; l.size=%g; l.nr11=%g; "
                         "l.nr22=%g; l.nr33=%g; l.alphaCM11=%g",
                         layer, layer, size, index, index, index, loss));
        Do("Ref& v = g.evlist; v.svp.solvid=6; v.rvp.maxnmodes=1; v.rvp.mintefrac=50; v.rvp.nx=10; v.rvp.ny=200;"
           "g.copy(); Ref& s = d.adddispwgsection(1,4,-1); s.setangle(180); s.pastewgref()");
        // The source and monitor 1 share the coupler's port 1, and monitor 2 is at port 3 behind
        // the ring. PassingAt relies on this order of monitors.
        Set(
            ktFormat("Ref& k = d.addpowercoupler(1,4,0.5); k.coupcoeffl1r2te=%g; d.addlink(1,2,4,1,1);"
                     "d.addlink(1,1,2,2,2); d.addoptosource(1,2,1); Ref& m = d.addmonitor(1,2,1); m.enablespecmeas=2;"
                     "Ref& m = d.addmonitor(1,2,3); m.enablespecmeas=1",
                     1 - kStraight));
    }
    /// The power that passes, so many radians per time step from the centre.
    double PassingAt(double frequency) {
        // A Fourier sum at one freely chosen frequency, not tied to the bins of a transform.
        // Dividing the two sums cancels the spectrum of the impulse. The run must last until the
        // ring has nearly emptied, or the missing tail distorts the ratio.
        const auto spectrum = [&](int monitor) {
            std::complex<double> sum;
            for (double step = 0; const std::complex<double> field : Record().monitors[monitor].fields[0])
                sum += field * std::polar(1.0, -frequency * step++);
            return std::norm(sum);
        };
        return spectrum(2) / spectrum(1);
    }
};

// A lossless ring can change the phase but not the power at any frequency. The lengths are 1.4,
// 5.6 and 20.3 steps of 10 um, so the part of a step must be handled without gain or loss, almost
// up to the band edges at +-pi.
TEST_F(DispersiveRings, PassAllLightAtEveryWavelengthWithoutLoss) {
    AddRing(0);
    for (const double length : {14, 56, 203}) {
        Set(ktFormat("s.length=%g", length));
        RunFor(0.6);
        for (double frequency = -3; frequency < 3; frequency += 0.0411)
            ASSERT_NEAR(PassingAt(frequency), 1, 1e-4) << length << " " << frequency;
    }
}

TEST_F(DispersiveRings, FollowTheirClosedFormWithLoss) {
    // The length in time steps; times 10 um it gives 203 um.
    constexpr double kSteps = 20.3;
    AddRing(10);
    Set(ktFormat("s.length=%g", 10 * kSteps));
    RunFor(0.5);
    // Index and loss come from the section itself after the run, so the closed form uses the same
    // solved mode as the simulation.
    const ModeParams mode = dynamic_cast<CLWGSection&>(*Device().getSec(1)).wgRef.modes[0];
    // Both are field factors, hence the root and the half. With alpha = 0.001, left would be 0.903
    // and the power at resonance would fall to about 0.10.
    const double through = std::sqrt(kStraight), left = std::exp(-mode.alpha * 10 * kSteps / 2);
    // Across this range the round-trip phase grows by 2 pi, so exactly one resonance period is
    // covered wherever the line falls.
    for (double frequency = -kPi / kSteps; frequency < kPi / kSteps; frequency += 0.003) {
        const double phase = kTwoPi * mode.effIndex * 10 * kSteps / kLambda + frequency * kSteps;
        const std::complex<double> round = left * std::polar(1.0, -phase);
        EXPECT_NEAR(PassingAt(frequency), std::norm((through - round) / (1.0 - through * round)), 2e-3) << frequency;
    }
}

class Gratings : public Simulator {
protected:
    static constexpr double kIndex = 3.2;
    // Half a wave in the guide, which puts kLambda at the middle of the stop band, where the
    // detuning is 0.
    static constexpr double kPeriod = kLambda / (2 * kIndex);

    /// Known as `s`, its coupling as `k`.
    void AddGrating(double length, const char* coupling = "k.realkappa=(0.005,0)") {
        AddGuide(length, kIndex, kIndex);
        // All 17 digits are printed because an error in the period adds up over the more than
        // thousand teeth of a 300 um grating.
        Set(ktFormat("Ref& k = s.insertcouplingparms(1); k.gperiod=%.17g; %s", kPeriod, coupling));
    }
    // Needs a source `o` that already feeds port 1 of section 1, since it changes that source's
    // frequency and reads what comes back there. With unit power launched, the result is the
    // reflection.
    double ReflectionAt(double offset) {
        Set(ktFormat("o.optosig.lambdasignal.sigeltlist[1].f2=%.17g", offset));
        RunFor(0.1);
        return Power(1, 1);
    }
};

// At the centre the reflection is tanh^2(0.005 * 300) = tanh^2(1.5) = 0.8193. An index grating
// absorbs nothing, so the two outputs must add up to 1 far more closely than either matches the
// theory.
TEST_F(Gratings, AnIndexGratingFollowsCoupledModeTheoryAndKeepsThePower) {
    AddGrating(300);
    AddSteadySource(1, 1);
    for (const auto& [offset, reflection] : {std::pair(0, 0.8193), std::pair(1, 0.3128), std::pair(2, 0.0890)}) {
        EXPECT_NEAR(ReflectionAt(offset), reflection, 1e-3);
        EXPECT_NEAR(Power(1, 1) + Power(1, 2), 1, 1e-10);
    }
}

// Coupling by loss turns the tanh into a tangent: 0.00333333 * 150 = 0.5 and tan^2(0.5) = 0.2984.
TEST_F(Gratings, ALossGratingReflectsTheSquareOfATangent) {
    AddGrating(150, "k.losskappa=(0.00333333333333,0)");
    AddSteadySource(1, 1);
    EXPECT_NEAR(ReflectionAt(0), 0.2984, 1e-3);
}

// Light meets objects 1, 3, the facet and then 2, so the drawing order differs from the optical
// one. The lengths add up to 300, hence the reflections of the uncut grating, and 100.3 is no
// whole number of periods, so the tooth phase has to carry on across each joint.
TEST_F(Gratings, CutIntoSectionsInAnyOrderTheyStayOneGratingAlsoBehindAFacet) {
    AddGrating(100.3);
    AddGrating(79.7);  // the last one
    AddGrating(120);
    Do("Ref& f = d.addfacet(1,8,0); f.reflcoeffte=1e-9; d.addlink(1,1,2,3,1); d.addlink(1,3,2,4,1);"
       "d.addlink(1,4,2,2,1)");
    AddSteadySource(1, 1);
    EXPECT_NEAR(ReflectionAt(0), 0.8193, 1e-3);
    EXPECT_NEAR(ReflectionAt(1), 0.3128, 1e-3);
}

TEST_F(Gratings, TheyStayOneGratingWhereAPieceIsTurnedRound) {
    constexpr int kNone = -1;
    int section = 1;
    for (const char* coupling : {"k.realkappa=(0.005,0)", "k.realkappa=(0.003,0.004)", "k.losskappa=(0.003,0)"}) {
        double whole = 0;
        // kNone has to come first, because it sets `whole`, by which the others are divided. Each
        // pass adds a new chain to the same device: `first` counts objects, sources included,
        // while `section` counts sections alone.
        for (const int turned : {kNone, 0, 1, 2}) {
            const int first = At<VqDevice>("d").GetNumObjects() + 1;
            for (const double length : {100.07, 79.76, 120.17}) AddGrating(length, coupling);
            // A turned piece has its left end at port 2, and 3 minus that is its right port. With
            // piece 1 turned, the links join first:2 to first+1:2 and first+1:1 to first+2:1.
            const auto leftPort = [&](int piece) { return piece == turned ? 2 : 1; };
            for (const int piece : {0, 1})
                Set(ktFormat("d.addlink(1,%d,%d,%d,%d)", first + piece, 3 - leftPort(piece), first + piece + 1,
                             leftPort(piece + 1)));
            AddSteadySource(first, leftPort(0), 1, 1);
            RunFor(0.1);
            const double reflection = Power(section, leftPort(0));
            if (turned == kNone) whole = reflection;
            EXPECT_NEAR(reflection / whole, 1, 1e-9) << coupling << turned;
            section += 3;
        }
    }
}

// The 180 degree shift sits 150 um from either end in both layouts. The halves are then equal and
// their reflections cancel at the centre wavelength.
TEST_F(Gratings, AShiftInTheMiddleOpensTheStopBandWhicheverPieceIsTurnedRoundOrDrawnFirst) {
    int sections = 0;
    for (const std::vector<double>& lengths : {std::vector{150.0, 150.0}, {150.0, 100.0, 50.0}}) {
        const int pieces = static_cast<int>(lengths.size());
        for (int turned = 1; turned <= pieces; ++turned) {
            for (const bool lastFirst : {false, true}) {
                const int objects = At<VqDevice>("d").GetNumObjects();
                // Maps a place in the light's path to a drawing number and, being its own inverse,
                // back again. With three pieces drawn last first, number 1 is piece 3, and piece 1
                // becomes object objects + 3.
                const auto drawn = [&](int piece) { return lastFirst ? pieces + 1 - piece : piece; };
                const auto leftPort = [&](int piece) { return piece == turned ? 2 : 1; };
                for (int number = 1; number <= pieces; ++number) {
                    AddGrating(lengths[drawn(number) - 1]);
                    // Piece 2 starts at the middle in both layouts, so it carries the shift
                    // whatever its drawing number.
                    if (drawn(number) == 2) Do("s.gratphaseshift=180");
                }
                for (int piece = 1; piece < pieces; ++piece)
                    Set(ktFormat("d.addlink(1,%d,%d,%d,%d)", objects + drawn(piece), 3 - leftPort(piece),
                                 objects + drawn(piece + 1), leftPort(piece + 1)));
                AddSteadySource(objects + drawn(1), leftPort(1));
                RunFor(0.2);
                EXPECT_LT(Power(sections + drawn(1), leftPort(1)), 1e-6) << pieces << turned << lastFirst;
                sections += pieces;
            }
        }
    }
}

// The gratings get a period but no coupling, so the light leaving each kind of section must keep
// its amplitude and phase.
TEST_F(Gratings, WithoutCouplingTheyTurnLightAsTheSectionAloneDoesAtEveryCentreWavelength) {
    AddBuriedGuide();
    Silence();
    const std::string kinds[] = {"wgsection",       "tapersection", "gainwgsection",   "gaintapersection",
                                 "simplemodulator", "eamodulator",  "tapereamodulator"};
    for (int object = 1; const std::string& kind : kinds) {
        Do("Ref& s = d.add" + kind + "(1,4,0); s.length=100; g.copy();" +
           (kind.find("taper") != kind.npos ? "s.pastelhswgref(); s.pasterhswgref(); s.numsubsecs=3"
                                            : "s.pastewgref()"));
        if (kind == "wgsection" || kind == "simplemodulator")
            Do("s.wgdef=0");
        else if (kind != "tapersection")
            Do("s.ncellw=4; s.csmodel.insertconnection(1); s.csmodel.alconnections[1].r=3000");
        AddSteadySource(object, 1, 1e-3);
        // Each section is followed by its source, so section i, counted from 0, is object 2 * i +
        // 1. The indices into d.objects below depend on this.
        object += 2;
    }
    const auto light = [&] {
        RunFor(0.02);
        std::vector<std::complex<double>> leaving;
        for (int section = 1; section <= std::ssize(kinds); ++section) leaving.push_back(Leaving(section, 2));
        return leaving;
    };
    for (const double centre : {1.54, 1.555}) {
        Set(ktFormat("t.lambdacentre=%g", centre));
        const auto alone = light();
        for (std::size_t i = 0; i < std::size(kinds); ++i)
            Set(ktFormat("Ref& k = d.objects[%zu].insertcouplingparms(1); k.gperiod=%g", 2 * i + 1, kLambda / 6.47));
        const auto withGrating = light();
        for (std::size_t i = 0; i < std::size(kinds); ++i) {
            EXPECT_LT(std::abs(withGrating[i] / alone[i] - 1.0), 1e-9) << kinds[i] << " at " << centre;
            // Removed again, so that the run without gratings at the next wavelength really has
            // none.
            Set(ktFormat("d.objects[%zu].erasecouplingparms(1)", 2 * i + 1));
        }
    }
}

TEST_F(Gratings, ACavityWithAMirrorHasItsLinesAtEveryCentreWavelengthInOnePieceOrInThree) {
    constexpr double kKappa = 0.005, kLength = 300, kGap = 100, kMirror = 0.5;
    const auto lastObject = [&] { return At<VqDevice>("d").GetNumObjects(); };
    int section = 0;
    for (const int pieces : {1, 3}) {
        Set(ktFormat("Ref& f = d.addfacet(1,2,0); f.reflcoeffte=%g", kMirror));
        int previous = lastObject();
        AddSteadySource(previous, 1);
        // `section` runs on over both layouts and ends at the number of the last piece: 2 after
        // the first, 6 after the second. The facets are not counted.
        for (int piece = 0; piece <= pieces; ++piece, ++section) {
            piece == 0 ? AddGuide(kGap, kIndex, kIndex) : AddGrating(kLength / pieces);
            const int added = lastObject();
            Set(ktFormat("d.addlink(1,%d,2,%d,1)", previous, added));
            previous = added;
        }
        for (const double centre : {1.548, 1.55, 1.553}) {
            Set(ktFormat("t.lambdacentre=%g", centre));
            RunFor(0.2);
            const double beta = kTwoPi * kIndex / centre, bragg = kPi / kPeriod, detuning = beta - bragg;
            // Complex because the root turns imaginary outside the stop band: at 1.548 um the
            // detuning is about 0.0168 against a coupling of 0.005.
            const auto decay = std::sqrt(std::complex(kKappa * kKappa - detuning * detuning));
            const auto denominator = decay * std::cosh(decay * kLength) + 1i * detuning * std::sinh(decay * kLength);
            // The phase of the teeth is 0 at their middle.
            const auto reflected =
                -kKappa * std::sinh(decay * kLength) / denominator * std::polar(1.0, -bragg * kLength);
            // The denominator sums the round trips between mirror and grating, with a factor i for
            // the mirror's reflection. Phases common to all the passing light are left out, as
            // just the norm is compared.
            const auto passed = std::sqrt(1 - kMirror) * decay / denominator /
                                (1.0 - 1i * std::sqrt(kMirror) * reflected * std::polar(1.0, -2 * beta * kGap));
            EXPECT_NEAR(Power(section, 2), std::norm(passed), 2e-3) << pieces << " at " << centre;
        }
    }
}

// The source is switched to the other polarisation and the second mode is read, so the shift must
// act there too. Unshifted, two such halves make one 300 um grating that passes about 0.18 at the
// centre.
TEST_F(Gratings, AHalfThatIsShiftedByHalfAPeriodOpensTheStopBandForEveryMode) {
    for (const int shift : {0, 180}) {
        AddGrating(150);
        Set(ktFormat("s.gratphaseshift=%d; s.modepol=2; s.nummodes=2; s.effindextm=3.2; s.effgroupindextm=3.2", shift));
    }
    Do("d.addlink(1,1,2,2,1)");
    AddSteadySource(1, 1);
    Do("o.modepol=1");
    RunFor(0.5);
    EXPECT_NEAR(Power(2, 2, 1), 1, 1e-6);
}

TEST_F(Gratings, WithChirpAndApodisationFinerCellsConvergeOnTheCoupledModeEquations) {
    // Riccati's equation for the reflection, from the far end, by the midpoint rule.
    constexpr int kSteps = 30000;
    const auto slope = [](double Z, std::complex<double> r) {
        const double kappa = 0.005 * (0.5 + Z);
        const double detuning = kTwoPi * kIndex / kLambda - kPi / (kPeriod * (0.9995 + 0.002 * Z));
        return 2i * detuning * r - kappa * (1.0 - r * r);
    };
    std::complex<double> r;
    // Starts with r = 0 at the far end, as nothing returns from beyond it, and walks back to the
    // front. Each step of 0.01 um takes the slope at its middle, using r advanced by half a step.
    for (int i = kSteps; i > 0; --i) {
        constexpr double kDz = 300.0 / kSteps;
        r -= kDz * slope((i - 0.5) / kSteps, r - kDz / 2 * slope(1.0 * i / kSteps, r));
    }

    // Light takes the phase of all teeth as it leaves.
    const double turn = kPi / kPeriod * 300 * std::log(1.0015 / 0.9995) / 0.002;
    const std::complex<double> expected = -r * std::polar(1.0, -turn);

    AddGrating(300, "k.realkappa=(0.005,0); k.apodFunc=0.5+Z; k.chirpFunc=0.9995+0.002*Z");
    AddSteadySource(1, 1);
    const auto fault = [&] {
        RunFor(0.1);
        return std::abs(Leaving(1, 1) - expected);
    };
    // Must run before zstep is changed. A quarter of the step would cut a second-order error about
    // 16 times; the test asks for 8.
    const double coarse = fault();
    Do("t.zstep=2.5");
    const double fine = fault();
    EXPECT_LT(coarse, 1.5e-3);
    EXPECT_LT(fine, coarse / 8);
}

TEST_F(Gratings, WhatCannotBeComputedIsRefusedWithTheSectionsName) {
    AddGrating(300);
    AddSteadySource(1, 1);
    Do("s.name=Mirror; t.totaltime=0.01");
    // The changes pile up in one document, so the order matters: entries also undo earlier faults,
    // as realkappa goes back to 0.005 and the period to 0.2422. A period of 0.25 puts the Bragg
    // wavelength at 2 * 3.2 * 0.25 = 1.6 um, and the chirp 1-2*Z makes the period negative past
    // the middle.
    const std::pair<const char*, const char*> faults[] = {
        {"k.realkappa=(0.06,0)", "Kappa x zStep is too big in section Mirror"},
        {"k.realkappa=(0.005,0); k.gperiod=0.25", "(1.6um) went outside of free spectral range in section Mirror"},
        {"k.gperiod=0", "Grating period must be > 0 in section \"Mirror\""},
        {"k.gperiod=0.2422; k.chirpFunc=1-2*Z", "\"Mirror\""},
        {"k.chirpFunc=1; s.length=14", "Group velocity in section \"Mirror\" went out of tolerance"},
        {"s.length=9e9", "Not enough memory - need"},
        {"s.length=1e15", "Not enough memory - section \"Mirror\""},
        {"s.length=300; s.effgroupindexte=0", "Mirror"}};
    for (const auto& [change, message] : faults)
        EXPECT_THAT(FailureOf(std::string(change) + "; t.run()"), HasSubstr(message)) << change;
}

}  // namespace
