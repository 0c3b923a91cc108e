/*
 * Drives two list dialogs from inside their own event loops: one edits the items of a list through
 * property rows, the other just passes button presses on with a position. WhileShown queues the
 * steps before the dialog runs and closes it afterwards. The main concern is an entry still open
 * in the grid, which must reach its item before another action moves on, or stop that action if it
 * is wrong.
 */
#include <wx/frame.h>
#include <wx/listbox.h>

#include "driving.h"
#include "support/griduser.h"
#include "ui/sheets/listeditordialog.h"
#include "ui/sheets/listpropeditor.h"

using testing::ElementsAre;
using Editor = ktHomoListEditorBase;

namespace {

struct Connection {
    double resistivity = 0;
    wxColour colour = *wxWHITE;
};

// Changes nothing but access: it takes over the constructors and makes PropEd callable from the
// tests.
class Dialog : public ktHomoListEditorDlg<Connection> {
public:
    using ktHomoListEditorDlg::ktHomoListEditorDlg;
    using ktHomoListEditorDlg::PropEd;
};

class ListEditor : public testing::Test {
protected:
    ListEditor() { dialog.AddColourProp("colour", "", dialog.GetWorkingItem().colour); }

    // The steps run while Execute is active, and its result tells whether the list was changed.
    bool Run(std::function<void()> steps) {
        WhileShown(dialog, std::move(steps));
        return dialog.Execute();
    }
    void Press(int id) { Click(*dialog.FindWindow(id)); }
    void Select(int line) {
        // Lines count from 1 here and from 0 in the list box. SetSelection raises no event, so it
        // is sent separately.
        listBox.SetSelection(line - 1);
        SendCommand(listBox, wxEVT_LISTBOX);
    }
    std::vector<double> Values() const {
        std::vector<double> values;
        for (const Connection& connection : list) values.push_back(connection.resistivity);
        return values;
    }

    // The order of these members matters: the dialog takes the address of the list, and the row,
    // list box and user are taken from the dialog. The resistivity row is also added before the
    // constructor body adds the colour row.
    List<Connection> list{{1, *wxRED}, {2, *wxGREEN}, {3, *wxBLUE}};
    Dialog dialog{nullptr, &list, "Active Layer Connections", wxDefaultPosition, wxSize(530, 250)};
    wxPropEditorRow* row = dialog.AddProp("resistivity", "electrical resistivity between contact and active layer",
                                          dialog.GetWorkingItem().resistivity, "[ohm.um2]", "%.7g");
    wxListBox& listBox = dynamic_cast<wxListBox&>(*dialog.FindWindow(Editor::kListId));
    GridUser user{dialog.PropEd()->GetGrid()};
};

TEST_F(ListEditor, BrowsingAndCopyingChangeNothing) {
    EXPECT_FALSE(Run([&] {
        EXPECT_THAT(listBox.GetStrings(), ElementsAre("Element 1", "Element 2", "Element 3", ""));
        Select(2);
        user.Click(row);
        EXPECT_EQ(user.FieldText(), "2");
        KeepScreenshot(dialog, "list");
        Press(Editor::kCopyId);
        Select(4);
        EXPECT_FALSE(dialog.PropEd()->IsShown());
        Select(3);
        EXPECT_TRUE(dialog.PropEd()->IsShown());
    }));
    EXPECT_THAT(Values(), ElementsAre(1, 2, 3));
    EXPECT_EQ(list[2].colour, *wxGREEN);
}

TEST_F(ListEditor, NoActionLosesTheOpenEntry) {
    dialog.setListLineFunction(
        [](const Connection& item, int) { return wxString::Format("R = %g", item.resistivity); });
    EXPECT_TRUE(Run([&] {
        user.Type(row, "10");
        // Moving to another line must store the 10 in the first item and refresh its label.
        Select(2);
        EXPECT_EQ(listBox.GetString(0), "R = 10");
        EXPECT_EQ(listBox.GetSelection(), 1);
        user.Type(row, "20");
        Press(Editor::kNewId);
        // New inserts before the current item, after the 20 has been stored in it.
        EXPECT_THAT(Values(), ElementsAre(10, 0, 20, 3));
        user.Type(row, "15");
        Press(Editor::kCopyId);
        user.Type(row, "16");
        // The copy was taken at 15, before 16 was typed. Paste stores the 16 and puts the 15 in
        // front of it, and the pasted item becomes the current one.
        Press(Editor::kPasteId);
        EXPECT_THAT(Values(), ElementsAre(10, 15, 16, 20, 3));
        user.Type(row, "14");
        Press(Editor::kCutId);
        // The cut item took the typed 14 with it. Without a selection, Paste appends it at the
        // end.
        listBox.SetSelection(wxNOT_FOUND);
        Press(Editor::kPasteId);
        EXPECT_THAT(Values(), ElementsAre(10, 16, 20, 3, 14));
        // Left open on purpose: closing the dialog must still store it.
        user.Type(row, "50");
    }));
    EXPECT_THAT(Values(), ElementsAre(10, 16, 20, 3, 50));
}

TEST_F(ListEditor, AfterACutTheItemShownIsTheOneEdited) {
    EXPECT_TRUE(Run([&] {
        Select(3);
        Press(Editor::kCutId);
        // After the last item is cut, the first is shown, so 7 must replace 1 and not end up in
        // the 2.
        user.Enter(row, "7");
        EXPECT_THAT(Values(), ElementsAre(7, 2));

        Press(Editor::kCutId);
        Press(Editor::kCutId);
        EXPECT_EQ(dialog.getCurrentIndex(), Editor::kNoItem);
        EXPECT_FALSE(dialog.PropEd()->IsShown());
        EXPECT_TRUE(listBox.HasFocus());
        // New must also work when there is no current item.
        Press(Editor::kNewId);
        user.Type(row, "8");
    }));
    EXPECT_THAT(Values(), ElementsAre(8));
}

TEST_F(ListEditor, AWrongEntryStopsEveryAction) {
    EXPECT_FALSE(Run([&] {
        user.Type(row, "x");
        Select(2);
        Press(Editor::kCutId);
        // Close without force is refused while the entry is wrong, and the selection is back on
        // the first line. The forced close in WhileShown then ends the dialog without storing "x".
        EXPECT_FALSE(dialog.Close());
        EXPECT_EQ(listBox.GetSelection(), 0);
        EXPECT_EQ(user.FieldText(), "x");
    }));
    EXPECT_THAT(Values(), ElementsAre(1, 2, 3));
}

class RecordingList : public ktListPropEditorBase {
public:
    using ktListPropEditorBase::ktListPropEditorBase;

