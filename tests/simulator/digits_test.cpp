// The same seed gives the same readings on every machine. A second process plays another processor: its libraries are
// told to do without the newer instructions.

#include <bit>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

#include "circuit/sections/vqmodulators.h"
#include "common/files/runcommand.h"
#include "simulator.h"

namespace {

constexpr const char* kReportVariable = "KT_READINGS_FILE";  // in the second process: where it leaves its report

// A test runs its simulation first and calls the comparison last. The second process repeats the
// whole simulation up to the same call, where it writes its report instead of comparing. The
// report needs an instrument w and a monitor 1, so each test has to have both in its circuit.
class Digits : public Simulator {
protected:
    /// Runs the same test in the second process, and compares the digits of both.
    void ExpectTheSameOnAnotherProcessor() {
        // The return keeps the second process from starting a third.
        if (const char* file = std::getenv(kReportVariable)) {
            std::ofstream(file) << LibraryDigits() << Report();
            return;
        }
        const std::string file = folder.File("report.txt");
        const testing::TestInfo& test = *testing::UnitTest::GetInstance()->current_test_info();
        const ChildOutput output;
        // The filter narrows the second process to the running test. The C library and OpenBLAS
        // choose their routines from these variables when they are loaded, so the running process
        // could not switch itself.
        const auto process =
            ktRunCommand(std::filesystem::read_symlink("/proc/self/exe").c_str(),
                         {ktFormat("--gtest_filter=%s.%s", test.test_suite_name(), test.name())}, &output,
                         {ktFormat("%s=%s", kReportVariable, file.c_str()),
                          "GLIBC_TUNABLES=glibc.cpu.hwcaps=-AVX2,-FMA,-FMA4", "OPENBLAS_CORETYPE=Nehalem"});
        ASSERT_TRUE(process);
        // Another exit code means that the test failed over there, and the report may be missing
        // or cut short.
        ASSERT_EQ(process->Wait(), 0);

        std::ifstream report(file);
        std::string libraryDigits, line;
        std::getline(report, libraryDigits);
        // With equal digits the second process has not played another processor, and a comparison
        // would prove nothing. The newline is added because getline has dropped it.
        if (libraryDigits + "\n" == LibraryDigits()) GTEST_SKIP() << "this C library has the same digits everywhere";
        std::istringstream here(Report());
        for (std::string expected; std::getline(here, expected);) {
            ASSERT_TRUE(std::getline(report, line));
            ASSERT_EQ(line, expected);
        }
    }

private:
    /// By which one sees that the processes differ.
    static std::string LibraryDigits() {
        std::uint64_t mixed = 0;
        // Some 300000 sines go into one number. Multiplying by the odd 31 modulo 2^64 loses
        // nothing, so a single sine that differs in its last bit changes the result.
        for (double x = 0; x < 3; x += 1e-5) mixed = 31 * mixed + std::bit_cast<std::uint64_t>(std::sin(x));
        return std::to_string(mixed) + "\n";
    }

    /// All readings of the instrument `w`, and what it has watched step by step.
    std::string Report() {
        std::string report;
        // The format %a writes a double exactly, so equal lines mean equal numbers and not just
        // ones that round alike.
        for (const double reading : Readings("w")) report += ktFormat("reading %a\n", reading).Str();
        for (const std::complex<double> field : Record().monitors[1].fields[0])
            report += ktFormat("field %a %a\n", field.real(), field.imag()).Str();
        return report;
    }
};

TEST_F(Digits, OfANoisyLaserWithHeatAndAGratingAreTheSameOnEveryProcessor) {
    AddFabryPerotLaser();
    // The drive swings by 15 around 60, with a period that shrinks from 0.05 towards 0.04 over a
    // width of 1.
    Do("v.svp.solvid=71; v.rvp.nx=40; v.rvp.ny=60; v.update(); s.length=100; s.sponbetana=\"\";"
       "s.contacts[1].width1=8; s.contacts[1].width2=8; s.thermmodel.rtherm=20000; s.thermmodel.ctherm=1e-6;"
       "Ref& k = s.insertcouplingparms(1); k.gperiod=0.24; k.realkappa=(0.006,0); k.apodFunc=exp(-(Z-0.5)**2);"
       "m.enablespecmeas=1; t.carrieraccelfactor=4; t.nxtransparency=1.2; i.elecsig.trise=0.01;"
       "Ref& e = i.elecsig.insert(SINE,1); e.tw=1; e.fbias=60; e.fampl=15; e.tp=0.05; e.tp2=0.04");
    RunFor(0.5);
    ExpectTheSameOnAnotherProcessor();
}

TEST_F(Digits, OfAModulatorInARingWithADispersiveSectionAreTheSameOnEveryProcessor) {
    AddRidgeGuide();
    // The name s is bound twice and stays with the modulator, which At looks up further down. The
    // instrument w is inserted here because Report asks for it by that name.
    Do("g.copy(); Ref& s = d.adddispwgsection(1,4,-1); s.length=56; s.pastewgref(); s.dispmodel.firlength=16;"
       "Ref& s = d.addsimplemodulator(1,0,0); s.wgdef=0; s.length=50; s.pastewgref(); s.resistance=1e50;"
       "Ref& k = d.addpowercoupler(1,4,0.5); k.coupcoeffl1r2te=0.1; d.addlink(1,2,1,1,2); d.addlink(1,1,1,3,1); "
       "d.addlink(1,3,3,2,2);"
       "Ref& i = d.addvoltdrive(1,2,1); Ref& e = i.elecsig.insert(SINE,1); e.tw=1; e.fbias=-2; e.fampl=1; e.tp=0.05;"
       "e.tp2=0.04; Ref& m = d.addmonitor(1,3,4); m.enablespecmeas=1;"
       "Ref& w = m.instrumentlist.insert(facetL,1); w.responsetime=0.01");
    SMModelA& model = At<VqSimpleModulator>("s").smmodel;
    // Each table has one row for its single wavelength and one column for each bias. The drive of
    // -2 plus or minus 1 stays between the biases -10 and 0. Prepare comes after the filling and
    // before the run.
    for (const auto& [table, atMinus10] :
         {std::pair(&model.deltaEffIndexTE, 0.01), std::pair(&model.deltaEffLossTE, 100.0)}) {
        table->wavelengths = {kLambda};
        table->biases = {-10, 0};
        table->values = {{atMinus10, 0}};
        table->Prepare();
    }
    AddSteadySource(3, 2);
    RunFor(0.5);
    ExpectTheSameOnAnotherProcessor();
}

}  // namespace
