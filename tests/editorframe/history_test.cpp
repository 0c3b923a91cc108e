#include <random>

#include "circuit/frame/vqcommandids.h"
#include "editorframe/circuitwindow.h"
#include "support/dialoguser.h"
#include "support/griduser.h"
#include "ui/application/ktapp.h"
#include "ui/scripting/ktcmdinput.h"
#include "ui/scripting/ktcommandobject.h"
#include "ui/sheets/propertysheet.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

/// Edits a circuit by chance. Elements lie in the cells of a table, one in
/// each, so that a click hits the one that is meant.
class EditorHistory : public CircuitWindow {
protected:
    static constexpr int kColumns = 4, kRows = 3;

    EditorHistory() {
        Do("p.addsubnode(ktVariablesNode,V); Ref& v = p.findnode(V); v.addvariable(w); v.setvariable(w,300)");
    }

    void EditByChance(CanvasUser& user) {
        const int count = Circuit().GetNumObjects();
        const int object = count > 0 ? Draw(count) + 1 : 0;
        switch (count < 3 ? 0 : count > 8 ? 1 : Draw(5)) {
            case 0:
                Choose(Frame(), std::array{kVqIdWGSection, kVqIdGainWGSection, kVqIdDireCoupler}[Draw(3)]);
                user.Click(FreePlace());
                return user.Type(WXK_ESCAPE);
            case 1: user.Click(PositionOf(object)); return Press(user, WXK_DELETE, wxMOD_NONE, kCmdDelete);
            case 2: return user.Drag(PositionOf(object), FreePlace());
            case 3: return Duplicate(user, object);
            case 4: return EditLength(user, object);
        }
    }

    /// Keys reach the menus only through the display.
    void Press(CanvasUser& user, int key, int modifiers, int command) {
        throughDisplay ? user.Type(key, modifiers) : Choose(Frame(), command);
    }

    void Duplicate(CanvasUser& user, int object) {
        user.Click(PositionOf(object));
        Press(user, 'C', wxMOD_CONTROL, kCmdCopy);
        Press(user, 'V', wxMOD_CONTROL, kCmdPaste);
        Note();
        user.Drag(PositionOf(Circuit().GetNumObjects()), FreePlace());
    }

    void EditLength(CanvasUser& user, int object) {
        user.Click(PositionOf(object));
        const std::string length = ktFormat("w/%d", ++lengths_ + 2).Str();
        const WhenShown<ktPropertyEditor> typist([&](ktPropertyEditor& sheet) {
            wxPropEditor& grid = *FindInside<wxPropEditor>(sheet);
            int row = 1;
            while (grid.GetRowName(sheet.GetPanel().GetRow(row)) != "length") ++row;
            GridUser(grid).Enter(sheet.GetPanel().GetRow(row), length.c_str());
            sheet.Close();
        });
        Choose(Frame(), kCmdProperties);
        ASSERT_TRUE(ShowAndActivate(Frame()));
        EXPECT_THAT(RecordOf(Frame()), HasSubstr(length));
    }

    ktPlanPoint FreePlace() {
        for (;;) {
            const ktPlanPoint place(5 + 10 * Draw(kColumns), 4 + 8 * Draw(kRows));
            const auto isThere = [&](const auto& object) {
                return std::abs(object->GetPosition().x - place.x) < 4 &&
                       std::abs(object->GetPosition().y - place.y) < 3;
            };
            if (std::ranges::none_of(Circuit().GetObjects(), isThere)) return place;
        }
    }

    /// Each gesture is one step, and must have changed something.
    void Note() {
        const std::string record = RecordOf(Frame());
        ASSERT_TRUE(records.empty() || record != records.back()) << "step " << records.size() << " did nothing";
        records.push_back(record);
    }

    void TypeLine(const std::string& line) {
        KtCommandInputCtrl& input = *ktApp::getInstance()->getCommandInputCtrl();
        input.setInputText(input.getPrompt() + ToWx(line));
        SendKey(input, WXK_RETURN);
    }

    std::vector<std::string> records;
    bool throughDisplay = false;

private:
    int Draw(int count) { return static_cast<int>(chance_() % count); }

    std::mt19937 chance_{23};
    int lengths_ = 0;
};

TEST_F(EditorHistory, TwentyUndosAndRedosRetraceTheEndOfTwoHundredEdits) {
    CanvasUser quick(Canvas());
    for (Note(); records.size() <= 180 && !HasFailure(); Note()) EditByChance(quick);
    throughDisplay = true;
    CanvasUser user(Canvas(), CanvasUser::kReal);
    for (; records.size() <= 200 && !HasFailure(); Note()) EditByChance(user);
    ASSERT_FALSE(HasFailure());
    EXPECT_THAT(records.back(), HasSubstr("w/"));

    const std::size_t last = records.size() - 1;
    for (std::size_t back = 1; back <= 20; ++back) {
        user.Type('Z', wxMOD_CONTROL);
        ASSERT_EQ(RecordOf(Frame()), records[last - back]) << "undo " << back;
    }
    EXPECT_FALSE(IsEnabled(Frame(), kCmdUndo));
    for (std::size_t step = last - 19; step <= last; ++step) {
        user.Type('Y', wxMOD_CONTROL);
        ASSERT_EQ(RecordOf(Frame()), records[step]) << "redo to " << step;
        ASSERT_EQ(std::ssize(ShownObjects(Frame())), Circuit().GetNumObjects());
    }
    EXPECT_FALSE(IsEnabled(Frame(), kCmdRedo));
    EXPECT_THAT(boxes.texts, IsEmpty());
}

