#pragma once

#include <gmock/gmock.h>

#include "common/numbers/constants.h"
#include "support/scriptedcircuit.h"
#include "wx/tdtw/calculator/tdcalculator.h"
#include "wx/tdtw/device/cldevice.h"

/// Runs circuits and looks into the state that they end in.
class Simulator : public testing::Test, public ScriptedCircuit {
protected:
    static constexpr double kLambda = 1.55;
    static constexpr double kPhotonVolts = physics::kPhotonEvUm / kLambda;

    void Set(const KTString& statements) { Do(statements.Str()); }
    void RunFor(double nanoseconds) { Set(ktFormat("t.totaltime=%.17g; t.run()", nanoseconds)); }
    void Silence() { Do("t.enoptonoise=0; t.enelecnoise=0; t.ennenoise=0"); }

    TDRunData& Record() { return At<TDCalculator>("t").runData; }
    CLDevice& Device() { return *At<TDCalculator>("t").GetEngineDevice(); }
    /// What leaves a port of a section, for a source of 1 mW in units of that source.
    std::complex<double> Leaving(int section, int port, int mode = 0) {
        return Device().GetPortField({true, section, port}, kLeavingField)[mode] / std::sqrt(1e-3);
    }
    double Power(int section, int port, int mode = 0) { return std::norm(Leaving(section, port, mode)); }

    /// The ridge guide etched through its wells, so that they are 2 um wide. With `ncellw` 4 that is one core cell.
    void AddBuriedGuide() {
        AddRidgeGuide();
        Do("g.slices[1].etch=2.5; g.slices[3].etch=2.5; v.update()");
    }
    /// A constant current [mA] or voltage; `kind` is "curr" or "volt".
    void AddDrive(const char* kind, int object, double value, int contact = 1) {
        Set(ktFormat("Ref& i = d.add%sdrive(1,%d,%d); Ref& e = i.elecsig.insert(RAMP,1); e.tw=1000; e.f2=%.17g", kind,
                     object, contact, value));
    }
};
