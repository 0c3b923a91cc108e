/*
 * Builds a project with a structure document and gives tests short ways to run statements on it
 * and fetch its shapes. Statements pass through Expanded, which replaces "@" by the document's
 * path, and then go to Do.
 */
#pragma once

#include <gmock/gmock.h>

#include "editor/history/ktcommandmanager.h"
#include "editor/nodes/kteditornode.h"
#include "editor/objects/ktcopymap.h"
#include "structure/document/fsdevice.h"
#include "structure/shapes/fsshape.h"
#include "support/scriptedprogram.h"

using testing::HasSubstr;

/// A structure document with the object layers 1 (mask), 2 (3D) and 3 (mask), in a project whose variable `w` is 2.
/// In statements "@" stands for the document.
class Shapes : public testing::Test, public ScriptedProgram {
protected:
    Shapes() {
        Do("p.addsubnode(ktVariablesNode,V); Ref& v = p.findnode(V); v.addvariable(w); v.setvariable(w,2)");
        Do("p.addsubnode(FsDevice,D)");
        Run("@.objectlayers.add3dobjectlayer(); @.objectlayers.addmasklayer()");
    }

    ktDevice& Document() { return At<ktDevice>("p.findnode(D).device"); }
    ktEditorNode& Node() { return dynamic_cast<ktEditorNode&>(*Document().GetParent()); }
    template <class T = FsShape>
    T& Shape(int i = 1) {
        // Numbering starts at 1, as in the statements. A missing number or a wrong type throws
        // instead of returning a null.
        return dynamic_cast<T&>(*Document().GetObjects().at(i - 1));
    }
    /// Runs an add command, such as "addrectangle(1,0,0,0,2,1)".
    FsShape& Add(const std::string& command) {
        // Taken before the command runs; if that adds nothing, Shape(next) throws.
        const int next = Document().GetNumObjects() + 1;
        Run("@." + command);
        return Shape(next);
    }

    std::string Expanded(std::string statements) {
        // Searches from the start after each replacement, so the path itself must not contain "@".
        for (std::size_t at; (at = statements.find('@')) != statements.npos;)
            statements.replace(at, 1, Document().GetPath().Str());
        return statements;
    }
    std::string Run(const std::string& statements) { return Do(Expanded(statements)); }

    static std::string RecordOf(ktAppObject& object) {
        FBuff out;
        object.WriteBlock(out);
        return std::string(out.Text());
    }
};
