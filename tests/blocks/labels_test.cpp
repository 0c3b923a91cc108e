#include "blocks.h"
#include "circuit/blocks/vqdevicelabels.h"
#include "editor/nodes/kteditornode.h"

namespace {

class Labels : public Blocks {
protected:
    Labels() {
        DrawDelayLine();
        Do("m.addpowercoupler(1,6,0); labels.setportlabel(2,4); labels.setportlabel(2,1)");
    }

    VqDeviceLabelsList& List() { return At<VqDeviceLabelsList>("b.subnodes[1].vqbbdevice.labelslist"); }
    std::string Texts() {
        std::string texts;
        for (const VqDeviceLabel* label : List().GetLabels()) texts += label->GetText().Str() + "|";
        return texts;
    }
};

TEST_F(Labels, AreNumberedBySideAndGoWithTheirTerminal) {
    EXPECT_EQ(Texts(), "L1|R1|C1|R2|L2|");
    Do("labels.setportlabel(1,1); labels.label1.side=1");
    EXPECT_EQ(Texts(), "L1|C1|R1|L2|");
    for (const char* place : {"setportlabel(3,1)", "setportlabel(2,5)", "setcontactlabel(2,1)", "setportlabel(0,0)"})
        EXPECT_THAT(FailureOf(std::string("labels.") + place), HasSubstr("has no")) << place;
    EXPECT_EQ(FailureOf("labels.label1.side=7"), "\"labels.label1.side\" must be from 1 to 2, not 7\n");

    Do("m.removeobject(1)");
    EXPECT_EQ(Texts(), "R1|L1|");
    EXPECT_THAT(SavedLibrary(), HasSubstr("1 4 1 2 \"\" // idxObj idxPortOrContact labelType labelSide labelText\n"));
}

TEST_F(Labels, KeepTheirWholeTextInAFile) {
    Do("labels.label3.labeltext=\"p side // top\"");
    ASSERT_EQ(Reopen(SavedLibrary()), "");
    EXPECT_EQ(Texts(), "L1|R1|p side // top|R2|L2|");
}

TEST_F(Labels, AreReadFromTheFirstFormat) {
    std::string saved = SavedLibrary();
    const std::size_t start = saved.find("begin <VqDeviceLabelsList");
    saved.replace(start, saved.find("end\n", start) - start,
                  "begin <VqBBLabelList(1.0)>\n1 [1,1]\n2 [2,2] [1,1] // left\n0\n");
    ASSERT_EQ(Reopen(saved), "");
    EXPECT_EQ(Texts(), "C1|L1|L2|");
    EXPECT_THAT(SavedLibrary(), HasSubstr("2 2 1 1 \"\""));
    EXPECT_NE(Reopen(Replaced(saved, "2 [2,2]", "3 [2,2]")), "");
}

TEST_F(Labels, AnEditedCopyBecomesOneStepThatCanBeUndone) {
    ktCommandManager& history = At<ktEditorNode>("b.subnodes[1]").GetCommandManager();
    KTString script;
    {
        ktCopyMap map;
        const auto edited = ktCopyOf(List(), map);
        VqDeviceLabel& label = *edited->GetLabels().back();
        label.SetText("in \"2\"");
        label.SetSide(VqDeviceLabel::kRight);
        script = List().GetChangeScript(*edited, map);
    }
    history.Execute(script);
    EXPECT_EQ(Texts(), "L1|R1|C1|R2|in \"2\"|");
    EXPECT_EQ(List().CountLabels(VqDeviceLabel::kPort, VqDeviceLabel::kRight), 3);
    history.Undo();
    EXPECT_EQ(Texts(), "L1|R1|C1|R2|L2|");
}

}  // namespace
