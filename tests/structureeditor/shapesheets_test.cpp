#include <wx/filedlg.h>

#include <fstream>

#include "editor/frame/editorcommands.h"
#include "structure/shapes/fsshape.h"
#include "structurewindow.h"
#include "support/sheetuser.h"

namespace {

class ShapeSheets : public StructureWindow {
protected:
    void InSheetOfLast(const SheetSteps& steps) {
        const InNextSheet sheet(steps);
        ViewOf(Last()).OnEditProperties();
    }

    /// What the user chooses in every file dialog.
    const std::string profile =
        folder.Write("a,b.prof2d", "<ktapp-grading-profile-2d(1,0)>\n2 2 3 2 1\n\"W\"\n0 1\n0 1\n");
    const ModalAnswers<wxFileDialog> choose{[this](wxFileDialog& files) {
        files.SetPath(ToWx(profile));
        files.Show();
        EXPECT_TRUE(WaitFor([&] { return files.GetPath() == ToWx(profile); }));
        return wxID_OK;
    }};
};

TEST_F(ShapeSheets, EachShapeHasTheRowsOfItsGeometryAndALookChangesNothing) {
    const std::pair<const char*, std::string> cases[] = {
        {"addrectangle(1,0,0,0,2,1)", "Angle SizeZ SizeX"},
        {"addrighttriangle(1,0,0,0,2,1)", "Angle SizeZ SizeX"},
        {"addellipse(1,0,0,0,2,1)", "Angle SizeZ SizeX"},
        {"addcuboid(2,0,0,0,0,2,1,1)", "PositionY Angle SizeZ SizeX SizeY"},
        {"addcylinder(2,0,0,0,0,2,1,1)", "PositionY Angle SizeZ SizeX SizeY"},
        {"addellipsoid(2,0,0,0,0,2,1,1)", "PositionY Angle SizeZ SizeX SizeY"},
        {"addrightprism(2,0,0,0,0,2,1,1,0)", "PositionY Angle SizeZ SizeX SizeY Upward"},
        {"addpyramid(2,0,0,0,0,2,1,1,0)", "PositionY Angle SizeZ SizeX SizeY Upward"},
        {"addtruncatedellipsoidzx(2,0,0,0,0,2,1,1,0.1)", "PositionY Angle SizeZ SizeX SizeY TruncationZ"},
        {"addtruncatedellipsoidy(2,0,0,0,0,2,1,1,0,0.1)", "PositionY Angle SizeZ SizeX SizeY Upward TruncationY"},
        {"addsinusoidalpath(1,0,0,0,5,0.30000000000000004,1,1,0,0)",
         "Angle Length Offset Width1 Width2 Facet1Angle Facet2Angle"},
        {"addarc(1,0,0,0,3,90,1)", "Angle Radius ArcAngle PathWidth"}};
    for (const auto& [command, rows] : cases) {
        AddAlone(command);
        const std::string before = Record();
        InSheetOfLast([&](SheetUser& sheet) {
            EXPECT_EQ(sheet.Rows(), "PositionZ PositionX " + rows +
                                        " ObjectLayer Negative Grading GradingGenericFunction GradingFile "
                                        "ResizeToGradingFile");
            KeepScreenshot(sheet.Window(), std::string("sheet of ") + Last().getClassName());
        });
        EXPECT_EQ(Record(), before);
    }
}

TEST_F(ShapeSheets, RowsAreLockedWhileTheyDoNotCount) {
    AddAlone("addcuboid(2,0,0,0,0,2,1,1)");
    InSheetOfLast([](SheetUser& sheet) {
        EXPECT_EQ(sheet.Locked(), "GradingGenericFunction GradingFile ResizeToGradingFile");
        sheet.Choose("Grading", "Generic");
        EXPECT_EQ(sheet.Locked(), "GradingFile ResizeToGradingFile");
        sheet.Choose("Grading", "GradingFile");
        sheet.Choose("ResizeToGradingFile", "True");
        EXPECT_EQ(sheet.Locked(), "SizeZ SizeX SizeY GradingGenericFunction");
        sheet.Choose("Negative", "True");
        EXPECT_EQ(sheet.Locked(), "Grading GradingGenericFunction GradingFile ResizeToGradingFile");
    });
    AddAlone("addarc(1,0,0,0,3,90,1)");
    Edit("objects[1].grading=9");
    InSheetOfLast([](SheetUser& sheet) { EXPECT_EQ(sheet.Locked(), "GradingGenericFunction ResizeToGradingFile"); });
}

TEST_F(ShapeSheets, LayerExpressionAndGradingFileReachTheShapeInOneStep) {
    Saved();
    const WorkingFolderScope awayFromProject("/");
    Edit("objectlayers.addmasklayer()");
    AddAlone("addrectangle(1,0,0,0,2,1)");
    const std::string before = Record();
    InSheetOfLast([&](SheetUser& sheet) {
        EXPECT_EQ(sheet.Text("ObjectLayer"), Device().GetObjectLayer(1)->GetName().Str());
        sheet.Choose("ObjectLayer", Device().GetObjectLayer(3)->GetName().Str());
        sheet.Enter("SizeZ", "2*3");
        sheet.Choose("Grading", "GradingFile");
        sheet.Press("GradingFile");
    });
    EXPECT_EQ(Last().GetObjectLayerIndex(), 3);
    EXPECT_THAT(Record(), testing::HasSubstr("\"2*3\" 1"));
    EXPECT_THAT(Record(), testing::HasSubstr("\"a,b.prof2d\" // gradingfilepath"));
    EXPECT_TRUE(dynamic_cast<FsShape&>(Last()).HasGradingProfile());
    Choose(kCmdUndo);
    EXPECT_EQ(Record(), before);
}

TEST_F(ShapeSheets, AGradingFileThatCannotBeLoadedCostsNoOtherEntry) {
    std::ofstream(profile) << "no profile";
    AddAlone("addrectangle(1,0,0,0,2,1)");
    const std::string before = Record();
    InSheetOfLast([&](SheetUser& sheet) {
        sheet.Enter("SizeZ", "2*3");
        sheet.Choose("Grading", "GradingFile");
        sheet.Press("GradingFile");
        EXPECT_FALSE(sheet.Window().Close());
        EXPECT_THAT(std::exchange(boxes.texts, {}), testing::ElementsAre(testing::HasSubstr("a,b.prof2d")));
        EXPECT_EQ(sheet.Text("SizeZ"), "2*3 = 6");
        EXPECT_EQ(Record(), before);
        sheet.Choose("Grading", "None");
    });
    EXPECT_THAT(Record(), testing::HasSubstr("\"2*3\" 1"));
    Choose(kCmdUndo);
    EXPECT_EQ(Record(), before);
}

TEST_F(ShapeSheets, AGradingFileChosenBeforeTheProjectIsSavedIsKeptWithItsWholePath) {
    AddAlone("addrectangle(1,0,0,0,2,1)");
    InSheetOfLast([](SheetUser& sheet) {
        sheet.Choose("Grading", "GradingFile");
        sheet.Press("GradingFile");
    });
    EXPECT_THAT(Record(), testing::HasSubstr("\"" + profile + "\" // gradingfilepath"));
}

}  // namespace
