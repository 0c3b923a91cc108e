#pragma once

#include <string>
#include <vector>

#include "common/text/ktstring.h"
#include "support/scriptedprogram.h"

/// The kinds of element: a circuit has a command "add..." for each.
inline constexpr const char* kElementKinds[] = {"generaljoin",
                                                "facet",
                                                "powersplitter",
                                                "powercoupler",
                                                "wgsection",
                                                "dispwgsection",
                                                "gainwgsection",
                                                "eamodulator",
                                                "simplemodulator",
                                                "tapersection",
                                                "gaintapersection",
                                                "tapereamodulator",
                                                "yjunction",
                                                "direcoupler",
                                                "wgcross",
                                                "firSection",
                                                "mzi"};

/// A project with an empty circuit. Statements know its document as `d`, its calculator as `t` and the spectrum
/// analyser as `a`. The first section defines cells of 10 um, at 1.55 um.
template <class Program>
class CircuitIn : public Program {
public:
    using Program::Do;
    using Program::Number;
    using Program::Numbers;

    CircuitIn() {
        Do("p.addsubnode(VqDevice,C)");
        NameCircuit();
        Do("t.zstepsectionname=1; t.zstep=10; t.lambdacentre=1.55; t.randseed=1");
    }

    /// After the project was opened again, or an undo.
    void NameCircuit() {
        Do("Ref& c = p.findnode(C); Ref& d = c.vqdevice; Ref& t = c.tdcalculator; Ref& a = t.rundata.spectrumanal");
    }

    /// A passive section without loss, known as `s`.
    void AddGuide(double length, double index = 3.2, double groupIndex = 3.6) {
        Do(ktFormat("Ref& s = d.addwgsection(1,4,2); s.length=%.17g; s.effindexte=%.17g; s.effgroupindexte=%.17g",
                    length, index, groupIndex)
               .Str());
    }

    /// A source of constant power [mW] and wavelength offset [nm], known as `o`.
    void AddSteadySource(int object, int port, double power = 1, double offset = 0) {
        Do(ktFormat("Ref& o = d.addoptosource(1,%d,%d); o.optosig.powersignal.delete(1);"
                    "Ref& e = o.optosig.powersignal.insert(RAMP,1); e.tw=1000; e.f2=%.17g;"
                    "o.optosig.lambdasignal.sigeltlist[1].f2=%.17g",
                    object, port, power, offset)
               .Str());
    }

    /// The waveguide node `g`: a ridge of 2 um on InP with six quantum wells, its mode solved.
    void AddRidgeGuide() {
        Do("p.addsubnode(rwguideNode,G); Ref& g = p.findnode(G); g.setmaterbase(materials.mat);"
           "g.insertslice(1); Ref& l = g.slices[1]");
        const struct {
            const char* material;
            double size, mx;
            int active;
        } stack[] = {{"nInP", 2, 0, 0},         {"Guide", 0.125, 1.25, 0}, {"Well", 0.042, 0, 1},
                     {"Guide", 0.125, 1.25, 0}, {"pInP", 1.6, 0, 0},       {"Air", 0.5, 0, 0}};
        for (int row = 0; const auto& layer : stack) {
            ++row;
            Do(ktFormat("l.insertlayer(%d); Ref& y = l.layers[%d]; y.material=%s; y.size=%g; y.mx=%g; y.cfseg=%d", row,
                        row, layer.material, layer.size, layer.mx, layer.active)
                   .Str());
        }
        Do("g.copyslab(1); g.insertslice(2); g.pasteslabref(2); g.insertslice(3); g.pasteslabref(3);"
           "g.slices[1].width=3; g.slices[1].etch=2; g.slices[2].width=2; g.slices[3].width=3; g.slices[3].etch=2;"
           "Ref& v = g.evlist; v.svp.solvid=6; v.rvp.maxnmodes=1; v.rvp.mintefrac=50; v.rvp.nx=160; v.rvp.ny=220;"
           "v.update()");
    }

    /// On the ridge guide, known as `s`.
    void AddGainSection(double length, int coreCells = 16) {
        Do(ktFormat("Ref& s = d.addgainwgsection(1,4,0); s.length=%g; s.ncellw=%d; g.copy(); s.pastewgref();"
                    "s.csmodel.insertconnection(1); s.csmodel.alconnections[1].r=3000;"
                    "s.contacts[1].width1=2; s.contacts[1].width2=2",
                    length, coreCells)
               .Str());
    }

    /// Object 1 is the section `s`, 2 and 3 are its facets; `i` is its drive, without a signal; `m` watches the right
    /// facet with the power instrument `w`.
    void AddFabryPerotLaser(int coreCells = 16) {
        AddRidgeGuide();
        AddGainSection(300, coreCells);
        Do("Ref& f = d.addfacet(1,2,0); f.reflcoeffte=0.3; Ref& f = d.addfacet(1,6,0); f.reflcoeffte=0.3;"
           "d.addlink(1,2,2,1,1); d.addlink(1,1,2,3,1);"
           "Ref& i = d.addcurrdrive(1,1,1); i.enablecurrinst=1;"
           "Ref& m = d.addmonitor(1,3,2); Ref& w = m.instrumentlist.insert(facetP,1); w.responsetime=0.02");
    }

    /// The readings of an instrument, and their times.
    std::vector<double> Readings(const std::string& instrument) { return RecordedRow(instrument, 1); }
    std::vector<double> Times(const std::string& instrument) { return RecordedRow(instrument, 0); }
    /// The mean of its readings from that time [ns] on.
    double MeanReading(const std::string& instrument, double from) {
        const std::vector<double> times = Times(instrument), readings = Readings(instrument);
        double sum = 0, count = 0;
        for (std::size_t i = 0; i < times.size(); ++i) {
            if (times[i] >= from) sum += readings[i], ++count;
        }
        return sum / count;
    }

private:
    std::vector<double> RecordedRow(const std::string& instrument, int row) {
        std::vector<double> values = Numbers(instrument + ".data[" + std::to_string(row) + "]");
        values.resize(static_cast<std::size_t>(Number(instrument + ".npoint")) + 1);
        return values;
    }
};

using ScriptedCircuit = CircuitIn<ScriptedProgram>;
