#include <gmock/gmock.h>
#include <wx/scopeguard.h>
#include <wx/wx.h>

#include "common/errors/kterror.h"
#include "support/userinput.h"
#include "support/windows.h"
#include "testlayout.h"
#include "ui/dialogs/listeditorbase.h"
#include "ui/toolkit/guihooks.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

struct Layer {
    int thickness;
    KTString type = "plain";
    int doping = 0;
};

const char* EditorLayout() {
    return TestLayout("wxDialog", "LAYERS",
                      {Control("wxListBox", "IDC_DATALIST", "<size>-1,60d</size>"),
                       Box("wxHORIZONTAL", {Control("wxChoice", "IDC_NEWTYPE"), Button("IDC_NEW", "New"),
                                            Button("IDC_DELETE", "Delete"), Button("IDC_CUT", "Cut"),
                                            Button("IDC_COPY", "Copy"), Button("IDC_PASTE", "Paste")}),
                       Control("wxTextCtrl", "TITLE"), Control("wxStaticText", "IDC_TYPESTRING"),
                       Control("wxTextCtrl", "THICKNESS"), Control("wxStaticText", "PLACE"), Button("IDOK", "OK")});
}

class LayerEditor : public ListEditorDlg {
public:
    explicit LayerEditor(int flags = 0) : ListEditorDlg(new wxFrame(nullptr, wxID_ANY, ""), EditorLayout(), flags) {
        DConnect(title, "TITLE");
        DConnect(selection_.thickness, "THICKNESS");
        dopingPanel->DConnect(selection_.doping, "DOPING");
        DConnectType(&Child(*this, "THICKNESS"), "");
        DConnectType(new DPanel(this, TestLayout("wxPanel", "PLAIN", {})), "PLACE", "plain");
        DConnectType(dopingPanel, "PLACE", "doped");
        SetupWindow();
    }

    void OnGetSelectionType(KTString& type) override { type = selection_.type; }
    void OnGetSelectionString(KTString& text) override { text = std::to_string(selection_.thickness); }
    bool OnDeleteElt(int index) override {
        layers.erase(layers.begin() + index - 1);
        return true;
    }
    void OnInsertNewElt(int index, const KTString& type) override {
        layers.insert(layers.begin() + index - 1, {0, type});
    }
    void OnCopyListEltToSelection(int index) override { selection_ = layers.at(index - 1); }
    void OnCopySelectionToListElt(int index) override {
        if (selection_.thickness < 0) return error.set("too thin");
        layers.at(index - 1) = selection_;
    }
    void OnCopyEltToClipboard(int index) override { clipboard_ = layers.at(index - 1); }
    void OnPasteElt(int index) override { layers.insert(layers.begin() + index - 1, clipboard_); }
    int OnGetNumElts() override { return static_cast<int>(layers.size()); }

    wxListBox& List() { return Child<wxListBox>(*this, "IDC_DATALIST"); }
    void Press(const char* name) { Click(*FindChild(name)); }
    void Type(const char* text) { Child(*this, "THICKNESS").SetValue(text); }
    void Pick(int line) {
        List().SetSelection(line);
        SendCommand(List(), wxEVT_LISTBOX, line);
    }

    /// Such as "10 [20] 30 _": the selected line is in brackets.
    std::string Lines() {
        wxArrayString lines = List().GetStrings();
        if (!lines.empty() && lines.back().empty()) lines.back() = "_";
        if (const int selected = List().GetSelection(); selected >= 0) lines[selected] = "[" + lines[selected] + "]";
        return FromWx(wxJoin(lines, ' '));
    }

    std::vector<Layer> layers{{10}, {20, "doped", 5}, {30}};
    KTString title;
    DPanel* dopingPanel = new DPanel(this, TestLayout("wxPanel", "DOPED", {Control("wxTextCtrl", "DOPING")}));

private:
    Layer selection_{};
    Layer clipboard_{};
};

}  // namespace

