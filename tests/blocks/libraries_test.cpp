#include <array>
#include <fstream>

#include "blocks.h"
#include "circuit/blocks/vqbb.h"
#include "circuit/blocks/vqbbdevice.h"
#include "circuit/blocks/vqbblibproject.h"
#include "circuit/blocks/vqbblibrarylist.h"
#include "circuit/sections/vqdispwgsection.h"
#include "circuit/sections/vqwgsection.h"
#include "common/files/ktfiles.h"
#include "wx/wglib/guides/wguide.h"

namespace {

using BlockLibraries = Blocks;

constexpr char kFirstFormat[] = R"(begin <VqBBLibProject(1.0)> "Lib"
  begin <VqBB(1.0)> "Old"
    "" // gui bitmap path
    "" // tool bitmap path
    begin <VqBBVariablesList(1.0)>
      begin <VqBBRealVariable(1.0)> "w"
        "width" // description
        "um" // units
        2.5 // defaultValue
        "" "" // rangeMin rangeMax
      end
    end
  end
end
)";

TEST_F(BlockLibraries, RefusedSettingsChangeNothing) {
    DrawDelayLine();
    const std::string before = SavedLibrary();
    const std::pair<const char*, const char*> cases[] = {
        {"lib.setversion(-1)", "Version number must be > 0.\n"},
        {"b.setversion(-1)", "Version number must be > 0.\n"},
        {"b.setversion(two)", "parse error"},
        {"b.setversion(2,3)", "too many arguments: setversion( version )"},
        {"lib.setversion()", "insufficient arguments"},
        {"b.setsymbolsizez(0.4)", "SymbolSizeZ was too small, minimum allowed value is 0.5.\n"},
        {"b.setsymbolsizex(0)", "SymbolSizeX was too small"},
        {"b.setobjbitmap(none.bmp)", "none.bmp\nFile is non-existent or invalid.\n"},
        {"b.addsubnode(VqBBDevice,Second)", "Building Block nodes can contain one BB circuit only.\n"},
        {"b.subnodes[1].copy(); b.paste(Second)", "Building Block nodes can contain one BB circuit only.\n"},
        {"m.addbbref(1,0,0,1)", "building blocks cannot contain building block references"},
    };
    for (const auto& [statement, failure] : cases) EXPECT_THAT(FailureOf(statement), HasSubstr(failure));
    EXPECT_EQ(SavedLibrary(), before);
}

TEST_F(BlockLibraries, ComeBackFromTheirFileAsTheyWere) {
    DrawDelayLine();
    folder.Write("pictures/delay line.bmp", "BM");
    Do("lib.setversion(1.234); b.setversion(0); b.setsymbolsizez(0.5); b.addsubnode(notesTB,Notes)");
    Do("b.setobjbitmap(\"" + folder.File("pictures/delay line.bmp") + "\")");
    std::string saved = Replaced(SavedLibrary(), "\"\" // pdaflow foundry", "\"Fab of InP\" // pdaflow foundry");
    saved = Replaced(saved, "\"\" // pdaflow CS flow", "\"deep etch\" // pdaflow CS flow");
    EXPECT_THAT(saved, HasSubstr("\"pictures/delay line.bmp\" // gui bitmap path\n"));

    std::filesystem::remove(folder.File("pictures/delay line.bmp"));
    ASSERT_EQ(Reopen(saved), "");
    EXPECT_THAT(TakeWarnings(), HasSubstr("Could not load bitmap from file: "));
    EXPECT_EQ(SavedLibrary(), saved);
    EXPECT_EQ(At<VqBBLibProject>("lib").GetVersion(), 1.234);
    EXPECT_EQ(At<VqWGSection>("b.subnodes[1].vqbbdevice.objects[1]").length.GetValue(), 100);
}

TEST_F(BlockLibraries, TheFirstFormatIsRead) {
    ASSERT_EQ(Reopen(kFirstFormat), "");
    EXPECT_THAT(SavedLibrary(), AllOf(HasSubstr("<VqBB(1.1)> \"Old\"\n    1.00 // version number\n"),
                                      HasSubstr("1.5 1 // symbolSizeZ symbolSizeX\n"), HasSubstr("1 // isEditable\n")));
}

