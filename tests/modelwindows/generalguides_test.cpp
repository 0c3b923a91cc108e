#include <wx/notebook.h>

#include "common/files/textblock.h"
#include "support/canvasuser.h"
#include "support/dialoguser.h"
#include "support/formuser.h"
#include "support/runningprogram.h"
#include "ui/dialogs/ddialog.h"
#include "wx/wglib/generalwindows/mwgcanvas.h"
#include "wx/wglib/generalwindows/mwguideframe.h"
#include "wx/wglib/shapes/mwgholeyfibre.h"
#include "wx/wglib/shapes/mwguide.h"
#include "wx/wglib/shapes/rixprofile.h"

using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

using Point = PointT<double>;

/// The window of an empty guide `g` of 10 by 10 um, with a grid of 0.5 um and a variable `w` of 4.
class GeneralGuide : public testing::Test, public RunningProgram {
protected:
    MWGuideFrame& OpenGuide() {
        Do("p.addsubnode(ktVariablesNode,V); Ref& vars = p.findnode(V); vars.addvariable(w); vars.setvariable(w,4);"
           "p.addsubnode(mwguideNode,G); Ref& g = p.findnode(G); g.snapGridX=0.5; g.snapGridY=0.5");
        return OpenWindow<MWGuideFrame>("g");
    }

    /// Statements know it as `s`.
    void Add(const std::string& type, const std::string& settings) {
        Do("g.insertshape(1," + type + ",5,5); Ref& s = g.shapes[1]; " + settings);
        canvas.RefreshView();
    }
    void RunMenu(const Point& point, int id) {
        wxMenu& menu = *canvas.GetBackgroundRightClickMenu(point);
        ASSERT_TRUE(menu.FindItem(id)) << id;
        wxCommandEvent command(wxEVT_MENU, id);
        canvas.ProcessWindowEvent(command);
    }
    void InProperties(const Point& point, const std::function<void(const FormUser&, DDialog&)>& steps) {
        WhenShown<DDialog> inDialog([&](DDialog& dialog) { steps(FormUser(dialog), dialog); });
        RunMenu(point, MwgCanvas::kIdProperties);
    }
    std::vector<double> Box() {
        const RectT<double> box = canvas.GetGuide()->shapes[1]->GetBox();
        return {box.left, box.right, box.bottom, box.top};
    }

    MessageBoxes boxes;
    MWGuideFrame& frame = OpenGuide();
    MwgCanvas& canvas = *FindInside<MwgCanvas>(frame);
    CanvasUser user{canvas};
};

TEST_F(GeneralGuide, DragsSnapKeepTheOppositeEdgeAndAreUndone) {
    Add("rectangle", "s.width=w; s.height=2; s.yposn=w+1");
    user.Drag({5, 5}, {5.3, 5});
    EXPECT_FALSE(canvas.CanUndoLastMove()) << "no grid line was passed";

    user.Drag({5, 5}, {6.2, 5});
    EXPECT_THAT(Box(), ElementsAre(4, 8, 4, 6));
    user.Drag({7.9, 5.9}, {9.1, 3});
    EXPECT_THAT(Box(), ElementsAre(4, 9, 4, 6)) << "the top cannot pass the bottom";
    EXPECT_THAT(Saved(), HasSubstr("\"w+1\""));

    Do("s.nr11=3");
    frame.ProcessCommand(MWGuideFrame::kIdUndoLastMove);
    EXPECT_THAT(Box(), ElementsAre(4, 8, 4, 6));
    EXPECT_THAT(Saved(), HasSubstr("RECTANGLE(\"w\",2)"));
    EXPECT_EQ(Number("s.nr11"), 3);

    Do("s.rotationangle=90");
    canvas.RefreshView();
    user.Drag({6, 6.9}, {6, 8.1});
    EXPECT_THAT(Box(), ElementsAre(DoubleNear(5, 1e-9), DoubleNear(7, 1e-9), DoubleNear(3, 1e-9), DoubleNear(8, 1e-9)));
}