TEST_F(EditorHistory, UndoKeepsTheViewAndReturnsToTheSelectTool) {
    AddChain();
    Select(Frame(), {1});
    Choose(Frame(), kCmdDelete);
    EXPECT_THAT(ShownObjects(Frame()), ElementsAre(1, 2));  // the link and the source went with their section
    Choose(Frame(), kCmdZoomIn);
    Choose(Frame(), kVqIdFacet);
    const RectT<double> view = Canvas().getZoomRect();

    CanvasUser(Canvas(), CanvasUser::kReal).Type(WXK_BACK, wxMOD_ALT);
    EXPECT_THAT(ShownObjects(Frame()), ElementsAre(1, 2, 3, 4, 5));
    EXPECT_EQ(Canvas().getZoomRect(), view);
    EXPECT_EQ(Frame().GetCurrentTool(), kCmdSelectTool);
    EXPECT_TRUE(Frame().GetMenuBar()->IsChecked(kCmdSelectTool));
}

TEST_F(EditorHistory, ATypedLineForAnOpenEditorCanBeUndone) {
    AddChain();
    const std::string before = RecordOf(Frame());
    const std::string circuit = "app.subnodes[1].subnodes[1].vqdevice";

    TypeLine(circuit + ".objects[1].length=77\n  " + circuit + ".addfacet(1,30,4)");
    EXPECT_EQ(Number("d.objects[1].length"), 77);
    EXPECT_EQ(ShownObjects(Frame()).size(), 6);
    Choose(Frame(), kCmdUndo);
    Choose(Frame(), kCmdUndo);
    EXPECT_EQ(RecordOf(Frame()), before);
}

TEST_F(EditorHistory, ATypedLineMayBeginWithANameOfTheUsers) {
    AddChain();
    std::vector<std::string> texts{RecordOf(Frame())};
    for (const char* line :
         {"Ref& s = d.addgainwgsection(1,30,4)", "s.length=5", "p.findnode(C).vqdevice.addfacet(1,30,8)",
          "Ref& e = d.addcurrdrive(1,6,1); Ref& e = e.elecsig.insert(RAMP,1); e.tw=41", "s.csmodel.insertconnection(1)",
          "d.objects[1].length=8; d.objects[2].length=9"}) {
        TypeLine(line);
        texts.push_back(RecordOf(Frame()));
        EXPECT_NE(texts[texts.size() - 2], texts.back()) << line;
    }
    EXPECT_THAT(texts.back(), HasSubstr("41 "));
    for (std::size_t i = texts.size() - 1; i-- > 0;) {
        for (int n = i == 3 ? 3 : 1; n > 0; --n) Choose(Frame(), kCmdUndo);
        EXPECT_EQ(RecordOf(Frame()), texts[i]);
    }
    TypeLine("d.addfacet(1,30,8)");
    EXPECT_EQ(ShownObjects(Frame()).size(), 6) << "the name is that of the circuit which the undo has put in place";
    EXPECT_THAT(boxes.texts, IsEmpty());
}

TEST_F(EditorHistory, ARefusedLineLeavesTheNamesOfObjects) {
    AddChain();
    TypeLine("Ref& s = d.objects[1]");
    for (const char* refused : {"s.length=1+", "s.wgdef=7"}) {
        TypeLine(refused);
        EXPECT_EQ(FailureOf("s.length"), "") << refused;
    }
    const std::string before = RecordOf(Frame());
    TypeLine("s.length=5");
    Choose(Frame(), kCmdUndo);
    EXPECT_EQ(RecordOf(Frame()), before);
}

TEST_F(EditorHistory, ATypedLineThatFailsSaysWhy) {
    Frame();
    KtCommandInputCtrl& input = *ktApp::getInstance()->getCommandInputCtrl();
    for (const char* path :
         {"app.subnodes[1].subnodes[1]", "app.subnodes[1].subnodes[0]", "app.subnodes[x]", "app.subnodes[1"}) {
        boxes.texts.clear();
        TypeLine("cls");
        TypeLine(path + std::string(".vqdevice.nonsense()"));
        ASSERT_EQ(boxes.texts.size(), 1) << path;
        EXPECT_THAT(FromWx(input.GetValue()), HasSubstr(boxes.texts[0].substr(0, boxes.texts[0].find('\n')))) << path;
        EXPECT_FALSE(IsEnabled(Frame(), kCmdUndo));
    }
}

}  // namespace