TEST_F(BlockLibraries, ABlockThatCannotBeReadIsReportedAndSavedAgainWhole) {
    DrawDelayLine();
    Do("b.copy(); lib.paste(Other)");
    const std::string saved = SavedLibrary();
    const std::size_t circuitStart = saved.find("    begin <VqBBDevice");
    const std::string circuit = saved.substr(circuitStart, saved.find("\n    end\n", circuitStart) + 9 - circuitStart);
    const struct {
        std::string from, to, message;
    } cases[] = {
        {"\"\" // gui", "none // gui", "Invalid gui bitmap path for VqBB in line:"},
        {"1.5 1 // symbol", "1.5 // symbol", "Invalid BB symbol sizes for VqBB in line:"},
        {"\"\" // units", "um // units", "Invalid VqBBVariable description in line:"},
        {"\"\" \"\" // range", "\"\" // range", "Invalid VqBBVariable parameter in line:"},
        {"    \"\" // pdaflow CS flow name\n", "", "Invalid VqBB pdaflow CS flow name in name in line:"},
        {"1 2 1 2 \"\" // idxObj", "1 3 1 2 \"\" // idxObj", "Invalid label parameters of VqDeviceLabelsList"},
        {circuit, circuit + Replaced(circuit, "Inside", "Second"), "Failed to load project node \"Delay line\""},
    };
    for (const auto& [from, to, message] : cases) {
        const std::string damaged = Replaced(saved, from, to);
        EXPECT_THAT(Reopen(damaged), HasSubstr("could not be loaded")) << to;
        EXPECT_THAT(TakeWarnings(), HasSubstr(message));
        EXPECT_TRUE(At<VqBBLibProject>("lib").FindBB("Other")->GetDevice());
        EXPECT_EQ(SavedLibrary(), damaged);
    }
}

TEST_F(BlockLibraries, TheDatabaseTakesNoLibraryThatLacksALine) {
    DrawDelayLine();
    const std::string saved = SavedLibrary();
    for (std::size_t end = 0; (end = saved.find('\n', end + 1)) < saved.size() - 1;) {
        folder.Write("cut.bbl", saved.substr(0, end));
        EXPECT_FALSE(VqBBDatabase::LoadLibrary("cut.bbl")) << saved.substr(0, end);
        TakeError();
    }
    EXPECT_EQ(VqBBDatabase::GetNumLibraries(), 0);
}

TEST_F(BlockLibraries, CircuitsFindWhatWasComputedInsideABlock) {
    DrawDelayLine();
    Do("m.adddispwgsection(1,8,0); b.subnodes[1].addsubnode(rwguideNode,G)");
    const auto statesOf = [](VqBB& block) {
        VqDispWGSection& section = *block.GetDevice()->GetAll<VqDispWGSection>().front();
        WGuide& guide = *block.FindWaveguideNode("G");
        return std::array<std::string, 2>{section.dispmodel.GetSFHandler().RegisterSFHandle(DispModel::kStateName),
                                          guide.sfHandler.RegisterSFHandle("modes")};
    };
    for (const std::string& file : statesOf(At<VqBB>("b"))) std::ofstream(file) << "computed";
    SavedLibrary();
    VqBBDatabase::LoadLibraries();
    for (const std::string& file : statesOf(*VqBBDatabase::GetLibProject(1)->GetBB(1)))
        EXPECT_EQ(ReadBinaryFile(file.c_str()), "computed");
}

TEST_F(BlockLibraries, OneBadFileDoesNotKeepTheOthersOut) {
    folder.Write("a.bbl", Replaced(kFirstFormat, "2.5 //", "wide //"));
    folder.Write("b.bbl", "begin <VqBBLibProject(1.1)> \"cut\"\n");
    folder.Write("C.BBL", kFirstFormat);
    folder.Write("folder.bbl/d.bbl", kFirstFormat);
    Do("lib.addsubnode(VqBB,Second); lib.setversion(1.1)");
    SavedLibrary();
    VqBBDatabase::LoadLibraries();
    EXPECT_THAT(TakeWarnings(), AllOf(HasSubstr("\"a.bbl\" was not loaded"), HasSubstr("\"b.bbl\" was not loaded")));
    ASSERT_EQ(VqBBDatabase::GetNumLibraries(), 2);
    EXPECT_TRUE(VqBBDatabase::GetLibProject(1)->IsLocked());

    VqBBLibraryList list;
    EXPECT_TRUE(list.AddLibrary("parts.bbl", 1));
    EXPECT_EQ(TakeWarnings(), "BB Library \"parts.bbl\" version 1.00 is unavailable. Using version 1.10 instead.\n");
    EXPECT_TRUE(list.AddLibrary("c.bbl") && list.AddLibrary("parts.bbl"));
    EXPECT_FALSE(list.AddLibrary("a.bbl"));
    EXPECT_EQ(TakeError(), "BB Library \"a.bbl\" is unavailable - check BB Library directory.\n");
    EXPECT_EQ(list.GetNumBBs(), 3);
    EXPECT_EQ(list.GetBB(3)->getName(), "Old");
    EXPECT_EQ(list.GetBB(4), nullptr);

    for (const char* name : {"e.bbl", "Z.bbl", "d.bbl", "a1.bbl", "c.bbl"}) folder.Write(name, kFirstFormat);
    EXPECT_THAT(VqBBDatabase::ListLibraryFiles(), testing::ElementsAre("C.BBL", "Z.bbl", "a.bbl", "a1.bbl", "b.bbl",
                                                                       "c.bbl", "d.bbl", "e.bbl", "parts.bbl"));

    CircuitSettings.bbLibDirPath = ".";
    EXPECT_THAT(VqBBDatabase::ListLibraryFiles(), testing::IsEmpty());
}

}  // namespace
