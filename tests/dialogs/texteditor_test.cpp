#include <gmock/gmock.h>
#include <wx/uiaction.h>
#include <wx/wx.h>

#include "common/text/ktstring.h"
#include "support/userinput.h"
#include "support/windows.h"
#include "ui/dialogs/textedframe.h"

namespace {

class NotesFrame : public ktTextEdFrame {
public:
    explicit NotesFrame(KTString& source) : ktTextEdFrame(nullptr, "Notes"), source_(source) {}

    bool OnLoadTextFromSrc(KTString& text) override {
        text = source_;
        return true;
    }
    bool OnSaveTextToSrc(KTString& text) override {
        if (accepts) source_ = text;
        return accepts;
    }

    bool accepts = true;

private:
    KTString& source_;
};

class TextEditor : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(ShowAndActivate(*frame));
        ASSERT_TRUE(WaitFor([&] { return Text() == source; }));
    }

    std::string Text() const { return FromWx(frame->GetTextCtrl().GetValue()); }

    void Type(const char* keys, const std::string& result) {
        wxUIActionSimulator().Text(keys);
        ASSERT_TRUE(WaitFor([&] { return Text() == result; })) << Text();
    }

    void Do(int id) {
        wxCommandEvent command(wxEVT_TOOL, id);
        frame->ProcessWindowEvent(command);
    }

    bool IsEnabled(int id) {
        frame->GetToolBar()->UpdateWindowUI();
        return frame->GetToolBar()->GetToolEnabled(id);
    }

    KTString source = "λ = 1.55";
    wxWeakRef<NotesFrame> frame = new NotesFrame(source);
};

}  // namespace

TEST_F(TextEditor, RevertsAppliesAndStoresOnClosing) {
    EXPECT_FALSE(IsEnabled(wxID_APPLY) || IsEnabled(wxID_REVERT) || IsEnabled(wxID_UNDO));
    Type("a", "aλ = 1.55");
    EXPECT_TRUE(IsEnabled(wxID_APPLY));
    KeepScreenshot(*frame, "texteditor");
    Do(wxID_REVERT);
    EXPECT_EQ(Text(), "λ = 1.55");
    EXPECT_FALSE(IsEnabled(wxID_APPLY));

    Type("b", "bλ = 1.55");
    Do(wxID_APPLY);
    EXPECT_EQ(source, "bλ = 1.55");
    Type("c", "bcλ = 1.55");
    frame->Close();
    EXPECT_EQ(source, "bcλ = 1.55");
    EXPECT_TRUE(WaitFor([&] { return !frame; }));
}

TEST_F(TextEditor, StaysOpenWhileTheSourceRefusesTheText) {
    frame->accepts = false;
    Type("a", "aλ = 1.55");
    EXPECT_FALSE(frame->Close());
    EXPECT_TRUE(IsEnabled(wxID_APPLY));
    EXPECT_TRUE(frame->Close(true));
}

TEST_F(TextEditor, UndoTakesBackAWordOrAReplacementAtOnce) {
    frame->GetTextCtrl().SetSelection(4, 8);
    Type("two", "λ = two");
    Do(wxID_APPLY);
    EXPECT_FALSE(IsEnabled(wxID_REDO));
    SendKey(frame->GetTextCtrl(), 'Z', wxMOD_CONTROL);
    EXPECT_EQ(Text(), "λ = 1.55");
    EXPECT_TRUE(IsEnabled(wxID_APPLY));
    EXPECT_FALSE(IsEnabled(wxID_UNDO));
    Do(wxID_REDO);
    EXPECT_EQ(Text(), "λ = two");
}
