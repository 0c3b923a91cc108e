#pragma once

#include <cmath>

#include "support/scriptedproject.h"
#include "wx/wglib/nodes/wguidenode.h"

/// A project with the variables node `v`, in which `g` names a guide and `e` its mode list.
class WaveguideProject : public ScriptedProject {
protected:
    WaveguideProject() { Do("p.addsubnode(ktVariablesNode,V); Ref& v = p.findnode(V)"); }

    static std::string Index(const std::string& region, const std::string& n) {
        return region + ".nr11=" + n + "; " + region + ".nr22=" + n + "; " + region + ".nr33=" + n + ";";
    }

    void Name(const std::string& node) { Do("Ref& g = p.findnode(" + node + "); Ref& e = g.evlist"); }
    void Add(const std::string& type, const std::string& node = "G") {
        Do("p.addsubnode(" + type + "," + node + ")");
        Name(node);
    }
    void SetVariable(const std::string& name, const std::string& value) {
        Do("v.addvariable(" + name + "); v.setvariable(" + name + "," + value + ")");
    }
    void Reopen() {
        SaveAndReopen();
        Do("Ref& v = p.findnode(V)");
        Name("G");
    }

    /// 0.45 by 0.22 um of silicon in oxide, in a window of 3 by 2.22 um. Its three slices share one slab.
    void AddWire() {
        Add("rwguideNode");
        Do("g.insertslice(1); Ref& s = g.slices[1]; s.width=0.45; s.insertlayer(1); s.insertlayer(2); s.insertlayer(3);"
           "s.layers[2].size=0.22;" +
           Index("s.layers[1]", "1.444") + Index("s.layers[2]", "3.48") + Index("s.layers[3]", "1.444") +
           "g.insertslice(1); g.insertslice(3); g.copyslab(2); g.pasteslabref(1); g.pasteslabref(3);"
           "g.slices[1].width=1.275; g.slices[1].etch=1.22; g.slices[3].width=1.275; g.slices[3].etch=1.22");
    }

    template <class Kind = WGuide>
    Kind& Guide(const std::string& node = "g") {
        return dynamic_cast<Kind&>(*At<WGuideNode>(node).GetGuide());
    }

    /// The real index at a point, at 1.55 um.
    double IndexAt(double x, double y, const std::string& node = "g") {
        WGuide& guide = Guide(node);
        guide.SetWavelength(1.55, guide.materbase);
        wgGetRixWorkSp workSpace;
        CStensor eps;
        guide.GetRix(eps, x, y, workSpace);
        return std::sqrt(eps.xx).real();
    }

    CheckSum SumOf(int kind) {
        Guide().SetWavelength(1.55, Guide().materbase);
        return Guide().getCheckSum(kind);
    }

    bool IsModified() { return At<ktProject>("p").getDirty(); }

    /// Replaces a text in the saved project and opens that again.
    std::string OpenEdited(const std::string& from, const std::string& to) {
        std::string text = folder.Read("p.prj");
        text.replace(text.find(from), from.size(), to);
        folder.Write("p.prj", text);
        return FailureOf("app.closeall(); app.openproject(p.prj)");
    }
};
