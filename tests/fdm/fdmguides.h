#pragma once

#include <algorithm>
#include <vector>

#include "common/geometry/calcdiagnostics.h"
#include "common/text/ktstring.h"
#include "support/scriptedproject.h"
#include "wx/wglib/modes/wgevlist.h"

/// Builds guides by statements. The one built last is `g`, its mode list `e`.
class FdmGuides : public ScriptedProject {
protected:
    struct Layer {
        double size;
        double index;
    };

    FdmGuides() { calcDiagnostics.reset(); }

    [[gnu::format(printf, 1, 2)]] static std::string Text(const char* format, ...) {
        char text[1000];
        va_list arguments;
        va_start(arguments, format);
        std::vsnprintf(text, sizeof text, format, arguments);
        va_end(arguments);
        return text;
    }

    void NewGuide(const char* type, double lambda) {
        ++guides_;
        Do(Text("p.addsubnode(%s,G%d); Ref& g = p.findnode(G%d); Ref& e = g.evlist", type, guides_, guides_));
        Do(Text("e.svp.lambda=%.17g", lambda));
        slices_ = shapes_ = 0;
    }

    void AddSlice(double width, const std::vector<Layer>& layers) {
        ++slices_;
        Do(Text("g.insertslice(%d); Ref& s = g.slices[%d]; s.width=%.17g", slices_, slices_, width));
        for (int n = 0; const auto& [size, index] : layers) {
            Do(Text("s.insertlayer(%d); Ref& l = s.layers[%d]; l.size=%.17g", n + 1, n + 1, size));
            Do(Text("l.nr11=%.17g; l.nr22=%.17g; l.nr33=%.17g", index, index, index));
            ++n;
        }
    }

    struct Slice {
        double width;
        std::vector<Layer> layers;
    };
    /// From left to right and from the bottom up, or mirrored.
    void AddSlices(std::vector<Slice> slices, bool isTurnedX, bool isTurnedY) {
        if (isTurnedX) std::ranges::reverse(slices);
        for (auto& [width, layers] : slices) {
            if (isTurnedY) std::ranges::reverse(layers);
            AddSlice(width, layers);
        }
    }

    /// Behind the earlier ones.
    void AddShape(const char* type, double x, double y, double width, double height, double index) {
        ++shapes_;
        Do(Text("g.insertshape(%d,%s,%.17g,%.17g); Ref& c = g.shapes[%d]", shapes_, type, x, y, shapes_));
        Do(Text("c.setSize(%.17g,%.17g); c.nr11=%g; c.nr22=%g; c.nr33=%g", width, height, index, index, index));
    }

    /// A one-dimensional problem: the core between two equal claddings.
    void NewSlab(bool alongX, double lambda, Layer core, Layer cladding) {
        NewGuide("rwguideNode", lambda);
        if (alongX)
            for (const Layer& layer : {cladding, core, cladding}) AddSlice(layer.size, {{1, layer.index}});
        else
            AddSlice(1, {cladding, core, cladding});
        Do(Text("e.svp.buff=\"V1 4 4 %d\"", alongX ? 1 : 2));
    }
    /// The fundamental mode of that slab, with the electric field along its layers or across them.
    double SlabIndex(bool alongX, bool isTE, int cells) {
        Do(Text("e.rvp.mintefrac=%d", isTE != alongX ? 100 : 0));
        return Solve(alongX ? cells : 8, alongX ? 8 : cells, 1).at(0);
    }

    /// Silicon of 0.45 x 0.22 um in silica.
    void NewWire() {
        NewGuide("rwguideNode", 1.55);
        AddSlice(0.775, {{1.62, 1.444}});
        AddSlice(0.45, {{0.7, 1.444}, {0.22, 3.48}, {0.7, 1.444}});
        AddSlice(0.775, {{1.62, 1.444}});
    }

    wgEVlist& List() { return At<wgEVlist>("g.evlist"); }

    /// Of the active modes.
    std::vector<double> Indices() {
        std::vector<double> indices;
        for (const wgActiveEVtype& entry : List().entries)
            if (entry.state == wgActiveEVtype::kActive)
                indices.push_back(entry.mode.getBeta().real() / entry.mode.ko());
        return indices;
    }

    std::vector<double> Solve(int nx, int ny, int modes) {
        Do(Text("e.rvp.nx=%d; e.rvp.ny=%d; e.rvp.maxnmodes=%d; e.update()", nx, ny, modes));
        return Indices();
    }

private:
    int guides_ = 0;
    int slices_ = 0;
    int shapes_ = 0;
};
