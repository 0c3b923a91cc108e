/*
 * Paints shadings into small bitmaps and compares them with text patterns, then works the two
 * swatch dialogs as a user would. Some input is handed straight to a swatch and needs no focus;
 * simulated key strokes pass through the window system, so those tests show and activate their
 * dialog first and wait for the effect. Each test builds its own dialog or brush, so no selection
 * carries over.
 */
#include <gmock/gmock.h>
#include <gtk/gtk.h>
#include <wx/colordlg.h>
#include <wx/uiaction.h>
#include <wx/wx.h>

#include "support/userinput.h"
#include "support/windows.h"
#include "ui/drawing/colourdialog.h"
#include "ui/drawing/shadingdialog.h"

namespace {

/// The first rows of a red fill over blue, with X for red and a dot for blue.
std::string Pattern(int shading, int columns, int rows) {
    wxBitmap bitmap(columns, rows);
    {
        // The inner block ends the device context, and with it its hold on the bitmap, before
        // ConvertToImage reads the pixels.
        wxMemoryDC dc(bitmap);
        dc.SetBackground(*wxBLUE_BRUSH);
        dc.Clear();
        dc.SetPen(*wxTRANSPARENT_PEN);
        dc.SetBrush(ktMakeShadingBrush(*wxRED, static_cast<ktShading>(shading)));
        // Reaches one pixel beyond the bitmap on each side, so that only the inside of the fill is
        // compared.
        dc.DrawRectangle(-1, -1, columns + 2, rows + 2);
    }
    const wxImage image = bitmap.ConvertToImage();
    std::string pattern;
    for (int y = 0; y < rows; ++y) {
        if (y > 0) pattern += ' ';
        // A pixel that is neither full red nor full blue gives a question mark, which none of the
        // exact patterns contains, so a blended edge fails the comparison.
        for (int x = 0; x < columns; ++x)
            pattern += image.GetRed(x, y) == 255 ? 'X' : image.GetBlue(x, y) == 255 ? '.' : '?';
    }
    return pattern;
}

// One step of a walk: the swatch pressed first, the key sent to it and the selection expected
// afterwards. Equal ends mean that the key must not move anything.
struct Move {
    int from;
    int key;
    int to;
};

void SendMouse(wxWindow& window, wxEventType type) {
    wxMouseEvent event(type);
    window.ProcessWindowEvent(event);
}

// Each move begins with a press on its own swatch, so a failed one does not shift those after it.
void ExpectMoves(ktSwatchDialog& dialog, const std::vector<Move>& moves) {
    for (const auto& [from, key, to] : moves) {
        SendMouse(dialog.GetSwatch(from), wxEVT_LEFT_DOWN);
        SendKey(dialog.GetSwatch(from), key);
        EXPECT_EQ(dialog.GetSelectedSwatch(), to) << "from " << from;
    }
}

}  // namespace

TEST(Shading, PaintsItsInkAndLeavesTheGaps) {
    const std::pair<int, std::string> cases[] = {{0, ".."},
                                                 {31, ".."},
                                                 {1, "XX XX"},
                                                 {8, "X X X . . X X X . . X"},
                                                 {11, ". . . . . X X X ."},
                                                 {13, "...XX...XX ...XX...XX"},
                                                 {14, "XXXXX...X"},
                                                 {16, "XXX..XXX.. XX..XXX..X"},
                                                 {20, "XXX..XXX.. .XXX..XXX."},
                                                 {23, ".....XXX X.....XX XX.....X"},
                                                 {24, "X.....X ....... ....... ...X..."},
                                                 {25, "X...X ..... ..X.. ..... X...X"},
                                                 {26, "X.X. .... X.X."},
                                                 {27, "X.X. .X.X"},
                                                 {28, ".X.X XXXX .X.X"},
                                                 {30, ".XXXXX. XXXXXXX XXXXXXX XXX.XXX"}};
    for (const auto& [shading, rows] : cases) {
        // The pattern carries its own size: "XX XX" is 2 columns by 2 rows. Without a space find
        // gives npos, the largest value, and min falls back to the whole length, so ".." is 2 by
        // 1.
        const int columns = std::min(rows.find(' '), rows.size());
        EXPECT_EQ(Pattern(shading, columns, std::ranges::count(rows, ' ') + 1), rows) << shading;
    }
    // Here the pixels are not compared one by one; three blue ones in a row are enough to rule out
    // a solid fill.
    EXPECT_THAT(Pattern(ktSHADING_CROSS_HATCH, 16, 16), testing::HasSubstr("..."));
}

TEST(Shading, ABrushKeepsItsColourThroughEveryChange) {
    wxBrush brush(*wxGREEN);
    ktSetBrushStyle(brush, ktSHADING_DOTS_LIGHT);
    ktSetBrushStyle(brush, ktSHADING_SOLID);
    EXPECT_EQ(brush.GetStyle(), wxBRUSHSTYLE_SOLID);
    EXPECT_EQ(brush.GetColour(), *wxGREEN);
}

