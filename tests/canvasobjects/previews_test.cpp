/*
 * Runs the polygon preview and the shape editor dialogs as real windows and checks their zoom,
 * picture and results. The editor tests register SizeEditor for a shape class, let the factory
 * create it, and reach its spin control through a static pointer. User actions are queued before
 * the modal loop starts and run inside it.
 */
#include <wx/spinctrl.h>

#include "canvasfixture.h"
#include "common/geometry/simpleshapes.h"
#include "support/userinput.h"
#include "ui/canvas/polygonpreview.h"
#include "ui/canvas/shapeeditor.h"

namespace {

TEST(PolygonPreviewTest, FitsWhatWasAddedAndTheOrigin) {
    ktPolygonPreviewDialog dialog(nullptr, "Preview");
    uiCanvas& canvas = dialog.getCanvas();
    EXPECT_TRUE(IsNear(canvas.getZoomRect(), {-1, 1, 1, -1}));

    dialog.AddPolygon({{1, 1}, {2, 1}, {2, 2}, {1, 2}}, wxColour(240, 200, 90));
    // A single point has no extent to fit: the view stays at 0 to 2 with a tenth added at both
    // ends, -0.2 to 2.2, instead of reaching 50.
    dialog.AddPolyline({{50, 50}}, *wxRED, 1);
    dialog.AddPolyline({{0, 0}, {1, 0.5}, {2, 0.2}}, *wxBLUE, 2);
    EXPECT_TRUE(IsNear(canvas.getZoomRect(), {-0.2, 2.2, 2.2, -0.2}));
    dialog.SetAxes("x", "depth", true);
    EXPECT_TRUE(IsNear(canvas.getZoomRect(), {-0.2, -0.2, 2.2, 2.2}));
    uiObjRef found;
    EXPECT_FALSE(canvas.FindObject(found, {1.5, 1.5}));

    ASSERT_TRUE(ShowAndActivate(dialog));
    EXPECT_TRUE(WaitFor([&] {
        const wxPoint inside = canvas.ToDev(1.5, 1.5);
        return PictureOf(canvas).GetBlue(inside.x, inside.y) == 90;
    }));
    KeepScreenshot(dialog, "polygon-preview");
}

/// Sets the size of a shape, which must be above 0.
class SizeEditor : public KTObject, public KTShapeEditor {
    KT_DECLARE_CLASS(SizeEditor)
public:
    wxWindow* CreateEditorWindow(KTGenericShapeEditorPanel& panel, KTShape*) override {
        auto* controls = new wxPanel(&panel);
        field = new wxSpinCtrl(controls);
        return controls;
    }
    bool Apply(wxWindow*, KTShape* shape) override {
        // A new spin control stands at 0, so an untouched editor is refused.
        if (field->GetValue() == 0) return false;
        shape->setSize(field->GetValue(), field->GetValue());
        return true;
    }

    // Static because the factory makes the editor, leaving the test no instance to ask; a later
    // editor window replaces the pointer.
    static inline wxSpinCtrl* field = nullptr;
};
KT_IMPLEMENT_CLASS(SizeEditor, KTObject)

TEST(ShapeEditorTest, OnlyTheExactClassHasTheEditor) {
    KTShapeEditorFactory::RegisterShapeEditor(KTShape::getStaticClassInfo(), SizeEditor::getStaticClassInfo());
    KTEllipse ellipse;
    EXPECT_FALSE(KTShapeEditorFactory::ShapeHasEditor(&ellipse));
    wxFrame frame(nullptr, wxID_ANY, "");
    EXPECT_FALSE((new KTGenericShapeEditorPanel(&frame, &ellipse))->Apply());
}

TEST(ShapeEditorTest, ApplyClosesTheDialogOnlyWithAcceptedValues) {
    KTShapeEditorFactory::RegisterShapeEditor(KTRectangle::getStaticClassInfo(), SizeEditor::getStaticClassInfo());
    for (const int button : {wxID_CANCEL, wxID_OK}) {
        KTRectangle shape;
        KTGenericShapeEditorDialog dialog(nullptr, &shape, "Rectangle");
        dialog.CallAfter([&] {
            // The value is still 0 here, so OK is refused and the dialog must stay open for the
            // second click.
            Click(*dialog.FindWindow(wxID_OK));
            EXPECT_TRUE(dialog.IsShown());
            KeepScreenshot(dialog, "shape-editor");
            SizeEditor::field->SetValue(7);
            Click(*dialog.FindWindow(button));
        });
        EXPECT_EQ(dialog.ShowModal(), button);
        EXPECT_EQ(shape.getBoundingRect().Width() == 7, button == wxID_OK);
    }
}

}  // namespace
