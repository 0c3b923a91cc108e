/*
 * Checks small helpers of the user interface against worked values: colour arithmetic,
 * recolouring, letter mapping, the wording of time spans and text measurement. The last two tests
 * take font and theme from the running system and therefore compare relations instead of fixed
 * numbers.
 */
#include "ui/toolkit/guiutils.h"

#include <gmock/gmock.h>
#include <wx/wx.h>

#include "ui/toolkit/theme.h"
#include "ui/toolkit/wxtext.h"

TEST(GuiUtils, ShadesAndTints) {
    const wxColour colour(100, 150, 200);
    // The distance to white is divided by the factor: 255 - 155 / 2 is 177.5, cut to 177.
    // Darkening divides the value itself, and a factor below 1 reverses the direction.
    EXPECT_EQ(ktBrightenColour(colour, 2), wxColour(177, 202, 227));
    EXPECT_EQ(ktDarkenColour(colour, 2), wxColour(50, 75, 100));
    EXPECT_EQ(ktBrightenColour(colour, 0.5), ktDarkenColour(colour, 2));
    EXPECT_EQ(ktDarkenColour(colour, 0), colour);
    // The tolerance applies to each channel alone and includes its limit: two differences of 2
    // pass, though their sum is 4.
    EXPECT_TRUE(ktColoursMatch({10, 20, 30}, {12, 18, 30}, 2));
    EXPECT_FALSE(ktColoursMatch({10, 20, 30}, {12, 18, 30}, 1));
}

TEST(GuiUtils, RecolouringKeepsShadesTintsAndOtherColours) {
    // Pure blue, its half shade and its tint turn into the same steps of red. Grey tones and other
    // colours stay, even a blue of 248.
    const std::pair<wxColour, wxColour> cases[] = {
        {{0, 0, 255}, {255, 0, 0}},         {{0, 0, 128}, {128, 0, 0}}, {{128, 128, 255}, {255, 128, 128}},
        {{255, 255, 255}, {255, 255, 255}}, {{1, 2, 3}, {1, 2, 3}},     {{0, 0, 248}, {0, 0, 248}},
        {{90, 200, 30}, {90, 200, 30}}};
    for (const auto& [before, after] : cases) {
        wxImage image(1, 1);
        image.SetRGB(0, 0, before.Red(), before.Green(), before.Blue());
        image = ktChangeBlueBitmapColour(image, *wxRED).ConvertToImage();
        EXPECT_EQ(wxColour(image.GetRed(0, 0), image.GetGreen(0, 0), image.GetBlue(0, 0)), after)
            << FromWx(before.GetAsString());
    }
}

TEST(GuiUtils, GreekLetters) {
    const std::pair<char, int> cases[] = {{'a', 225}, {'C', 215}, {'O', 217}, {'w', 232}, {'s', 243},
                                          {'P', 208}, {'q', 'q'}, {'5', '5'}, {' ', ' '}};
    // The cast is needed because a plain char may be signed and would show 225 as a negative
    // number.
    for (const auto& [latin, greek] : cases) EXPECT_EQ(static_cast<unsigned char>(ktRomanToGreek(latin)), greek);
}

TEST(GuiUtils, RemainingTimeIsRoundedAsOneWouldSayIt) {
    // Seconds go to the nearest ten, so 15 becomes 20. Longer spans round their minutes too: 8040
    // seconds are 2 hours 14 minutes and lose the 4, while 3660 keep their single minute.
    const std::pair<int, const char*> cases[] = {
        {9, "less than 10 seconds"}, {14, "10 seconds"},          {15, "20 seconds"},          {55, "1 minute"},
        {115, "1 minute"},           {65, "1 minute 10 seconds"}, {120, "2 minutes"},          {3600, "1 hour"},
        {3660, "1 hour 1 minute"},   {10500, "3 hours"},          {8040, "2 hours 10 minutes"}};
    for (const auto& [seconds, text] : cases) EXPECT_EQ(FromWx(ktGetTimeRemainingDescription(seconds)), text);
}

TEST(GuiUtils, TextExtentCountsEmptyLinesButNoFinalLineFeed) {
    const auto* frame = new wxFrame(nullptr, wxID_ANY, "");
    const wxSize line = frame->GetTextExtent("longest");
    wxSize size;
    // Three lines count, the empty one included; the final line feed opens no fourth. The width is
    // that of the longest.
    ktGetTextExtent(frame, "a\n\nlongest\n", size.x, size.y);
    EXPECT_EQ(size, wxSize(line.x, 3 * line.y));
    ktGetTextExtent(frame, "", size.x, size.y);
    EXPECT_EQ(size, wxSize(0, 0));
}

TEST(GuiUtils, TheThemesTextIsReadableOnEveryFieldTint) {
    const double text = wxSystemSettings::GetColour(wxSYS_COLOUR_LISTBOXTEXT).GetLuminance();
    // Taking the distance in either direction lets the check hold for light and dark themes.
    for (const wxColour& tint : {ktExpressionFieldColour(), ktReadOnlyFieldColour(), ktWrongEntryColour()})
        EXPECT_GT(std::abs(tint.GetLuminance() - text), 0.55);
}
