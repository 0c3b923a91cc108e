#pragma once

#include <gmock/gmock.h>

#include "editor/document/ktdevice.h"
#include "editor/nodes/kteditornode.h"
#include "support/runningprogram.h"
#include "support/userinput.h"

/// The running program with the variable w = 2 in the node `v`, and an empty structure in the node `n`, named "D".
class WithStructure : public testing::Test, public RunningProgram {
protected:
    WithStructure() {
        Do("p.addsubnode(ktVariablesNode,V); Ref& v = p.findnode(V); v.addvariable(w); v.setvariable(w,2);"
           "p.addsubnode(FsDevice,D); Ref& n = p.findnode(D)");
    }

    ktEditorNode& Node(const std::string& name = "D") {
        Do("Ref& found = p.findnode(" + name + ")");
        return At<ktEditorNode>("found");
    }
    ktDevice& Document() { return *Node().GetDevice(); }

    /// As an editor runs them: each "@" stands for the document's path.
    void Edit(KTString statements) {
        statements.GSub('@', Document().GetPath());
        Node().GetCommandManager().Execute(statements);
        EXPECT_EQ(TakeError(), "") << statements.Str();
    }

    MessageBoxes boxes;
};
