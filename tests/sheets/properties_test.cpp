/*
 * Checks the records that carry values between program variables and grid cells, calling them
 * directly without a window. PropertyToCell reads the variable, CellToProperty writes an entry
 * back, and CheckEntry returns a message, empty if the entry is acceptable.
 */
#include "ui/sheets/properties.h"

#include <gmock/gmock.h>

#include "common/parameters/ktnamespace.h"
#include "common/parameters/ktparameter.h"
#include "ui/sheets/limitedrow.h"
#include "ui/sheets/propertycells.h"
#include "ui/toolkit/wxtext.h"

namespace {

TEST(Properties, AChoiceStoresTheValueOfItsLabel) {
    const int values[] = {5, 7, 9};
    int variable = 7;
    // The backslash does not protect the semicolon, so the labels are "a\", "b" and "c". The value
    // 7 is second in the array and gives index 1.
    KTPropChoice record("", "", &variable, "a\\;b;c", values, false);
    wxPropCellValue cell = record.PropertyToCell();
    EXPECT_EQ(record.GetNoOfStrings(), 3);
    EXPECT_EQ(cell.GetIndex(), 1u);

    cell.SetIndex(2);
    record.CellToProperty(cell);
    EXPECT_EQ(variable, 9);
    variable = 8;
    record.CellToProperty(record.PropertyToCell());
    EXPECT_EQ(variable, 8) << "a value without a label stays";
    // Labels passed as a vector are not split, so "a;b" counts as one.
    EXPECT_EQ(KTPropChoice("", "", &variable, std::vector<KTString>{"a;b", "c"}, nullptr, false).GetNoOfStrings(), 2);
    EXPECT_EQ(record.PrepareChoiceString(""), 1);
    EXPECT_EQ(record.PrepareChoiceString(nullptr), -1);
}

TEST(Properties, TextIsCutToItsBufferBetweenCharacters) {
    // Leaves seven bytes for text and one for the closing zero. In UTF-8 the "µ" of the second
    // text takes bytes 7 and 8, so it is dropped whole instead of being cut in half.
    char buffer[8] = "";
    KTPropCharArray record("", "", false, buffer, sizeof buffer);
    record.CellToProperty("twelve chars");
    EXPECT_STREQ(buffer, "twelve ");
    record.CellToProperty("123456µm");
    EXPECT_STREQ(buffer, "123456");

    char letter = 'x';
    KTPropChar("", "", false, &letter).CellToProperty("");
    EXPECT_EQ(letter, ' ');
}

TEST(Properties, NumbersThatTheVariableCannotHoldAreWrong) {
    // The limits are those of the types: 2147483647 is the largest 32-bit int, and a float ends
    // near 3.4e38, so -3e38 fits and -1e39 does not.
    int whole = 0;
    float single = 0;
    const KTPropInt wholeRecord("", "", "", false, &whole);
    const KTPropFloat singleRecord("", "", "", "%g", false, &single);
    EXPECT_TRUE(wholeRecord.CheckEntry(2147483647L).empty());
    EXPECT_FALSE(wholeRecord.CheckEntry(2147483648L).empty());
    EXPECT_TRUE(singleRecord.CheckEntry(-3e38).empty());
    EXPECT_FALSE(singleRecord.CheckEntry(-1e39).empty());

    const ktLimitedRow<KTPropInt> count(ktLimits{1}, "", "", "", false, &whole);
    EXPECT_TRUE(count.CheckEntry(1L).empty());
    EXPECT_EQ(count.CheckEntry(0L), "The number must be at least 1.");
    // The lower limit comes on top of the range check of KTPropInt and does not replace it.
    EXPECT_FALSE(count.CheckEntry(2147483648L).empty());
}

TEST(Properties, AParameterDropsTheValueBehindItsText) {
    ktNameSpace names;
    ktParameter<double> parameter = 1.0;
    KTPropParamDouble record("", "", "", false, &parameter, &names);
    // The part from the equals sign on is dropped, so the parameter becomes 3.5 and not 7.
    record.CellToProperty("3.5 = 7");
    EXPECT_TRUE(parameter.IsValue());
    EXPECT_EQ(parameter.GetValue(), 3.5);

    // Without a namespace plain numbers alone are accepted. A refused expression must leave both
    // the value and the changed flag alone.
    KTPropParamDouble numbersOnly("", "", "", false, &parameter, nullptr);
    EXPECT_FALSE(numbersOnly.CheckEntry("2*3").empty());
    numbersOnly.CellToProperty("2*3");
    EXPECT_EQ(parameter.GetValue(), 3.5);
    EXPECT_FALSE(numbersOnly.getChanged());
}

TEST(Properties, AParameterRefusesBrokenExpressionsButNotUnknownNames) {
    ktNameSpace names;
    ktParameter<double> parameter = 1.0;
    const KTPropParamDouble record("", "", "", false, &parameter, &names);
    for (const char* text : {"2*(", "1,5", "1.5um", "sine(1)", "", " "})
        EXPECT_FALSE(record.CheckEntry(text).empty()) << text;
    // Names such as Z need not be defined yet, and 1/0 passes because it is well formed; its
    // result is not judged. An unknown function such as sine is refused above.
    for (const char* text : {"1+0.02*Z**2", "sin(_PI/4)", "1/0"}) EXPECT_EQ(record.CheckEntry(text), "") << text;
}

TEST(Properties, DisplayTexts) {
    std::complex<double> z(3, 4);
    // For 3+4i the norm is 25, the magnitude 5 and the phase 53.1 degrees; mode 0 gives the same
    // text as mode 1.
    const std::pair<int, const char*> modes[] = {
        {1, "(3,4)"}, {2, "(25 norm,53.1°)"}, {3, "(5 abs,53.1°)"}, {0, "(3,4)"}};
    for (const auto& [mode, text] : modes)
        EXPECT_EQ(FromWx(KTPropComplex("", "", "", "%g", false, &z, mode).GetDisplayText()), text);

    KTString path = "C:\\data\\run\\a.mat";
    const KTPropFile file("", "", false, &path, "*.mat", "mat", KTPropFile::kShowNameOnly);
    EXPECT_EQ(ktFileCellHandler::GetValueText(file.PropertyToCell()), "a.mat");
}

}  // namespace
