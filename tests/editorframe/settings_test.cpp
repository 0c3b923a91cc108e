// The grid, the options and printing.

#include <wx/dcmemory.h>
#include <wx/fileconf.h>
#include <wx/printdlg.h>
#include <wx/sstream.h>
#include <wx/textctrl.h>

#include "editor/frame/gridsettingsdialog.h"
#include "editor/frame/ktprintout.h"
#include "editor/options/kteditoroptions.h"
#include "editorframe/circuitwindow.h"
#include "support/dialoguser.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// The point must lie inside the image.
wxColour ColourAt(const wxImage& image, const wxPoint& p) {
    return {image.GetRed(p.x, p.y), image.GetGreen(p.x, p.y), image.GetBlue(p.x, p.y)};
}

class EditorSettings : public CircuitWindow {
protected:
    // The options are global, so the next test would otherwise start with those of this one.
    ~EditorSettings() override { EditorOptions = {}; }

    // Fields that are not listed keep what the dialog shows, and an empty list presses the button
    // on an untouched dialog. Each name must belong to a text field. The handler has to exist
    // before the command that opens the dialog.
    void EditGrid(const std::vector<std::pair<const char*, const char*>>& entries, int button = kDialogOk) {
        const WhenShown<ktGridSettingsDialog> user([&](ktGridSettingsDialog& dialog) {
            KeepScreenshot(dialog, "grid-settings");
            for (const auto& [field, text] : entries)
                dynamic_cast<wxTextCtrl*>(dialog.FindChild(field))->SetValue(text);
            dialog.CloseWindow(button);
        });
        Choose(Frame(), kCmdGridSettings);
    }

    // The bitmap is as large as the canvas, so what ToDev() returns can be looked up in the image
    // directly.
    wxImage DrawCanvas() {
        wxBitmap bitmap(Canvas().GetClientSize(), 24);
        {
            // The inner block ends the life of the DC, which must release the bitmap before it is
            // converted.
            wxMemoryDC dc(bitmap);
            Canvas().RefreshNow(true, &dc);
        }
        return bitmap.ConvertToImage();
    }
};

TEST_F(EditorSettings, TheGridDialogChangesWhatWasEnteredInOneStep) {
    // The long fraction would show whether OK writes back a rounded number for a field that nobody
    // touched. Set by script, it adds no step to the history.
    Do("d.setgrid(1,0,0,0.123456789,2); d.setsnap(1,0.5,0.5)");
    const std::string before = RecordOf(Frame());
    EditGrid({});
    EditGrid({{"IDC_GRIDSPACINGX", "7"}}, kDialogCancel);
    // Neither OK without a change nor Cancel after one may leave a step.
    EXPECT_FALSE(IsEnabled(Frame(), kCmdUndo));

    EditGrid({{"IDC_GRIDSPACINGX", "4"}, {"IDC_SNAPSPACINGZ", "1e-7"}});
    EXPECT_EQ(Circuit().GetGridSettings().spacingz, 0.123456789);
    EXPECT_EQ(Circuit().GetGridSettings().spacingx, 4);
    // The canvas calls X what the document calls z, so the entry in IDC_SNAPSPACINGZ arrives here,
    // and the document's x is the canvas's Y.
    EXPECT_EQ(Canvas().getSnapSpacingX(), 1e-7);
    EXPECT_EQ(Canvas().getSnapSpacingY(), 0.5);

    // Grid and snap were changed by one OK, so a single undo must bring back both.
    Choose(Frame(), kCmdUndo);
    EXPECT_EQ(RecordOf(Frame()), before);
    EXPECT_EQ(Canvas().getSnapSpacingX(), 0.5);
}