    // Stays 2 whatever is pressed, so the recorded positions do not depend on earlier calls.
    int GetNoOfElements() override { return 2; }
    void NewElement(int index) override { Note("new", index); }
    void CutElement(int index) override { Note("cut", index); }
    void CopyElement(int index) override { Note("copy", index); }
    void PasteElement(int index) override { Note("paste", index); }
    void EditElement(int index) override { Note("edit", index); }

    std::vector<std::string> calls;

private:
    void Note(const std::string& action, int index) { calls.push_back(action + " " + std::to_string(index)); }
};

TEST(SimpleListEditor, ActsOnlyOnPositionsThatExist) {
    RecordingList dialog(new wxFrame(nullptr, wxID_ANY, ""), "Layers", nullptr);
    auto& listBox = dynamic_cast<wxListBox&>(*dialog.FindChild("IDC_LISTBOX"));
    WhileShown(dialog, [&] {
        EXPECT_THAT(listBox.GetStrings(), ElementsAre("element#1", "element#2", ""));
        KeepScreenshot(dialog, "simple-list");
        // Index 1 is the second element and index 2 the empty line behind both. There, New and
        // Paste are passed on as position 3, while Cut, Copy and Edit have nothing to act on.
        for (const int selection : {1, 2})
            for (const char* button : {"IDC_NEW", "IDC_CUT", "IDC_COPY", "IDC_PASTE", "IDC_EDIT"}) {
                // Set again for each button, so that a click that moves the selection cannot
                // affect the next one.
                listBox.SetSelection(selection);
                Click(*dialog.FindChild(button));
            }
        SendCommand(listBox, wxEVT_LISTBOX_DCLICK);
    });
    dialog.DoExecute();
    EXPECT_THAT(dialog.calls,
                ElementsAre("new 2", "cut 2", "copy 2", "paste 2", "edit 2", "new 3", "paste 3", "edit 1"));
}

}  // namespace
