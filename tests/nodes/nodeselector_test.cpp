/*
 * Tests the dialog that picks a node from the tree, and the path it returns. Browser works the
 * real controls: it changes the selection and then sends the event that a user's click would
 * cause. The fixture adds nested sheets to P and a design without sheets, so that the filter, the
 * levels and relative paths have something to tell apart.
 */
#include <wx/choice.h>
#include <wx/listbox.h>

#include "nodewindows.h"
#include "ui/nodes/ktnodeselector.h"

namespace {

/// The controls of the dialog, in the user's hands.
struct Browser {
    explicit Browser(wxDialog& dialog)
        : list(dynamic_cast<wxListBox&>(*dialog.FindWindow(ktNodeDialog::kIdList))),
          levels(dynamic_cast<wxChoice&>(*dialog.FindWindow(ktNodeDialog::kIdLevels))),
          name(dynamic_cast<wxTextCtrl&>(*dialog.FindWindow(ktNodeDialog::kIdName))) {}

    // Selecting from code raises no event in wx, so the dialog would not notice without the one
    // sent here.
    void Select(const char* line) {
        ASSERT_TRUE(list.SetStringSelection(line)) << line;
        SendCommand(list, wxEVT_LISTBOX);
    }
    void Enter(const char* line) {
        Select(line);
        SendCommand(list, wxEVT_LISTBOX_DCLICK, list.GetSelection());
    }
    std::string Lines() const { return FromWx(wxJoin(list.GetStrings(), '|')); }
    std::string Levels() const { return FromWx(wxJoin(levels.GetStrings(), '|')); }

    wxListBox& list;
    wxChoice& levels;
    wxTextCtrl& name;
};

class NodeSelector : public NodeWindows {
protected:
    NodeSelector() {
        Do("app.addsubnode(design,Empty)");
        DoOn("P", "addsubnode(sheet,a)");
        DoOn("P", "addsubnode(sheet,b)");
        DoOn("P/a", "addsubnode(sheet,inner)");
    }
};

TEST_F(NodeSelector, ListsWhatMatchesOrLeadsToAMatch) {
    InDialog<ktNodeDialog>([](ktNodeDialog& dialog) {
        Browser browser(dialog);
        // "Empty" holds no sheet and is left out. P is no sheet itself but leads to some, hence
        // the "[...]", and selecting it does not replace the initial name.
        EXPECT_EQ(browser.Lines(), "[P] [...]");
        EXPECT_EQ(browser.Levels(), "<ROOT>");
        browser.Select("[P] [...]");
        EXPECT_EQ(TextOf(browser.name), "initial");

        SendKey(browser.list, WXK_RETURN);
        browser.Enter("b");
        EXPECT_EQ(browser.Lines(), "../|a [...]|b");
        KeepScreenshot(dialog, "nodeselector");
        browser.Enter("a [...]");
        EXPECT_EQ(browser.Levels(), "<ROOT>|  P|    a");
        // Going up selects the node just left.
        browser.Enter("../");
        EXPECT_EQ(TextOf(browser.name), "a");

        browser.levels.SetSelection(0);
        SendCommand(browser.levels, wxEVT_CHOICE);
        EXPECT_EQ(browser.list.GetStringSelection(), "[P] [...]");
        EXPECT_EQ(TextOf(browser.name), "");
        Click(*dialog.FindWindow(wxID_CANCEL));
    });
    EXPECT_EQ(ktNodeSelector("Choose a sheet", nullptr, "initial", Sheet::getStaticClassInfo(), 0, nullptr), "");
}

TEST_F(NodeSelector, StaysBelowTheTopLevel) {
    ktNodeDialog dialog(frame, "", At("P"), "", nullptr, 1);
    // With a top level of 1 there is neither "../" nor "<ROOT>" to leave P by, and without a class
    // filter the other children appear too.
    EXPECT_EQ(Browser(dialog).Lines(), "v|n|s|a [...]|b");
    EXPECT_EQ(Browser(dialog).Levels(), "P");
}

TEST_F(NodeSelector, GivesAPathThatFindsTheNodeAgain) {
    // Each row holds the node whose children are listed, the typed name, the node the path starts
    // from, and the result. From P/b, "inner" under P/a is one step up to P and then down:
    // "../a/inner". Without a base the path is absolute.
    for (const auto& [under, typed, base, path] : {std::tuple{"P/a", " inner ", "", "/P/a/inner"},
                                                   {"P/a", "inner", "P/a", "inner"},
                                                   {"P/a", "inner", "P/b", "../a/inner"},
                                                   {"P", "a", "P/a/inner", "../../a"},
                                                   {"P", "b", "Empty", "../P/b"},
                                                   {"P", "", "", "/P/"}}) {
        user.Answers([](wxDialog&) { return wxID_OK; });
        EXPECT_EQ(ktNodeSelector("", At(under), typed, nullptr, 0, At(base)).Str(), path);
        // Relative paths are also followed from their base and must end at the node that was
        // meant.
        if (At(base)) {
            EXPECT_EQ(At(base)->FindNode(path), At(under)->FindNode(Trimmed(typed)));
        }
    }
}

}  // namespace
