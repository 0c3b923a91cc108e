/*
 * Runs scripts in the interpreter as a user would type them and compares the printed answers, in
 * which an error starts with an exclamation mark. Most tests go through Expect, which gives each
 * text a Console with a fresh sample chip, so no case sees the variables or ridges of another.
 * Tests that look at the chip itself, or need several runs in a row, keep one Console. The later
 * tests cover lifetimes of referenced objects, huge and damaged input, and a round trip through a
 * file.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>
#include <sstream>

#include "common/commands/queriesonly.h"
#include "sample.h"
#include "support/errors.h"
#include "support/scratchfolder.h"

namespace {

using Dialogue = std::initializer_list<std::pair<const char*, const char*>>;

/// Runs each text in an interpreter of its own and compares the answer.
void Expect(Dialogue dialogue) {
    for (const auto& [text, answer] : dialogue) EXPECT_EQ(Console().Run(text), answer) << text;
}

std::string Repeated(const char* text, int times) {
    return KT_Replicate(text, times).Str();
}

// Lists print with their own index ranges: gains counts from 1, orders from 0, and grid has rows
// from 1 but columns from 0. Empty brackets give the first element, and an index too few prints
// the rest of the array.
TEST(Interpreter, PrintsValues) {
    Expect({
        {"app.count", "3\n"},
        {"app.objtype // what", "Chip  // what\n"},
        {"app", ""},
        {"// only", "  // only\n"},
        {"app.gains // c", "  // c\n     gains[1]     0.1\n     gains[2]     2.5\n"},
        {"app.gains[]; app.gains[ 2 ]; app.orders[0]", "0.1\n2.5\n7\n"},
        {"app.grid", "     grid[1][0]     0\n     grid[1][1]     0\n     grid[2][0]     0\n     grid[2][1]     21\n"},
        {"app.grid[2]", "     grid[0]     0\n     grid[1]     21\n"},
        {"app.grid[2][1]", "21\n"},
        {"app.ridges", "     <EMPTY>\n"},
    });
}

// In nargs the quoted comma and bracket do not split the argument, while the trailing comma adds
// an empty one, which makes three. The missing second ridge shows that a call on the left of an
// assignment runs once.
TEST(Interpreter, CallsFunctions) {
    Expect({
        {"app.scale(1.5); app.scale(1.5, 3)", "3\n4.5\n"},
        {"app.clear()", ""},
        {"app.nargs; app.nargs(a,\"b,)\",)", "0\n3\n"},
        {"app.pair(4)[2]", "5\n"},
        {"app.add(Ridge).width = 4; app.ridges[1].width; app.ridges[2]", "4\n!index 2 out of bounds\n"},
        {"app.make().getcoating().objtype", "KTObject\n"},
        {"app.scale()", "!insufficient arguments: scale(x[,factor])\n"},
        {"app.scale(x)", "!parse error: \"x\" is no number\n"},
    });
}

// The right side is taken as text and not run as a command, so a plain number refuses
// app.scale(1), while the width of a ridge keeps f(1,2) as a formula. Blanks around a text are
// dropped unless quotes enclose them.
TEST(Interpreter, Assigns) {
    Expect({
        {"app.count = 7; app.count", "7\n"},
        {"app.gains[2]=1e-300; app.gains[2]", "1e-300\n"},
        {"app.code=\"wxyz\"; app.code", "wxy\n"},
        {"app.label = two words \t; app.label", "two words\n"},
        {"app.label =\t\" two words \" ; app.label", " two words \n"},
        {"app.length=0.30000000000000004; app.length", "0.30000000000000004\n"},
        {"Ref& r=app.add(Ridge); r.width=1.5512345678901; r.width", "1.5512345678901\n"},
        {"app.add(Ridge).width=f(1,2); app.ridges[1].width", "f(1,2)\n"},
        {"app.length=app.scale(1)", "!could not set \"app.length\" to \"app.scale(1)\"\n"},
        {"app.gains=1", "!could not set \"app.gains\" to \"1\"\n"},
        {"Ref& r=app.add(Ridge); r.width=1+",
         "!\"1+\" is not a valid expression (parse error).\ncould not set \"r.width\" to \"1+\"\n"},
        {"app.add(Ridge)=1; app.ridges[1]", "!\"app.add\" is a function and takes no value\n"},
        {"app.fixed=1", "!\"app.fixed\" is read only!\n"},
        {"app.fixed.x=1", "!could not find item \"app.fixed.x\"\n"},
        {"app.add(Ridge); Ref& r=app.frozen[1]; r.width=2", "!\"r.width\" is read only!\n"},
    });
}

// The owner is told the path of an assignment as it was written, but only the member's name for a
// read.
TEST(Interpreter, TellsTheOwnerOfReadsAndAssignments) {
    Console console;
    console.Run("app.self.count = 4; app.length");
    EXPECT_EQ(console.chip.lastAssignment, "app.self.count<- 4");
    EXPECT_EQ(console.chip.lastRead, "length");
}

// An index must be a plain whole number: 1+1 is not evaluated and 1.9 is not cut to 1.
TEST(Interpreter, ReportsBadPaths) {
    Expect({
        {"help", "!could not find item \"help\"\n"},
        {"app.clear().x", "!could not find item \"app.clear().x\"\n"},
        {"app[1]", "!app is not an array!\n"},
        {"app.count[1]", "!count is not an array!\n"},
        {"app.gains[2][1]", "!too many indices in gains!\n"},
        {"app.gains.x", "!too few indices in gains!\n"},
        {"app.grid[1][2]", "!index 2 out of bounds\n"},
        {"app.grid[1][1][1]", "!parse error: too many indices!\n"},
        {"app.gains[x]", "!parse error: index not a number?\n"},
        {"app.gains[1+1]", "!parse error: index not a number?\n"},
        {"app.gains[1.9]", "!parse error: index not a number?\n"},
        {"app.gains[1]st", "!parse error: \"st\" behind a bracket?\n"},
        {"app.scale(1) + 1", "!parse error: \"+ 1\" behind a bracket?\n"},
        {"Set n=app.scale(1); n.x", "!could not find item \"n.x\"\n"},
        {"app.gains[1", "!parse error: ']' missing?\n"},
        {"app.scale(1", "!parse error: ')' missing?\n"},
        {"app.scale 1)", "!parse error: missing '(' ?\n"},
    });
}

TEST(Interpreter, Helps) {
    Expect({
        {"help app.count", "count     INTEGER - count of items\n"},
        {"help app.gains", "gains     LIST<FLOAT>\n"},
        {"help app.ridges", "ridges     LIST<KTObject> - the ridges\n"},
        {"Set r=app.make(); help r",
         "     Ridge\nChildren:\n"
         "     coating     KTObject - the top layer\n"
         "     getcoating     FUNCTION - (): the top layer\n"
         "     label     STRING\n"
         "     objtype     STRING - get the object type\n"
         "     width     FLOAT - width [um]\n"},
    });
    EXPECT_THAT(Console().Run("help app"), testing::HasSubstr("substrate's\n     width     FLOAT"));
}

// Set keeps a value or an object that a function hands over, and Ref names an object that lives
// elsewhere. Each refuses what belongs to the other, so make, which returns a copy, cannot be used
// with Ref, nor add with Set.
TEST(Interpreter, KeepsVariables) {
    Expect({
        {"Ref& r = app.add(Ridge); r.width=2; app.ridges[1].width", "2\n"},
        {"Set n=app.scale(2); n; n=5; n", "4\n5\n"},
        {"Set v=app.pair(1); v[2]; v[3]", "2\n!index 3 out of bounds\n"},
        {"Set v=app.pair(1); v[1][1]", "!too many indices in v!\n"},
        {"Ref& app=app", "!cannot use key word app\n"},
        {"Set help=app.make()", "!cannot use key word help\n"},
        {"Ref& r=app.add(Chip)", "!app.add returns NULL\n"},
        {"Ref& r=app.make()", "!app.make returns a COPY\n"},
        {"Ref& r=app.count", "!only allowed to reference a ktobject!"},
        {"Set r=app.count", "!app.count is not a function\n"},
        {"Set r=app.clear()", "!app.clear returns NULL\n"},
        {"Set r=app.add(Ridge)", "!app.add returns a REFERENCE\n"},
        {"Ref& r=app; Del r; Del r", "!could not find \"r\"\n or this is not a reference"},
    });
}

// The refusal has to come before the call. With one ridge in place, a clear that ran would leave
// none and an add that ran would leave two.
TEST(Interpreter, ACommandThatCannotGiveWhatIsWantedIsNotCalled) {
    const std::pair<const char*, const char*> cases[] = {
        {"Ref& r=app.clear()", "!app.clear returns NULL\n"},
        {"Set r=app.clear()", "!app.clear returns NULL\n"},
        {"Set r=app.add(Ridge)", "!app.add returns a REFERENCE\n"},
        {"app.clear().x=1", "!could not find item \"app.clear().x\"\n"},
    };
    for (const auto& [statement, answer] : cases) {
        Console console;
        console.Run("app.add(Ridge)");
        EXPECT_EQ(console.Run(statement), answer);
        EXPECT_EQ(console.chip.ridges.size(), 1u) << statement;
    }
}

TEST(Interpreter, ALookAlongAPathCallsQueriesOnly) {
    Console console;
    console.Run("app.add(Ridge)");
    EXPECT_EQ(console.Run("help app.add(Ridge).width"), "!\"add\" is not called for this\n");
    // The guard holds until the end of the test, so the last statement shows that getcoating, a
    // query, may still be called under it.
    const ktQueriesOnly changesNothing;
    for (const char* path : {"app.add(Ridge)", "app.add(Ridge).width", "app.add(Ridge).getcoating().objtype"})
        EXPECT_EQ(console.Run(path), "!\"add\" is not called for this\n");
    EXPECT_EQ(console.chip.ridges.size(), 1u);
    EXPECT_EQ(console.Run("app.ridges[1].getcoating().objtype"), "KTObject\n");
}

// A failed definition also removes the name it was to define. Otherwise the next statement would
// change the old object, here the ridge whose width must remain 1. The right side is still
// resolved with the old meaning, as the last case shows.
TEST(Interpreter, AFailedDefinitionLeavesNoOlderMeaning) {
    for (const char* failure : {"Ref& r=app.nothing", "Ref& r=r.width", "Set r=app.clear()", "Ref& r=r.coating.x"}) {
        Console console;
        console.Run("Ref& r=app.add(Ridge)");
        EXPECT_THAT(console.Run(failure), testing::StartsWith("!"));
        EXPECT_EQ(console.Run("r.width=5"), "!could not find item \"r.width\"\n") << failure;
        EXPECT_EQ(console.chip.ridges.at(0)->width, 1);
    }
    Expect({{"Ref& r=app.add(Ridge); Ref& r=r.coating; r.objtype", "KTObject\n"}});
}

// In the fourth case the new definition of r ends the ridge that the old r kept, and the coating
// dies with it. A reference into a temporary object works, as in the last two cases, because that
// object is kept alive.
TEST(Interpreter, ForgetsReferencesToWhatDies) {
    const char* const gone = "!could not find item \"r\"\n";
    Expect({
        {"Ref& q=app.add(Ridge); Ref& r=q; app.clear(); r", gone},
        {"Set a=app.make(); Ref& r=a; Del a; r", gone},
        {"Set a=app.make(); Ref& r=a.coating; Set a=app.make(); r", gone},
        {"Set r=app.make(); Ref& r=r.coating; r", gone},
        {"Ref& r=app.make().coating; r.objtype", "KTObject\n"},
        {"Ref& r=app.make().getcoating(); r.objtype", "KTObject\n"},
    });
}

TEST(Interpreter, AnObjectMayOutliveItsParentAndAnyOfItsInterpreters) {
    Console console;
    console.Run("Ref& c=app.add(Ridge).coating");
    // Moved out of its ridge, the coating survives app.clear(), and c must go on working.
    std::unique_ptr<KTObject> coating = std::move(console.chip.ridges[0]->coating);
    EXPECT_EQ(console.Run("app.clear(); c; c.objtype"), "KTObject\n");
    {
        Console other;
        // The second swap takes the coating back before the other interpreter ends, so that
        // interpreter dies while the object it referred to lives on. The reset below must then
        // reach only the console that still exists.
        std::swap(other.chip.substrate.coating, coating);
        other.Run("Ref& c=app.coating");
        std::swap(other.chip.substrate.coating, coating);
    }
    coating.reset();
    EXPECT_TRUE(console.getGvar("c").IsEmpty());
}

TEST(Interpreter, NamesObjects) {
    Console console;
    // Asking for a name uses up a number, so the next would be last + 1. The script takes that one
    // itself, and the interpreter has to skip to last + 2.
    const int last = std::stoi(console.getNewGVARName().Str().substr(3));
    const std::string taken = "var" + std::to_string(last + 1);
    console.Run("Ref& first=app; Ref& " + taken + "=app");
    EXPECT_EQ(console.getNewGVARName(), "var" + std::to_string(last + 2));
    EXPECT_EQ(console.getGVARCommandName(&console.chip), "first");
    console.Run("Del first");
    EXPECT_EQ(console.getGVARCommandName(&console.chip), taken);
    EXPECT_EQ(console.getGVARCommandName(&console.chip.substrate), "");
}

// Phase 1 comes before a statement, 2 after it and 3 at the end of the run. A failing statement
// still gets its 2, but then the run stops: no later statement is announced and there is no 3.
TEST(Interpreter, AnnouncesEachStatement) {
    const Dialogue cases = {
        {"", "3<>"},
        {"app; app //c\r\napp;//d", "1<app>2<app>1<app  //c>2<app>1<app>2<app>1<  //d>2<>3<>"},
        {"app; ", "1<app>2<app>1<>2<>3<>"},
        {"app.label=a/b//", "1<app.label=a/b//>2<app.label=a/b//>3<>"},
        {"bad; app\napp", "1<bad>2<bad>"},
    };
    for (const auto& [text, phases] : cases) {
        Console console;
        console.Run(text);
        EXPECT_EQ(console.phases, phases);
    }
}

TEST(Interpreter, PassesAnyQuotedTextThrough) {
    for (const char* text : {"a;b // c", "x=\"y\",(z", "C:\\new\\", "\\\"", " two\r\nlines\t", "µ"}) {
        // InsertCtlChars escapes the text for use between quotes. It must come back unchanged both
        // from an assignment and as an argument.
        const std::string quoted = InsertCtlChars(text).Str();
        const std::string line = text + std::string("\n");
        EXPECT_EQ(Console().Run("app.label=" + quoted + ";app.label;app.echo(" + quoted + ")"), line + line);
    }
}

TEST(Interpreter, BlamesAStatementForItsOwnArithmeticOnly) {
    CapturedLines lines;
    Console console;
    EXPECT_EQ(console.Run("app.invert(0)"), "inf\n!Divide by zero\n");
    // This division by zero happens outside any statement, so the next run must not report it as
    // its own.
    console.chip.getPublishedElt("invert").ExecuteFn("0");
    EXPECT_EQ(console.Run("app.invert(2)"), "0.5\n");
}

// The cases grow a name, a value, the nesting of brackets, a path and a chain of indices. None may
// exhaust the stack, and the answer must not repeat the whole input.
TEST(Interpreter, AnswersHugeStatementsWithAShortMessage) {
    for (const std::string& text :
         {Repeated("x", 100'000), "app.count=" + Repeated("x", 100'000), "app.scale" + Repeated("(", 100'000),
          "app" + Repeated(".self", 100'000), "app" + Repeated(".self", 150) + Repeated("[1]", 1000)}) {
        const std::string answer = Console().Run(text);
        EXPECT_TRUE(answer.starts_with('!') && answer.ends_with('\n') && answer.size() < 1000) << answer;
    }
}

TEST(Interpreter, SurvivesDamagedScripts) {
    const std::string script =
        "Ref& r=app.add(\"Ridge\")\nSet m=app.make()\nRef& c=m.coating\nr.label=\"a\\\"b\" // c\napp.grid[2][1]=4\n"
        "Set v=app.pair(3)\nv[2]\nhelp app.ridges[1]\napp.code=long\nDel m\napp.clear()\nc.objtype\nr.width=2*x";
    // The literal is split because a hexadecimal escape takes in all hex digits that follow, and
    // the 0 would become part of it.
    const std::string_view marks =
        "\"\\()[].,;=/ \n%\xff"
        "0-rmvc";
    // With a fixed seed, mt19937 gives the same numbers everywhere, and the plain remainder keeps
    // the damage the same too, which a standard distribution would not promise.
    std::mt19937 random(1);
    for (int round = 0; round < 500; ++round) {
        std::string damaged = script;
        for (int i = 0; i < 6; ++i) damaged[random() % damaged.size()] = marks[random() % marks.size()];
        Console console;
        std::istringstream lines(damaged);
        for (std::string line; std::getline(lines, line);) console.Run(line);
        // Whatever the damaged lines did, app must still name the chip. ASSERT ends the test at
        // the first script that breaks this and prints it.
        ASSERT_EQ(console.Run("app.objtype"), "Chip\n") << damaged;
    }
}

TEST(Interpreter, DrivesObjectsFromCreationToAFileAndBack) {
    const ScratchFolder folder;
    const std::string path = folder.File("ridges.txt");
    {
        // No variable pitch exists here, yet the formula is accepted and goes to the file as text.
        Console console;
        ASSERT_EQ(console.Run("Ref& a=app.add(Ridge); a.width=1.25e-9; a.label=\"thin\"\n"
                              "Ref& b=app.add(Ridge); b.width=2*pitch"),
                  "");
        FBuff file;
        for (const auto& ridge : console.chip.ridges) {
            TextBlock block;
            ridge->Write(block);
            file.Append(block);
        }
        file.SaveFile(path.c_str());
    }

    Console console;
    // The variable is defined before the ridges are read, so their formula can be evaluated.
    auto* pitch = new ktNamedVariable(&console.chip.variables);
    pitch->SetName("pitch");
    pitch->SetValue(4.0);
    FBuff file;
    file.LoadFile(path.c_str());
    // The type stored with a block is the name that add expects, and back() is the ridge just
    // created, which then reads its own block.
    for (TextBlock block; block.LoadBlock(file);) {
        console.Run(std::string("app.add(") + block.getType() + ")");
        console.chip.ridges.back()->Read(block);
    }
    EXPECT_EQ(console.Run("app.ridges[1].label; app.ridges[1].width; app.ridges[2].width"),
              "thin\n1.25e-09\n2*pitch\n");
    // The formula came back as text and follows the new pitch: 2 * 4 = 8.
    EXPECT_EQ(console.chip.ridges.at(1)->width, 8);
}

}  // namespace