TEST(ShadingDialog, IsDrivenByKeyboardAlone) {
    ktShadingDialog dialog(nullptr, ktSHADING_TIGHT_LIGHT_FORWARD, "Shading");
    EXPECT_EQ(dialog.GetSelectedSwatch(), 15);
    ASSERT_TRUE(ShowAndActivate(dialog));
    KeepScreenshot(dialog, "shadings");

    wxUIActionSimulator keys;
    for (const int key : {WXK_LEFT, WXK_TAB}) keys.Char(key);
    // Left and Tab have left the swatches as a whole, not gone to the next one. The focus is
    // awaited because simulated keys arrive only through the event loop.
    EXPECT_TRUE(WaitFor([&] { return dialog.FindWindow(wxID_CANCEL)->HasFocus(); }));
    keys.Char(WXK_TAB, wxMOD_SHIFT);
    // Left went from 15 to 14, and Up goes back a row of eight to 6, the shading that Return
    // confirms.
    for (const int key : {WXK_UP, WXK_RETURN}) keys.Char(key);
    EXPECT_TRUE(WaitFor([&] { return !dialog.IsShown(); }));
    EXPECT_EQ(dialog.GetShading(), ktSHADING_DOTS_QUITE_LIGHT);
}

TEST(ShadingDialog, StopsAtTheEdgesAndConfirmsOnADoubleClick) {
    ktShadingDialog dialog(nullptr, ktSHADING_NONE, "Shading");
    EXPECT_EQ(dialog.GetShading(), ktSHADING_NONE);
    // The swatches 9 to 16 form one row, and the arrows stop at its ends instead of wrapping. Down
    // adds eight: 22 leads to 30, while 23 would need a swatch 31 and stays.
    ExpectMoves(dialog,
                {{16, WXK_RIGHT, 16}, {23, WXK_DOWN, 23}, {22, WXK_DOWN, 30}, {9, WXK_LEFT, 9}, {8, WXK_UP, 8}});
    // Queued beforehand because ShowModal blocks; its event loop delivers the double click, which
    // ends it.
    dialog.CallAfter([&] { SendMouse(dialog.GetSwatch(27), wxEVT_LEFT_DCLICK); });
    EXPECT_EQ(dialog.ShowModal(), wxID_OK);
    EXPECT_EQ(dialog.GetShading(), ktSHADING_CROSS_HATCH);
}

TEST(ColourDialog, OpensOnTheDefaultThePaletteOrTheCustomColour) {
    // A palette colour selects its own swatch, the default passed to the constructor selects 50,
    // and a colour that is neither selects 51.
    const std::pair<wxColour, int> cases[] = {{{255, 0, 0}, 44}, {{0, 0, 88}, 50}, {{1, 2, 3}, 51}};
    for (const auto& [colour, position] : cases) {
        const ktColourDialog dialog(nullptr, colour, {0, 0, 88}, "Colour");
        EXPECT_EQ(dialog.GetSelectedSwatch(), position);
        EXPECT_EQ(dialog.GetColour(), colour);
    }
}

TEST(ColourDialog, ArrowsLeadBetweenThePaletteAndTheNamedSwatches) {
    ktColourDialog dialog(nullptr, *wxRED, {0, 0, 88}, "Colour");
    ASSERT_TRUE(ShowAndActivate(dialog));
    KeepScreenshot(dialog, "colours");
    // The swatches 50 and 51 lie below the palette. The way back need not end where it began: Down
    // from 44 gives 50, but Up from 50 gives 43.
    ExpectMoves(dialog, {{7, WXK_RIGHT, 7},
                         {8, WXK_LEFT, 8},
                         {44, WXK_DOWN, 50},
                         {45, WXK_DOWN, 51},
                         {47, WXK_DOWN, 47},
                         {50, WXK_LEFT, 50},
                         {50, WXK_RIGHT, 51},
                         {50, WXK_UP, 43},
                         {51, WXK_UP, 45},
                         {51, WXK_DOWN, 51}});

    // Set up before the click, which opens the modal chooser and returns only when that is closed.
    const ModalAnswers<wxColourDialog> user([](wxColourDialog& chooser) {
        // Of 255, 0.4 and 0.6 are 102 and 153, the green and blue expected at the end.
        const GdkRGBA teal{0, 0.4, 0.6, 1};
        GObject* selection = nullptr;
        // Hands out a new reference to the selection widget, which the unref below gives back.
        g_object_get(chooser.GetHandle(), "color-selection", &selection, nullptr);
        g_object_set(selection, "current-rgba", &teal, nullptr);
        g_object_unref(selection);
        return wxID_OK;
    });
    Click(*dialog.FindWindow(900));
    EXPECT_EQ(dialog.GetColour(), wxColour(0, 102, 153));
}
