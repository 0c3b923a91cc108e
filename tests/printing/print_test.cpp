#include "ui/printing/print.h"

#include <gmock/gmock.h>
#include <wx/dc.h>
#include <wx/frame.h>

#include "support/errors.h"
#include "support/scratchfolder.h"
#include "support/userinput.h"
#include "support/windows.h"
#include "ui/dialogs/ddialog.h"

namespace {

class PrintTest : public testing::Test {
protected:
    void Print(bool eject, bool stack) { DoPrint(NotePlace, &places, 140, 100, 20, 20, 0, eject, stack); }
    bool WasEjected() const { return std::filesystem::remove(folder.File("page.pdf")); }

    /// In millimetres.
    static void NotePlace(wxDC& dc, void* places, RectT<int>& rect, bool) {
        const auto mm = [](int units) { return static_cast<int>(std::lround(units * 25.4 / 96)); };
        static_cast<std::vector<RectT<int>>*>(places)->emplace_back(mm(rect.left), mm(rect.top), mm(rect.right),
                                                                    mm(rect.bottom));
        dc.DrawLine(rect.left, rect.top, rect.right, rect.bottom);
    }

    ScratchFolder folder;
    ktPrintToPdf printer{folder.File("page.pdf")};
    std::vector<RectT<int>> places;
};

TEST_F(PrintTest, PlotsShareAPageUntilItIsEjected) {
    Print(false, true);
    Print(false, false);
    EXPECT_FALSE(WasEjected());
    Print(true, true);
    EXPECT_THAT(folder.Read("page.pdf"), testing::StartsWith("%PDF"));
    EXPECT_TRUE(WasEjected());
    Print(true, true);
    EXPECT_TRUE(WasEjected());

    const RectT<int> first{20, 20, 160, 120}, second{20, 140, 160, 240};
    EXPECT_EQ(places, (std::vector{first, second, second, first}));
}

TEST_F(PrintTest, NothingIsPrintedWhileAnErrorIsPending) {
    error.set("earlier");
    Print(true, true);
    EXPECT_EQ(TakeError(), "earlier");
    EXPECT_TRUE(places.empty());
    EXPECT_FALSE(WasEjected());
}

TEST_F(PrintTest, APageThatCannotBeSentIsReported) {
    const ktPrintToPdf nowhere(folder.File("no/page.pdf"));
    Print(true, true);
    EXPECT_THAT(TakeError(), testing::HasSubstr("There was a problem setting up the printer"));
}

TEST_F(PrintTest, TheDialogRemembersOnlyWhatWasConfirmed) {
    wxFrame frame(nullptr, wxID_ANY, "Plot");
    int width = 0, height = 0, left = 0, top = 0, colourMode = -1;
    bool eject = false, stack = false;
    const auto ask = [&](const char* field, int value, int button) {
        const ModalAnswers<DDialog> user([=](DDialog& dialog) {
            dialog.SetDlgItemInt(field, value);
            dialog.Show();
            KeepScreenshot(dialog, "print_dialog");
            return button;
        });
        return PrintDlgFunc(&frame, &width, &height, &left, &top, &colourMode, &eject, &stack);
    };

    EXPECT_EQ(ask("IDC_VZYSIZE", 1, wxID_CANCEL), 2);
    EXPECT_EQ(height, 0);
    EXPECT_EQ(ask("IDC_VZXSIZE", 170, wxID_OK), 1);
    EXPECT_EQ(ask("IDC_VZYOFFSET", 30, wxID_OK), 1);
    EXPECT_EQ((std::vector<int>{width, height, left, top, colourMode, eject, stack}),
              (std::vector{170, 100, 20, 30, 0, 1, 1}));
}

}  // namespace
