#pragma once

#include "editor/objects/ktclipboard.h"
#include "support/scriptedproject.h"
#include "support/testdocument.h"

inline std::string RecordOf(ktAppObject& object) {
    FBuff out;
    EXPECT_TRUE(object.WriteBlock(out));
    return std::string(out.Text());
}

/// A project with the variable w = 2 in the node `v`, and an empty structure document in the node `n`.
class Layout : public ScriptedProject {
protected:
    Layout() {
        ktGetClipboard().Clear();
        Do("p.addsubnode(ktVariablesNode,V); Ref& v = p.findnode(V); v.addvariable(w); v.setvariable(w,2)");
        node = &TestDocumentNode::AddTo(*this);
    }

    ktDevice& Document() { return *node->GetDevice(); }
    ktAppPlacedObject& Object(int i) { return *Document().GetObjectAt(i); }
    ktCommandManager& History() { return node->GetCommandManager(); }
    std::string Record() { return RecordOf(Document()); }

    /// As an editor runs them: each "@" stands for the document's path. Gives the error.
    std::string TryEdit(KTString statements) {
        statements.GSub('@', Document().GetPath());
        History().Execute(statements);
        return TakeError();
    }
    void Edit(const KTString& statements) { EXPECT_EQ(TryEdit(statements), "") << statements.Str(); }

    TestDocumentNode* node;
};
