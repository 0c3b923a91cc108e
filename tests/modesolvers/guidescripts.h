#pragma once

#include <string>

#include "common/text/ktstring.h"
#include "support/scriptedproject.h"
#include "wx/wglib/engines/wgsolversettings.h"

/// A project with a guide `g` and its mode list `e`.
class GuideScripts : public ScriptedProject {
protected:
    using Layers = std::vector<std::pair<double, double>>;  ///< thickness and index

    ~GuideScripts() override { WgSolverSettings = {}; }

    /// The first is called G.
    void AddGuide(const std::string& nodeType) {
        const std::string name = std::string(++guides_, 'G');
        Do("p.addsubnode(" + nodeType + "," + name + "); Ref& g = p.findnode(" + name + "); Ref& e = g.evlist");
    }

    void Set(const std::string& region, const char* property, double value) {
        for (const char* component : {"11", "22", "33"})
            Do(ktFormat("%s.%s%s=%.17g", region.c_str(), property, component, value).Str());
    }

    void AddSlice(int number, double width, const Layers& layers, double etch = 0) {
        const std::string slice = "g.slices[" + std::to_string(number) + "]";
        Do(ktFormat("g.insertslice(%d); %s.width=%g; %s.etch=%g", number, slice.c_str(), width, slice.c_str(), etch)
               .Str());
        for (int i = 1; const auto& [size, index] : layers) {
            const std::string layer = slice + ".layers[" + std::to_string(i) + "]";
            Do(ktFormat("%s.insertlayer(%d); %s.size=%g", slice.c_str(), i++, layer.c_str(), size).Str());
            Set(layer, "nr", index);
        }
    }

    /// For the effective-index solver.
    void AddRidge(const Layers& layers, double width, double side, double etch) {
        AddGuide("rwguideNode");
        AddSlice(1, side, layers, etch);
        AddSlice(2, width, layers);
        AddSlice(3, side, layers, etch);
        Do("e.svp.solvid=6; e.svp.lambda=1.55");
    }

    /// 3 by 2.22 um.
    void AddSiliconWire() { AddRidge({{1, 1.444}, {0.22, 3.48}, {1, 1.444}}, 0.45, 1.275, 1.22); }

    void AddFibre(double radius, double core, double outerRadius, double cladding, double lambda) {
        AddGuide("fwguideNode");
        Do(ktFormat("g.layers[1].size=%g; g.layers[2].size=%g; e.svp.lambda=%g", radius, outerRadius - radius, lambda)
               .Str());
        Set("g.layers[1]", "nr", core);
        Set("g.layers[2]", "nr", cladding);
    }

    static std::string Mode(int number) { return "e.list[" + std::to_string(number) + "]"; }
    double Index(int number) { return ComplexNumber(Mode(number) + ".neff()").real(); }

    /// Component 1 to 6 of a mode at a point.
    std::complex<double> FieldAt(int mode, int component, double x, double y) {
        Do(Mode(mode) + ktFormat(".profile.setfieldlinex(%d,%.17g,%.17g,%.17g,1)", component, x, y, y).Str());
        return ComplexNumber(Mode(mode) + ".profile.fieldline[0]");
    }

    /// With exp(-i beta z), d/dx Fx + d/dy Fy = i beta Fz, for F = E (component 1) or H (4) in a homogeneous place.
    void ExpectNoDivergence(int mode, int component, double x, double y, double tolerance) {
        constexpr double h = 1e-3;
        const std::complex<double> transverse =
            (FieldAt(mode, component, x + h, y) - FieldAt(mode, component, x - h, y) +
             FieldAt(mode, component + 1, x, y + h) - FieldAt(mode, component + 1, x, y - h)) /
            (2 * h);
        const std::complex<double> longitudinal =
            std::complex(0.0, 1.0) * ComplexNumber(Mode(mode) + ".beta()") * FieldAt(mode, component + 2, x, y);
        EXPECT_GT(std::abs(transverse), 0);
        EXPECT_LT(std::abs(transverse - longitudinal), tolerance * std::abs(transverse))
            << "mode " << mode << ", component " << component;
    }

private:
    int guides_ = 0;
};
