// The sections in which the two directions do not meet: delay lines with something at their ends, and filters.

#include <algorithm>
#include <cmath>
#include <numbers>

#include "common/errors/kterror.h"
#include "ktnr/special/widemath.h"
#include "wx/tdtw/device/clwgsection.h"
#include "wx/tdtw/steps/sectionoptics.h"

namespace {

/// One arm of a section. Light crosses it unchanged, and takes the phase and the loss of its whole length as it leaves.
class DelayLine {
public:
    /// `stretch`: the length of this arm (from 0) over that of the first.
    DelayLine(const OpticsSetting& setting, int arm, double stretch = 1) : waves_(setting.state.GetWG()->arms[arm]) {
        for (int m = 0; m < setting.section.numModes; ++m) {
            double loss = 0;
            for (const ZEltDscr& group : setting.dscr.zEltDscrs)
                loss += group.crossSection->modes[m].alpha * group.dz * group.numSteps;
            const double phase = SectionPhase(setting.dscr, m, setting.constants.k0);
            factors_.push_back(WidePolar(WideExp(-loss * stretch / 2), -phase * stretch));
        }
    }

    /// Once a step, before Pass.
    void Shift() {
        waves_.forward.ShiftRight();
        waves_.backward.ShiftLeft();
    }
    /// Takes in a mode's light at both ends, and gives what leaves.
    WavePair Pass(int mode, const WavePair& in) {
        const int end = waves_.numSteps;
        waves_.forward[0][mode] = waves_.forward[1][mode] = in.forward;
        waves_.backward[end][mode] = waves_.backward[end - 1][mode] = in.backward;
        return {waves_.forward[end][mode] *= factors_[mode], waves_.backward[0][mode] *= factors_[mode]};
    }

private:
    Waves& waves_;
    std::vector<Complex> factors_;
};

/// A section whose ports, counted from 1 with the left-hand ones first, all carry the same modes.
class PortOptics : public SectionOptics {
protected:
    explicit PortOptics(const OpticsSetting& setting)
        : modes(setting.section.numModes),
          entering_(setting.state.ports.entering.data()),
          leaving_(setting.state.ports.leaving.data()) {}

    Complex In(int port, int mode) const { return entering_[(port - 1) * modes + mode]; }
    Complex& Out(int port, int mode) { return leaving_[(port - 1) * modes + mode]; }

    const int modes;

private:
    const Complex* entering_;
    Complex* leaving_;
};

class WaveguideOptics : public PortOptics {
public:
    explicit WaveguideOptics(const OpticsSetting& setting) : PortOptics(setting), line_(setting, 0) {}

    void Advance() override {
        line_.Shift();
        for (int m = 0; m < modes; ++m) {
            const WavePair out = line_.Pass(m, {In(1, m), In(2, m)});
            Out(1, m) = out.backward;
            Out(2, m) = out.forward;
        }
    }

private:
    DelayLine line_;
};

class MZIOptics : public PortOptics {
public:
    MZIOptics(const OpticsSetting& setting, const CLMZISection& mzi)
        : PortOptics(setting), arm1_(setting, 0), arm2_(setting, 1, mzi.GetArmLength(2) / mzi.GetArmLength(1)) {}

    void Advance() override {
        constexpr double kHalfPower = std::numbers::sqrt2 / 2;
        arm1_.Shift();
        arm2_.Shift();
        for (int m = 0; m < modes; ++m) {
            const WavePair in = kHalfPower * WavePair{In(1, m), In(2, m)};
            const WavePair out = kHalfPower * (arm1_.Pass(m, in) + arm2_.Pass(m, in));
            Out(1, m) = out.backward;
            Out(2, m) = out.forward;
        }
    }

private:
    DelayLine arm1_, arm2_;
};

class YJunctionOptics : public PortOptics {
public:
    YJunctionOptics(const OpticsSetting& setting, const CLYJunction& junction)
        : PortOptics(setting),
          stem_(setting, 0),
          first_(std::sqrt(junction.couplingEff)),
          second_(std::sqrt(1 - junction.couplingEff)) {}

    void Advance() override {
        stem_.Shift();
        for (int m = 0; m < modes; ++m) {
            const WavePair out = stem_.Pass(m, {In(1, m), first_ * In(2, m) + second_ * In(3, m)});
            Out(1, m) = out.backward;
            Out(2, m) = first_ * out.forward;
            Out(3, m) = second_ * out.forward;
        }
    }

private:
    DelayLine stem_;
    double first_, second_;  // the amplitudes of the two branches
};

class DirCouplerOptics : public PortOptics {
public:
    DirCouplerOptics(const OpticsSetting& setting, const CLDirCoupler& coupler)
        : PortOptics(setting), upper_(setting, 0), lower_(setting, 1) {
        for (int m = 0; m < modes; ++m) {
            const double angle = (m < coupler.numTEModes ? coupler.kappaTE : coupler.kappaTM) * coupler.GetLength();
            const Complex shares = WidePolar(1, -angle);
            shares_.push_back({shares.real(), Complex(0, shares.imag())});
        }
    }

