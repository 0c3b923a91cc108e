#pragma once

#include "editor/frame/kteditorframe.h"
#include "support/runningprogram.h"
#include "support/sheetuser.h"

/// A structure `d` in its editor, in a project with the variable `w`, which is 0.25. From the bottom up it has the
/// physical layers Base, Core and Cap, and the object layers Ribs, a mask, and Bodies.
class LayerEditor : public testing::Test, public RunningProgram {
protected:
    LayerEditor() {
        Do("p.addsubnode(ktVariablesNode,V); Ref& vars = p.findnode(V); vars.addvariable(w); vars.setvariable(w,0.25);"
           "p.addsubnode(FsDevice,S); Ref& s = p.findnode(S); Ref& d = s.device;"
           "d.setmaterialsdatabase(materials.mat);"
           "d.physicallayers.addlayer(); d.physicallayers.addlayer(); d.objectlayers.add3dobjectlayer();"
           "d.physicallayers.layers[1].name=Base; d.physicallayers.layers[2].name=Core;"
           "d.physicallayers.layers[3].name=Cap; d.objectlayers.layers[1].name=Ribs;"
           "d.objectlayers.layers[2].name=Bodies");
    }
    ~LayerEditor() override {
        EXPECT_THAT(boxes.texts, testing::IsEmpty());
        Do("app.closeall()");
    }

    ktEditorFrame& Editor() {
        if (!editor_) editor_ = &OpenWindow<ktEditorFrame>("s");
        return *editor_;
    }
    /// Undo brings another one.
    ktDevice& Device() { return *Editor().GetDevice(); }
    std::vector<std::string> TakeMessages() { return std::exchange(boxes.texts, {}); }

    MessageBoxes boxes;

private:
    ktEditorFrame* editor_ = nullptr;
};
