// Formulas stay, whatever their variables pass through.

#include "common/parameters/ktnamespace.h"
#include "instruments/instrumentfixture.h"
#include "sectionwindows/cutstructure.h"
#include "structure/paths/fspolygon.h"
#include "structurewindow.h"
#include "support/sheetuser.h"

namespace {

using testing::HasSubstr;

// The reference needs a sub-device to refer to, so the test that uses this list adds one first.
constexpr const char* kOthers[] = {"addfsdeviceref(-2,0,1)", "addtext(1,0,0,0,a,1,1,1,1)",
                                   "addgenericsection(0,0,90,10)"};

/// No shape is valid with all of them.
constexpr const char* kOddValues[] = {"0", "-2", "1e-7", "1e9", "1/0"};

/// The variable w is 2.
class Formulas : public CutStructure {
protected:
    // The names p, c and v belong to the session of commands, so they have to be bound again after
    // the project is reopened.
    Formulas() { Do("p.addsubnode(ktVariablesNode,V); Ref& v = p.findnode(V); v.addvariable(w); v.setvariable(w,2)"); }

    void SetW(const std::string& value) { Do("v.setvariable(w," + value + ")"); }

    /// For changes while a sheet is open.
    ktNamedVariable& Variable() {
        ktNameSpace& scope = *Device().GetNameSpace();
        return *scope.GetVariable(scope.FindVariable("w"));
    }

    /// Adds an object all of whose numbers follow w, and are at present as the call gives them.
    void AddFollower(const std::string& call) {
        // The number parameters are found in the list of children, read, and replaced by formulas
        // that give the same number while w is 2. A value of 3 becomes 3.000000*w/2, which is -3
        // once w is -2.
        Edit(call);
        const std::string path = (Last().GetPath() + ".").Str();
        List<KTCommandElt> members;
        Last().getChildList(members);
        for (const KTCommandElt& member : members) {
            if (!member.IsKindOf(kTypeDoubleParameter) && !member.IsKindOf(kTypeIntParameter)) continue;
            const std::string target = path + member.getName().Str();
            const double value = Number(target);
            // Zero times w would stay zero whatever w is, so a zero becomes w-2, which is -4 when
            // w is -2.
            Do(target + "=" + (value == 0 ? "w-2" : std::to_string(value) + "*w/2"));
        }
        const auto* polygon = dynamic_cast<const FsPolygon*>(&Last());
        // The vertices are set by a call of their own. Their first coordinate follows w and the
        // second stays, so a polygon collapses onto a line when w is 0. For other shapes the
        // pointer is null and the loop does not run.
        for (int i = 1; polygon && i <= polygon->GetNumVertices(); ++i) {
            const ktPlanPoint vertex = polygon->GetVertex(i);
            Do(path + ktFormat("setvertex(%d,%g*w/2,%g)", i, vertex.x, vertex.y).Str());
        }
    }

    // The device as text, formulas included. The variable lies outside the device, so the text is
    // expected to be the same for different values of w.
    std::string Record() {
        FBuff text;
        Device().WriteBlock(text);
        return std::string(text.Text());
    }
};

TEST_F(Formulas, ThatGiveNoShapeAreSavedCopiedAndUndoneLikeOthers) {
    Plan();
    for (const char* call : kOneOfEachShape) AddFollower(call);
    for (const char* call : kAddEachKind) AddFollower(call);
    const int count = Device().GetNumObjects();
    const auto undo = [&] { Plan().GetCommandManager()->Undo(); };
    for (const char* value : kOddValues) {
        SCOPED_TRACE(value);
        const std::string before = Record();
        SetW(value);
        // The edit puts a plain number in place of the angle. Its undo has to bring back what was
        // there while the shapes are invalid, and so has the undo after a redo.
        EditInWindow("objects[1].angle=7");
        undo();
        EXPECT_EQ(Record(), before);
        Plan().GetCommandManager()->Redo();
        undo();
        SetW("2");
        EXPECT_EQ(Record(), before);
    }
    const std::string before = Record();
    // The copies are made while w is negative. Had the clipboard carried results instead of
    // formulas, the copies would stay as they are when w returns to 2.
    SetW("-2");
    std::string all = "1";
    for (int i = 2; i <= count; ++i) all += "," + std::to_string(i);
    Edit("copyobjects(" + all + ")");
    EditInWindow("paste()");
    EXPECT_EQ(Device().GetNumObjects(), 2 * count);
    SetW("2");
    for (int i = 1; i <= count; ++i) {
        // The copies follow the originals in the same order, so the copy of object i has the
        // number count + i.
        const ktAppPlacedObject &object = *Device().GetObjectAt(i), &copy = *Device().GetObjectAt(count + i);
        EXPECT_TRUE(copy.IsGeometryValid() && copy.GetBounds() == object.GetBounds()) << object.GetTypeName();
    }
    undo();
    // Takes the saving and reading through the same invalid state. Only after reopening does w
    // become 2 again.
    SetW("-2");
    SaveAndReopen();
    Do("Ref& c = p.findnode(S); Ref& v = p.findnode(V)");
    SetW("2");
    EXPECT_EQ(Record(), before);
}

TEST_F(Formulas, OutliveEveryValueOfTheirVariableInOpenWindows) {
    Edit("addsubfsdevice(-5,5,-5,5)");
    Do("c.device.subfsdevices[1].addrectangle(1,1,0,0,2,1)");
    // The section becomes object 1 of the device, so the follower added in each round is object 2,
    // and is removed under that number.
    ktSectionEditorFrame& cut = OpenSection("addgenericsection(0,0,90,10)");
    for (const auto& calls : {std::span<const char* const>(kOneOfEachShape), std::span<const char* const>(kAddEachKind),
                              std::span<const char* const>(kOthers)}) {
        for (const char* call : calls) {
            SCOPED_TRACE(call);
            AddFollower(call);
            const std::string before = Record();
            // The object is selected, so the refreshes and clicks below meet a selected view with
            // odd values.
            Last().GetView()->Select();
            for (const char* value : kOddValues) {
                SetW(value);
                Plan().GetCanvas()->RefreshNow(true);
                cut.GetCanvas()->RefreshNow(true);
                HitAt(Plan(), {0.5, 0.5});
                HitAt(cut, {0.5, 0.5});
                SetW("2");
                EXPECT_EQ(Record(), before) << value;
            }
            // The user is set up before the sheet opens and acts while it is open. The last value
            // it leaves is -2, which is why w is set back to 2 before the comparison.
            const InNextSheet user([&](SheetUser&) {
                for (const double value : {0.0, 2.0, -2.0}) Variable().SetValue(value);
            });
            Last().GetView()->OnEditProperties();
            Variable().SetValue(2);
            // A sheet in which nothing was typed must not write the numbers it has shown over the
            // formulas.
            EXPECT_EQ(Record(), before) << "after a look at its sheet";
            Edit("removeobject(2)");
        }
    }
    // None of the values, drawings or sheets above may have raised a message box.
    EXPECT_THAT(boxes.texts, testing::IsEmpty());
}

}  // namespace