TEST(ListEditor, NoActionLosesWhatWasTyped) {
    LayerEditor editor;
    EXPECT_EQ(editor.Lines(), "[10] 20 30 _");
    editor.Press("IDC_PASTE");
    editor.Type("11");
    editor.Pick(1);
    EXPECT_EQ(editor.Lines(), "11 [20] 30 _");
    editor.Type("21");
    editor.Press("IDC_NEW");
    EXPECT_EQ(editor.Lines(), "11 [0] 21 30 _");
    editor.Type("1");
    editor.Press("IDC_COPY");
    editor.Type("2");
    editor.Press("IDC_PASTE");
    EXPECT_EQ(editor.Lines(), "11 [1] 2 21 30 _");
    editor.Pick(4);
    editor.Type("31");
    editor.Press("IDC_CUT");
    EXPECT_EQ(editor.Lines(), "11 1 2 [21] _");
    editor.Pick(4);
    editor.Press("IDC_PASTE");
    EXPECT_EQ(editor.Lines(), "11 1 2 21 [31] _");

    Child(editor, "TITLE").SetValue("stack");
    editor.Type("nonsense");
    for (int i = 0; i < 6; ++i) editor.Press("IDC_DELETE");
    EXPECT_TRUE(editor.layers.empty());
    EXPECT_EQ(editor.title, "stack");
    editor.Press("IDC_NEW");
    EXPECT_EQ(editor.Lines(), "[0] _");
}

TEST(ListEditor, ShowsThePanelOfTheRecordsTypeInThePlaceholdersPlace) {
    LayerEditor editor;
    ASSERT_TRUE(ShowAndActivate(editor));
    const wxRect okButton = editor.FindChild("IDOK")->GetRect();
    EXPECT_FALSE(editor.dopingPanel->IsShown());

    editor.Pick(1);
    KeepScreenshot(editor, "listeditor");
    EXPECT_TRUE(editor.dopingPanel->IsShown());
    EXPECT_EQ(editor.FindChild("IDC_TYPESTRING")->GetLabel(), "doped");
    EXPECT_GT(editor.dopingPanel->GetRect().GetTop(), editor.FindChild("THICKNESS")->GetRect().GetBottom());
    EXPECT_LT(editor.dopingPanel->GetRect().GetBottom(), okButton.GetTop());
    EXPECT_EQ(editor.FindChild("IDOK")->GetRect(), okButton);

    Child(*editor.dopingPanel, "DOPING").SetValue("6");
    editor.Pick(3);
    EXPECT_EQ(editor.layers[1].doping, 6);
    EXPECT_FALSE(editor.dopingPanel->IsShown() || editor.FindChild("THICKNESS")->IsShown());

    Child<wxChoice>(editor, "IDC_NEWTYPE").SetStringSelection("doped");
    editor.Press("IDC_NEW");
    EXPECT_EQ(editor.layers.at(3).type, "doped");
}

TEST(ListEditor, ARecordThatCannotBeStoredStaysOnScreen) {
    MessageBoxes boxes;
    _errorDisplayHook = errorDisplayHookGUI;
    wxON_BLOCK_EXIT_NULL(_errorDisplayHook);
    LayerEditor editor;
    editor.Pick(1);
    Child(*editor.dopingPanel, "DOPING").SetValue("much");
    editor.Pick(2);
    Child(*editor.dopingPanel, "DOPING").SetValue("7");
    editor.Type("-1");
    editor.Press("IDC_NEW");
    editor.Press("IDOK");
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("much"), "too thin", "too thin"));
    EXPECT_EQ(editor.Lines(), "10 [20] 30 _");
    EXPECT_EQ(editor.getCloseCode(), kDialogCancel);

    editor.Type("1");
    editor.Press("IDOK");
    EXPECT_EQ(editor.getCloseCode(), kDialogOk);
    EXPECT_EQ(editor.layers[1].doping, 7);
}

TEST(ListEditor, AFixedListOnlyCopiesAndPastes) {
    LayerEditor editor(ListEditorBase::kFixedList);
    for (const char* button : {"IDC_NEW", "IDC_DELETE", "IDC_CUT", "IDC_PASTE", "IDC_COPY"}) editor.Press(button);
    EXPECT_EQ(editor.Lines(), "[10] 20 30");
    editor.Pick(2);
    editor.Press("IDC_PASTE");
    editor.GetData();
    EXPECT_EQ(editor.Lines(), "10 20 [10] 30");
}
