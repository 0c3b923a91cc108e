/*
 * Opens the vertex dialog of a polygon through its property sheet, works in its table and canvas,
 * and checks what the polygon and the history hold afterwards. InDialog must set up its user
 * before it opens the sheet, since the steps run while the sheet and the dialog are open. The
 * dialog closes first, then the sheet's cell is read into a member that the tests compare. The
 * fixture's polygon has formulas in its position and in one vertex, and these have to come through
 * the edits.
 */
#include "editor/frame/editorcommands.h"
#include "structure/shapesheets/fspolygondialog.h"
#include "structurewindow.h"
#include "support/sheetuser.h"
#include "ui/canvas/uilayer.h"

namespace {

using testing::HasSubstr;

class PolygonDialog : public StructureWindow {
protected:
    PolygonDialog() {
        Do("p.addsubnode(ktVariablesNode,V); Ref& v = p.findnode(V); v.addvariable(w); v.setvariable(w,2)");
        // A square of side 2, turned and shifted in the plan. The dialog works in the polygon's
        // own coordinates, so the points in the tests are those of the square as given here.
        Do("Ref& s = c.device.addpolygon(1,5,3,30,0,0,2,0,2,2,0,2); s.positionz=w; s.setvertex(3,w,2)");
    }

    /// Opens the polygon's sheet and from it the dialog, does the steps, and closes both.
    void InDialog(const std::function<void(SheetUser& table, uiCanvas& canvas)>& steps) {
        const InNextSheet user([&](SheetUser& sheet) {
            sheet.Open<FsPolygonPropertiesDialog>("Shape", [&](wxDialog& dialog) {
                SheetUser table(dialog);
                steps(table, *FindInside<uiCanvas>(dialog));
                dialog.Close();
            });
            // Read after the dialog has closed, so the text shows the number of vertices that the
            // sheet took over.
            cell = sheet.Text("Shape");
        });
        ViewOf(Last()).OnEditProperties();
    }

    /// Right-clicks on the polygon, with its menu taken away so that none pops up, and sends a command of that menu.
    static void ChooseAt(uiCanvas& canvas, const Point& point, int id) {
        UICObject& view = *canvas.getActiveLayer()->getObjects()[1];
        ASSERT_TRUE(view.GetRightClickMenu(point)->FindItem(id));
        // The class data are taken away just for the click and given back before the command. The
        // click comes first because the command carries no position, and the view has to know
        // which point is meant.
        UICClassData* withMenu = view.getUIClassData();
        view.setUIClassData(nullptr);
        wxMouseEvent click(wxEVT_RIGHT_DOWN);
        click.SetPosition(canvas.ToDev(point.x, point.y));
        canvas.ProcessWindowEvent(click);
        view.setUIClassData(withMenu);
        wxCommandEvent command(wxEVT_MENU, id);
        canvas.ProcessWindowEvent(command);
    }

    std::string cell;
};

TEST_F(PolygonDialog, OpenedAndClosedItChangesNothingAndWarnsOfNothing) {
    const std::string before = Record();
    InDialog([](SheetUser& table, uiCanvas&) {
        EXPECT_EQ(table.Rows(), "Vertex1Z Vertex1X Vertex2Z Vertex2X Vertex3Z Vertex3X Vertex4Z Vertex4X");
        KeepScreenshot(table.Window(), "polygon-dialog");
    });
    EXPECT_EQ(cell, "4 vertices");
    EXPECT_EQ(Record(), before);
    EXPECT_EQ(lines.warnings, "");
}

TEST_F(PolygonDialog, TypedAndDraggedVerticesReachThePolygonAsOneStep) {
    const std::string before = Record();
    InDialog([](SheetUser& table, uiCanvas& canvas) {
        // The vertex goes to z = 4, beyond the former picture, and the canvas has to widen its
        // view to show it.
        table.Enter("Vertex2Z", "2*w");
        EXPECT_TRUE(canvas.getVisibleRect().Contains(Point(4, 0)));
        CanvasUser user(canvas);
        user.Click({3.5, 2.5});  // beside the polygon, whose handles must come back
        wxTheApp->ProcessIdle();
        user.Drag({0, 2}, {0.5, 1});
        EXPECT_NEAR(std::stod(table.Text("Vertex4X")), 1, 0.03);
        user.Hold(wxMOD_ALT);
        // The new vertex lies towards vertex 2, so it is inserted after the first one. That makes
        // five vertices, ten rows, and turns the former vertex 4 into 5.
        user.Drag({0, 0}, {2, -0.5});
        EXPECT_EQ(table.Panel().GetNumRows(), 10);
        KeepScreenshot(table.Window(), "polygon-dialog-edited");
    });
    EXPECT_EQ(cell, "5 vertices");
    EXPECT_THAT(Last().GetVertex(2), IsNear(Point(2, -0.5), 0.03));
    EXPECT_THAT(Last().GetVertex(5), IsNear(Point(0.5, 1), 0.03));
    // The typed formula is kept as text, and the two that were there before are still in the
    // vertex and in the position.
    EXPECT_THAT(Record(), testing::AllOf(HasSubstr("\"2*w\" 0.0"), HasSubstr("\"w\" 2.0"), HasSubstr("\"w\" 3.0")));
    Choose(kCmdUndo);
    EXPECT_EQ(Record(), before);
}

TEST_F(PolygonDialog, TheMenuAddsAVertexToTheNearestSideAndLeavesAtLeastThree) {
    InDialog([](SheetUser& table, uiCanvas& canvas) {
        // The nearest side is the one that closes the outline, from the last vertex to the first,
        // and the new vertex on it becomes number 1.
        ChooseAt(canvas, {0.1, 1}, kCmdInsertVertex);
        EXPECT_NEAR(std::stod(table.Text("Vertex1X")), 1, 0.03);
        // The first two removals take (0, 2) and the vertex just added. Three are left then, so
        // the last command must leave (2, 0) in place.
        for (const Point& point : {Point(0.2, 1.8), Point(0.3, 0.9), Point(1.8, 0.2)})
            ChooseAt(canvas, point, kCmdRemoveVertex);
    });
    EXPECT_THAT(Last().GetOutline(0), testing::ElementsAre(Point(0, 0), Point(2, 0), Point(2, 2)));
}

TEST_F(PolygonDialog, AnOutlineThatCrossesItselfIsRefusedWithAMessage) {
    const std::string before = Record();
    boxes.answer = wxID_NO;  // gives the changes up
    // With the first vertex at (3, 1), the side from (0, 2) to it crosses the one from (2, 0) to
    // (2, 2).
    InDialog([](SheetUser& table, uiCanvas&) { table.Enter("Vertex1Z", "3"), table.Enter("Vertex1X", "1"); });
    EXPECT_EQ(Record(), before);
    EXPECT_THAT(boxes.texts, testing::ElementsAre(HasSubstr("would have left it invalid")));
}

}  // namespace
