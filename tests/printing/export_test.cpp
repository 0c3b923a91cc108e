#include "ui/printing/export.h"

#include <gmock/gmock.h>
#include <wx/clipbrd.h>
#include <wx/dc.h>
#include <wx/filedlg.h>
#include <wx/frame.h>

#include "common/text/ktstring.h"
#include "support/errors.h"
#include "support/fulldisk.h"
#include "support/scratchfolder.h"
#include "support/userinput.h"
#include "support/windows.h"
#include "ui/dialogs/ddialog.h"

using testing::HasSubstr;

namespace {

void DrawLeftHalfRed(wxDC& dc, void*, RectT<int>& rect, bool) {
    dc.SetPen(*wxTRANSPARENT_PEN);
    dc.SetBrush(*wxRED_BRUSH);
    dc.DrawRectangle(rect.left, rect.top, rect.Width() / 2, rect.Height());
}

wxColour ColourAt(const wxImage& image, int x, int y) {
    return {image.GetRed(x, y), image.GetGreen(x, y), image.GetBlue(x, y)};
}

class ExportTest : public testing::Test {
protected:
    void Export(int format, int colourMode = kColourModeColour, bool toFile = true, int width = 60) {
        DoExport(DrawLeftHalfRed, nullptr, folder.File("picture").c_str(), format, colourMode, width, 40, toFile);
    }

    ScratchFolder folder;
};

TEST_F(ExportTest, BitmapsHoldTheDrawingOnWhite) {
    for (const auto& [format, type] : {std::pair(kExportBmp, wxBITMAP_TYPE_BMP), {kExportPcx, wxBITMAP_TYPE_PCX}}) {
        for (const int mode : {kColourModeColour, kColourModeMonochrome}) {
            Export(format, mode, format == kExportBmp);
            const wxImage image(ToWx(folder.File("picture")), type);
            ASSERT_EQ(image.GetSize(), wxSize(60, 40));
            EXPECT_EQ(ColourAt(image, 29, 39), mode == kColourModeColour ? *wxRED : *wxBLACK);
            EXPECT_EQ(ColourAt(image, 30, 0), *wxWHITE);
        }
    }
    constexpr int kBitsPerPixelAt = 28;
    Export(kExportBmp, kColourModeMonochrome);
    EXPECT_EQ(folder.Read("picture").at(kBitsPerPixelAt), 1);
}

TEST_F(ExportTest, TheVectorDrawingHasItsOwnSize) {
    Export(kExportVector);
    const std::string svg = folder.Read("picture");
    EXPECT_THAT(svg, HasSubstr(R"(viewBox="0 0 800 600")"));
    EXPECT_THAT(svg, HasSubstr("rgb(100%,0%,0%)"));
    EXPECT_THAT(svg, testing::Not(HasSubstr("<image")));
}

TEST_F(ExportTest, TheClipboardGetsTheBitmapAndNoFileIsMade) {
    Export(kExportBmp, kColourModeColour, false);
    const wxClipboardLocker open;
    wxBitmapDataObject data;
    ASSERT_TRUE(wxTheClipboard->GetData(data));
    EXPECT_EQ(ColourAt(data.GetBitmap().ConvertToImage(), 10, 10), *wxRED);
    EXPECT_TRUE(std::filesystem::is_empty(folder.Path()));
    wxTheClipboard->Clear();
}

TEST_F(ExportTest, AFailureIsReportedAndLeavesTheOldFile) {
    folder.Write("picture", "old");
    for (const int format : {kExportBmp, kExportPcx, kExportVector}) {
        {
            const FullDisk disk(100);
            Export(format);
        }
        EXPECT_THAT(TakeError(), HasSubstr("picture"));
    }
    Export(kExportBmp, kColourModeColour, true, -5);
    Export(kExportBmp);
    EXPECT_EQ(TakeError(), "A picture of -5 x 40 pixels cannot be made.");
    EXPECT_EQ(folder.Read("picture"), "old");
}

TEST_F(ExportTest, TheDialogFollowsTheFormat) {
    wxFrame frame(nullptr, wxID_ANY, "Plot");
    KTString name = "stale";
    int format = -1, colourMode = -1, width = 0, height = 0;
    bool toFile = true;
    const auto ask = [&](const std::function<void(DDialog&)>& edit) {
        const ModalAnswers<DDialog> user([&](DDialog& dialog) { return edit(dialog), wxID_OK; });
        return ExportDlgFunc(&frame, name, &format, &colourMode, &width, &height, &toFile);
    };
    const auto choose = [](DDialog& dialog, int item) {
        SendCommand(*dialog.FindChild("IDC_EXPFORMAT"), wxEVT_RADIOBOX, item);
    };

    EXPECT_EQ(ask([](DDialog& dialog) { dialog.Show(), KeepScreenshot(dialog, "export_dialog"); }), 1);
    EXPECT_EQ((std::vector<int>{format, colourMode, width, height, toFile}), (std::vector{0, 1, 600, 400, 0}));
    EXPECT_STREQ(name, "");

    wxString wildcard;
    const ModalAnswers<wxFileDialog> cancel(
        [&](wxFileDialog& dialog) { return wildcard = dialog.GetWildcard(), wxID_CANCEL; });
    EXPECT_EQ(ask([&](DDialog& dialog) {
                  choose(dialog, kExportPcx);
                  EXPECT_FALSE(dialog.FindChild("IDC_EXPDESTINATION")->IsEnabled());
                  choose(dialog, kExportVector);
                  EXPECT_TRUE(dialog.FindChild("IDC_EXPDESTINATION")->IsEnabled());
                  EXPECT_EQ(dialog.GetRadioButtonSel("IDC_EXPDESTINATION"), 1);
                  EXPECT_FALSE(dialog.FindChild("IDC_EXPXPIXELS")->IsEnabled());
              }),
              2);
    EXPECT_THAT(FromWx(wildcard), HasSubstr("*.svg"));
}

}  // namespace