TEST_F(EditorSettings, TheGridDialogNamesAWrongSpacingAndKeepsIt) {
    const MessageBoxes boxes;
    const WhenShown<ktGridSettingsDialog> user([&](ktGridSettingsDialog& dialog) {
        auto& field = dynamic_cast<wxTextCtrl&>(*dialog.FindChild("IDC_SNAPSPACINGX"));
        // Each entry is refused in turn, and the messages below come in this order. The dialog
        // must stay open with the text unaltered, so that the user can correct it.
        for (const char* entry : {"0,5", "", "0", "-1"}) {
            field.SetValue(entry);
            dialog.CloseWindow(kDialogOk);
            EXPECT_TRUE(dialog.IsShown());
            EXPECT_EQ(field.GetValue(), entry);
        }
        dialog.CloseWindow(kDialogCancel);
    });
    Choose(Frame(), kCmdGridSettings);
    EXPECT_THAT(boxes.texts,
                ElementsAre("Snap spacing X: \"0,5\" is not a number.", "Snap spacing X: A number is needed.",
                            HasSubstr("greater than 0"), HasSubstr("greater than 0")));
    EXPECT_FALSE(IsEnabled(Frame(), kCmdUndo));
}

TEST_F(EditorSettings, TheGridLiesOnTheMultiplesOfItsSpacings) {
    CanvasUser(Canvas()).ShowFrom({-1, -1}, 16);
    // Whether a crossing, a column, a column between, and the inside of a cell are marked.
    const auto marks = [&](const std::string& settings) {
        Do("d.setgrid(" + settings + ")");
        const wxImage image = DrawCanvas();
        std::vector<bool> marked;
        // With spacings 3 and 2, (6, 4) is a crossing, (6, 4.5) lies on a column only, 7.5 is
        // halfway between the columns 6 and 9, and 6.5 is on neither. The point (4, 2.5) lies on
        // no line and gives the background to compare with.
        for (const ktPlanPoint point : {ktPlanPoint(6, 4), {6, 4.5}, {7.5, 4.5}, {6.5, 4.5}})
            marked.push_back(ColourAt(image, Canvas().ToDev(point.x, point.y)) !=
                             ColourAt(image, Canvas().ToDev(4, 2.5)));
        return marked;
    };
    EXPECT_THAT(marks("1,0,0,3,2"), ElementsAre(true, false, false, false));
    EXPECT_THAT(marks("1,1,0,3,2"), ElementsAre(true, true, false, false));
    EXPECT_THAT(marks("1,1,1,3,2"), ElementsAre(true, true, true, false));
    EXPECT_THAT(marks("0,1,1,3,2"), ElementsAre(false, false, false, false));
    // A spacing far too small to be seen draws nothing, and the drawing must still come to an end.
    EXPECT_THAT(marks("1,1,1,1e-300,2"), ElementsAre(false, false, false, false));
}

TEST_F(EditorSettings, OptionsComeBackWholeAndBadOnesGiveTheirDefaults) {
    wxStringInputStream text(
        "[editorOptions]\nsectionViewShowMaterials=0\nrixWhiteLevel=3.123456789\nrixBlackLevel=2\nalphaBlackLevel="
        "dark\n"
        "structureOutlineRed=1\nstructureOutlineGreen=2\nfieldSchemePositive=99\nfieldSchemeNegative=5\n"
        "[sensorFluxOptions]\ndirection=3\n[ModeSensorPowerOptions]\ndirection=3\nrefdirection=2\n");
    wxFileConfig stored(text);
    ktLoadEditorOptions(stored);
    // The stored colour has red and green but no blue, so the whole colour falls back to its
    // default instead of mixing 1 and 2 with it.
    EXPECT_EQ(EditorOptions.structureOutline, wxColour(64, 64, 255));
    EditorOptions.structureOutline = {10, 20, 30};

    wxStringInputStream nothing("");
    wxFileConfig saved(nothing);
    ktSaveEditorOptions(saved);
    // Cleared first, so that what is checked below can only come from the saved text.
    EditorOptions = {};
    ktLoadEditorOptions(saved);

    EXPECT_FALSE(EditorOptions.sectionViewShowMaterials);
    EXPECT_EQ(EditorOptions.rixBlackLevel, 2);
    // The black level of 2 is kept as stored but lies below the white level of 3.123456789. The
    // level in use is therefore put 1e-6 above white.
    EXPECT_EQ(ktGetRixBlackLevel(), 3.123456789 + 1e-6);
    EXPECT_EQ(ktGetAlphaBlackLevel(), 1250000);
    EXPECT_EQ(ktMakeStructureOutlinePen().GetColour(), wxColour(10, 20, 30));
    EXPECT_EQ(EditorOptions.fieldSchemePositive, 0);
    EXPECT_EQ(EditorOptions.fieldSchemeNegative, 5);
    EXPECT_EQ(EditorOptions.sensorFlux.direction, 3);
    // The same 3 is accepted for sensorFlux but not here, where it becomes 1, while the
    // neighbouring refdirection is kept.
    EXPECT_EQ(EditorOptions.modeSensorPower.direction, 1);
    EXPECT_EQ(EditorOptions.modeSensorPower.refdirection, 2);
}

