/*
 * Checks how shapes are written to text records and read back, from single records of several
 * versions up to a whole project that is saved, reopened, copied or pasted. Read wraps the given
 * lines into a record and lets a new shape parse it, with the fixture's document as parent. Layer
 * numbers in a record are therefore judged against the fixture's layers 1 to 3. Warnings collect
 * in lines.warnings, which Read empties first, so they belong to the latest record.
 */
#include "editor/objects/ktclipboard.h"
#include "shapefixture.h"
#include "structure/shapes/fsboxes.h"

namespace {

class ShapeRecords : public Shapes {
protected:
    /// Null when the record is refused.
    std::unique_ptr<FsShape> Read(const std::string& type, const std::string& version, const std::string& content) {
        auto shape = ktDowncast<FsShape>(FindClass(type.c_str())->CreateObject());
        // The parent has to be set before ReadBlock, because the layer number in the record refers
        // to the layers of the document.
        shape->SetParent(&Document());
        TextBlock block;
        const std::string record = "begin <" + type + "(" + version + ")> \"\"\n" + content + "end\n";
        lines.warnings.clear();
        return block.LoadBlock(record.c_str()) && shape->ReadBlock(block) ? std::move(shape) : nullptr;
    }
};

TEST_F(ShapeRecords, EveryShapeOpensAsItWasSavedAndIsCopiedWhole) {
    for (const char* command : {"addrectangle(3,1,2,3,4,5)", "addrighttriangle(1,1,2,3,4,5)", "addellipse(1,1,2,3,4,5)",
                                "addcuboid(2,1,2,3,1e-20,4,5,6)", "addcylinder(2,1,2,3,7,4,5,6)",
                                "addrightprism(2,1,2,3,7,4,5,6,0)", "addpyramid(2,1,2,3,7,4,5,6,0)",
                                "addellipsoid(2,1,2,3,7,4,5,6)", "addtruncatedellipsoidzx(2,1,2,3,7,4,5,6,1)",
                                "addtruncatedellipsoidy(2,1,2,3,7,4,5,6,0,0.30000000000000004)"}) {
        // The path is taken right after adding, so the statements below reach this shape whatever
        // its type.
        const std::string path = Add(command).GetPath().Str();
        for (const char* statement : {".sizex=w*2", ".negative=1", ".prepareforuse(\"\",1)", ".grading=8",
                                      ".gradinggenericfunction=\"max(x,z)\""})
            Do(path + statement);
    }
    // This value needs 17 significant digits; fewer would read back as 0.3 and change the shape.
    EXPECT_THAT(RecordOf(Shape(10)), testing::ContainsRegex("0 0.30000000000000004 // upward truncationy\n"));
    const std::string record = RecordOf(Document());
    ktCopyMap map;
    EXPECT_EQ(RecordOf(*Document().Copy(map)), record);
    // Document() and Shape() look up their objects on every call, so they are used anew after
    // reopening; references from before would be stale.
    SaveAndReopen();
    EXPECT_EQ(RecordOf(Document()), record);
    EXPECT_EQ(lines.warnings, "");
    // The width must have survived as the expression w*2 and not as the number 4: with w = 3 it
    // becomes 6.
    Do("p.findnode(V).setvariable(w,3)");
    for (int i = 1; i <= 10; ++i) EXPECT_EQ(Shape(i).GetSizeX(), 6);
}

TEST_F(ShapeRecords, OlderVersionsLackTheGradingLines) {
    // Version 1.0 goes from the layer and the negative flag, here 5 and thus true, straight to the
    // sizes. Version 1.1 puts a grading number and its function in between, and 1.2 adds two more
    // lines after those.
    const auto oldest = Read("FsRectangle", "1.0", "0 0 0\n3\n5\n2 \"w\"\n");
    ASSERT_TRUE(oldest) << lines.warnings;
    EXPECT_TRUE(oldest->IsNegative() && !oldest->IsGraded() && oldest->GetObjectLayerIndex() == 3);
    const auto older = Read("FsRectangle", "1.1", "0 0 0\n1\n0\n8\n\"x + z\n4 3\n");
    ASSERT_TRUE(older) << lines.warnings;
    EXPECT_EQ(older->gradingGenericFunction.Str(), "x + z");
    EXPECT_EQ(older->GetSizeZ(), 4);
    // Values at the end of a line that nobody reads any more are no damage there.
    EXPECT_TRUE(Read("FsRectangle", "1.1", "0 0 0 7\n1\n0\n1\n\"\"\n4 3 8\n"));
    // Words behind the numbers of a line are accepted, but a further number, as in the next
    // record, is refused.
    EXPECT_TRUE(Read("FsRectangle", "1.2", "0 0 0 by hand\n1\n0\n1\n\"\"\n\"\"\n0\n4 3 // 2 words\n"))
        << lines.warnings;
    EXPECT_FALSE(Read("FsRectangle", "1.2", "0 0 0 7\n1\n0\n1\n\"\"\n\"\"\n0\n4 3\n"));
    // A version above the known ones is refused even though its lines would suit 1.2.
    EXPECT_FALSE(Read("FsRectangle", "1.3", "0 0 0\n1\n0\n1\n\"\"\n\"\"\n0\n4 3\n"));
    TakeError();
}

TEST_F(ShapeRecords, ABadLineIsNamedAndOnlyAnUnreadableOneLosesTheShape) {
    // Both hold valid opening lines in the 1.1 layout. `flat` names mask layer 1; `body` has one
    // more number before the layer and names the 3D layer 2.
    const std::string flat = "0 0 0\n1\n0\n1\n\"\"\n", body = "0 0 0\n0\n2\n0\n1\n\"\"\n";
    // The flag tells whether the shape survives. An unreadable line or an unsuitable layer loses
    // it, while a readable value out of range, such as grading 12 or a size of 0, costs a warning.
    const std::tuple<const char*, std::string, bool, const char*> cases[] = {
        {"FsRectangle", "0 0 0\n-1\n", false, "Invalid object layer index: -1\n"},
        {"FsRectangle", "0 0 0\n4\n", false, "Invalid object layer index: 4\n"},
        {"FsRectangle", "0 0 0\n2\n", false, "is not a mask layer"},
        {"FsCuboid", "0 0 0\n0\n1\n", false, "is not a 3D object layer"},
        {"FsEllipse", flat + "1 w\n", false, "Invalid ellipse parameters: 1 w\n   required format: sizez sizex\n"},
        {"FsPyramid", body + "1 1\n2\n", false, "Invalid pyramid parameters: 2\n   required format: sizey upward\n"},
        {"FsRectangle", "0 0 0\n1\n0\n12\n\"\"\n1 1\n", true, "grading set to none"},
        {"FsCuboid", body + "0 1\n1\n", true, "Invalid rectangle geometry: 0 1\n"},
        {"FsCylinder", body + "1 1\n-1\n", true, "Invalid cylinder geometry: -1\n"},
        {"FsTruncatedEllipsoidZX", body + "1 1\n1\n7\n", true, "Invalid truncated ellipsoid lens geometry: 7\n"}};
    for (const auto& [type, content, isKept, message] : cases) {
        EXPECT_EQ(Read(type, "1.1", content) != nullptr, isKept) << content;
        EXPECT_THAT(lines.warnings, HasSubstr(message));
    }
}

TEST_F(ShapeRecords, AGradingOutOfRangeDoesNotKeepTheProjectFromOpening) {
    Add("addrectangle(1,0,0,0,2,1)");
    Shape().grading = 12;  // as in an older file
    SaveAndReopen();
    EXPECT_FALSE(Shape().IsGraded());
}

TEST_F(ShapeRecords, AShapeKeepsToLayersOfItsKindAlsoThroughTheClipboard) {
    Add("addrectangle(1,0,0,0,2,1)");
    // The second number is the layer expected after the attempt. Refused indices leave layer 1 in
    // place, so the accepted 3 has to come last.
    for (const auto& [index, wanted] : {std::pair("0", 1), {"2", 1}, {"4", 1}, {"3", 3}}) {
        const std::string failure = FailureOf(Expanded(std::string("@.objects[1].setobjectlayerindex(") + index + ")"));
        EXPECT_EQ(failure.empty(), wanted == 3) << failure;
        EXPECT_EQ(Number(Expanded("@.objects[1].getobjectlayerindex()")), wanted);
    }
    Run("@.copyobjects(1); @.paste()");
    EXPECT_EQ(Shape(2).GetObjectLayer(), Document().GetObjectLayer(3));
    // A change of the layer must reach the pasted shape, which shows that it is linked to the
    // layer of this document.
    const int changes = Shape(2).GetChangeCount();
    Run("@.objectlayers.layers[3].inverse=1");
    EXPECT_GT(Shape(2).GetChangeCount(), changes);
    // The clipboard is not part of the fixture, so the copied shape would otherwise outlast this
    // test.
    ktGetClipboard().Clear();
}

}  // namespace
