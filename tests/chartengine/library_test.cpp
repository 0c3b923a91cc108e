/*
 * Exercises what charts share: the settings in vzp(), the colour schemes, the error queue and the
 * defaults dialog. Settings go through a wxFileConfig held in memory, so no file is touched. The
 * dialog runs modally inside vzConfig, with the user's steps queued beforehand. The fixture resets
 * vzp(), but a test that edits a colour scheme has to restore it.
 */
#include <wx/choice.h>
#include <wx/fileconf.h>
#include <wx/frame.h>
#include <wx/sstream.h>

#include <cstring>

#include "chartfixture.h"
#include "common/numbers/ktalloc.h"
#include "support/errors.h"
#include "support/userinput.h"
#include "support/windows.h"
#include "ui/charts/engine/vzsupport.h"
#include "ui/dialogs/ddialog.h"

namespace {

using ChartLibrary = ChartTest;

void ReadOptions(const char* text) {
    wxStringInputStream stream(text);
    wxFileConfig config(stream);
    vzReadOptions(config, "Plotrane");
}

void RunDefaultsDialog(const std::function<void(DDialog&)>& user) {
    auto* const frame = new wxFrame(nullptr, wxID_ANY, "");
    // Runs once the modal loop is going, when the dialog is the newest top-level window. Capturing
    // by reference works because vzConfig returns after the dialog has closed.
    frame->CallAfter([&] { user(dynamic_cast<DDialog&>(*wxTopLevelWindows.back())); });
    vzConfig(frame);
}

TEST_F(ChartLibrary, SchemesInterpolateAndTruncate) {
    const struct {
        int scheme;
        float x;
        vzColour colour;
    } cases[] = {{0, 0.5f, {255, 84, 0}},   {8, 0.5f, {127, 127, 127}}, {0, 0.875f, {255, 255, 127}},
                 {4, 0.16f, {0, 255, 0}},   {6, 1, {217, 0, 0}},        {8, 1.2f, {50, 50, 50}},
                 {14, 0.375f, {255, 0, 0}}, {7, NAN, {255, 255, 255}}};
    // Scheme 8 at 0.5 gives 127: half of 255 is 127.5 and the fraction is dropped. Values above 1
    // and NaN must yield a colour too.
    for (const auto& c : cases) EXPECT_EQ(vzGetMapScheme(c.scheme).GetColour(c.x).Packed(), c.colour.Packed()) << c.x;
}

TEST_F(ChartLibrary, OptionsSurviveWritingAndReading) {
    wxStringInputStream empty("");
    wxFileConfig config(empty);
    vzp().vpt.thetax = 0.12345678f;
    vzp().markstyle[9] = 4;
    vzp().sliceProp.penColour = {1, 2, 3, true};
    vzWriteOptions(config, "Plotrane");
    EXPECT_EQ(config.ReadLong("Plotrane/componentColour[1]/green", 0), 207);
    EXPECT_EQ(config.ReadLong("Plotrane/vzUSER2MAPSCHEME/colourVal[0]/red", 0), 20);

    // Wipes the settings, so the values checked below can only come from the config.
    vzp() = {};
    vzReadOptions(config, "Plotrane");
    // Exact equality requires the text form to carry enough digits to restore the same float.
    EXPECT_EQ(vzp().vpt.thetax, 0.12345678f);
    EXPECT_EQ(vzp().markstyle[9], 4);
    EXPECT_EQ(vzp().sliceProp.penColour, vzColour(1, 2, 3, true));
}

TEST_F(ChartLibrary, DamagedOptionsDoNoHarm) {
    vzMapScheme& user = vzGetMapScheme(kvzUser1MapScheme);
    const vzMapScheme before = user;
    ReadOptions(
        "[Plotrane]\nwinx=800\noutticks=65537\naspect=0\nfontsize=1e300\n"
        "[Plotrane/vzUSER1MAPSCHEME]\nnpoints=5000\nname=a name of many more than twenty-seven letters\n");
    EXPECT_EQ(vzp().winx, 800);
    // An entry that is absent leaves its default. An aspect of 0 and a size of 1e300 are unusable
    // and come out as 1 and 18.
    EXPECT_EQ(vzp().winy, 400);
    EXPECT_EQ(vzp().outticks, 1);
    EXPECT_EQ(vzp().aspect, 1);
    EXPECT_EQ(vzp().fontsize, 18);
    EXPECT_EQ(user.count, 8);
    EXPECT_EQ(std::strlen(user.name), 27u);
    // The reference leads to the library's own scheme, so the copy must go back for the tests that
    // follow.
    user = before;
}

TEST_F(ChartLibrary, ErrorsAreShownLaterAndOnce) {
    MessageBoxes boxes;
    for (const char* message : {"one", "two", "one"}) vzError(message);
    EXPECT_TRUE(vzErrorFlag());
    // vzError sets the flag at once but leaves the message box to the event loop, which WaitFor
    // runs; the repeated message is dropped.
    EXPECT_TRUE(boxes.texts.empty());
    ASSERT_TRUE(WaitFor([&] { return !boxes.texts.empty(); }));
    EXPECT_THAT(boxes.texts, testing::ElementsAre("one", "two"));
}

TEST_F(ChartLibrary, SupportRoutinesUseTheLibrarysErrorObject) {
    char name[60], version[60];
    vzParseSignature("  <chart32.pfg(1.02)>\n", name, version, 60);
    EXPECT_STREQ(name, "<chart32.pfg");
    EXPECT_STREQ(version, "1.02");

    // Letter case and the line end don't count, but a different version does; it sets the
    // library's error object and leaves the global one alone.
    EXPECT_EQ(vzCompareSignature("vzchart2d(1.0)\n", "VZCHART2D(1.0)", "f"), 0);
    EXPECT_EQ(vzCompareSignature("VZCHART2D(1.1)\n", "VZCHART2D(1.0)", "f"), 1);
    EXPECT_EQ(vzErrorObject().code, kErrorWrongVersion);
    EXPECT_FALSE(error);
    // The error from the comparison is still pending, so nothing is allocated until it is reset.
    EXPECT_EQ(vzAllocFloatArray2D(0, 1, 0, 1), nullptr);

    vzErrorObject().reset();
    float* const array = vzAllocFloatArray1D(-5, 5);
    // Both bounds are valid indexes, 11 elements in total, and freeing needs the same bounds
    // again.
    array[-5] = array[5] = 1;
    free_farray1D(array, -5, 5);
}

TEST_F(ChartLibrary, TheDefaultsDialogKeepsEachColoursTransparency) {
    RunDefaultsDialog([](DDialog& dialog) {
        ShowAndActivate(dialog);
        KeepScreenshot(dialog, "chart-defaults");
        dialog.SetDlgItemText("IDC_VZCHARSIZE", "0");
        MessageBoxes boxes;
        dialog.CloseWindow(kDialogOk);
        // A size of 0 brings up one message and keeps the dialog open for the steps below.
        EXPECT_EQ(boxes.texts.size(), 1u);

        dialog.SetDlgItemText("IDC_VZCHARSIZE", "14");
        dialog.CheckDlgButton("IDC_ISTRANSPARENT", false);
        auto& choice = dynamic_cast<wxChoice&>(*dialog.FindChild("IDC_COLOURCHOICE"));
        choice.SetSelection(1);
        // SetSelection sends no event, so it is sent by hand; without it the dialog wouldn't learn
        // of the change of colour.
        SendCommand(choice, wxEVT_CHOICE, 1);
        dialog.CheckDlgButton("IDC_ISTRANSPARENT", true);
        dialog.CloseWindow(kDialogOk);
    });
    EXPECT_EQ(vzp().fontsize, 14);
    EXPECT_FALSE(vzp().componentColour[0].transparent);
    EXPECT_TRUE(vzp().componentColour[1].transparent);

    RunDefaultsDialog([](DDialog& dialog) {
        dialog.CheckRadioButton("IDC_VZFONT", 2);
        // Reads the controls into the dialog's data, so Cancel has a real change to discard.
        dialog.GetData();
        dialog.CloseWindow(kDialogCancel);
    });
    EXPECT_EQ(vzp().fontnum, 0);
}

}  // namespace