TEST_F(GeneralGuide, ADragThatIsCancelledOrLosesItsShapeChangesNothing) {
    Add("ellipse", "s.setSize(4,4)");
    const std::string before = Saved();
    user.Press({5, 5});
    user.MoveTo({7, 7});
    user.Type(WXK_ESCAPE);
    user.Release();
    EXPECT_EQ(Saved(), before);

    user.Press({5, 5});
    user.MoveTo({7, 7});
    Do("g.deleteshape(1); g.insertshape(1,ellipse,1,1)");
    user.Release();
    EXPECT_EQ(Number("g.shapes[1].xposn"), 1);
    EXPECT_FALSE(canvas.HasCapture());

    user.Drag({1, 1}, {3, 3});
    Do("g.deleteshape(1)");
    frame.ProcessCommand(MWGuideFrame::kIdUndoLastMove);
    Add("rectangle", "s.width=w");
    user.Press({5, 5});
    user.MoveTo({7, 7});
    Do("app.closeall()");
    user.Release();
}

TEST_F(GeneralGuide, ShapesAreAddedOrderedReshapedAndDeletedByMouse) {
    RunMenu({3, 3}, MwgCanvas::kIdAddPolygon);
    RunMenu({7, 7}, MwgCanvas::kIdAddEllipse);
    RunMenu({7, 7}, MwgCanvas::kIdSendToBack);
    Do("Ref& s = g.shapes[1]; s.setSize(3,3); s.nr11=2; s.nr22=2; s.nr33=2; g.shapes[2].nr11=3");
    canvas.RefreshView();
    const MWGShape& polygon = *canvas.GetGuide()->shapes[1];
    ASSERT_EQ(polygon.GetShapeType(), MWGShape::kPolygon);

    const MWGShape::Outline before = GetDragOutline(polygon);
    const Point grip(std::lerp(before[0].x, 3, 0.1), std::lerp(before[0].y, 3, 0.1));
    user.Drag(grip, {grip.x - 0.7, grip.y - 0.7});
    const MWGShape::Outline after = GetDragOutline(polygon);
    EXPECT_NEAR(std::remainder(after[0].x, 0.5), 0, 1e-9);
    EXPECT_LT(after[0].x, before[0].x);
    EXPECT_NEAR(after[2].x, before[2].x, 1e-9);

    user.Click({3, 3});
    KeepScreenshot(frame, "general-guide");
    user.Type(WXK_DELETE);
    EXPECT_EQ(canvas.GetGuide()->shapes.size(), 1);
    EXPECT_EQ(Number("g.shapes[1].type"), MWGShape::kEllipse);

    RunMenu({7, 7}, MwgCanvas::kIdCloneShape);
    ASSERT_EQ(canvas.GetGuide()->shapes.size(), 2);
    EXPECT_TRUE(canvas.GetGuide()->shapes[1]->selected) << "it covers its original";
    EXPECT_FALSE(canvas.GetGuide()->shapes[2]->selected);
}

TEST_F(GeneralGuide, DialogsThatAreCancelledOrConfirmedUnchangedChangeNothing) {
    Add("holeyfibre", "s.claddingradius=w; s.latticeperiod=1; s.holeradius=0.3");
    Add("polygon",
        "s.plist[1].x=-w/3; s.transparencymode=1; s.nr11=w/100; s.profiletype=2; s.hsigma=0.123456789012345678");
    Add("rectangle", "s.width=w/3; s.xposn=w+1; s.rotationangle=w; s.alphaCM11=0.1+0.2; s.transparencymode=3");
    const std::string before = Saved();

    for (const char* button : {"IDOK", "IDCANCEL"}) {
        InProperties({0.1, 0.1}, [&](const FormUser& form, DDialog&) {
            for (const int row : {2, 1, 0}) form.Choose("IDC_DATALIST", row);
            if (button == std::string("IDCANCEL")) {
                form.Press("IDC_CREATEINPROJECT");
                form.Type("IDC_XPOSN", "1");
                form.Choose("IDC_DATALIST", 1);
                form.Press("IDC_DELETE");
            }
            form.Press(button);
        });
        EXPECT_EQ(Saved(), before) << button;
    }
    EXPECT_THAT(boxes.texts, ElementsAre());
}

