#pragma once

#include <string>
#include <vector>

#include "support/scriptedproject.h"
#include "ui/projects/ktprojnode.h"
#include "wx/tdtw/models/waveguidelookup.h"
#include "wx/wglib/guides/rwguide.h"

/// A project in which tests build rectangular guides of given indices.
class ProjectWithGuides : public ScriptedProject {
protected:
    struct Layer {
        double size;
        double index;
    };

    /// One slice, solved for one TE mode by effective indices. Statements know the guide as `name`.
    RWGuide& AddGuide(const std::string& name, const std::vector<Layer>& layers, double width = 10) {
        Do("p.addsubnode(rwguideNode," + name + "); Ref& " + name + " = p.findnode(" + name + "); Ref& g = " + name);
        Do("g.insertslice(1); g.slices[1].width=" + std::to_string(width));
        for (std::size_t i = 1; i <= layers.size(); ++i) {
            const std::string at = std::to_string(i), index = std::to_string(layers[i - 1].index);
            Do("g.slices[1].insertlayer(" + at + "); Ref& l = g.slices[1].layers[" + at + "]");
            Do("l.size=" + std::to_string(layers[i - 1].size));
            Do("l.nr11=" + index + "; l.nr22=" + index + "; l.nr33=" + index);
        }
        Do("Ref& v = g.evlist; v.svp.solvid=6; v.rvp.maxnmodes=1; v.rvp.mintefrac=50; v.rvp.nx=10; v.rvp.ny=200");
        return *FindRWGuideObject(&At<ktProjectNode>("p"), name);
    }
};
