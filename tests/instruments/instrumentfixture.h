#pragma once

#include <gmock/gmock.h>

#include "editor/history/ktcommandmanager.h"
#include "editor/nodes/kteditornode.h"
#include "structure/document/fsdevice.h"
#include "structure/instruments/ktinstrument.h"
#include "support/runningprogram.h"
#include "support/userinput.h"

using testing::HasSubstr;

/// One statement for each kind of instrument.
inline constexpr const char* kAddEachKind[] = {
    "addsensorzx(1,2,30,2,3)",          "addmodesensorzx(1,2,180,3)", "addsensory(1,2,3,4)",
    "addboxsensor(1,2,3,4,2)",          "addmodeexcitorzx(1,2,30,3)", "addplaneexcitorzx(1,2,30,2,3)",
    "addgaussianexcitorzx(1,2,30,2,3)", "addbeamexcitory(1,2,3,4)",   "adddipoleexcitor(1,2,3,4,2,1)",
    "addelectricalsource(1,2,3,4,2)",
};

/// A structure document on the layers "low", "core" and "high", which end at y = 1, 1.5 and 3.5, in a project with the
/// variable w = 2. In statements "@" stands for the document, and "#" for its last object.
class InstrumentDocument : public testing::Test, public RunningProgram {
protected:
    InstrumentDocument() {
        Do("p.addsubnode(ktVariablesNode,V); Ref& v = p.findnode(V); v.addvariable(w); v.setvariable(w,2);"
           "p.addsubnode(FsDevice,S)");
        Edit(
            "@.physicallayers.addlayer(); @.physicallayers.addlayer();"
            "@.physicallayers.layers[1].thickness=1; @.physicallayers.layers[1].name=low;"
            "@.physicallayers.layers[2].thickness=0.5; @.physicallayers.layers[2].name=core;"
            "@.physicallayers.layers[3].thickness=2; @.physicallayers.layers[3].name=high");
    }
    ~InstrumentDocument() override { EXPECT_THAT(boxes.texts, testing::IsEmpty()); }

    ktDevice& Document() { return At<ktDevice>("p.findnode(S).device"); }
    ktCommandManager& History() { return dynamic_cast<ktEditorNode&>(*Document().GetParent()).GetCommandManager(); }
    template <class T = ktInstrument>
    T& Last() {
        return dynamic_cast<T&>(*Document().GetObjects().at(Document().GetNumObjects() - 1));
    }

    /// As an editor runs them: one step of the history.
    void Edit(const std::string& statements) {
        History().Execute(WithPaths(statements));
        EXPECT_EQ(TakeError(), "") << statements;
    }
    void ExpectRefusal(const std::string& statements, const std::string& reason = "") {
        History().Execute(WithPaths(statements));
        const std::string error = TakeError();
        EXPECT_NE(error, "") << statements;
        EXPECT_THAT(error, HasSubstr(reason));
    }
    void Add(const std::string& command) { Edit("@." + command); }
    /// What the members of the last object hold, between blanks.
    std::string Ask(std::initializer_list<std::string> members) {
        std::string answers;
        for (const std::string& member : members) answers += " " + Do(WithPaths("#." + member).Str());
        return answers.substr(1);
    }

    static std::string RecordOf(ktAppObject& object) {
        FBuff out;
        EXPECT_TRUE(object.WriteBlock(out));
        return std::string(out.Text());
    }

    MessageBoxes boxes;

private:
    KTString WithPaths(KTString statements) {
        statements.GSub('#', ktFormat("@.objects[%d]", Document().GetNumObjects()));
        statements.GSub('@', Document().GetPath());
        return statements;
    }
};