TEST_F(GeneralGuide, AGradedGuideIsMadeInTheDialog) {
    InProperties({5, 5}, [&](const FormUser& form, DDialog& dialog) {
        form.Press("IDC_NEW");
        form.Type("IDC_RIX", "2.2");
        form.Type("IDC_WIDTH", "2*w");
        KeepScreenshot(dialog, "general-dialog");
        form.Choose("IDC_TRANSPARENCYMODE", MWGShape::kOpaqueProfile);
        form.Choose("IDC_TRANSPARENCYMODE", MWGShape::kOpaque);
        form.Choose("IDC_NEWTYPE2", MWGShape::kEllipse);
        form.Press("IDC_NEW");
        form.Choose("IDC_TRANSPARENCYMODE", MWGShape::kIncrementalIndex);
        form.Type("IDC_DNR", "w/400");
        KeepScreenshot(dialog, "general-increment");
        form.Choose("IDC_PROFILETYPE", wgGrading::kCircular);
        form.Type("IDC_CSIGMA", "0.7");
        form.Get<wxNotebook>("IDC_PAGES").SetSelection(1);
        KeepScreenshot(dialog, "general-walls");
        form.Press("IDOK");
    });
    Do("Ref& s = g.shapes[1]");
    EXPECT_EQ(Do("s.nr33"), "w/400");
    EXPECT_EQ(Number("s.cfunctype"), 1);
    EXPECT_EQ(Number("s.csigma"), 0.7);
    EXPECT_EQ(Number("g.shapes[2].nr22"), 2.2);
    EXPECT_EQ(Do("g.shapes[2].width"), "2*w");
}

TEST_F(GeneralGuide, AProfileIsEditedAsTextOnlyInTheProjectAndOnlyWhole) {
    Add("rectangle", "s.transparencymode=3");
    InProperties({5, 5}, [&](const FormUser& form, DDialog& dialog) {
        form.Press("IDC_EDIT");
        form.Press("IDC_CREATEINPROJECT");
        KeepScreenshot(dialog, "general-import");
        WhenShown<DDialog> inEditor([&](DDialog& editor) {
            auto& text = *FindInside<wxTextCtrl>(editor);
            KeepScreenshot(editor, "general-profile");
            RixProfile profile;
            profile.width = 3, profile.height = 2, profile.nr[1][1] = 1.5;
            TextBlock block;
            profile.WriteTB(block);
            text.SetValue(ToWx(block.Text().substr(0, 40)));
            FormUser(editor).Press("IDOK");
            text.SetValue(ToWx(block.Text()));
            FormUser(editor).Press("IDOK");
        });
        form.Press("IDC_EDIT");
        form.Press("IDOK");
    });
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("Only a profile in the project"), testing::_));
    EXPECT_EQ(Number("s.width"), 3);
    EXPECT_EQ(Do("s.importFile"), "::RixProfile:1");
    EXPECT_EQ(canvas.GetGuide()->shapes[1]->profile->nr[1][1], 1.5);
}

TEST_F(GeneralGuide, HolesAreRemovedRestoredAndResized) {
    Add("holeyfibre",
        "s.claddingradius=4.8; s.latticeperiod=1.2; s.holeradius=0.35; s.nr11=1.45; s.nr22=1.45; s.nr33=1.45");
    const auto& overrides = static_cast<MWGHoleyFibre&>(*canvas.GetGuide()->shapes[1]).holeoverrides;
    const Point hole(6.2, 5);
    RunMenu(hole, MwgCanvas::kIdRemoveHole);
    RunMenu(hole, MwgCanvas::kIdAddHole);
    EXPECT_EQ(overrides.size(), 0);

    InProperties(hole, [](const FormUser& form, DDialog& dialog) {
        EXPECT_EQ(form.Text("IDC_HOLEOFFSETX"), "");
        form.Type("IDC_HOLERADIUS", "w/8");
        KeepScreenshot(dialog, "general-hole");
        form.Press("IDOK");
    });
    RunMenu({3.8, 5}, MwgCanvas::kIdRemoveHole);
    KeepScreenshot(frame, "general-holey");
    ASSERT_EQ(overrides.size(), 2);
    EXPECT_EQ(overrides[1].holeradius.GetExpression(), "w/8");

    for (const auto& [field, remaining] : {std::pair("IDC_HOLE_RADIUS", 2), std::pair("IDC_LATTICE_PERIOD", 0)}) {
        InProperties({5, 5}, [&](const FormUser& form, DDialog& dialog) {
            form.Get<wxNotebook>("IDC_PARAMETERSET").ChangeSelection(1);
            KeepScreenshot(dialog, "general-fibre");
            form.Type(field, "0.3");
            form.Press("IDOK");
        });
        EXPECT_EQ(overrides.size(), remaining) << field;
    }
}

}  // namespace
