/*
 * Drives a building block's variables through script statements and checks what is refused, what
 * is only warned about and what a library file keeps. A refused statement fails with a reason,
 * while a value that misfits its range is accepted with a warning. Saving is stricter: a library
 * with such a variable is not written at all.
 */
#include "blocks.h"
#include "circuit/blocks/vqbb.h"
#include "circuit/blocks/vqbblibproject.h"

namespace {

class BlockVariables : public Blocks {
protected:
    const VqBBVariableBase& Variable(const char* name) { return *At<VqBB>("b").GetVariables().FindVariable(name); }
};

TEST_F(BlockVariables, WhatIsRefusedIsAnErrorAndWhatDoesNotFitAWarning) {
    Do("v.addbbvariable(w,2); v.addbbvariable(k,3); v.setbbvariablemin(k,\"(0,0)\"); v.setbbvariablemax(k,\"(2,4)\")");
    // The rows run in order on the same two variables, so each starts from what the former left.
    // For k both parts count: (1,4) fits between (0,0) and (2,4), while (1,5) fails by its
    // imaginary part. The minimum lam0 set on w is still there when the maximum becomes 1, hence
    // the inverted range.
    const std::pair<const char*, const char*> cases[] = {
        {"setbbvariabledefault(k,\"(1,4)\")", ""},
        {"setbbvariabledefault(k,\"(1,5)\")", "BB variable \"k\" has defaultValue out of allowed range\n"},
        {"setbbvariablemin(w,lam0)", "BB variable \"w\" has defaultValue out of allowed range\n"},
        {"setbbvariablemax(w,1)", "BB variable \"w\" has invalid range: rangeMin > rangeMax\n"},
        {"setbbvariabledefault(w,-7)", "BB variable \"w\" has rangeMin > rangeMax; range ignored\n"},
        {"setbbvariablemin(w,\"\")", ""},
    };
    for (const auto& [command, warning] : cases) {
        Do(std::string("v.") + command);
        EXPECT_EQ(TakeWarnings(), warning) << command;
    }
    const std::pair<const char*, const char*> refusals[] = {
        {"addbbvariable(2w,1)", "Invalid building block variable name 2w\n"},
        {"addbbvariable(lam0,2)", "Duplicate building block variable name lam0\n"},
        {"addbbvariable(x,4)", "the type is 1 (integer), 2 (real) or 3 (complex): addbbvariable( name, type )\n"},
        {"renamebbvariable(k,w)", "Duplicate building block variable name w\n"},
        {"removebbvariable(x)", "Trelion building block variable x not found\n"},
        {"removebbvariable(w,w)", "too many arguments: removebbvariable( name )\n"},
        {"setbbvariablemax(w,2*)", "\"2*\" is not a valid expression (parse error).\n"},
    };
    for (const auto& [command, reason] : refusals) EXPECT_EQ(FailureOf(std::string("v.") + command), reason);
    // Still only k and w: no refused statement has added or removed one.
    EXPECT_EQ(At<VqBB>("b").GetVariables().GetAll().size(), 2u);
}

TEST_F(BlockVariables, AreSavedByTypeWithEveryDigitAndAnyText) {
    Do("v.addbbvariable(k,3); v.addbbvariable(w,2); v.addbbvariable(n,1)");
    // The default of n is an expression and must be saved as text, not as its value.
    Do("v.setbbvariabledefault(w,1.23456789012); v.setbbvariabledefault(n,\"2*w\"); v.setbbvariablemin(n,1)");
    Do("v.setbbvariabledefault(k,\"(0.1,-1e-9)\"); v.setbbvariableeditable(k,0)");
    // Both texts hold // and one holds double quotes, which the file itself uses for comments and
    // strings. The quotes come back as single ones.
    Do(R"(v.setbbvariabledscr(w,"see http://fab \"w\""); v.setbbvariableunits(w,"1/cm // K"))");
    const std::string saved = SavedLibrary();
    // n was added last but is written before w, so the file does not follow the order of adding.
    EXPECT_THAT(saved, HasSubstr("      begin <VqBBIntVariable(1.1)> \"n\"\n"
                                 "        \"\" // description\n"
                                 "        \"\" // units\n"
                                 "        \"2*w\" // defaultValue\n"
                                 "        1 \"\" // rangeMin rangeMax\n"
                                 "        1 // isEditable\n"
                                 "      end\n"
                                 "      begin <VqBBRealVariable(1.1)> \"w\"\n"));

    ASSERT_EQ(Reopen(saved), "");
    EXPECT_EQ(TakeWarnings(), "");
    EXPECT_EQ(SavedLibrary(), saved);
    EXPECT_EQ(Variable("w").GetDefaultValue(), "1.23456789012");
    EXPECT_EQ(Variable("w").GetDescription(), "see http://fab 'w'");
    EXPECT_EQ(Variable("w").GetUnits(), "1/cm // K");
    EXPECT_FALSE(Variable("k").IsEditable());
}

TEST_F(BlockVariables, ALibraryWithAFaultyOneIsNotSaved) {
    // w keeps a default below its new minimum 1, and n gets a minimum 3 above its maximum 2. The
    // report must name both.
    Do("v.addbbvariable(w,2); v.setbbvariablemin(w,1); v.addbbvariable(n,1); v.setbbvariablemin(n,3)");
    Do("v.setbbvariablemax(n,2)");
    EXPECT_THAT(FailureOf("lib.savetofile(parts.bbl)"),
                testing::StartsWith("Unable to save file.\nOne or more building block variables is invalid...\n"
                                    "Building block \"Delay line\":\n"
                                    "   BB variable \"n\": range parameters invalid\n"
                                    "   BB variable \"w\": default value lies outside specified allowed range\n"));
    EXPECT_EQ(folder.Read("parts.bbl"), "");

    // A default equal to the minimum is allowed, so the library can be saved once n is gone.
    Do("v.removebbvariable(n); v.setbbvariabledefault(w,1)");
    SavedLibrary();
    Do("v.setbbvariableunits(w,um)");
    EXPECT_TRUE(At<VqBBLibProject>("lib").getDirty());
}

}  // namespace