TEST_F(EditorSettings, APageHoldsTheViewUndistortedInsideItsMargins) {
    // At 127 dots per inch a millimetre has 5 dots, so the margin is 20 mm and the page below,
    // 1050 by 1485, is 210 by 297 mm.
    constexpr int kDotsPerInch = 127, kMargin = 100;
    AddChain();
    wxBitmap page(1050, 1485, 24);
    {
        wxMemoryDC dc(page);
        // Red serves as the paper: each pixel of another colour counts as printed.
        dc.SetBackground(*wxRED_BRUSH);
        dc.Clear();
        ktPrintout printout("page", Canvas());
        // Without a DC there is nothing to print on, and the page must report that.
        EXPECT_FALSE(printout.OnPrintPage(1));
        printout.SetDC(&dc);
        printout.SetPPIPrinter(kDotsPerInch, kDotsPerInch);
        ASSERT_TRUE(printout.OnPrintPage(1));
    }

    const wxImage image = page.ConvertToImage();
    wxRect printed;
    for (int y = 0; y < image.GetHeight(); ++y)
        for (int x = 0; x < image.GetWidth(); ++x)
            if (ColourAt(image, {x, y}) != *wxRED) printed.Union({x, y, 1, 1});
    const wxSize view = Canvas().getAreaRect().GetSize();
    EXPECT_NEAR(printed.x, kMargin, 1);
    EXPECT_NEAR(printed.GetRight(), image.GetWidth() - kMargin, 20);  // the scroll bar is not printed
    EXPECT_NEAR(printed.height, 1.0 * printed.width * view.y / view.x, 2);
}

TEST_F(EditorSettings, ThePreviewLeavesTheEditorUsableAndGoesWithIt) {
    AddChain();
    Choose(Frame(), kCmdPrintPreview);
    const wxWeakRef<wxPreviewFrame> preview = FindShown<wxPreviewFrame>();
    ASSERT_TRUE(preview && ShowAndActivate(*preview));
    KeepScreenshot(*preview, "print-preview");
    // The preview must not be modal.
    EXPECT_TRUE(Frame().IsEnabled());
    Do("c.delete()");
    // wxWidgets destroys a top-level window with a delay, so the weak reference has to be waited
    // for.
    EXPECT_TRUE(WaitFor([&] { return !preview; }));
}

TEST_F(EditorSettings, ThePageSetupOutlivesTheWindowThatMadeIt) {
    std::vector<wxPrintOrientation> offered;
    const ModalAnswers<wxDialog> user([&](wxDialog& dialog) {
        wxPrintData& data = dynamic_cast<wxPageSetupDialogBase&>(dialog).GetPageSetupDialogData().GetPrintData();
        offered.push_back(data.GetOrientation());
        // Turns the page each time, so the second window shows whether it was offered what was
        // accepted in the first.
        data.SetOrientation(offered.back() == wxPORTRAIT ? wxLANDSCAPE : wxPORTRAIT);
        return wxID_OK;
    });
    for (int i = 0; i < 2; ++i) {
        // Frame() opens a new window in the second round, as the first one is gone by then.
        const wxWeakRef<ktEditorFrame> frame = &Frame();
        Choose(*frame, kCmdPrintSetup);
        frame->Close();
        ASSERT_TRUE(WaitFor([&] { return !frame; }));
    }
    EXPECT_THAT(offered, ElementsAre(wxPORTRAIT, wxLANDSCAPE));
}

}  // namespace