    void Advance() override {
        upper_.Shift();
        lower_.Shift();
        for (int m = 0; m < modes; ++m) {
            const auto [stay, cross] = shares_[m];
            const WavePair upper = upper_.Pass(m, {In(1, m), In(3, m)}), lower = lower_.Pass(m, {In(2, m), In(4, m)});
            Out(1, m) = stay * upper.backward + cross * lower.backward;
            Out(2, m) = stay * lower.backward + cross * upper.backward;
            Out(3, m) = stay * upper.forward + cross * lower.forward;
            Out(4, m) = stay * lower.forward + cross * upper.forward;
        }
    }

private:
    struct Shares {
        double stay;
        Complex cross;
    };

    DelayLine upper_, lower_;
    std::vector<Shares> shares_;
};

/// One arm falls from port 1 to port 4, the other rises from port 2 to port 3.
class CrossingOptics : public PortOptics {
public:
    CrossingOptics(const OpticsSetting& setting, const CLWGCross& crossing)
        : PortOptics(setting), crossing_(crossing), falling_(setting, 0), rising_(setting, 1) {}

    void Advance() override {
        falling_.Shift();
        rising_.Shift();
        for (int m = 0; m < modes; ++m) {
            const auto& [c1, c2, c3, c4] = crossing_.crossAmps[m < crossing_.numTEModes ? kTELike : kTMLike];
            const auto [f1, b1] = falling_.Pass(m, {In(1, m), In(4, m)});
            const auto [f2, b2] = rising_.Pass(m, {In(2, m), In(3, m)});
            Out(1, m) = c4 * b1 + c3 * b2 - c1 * f1 - c2 * f2;
            Out(2, m) = c3 * b1 + c4 * b2 - c2 * f1 - c1 * f2;
            Out(3, m) = c3 * f1 + c4 * f2 + c1 * b2 + c2 * b1;
            Out(4, m) = c4 * f1 + c3 * f2 + c2 * b2 + c1 * b1;
        }
    }

private:
    const CLWGCross& crossing_;
    DelayLine falling_, rising_;
};

/// FIR sections and dispersive waveguides.
class FilterOptics : public SectionOptics {
public:
    FilterOptics(const OpticsSetting& setting, const FirFilterBank& bank)
        : ports_(setting.state.ports), state_(std::get<FirSectionState>(setting.state.inside)) {
        for (const auto& [element, taps] : bank.filters) {
            if (!HasMode(element.portIn, element.modeIn) || !HasMode(element.portOut, element.modeOut)) {
                error.set("The filters of section \"%s\" do not fit its modes.\n", setting.section.name.Chars());
                return;
            }
            const auto acts = [](Complex tap) { return tap != 0.0; };
            const auto first = std::ranges::find_if(taps, acts);
            if (first == taps.end()) continue;
            const auto end = std::find_if(taps.rbegin(), taps.rend(), acts).base();
            paths_.push_back({ports_.GetOffset(element.portIn) + element.modeIn - 1,
                              ports_.GetOffset(element.portOut) + element.modeOut - 1,
                              static_cast<std::size_t>(first - taps.begin()), std::span(first, end)});
        }
    }

    void Advance() override {
        state_.Push(ports_.entering);
        std::ranges::fill(ports_.leaving, 0);
        for (const auto& [from, to, firstAge, taps] : paths_) {
            const std::span<const Complex> samples = state_.GetHistory(from).subspan(firstAge);
            Complex sum;
            for (std::size_t age = 0; age < taps.size(); ++age) sum += taps[age] * samples[age];
            ports_.leaving[to] += sum;
        }
    }

private:
    struct Path {
        int from, to;  // channels
        std::size_t firstAge;
        std::span<const Complex> taps;  // without the zeros at both ends
    };

    bool HasMode(int port, int mode) const { return port <= ports_.GetNumPorts() && mode <= ports_.GetNumModes(port); }

    PortFields& ports_;
    FirSectionState& state_;
    std::vector<Path> paths_;
};

}  // namespace

std::unique_ptr<SectionOptics> MakePassiveOptics(const OpticsSetting& setting) {
    const CLSection* section = &setting.section;
    if (const FirFilterBank* bank = GetFilters(*section)) return std::make_unique<FilterOptics>(setting, *bank);
    if (auto* mzi = dynamic_cast<const CLMZISection*>(section)) return std::make_unique<MZIOptics>(setting, *mzi);
    if (auto* junction = dynamic_cast<const CLYJunction*>(section))
        return std::make_unique<YJunctionOptics>(setting, *junction);
    if (auto* coupler = dynamic_cast<const CLDirCoupler*>(section))
        return std::make_unique<DirCouplerOptics>(setting, *coupler);
    if (auto* crossing = dynamic_cast<const CLWGCross*>(section))
        return std::make_unique<CrossingOptics>(setting, *crossing);
    return std::make_unique<WaveguideOptics>(setting);
}
