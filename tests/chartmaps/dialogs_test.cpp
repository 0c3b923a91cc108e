/*
 * Opens the dialogs of the map and vector charts and works their controls as a user would. Such a
 * dialog blocks its caller, so each test first queues its steps with InNextDialog and then gives
 * the command; the steps run inside the dialog's own event loop. What reached the chart is checked
 * after the command returns. The fixture's chart is shown beforehand, and its configuration is
 * read through a reference.
 */
#include <gtk/gtk.h>
#include <wx/app.h>
#include <wx/colordlg.h>
#include <wx/listbox.h>
#include <wx/notebook.h>
#include <wx/slider.h>

#include "fields.h"
#include "support/userinput.h"
#include "support/windows.h"
#include "ui/charts/maps/schemeeditor.h"
#include "ui/dialogs/controls.h"

namespace {

using namespace testing;

// The name must exist below the given window, since the result is dereferenced unchecked. Passing
// a single page limits the search to that page.
wxWindow& Control(wxWindow& within, const char* name) {
    return *wxWindow::FindWindowByName(name, &within);
}

void Type(wxWindow& within, const char* name, const char* text) {
    SetControlText(Control(within, name), text);
}

// The item is selected before the command is sent, so that a handler reading the control finds the
// new choice.
void Choose(wxWindow& within, const char* name, int item, wxEventType type) {
    SelectItem(Control(within, name), item);
    SendCommand(Control(within, name), type, item);
}

/// Takes the steps in the dialog that opens next, then closes it with the code.
void InNextDialog(int code, std::function<void(DDialog&)> steps) {
    // Queued now, run once the dialog's loop is going. The steps are captured by value because
    // this function has returned by then. The newest top-level window is taken for the dialog; if
    // it is of another type, the cast throws. A dialog that refuses the code is cancelled, as
    // otherwise its loop would go on and hang the test.
    wxTheApp->CallAfter([=] {
        auto& dialog = dynamic_cast<DDialog&>(*wxTopLevelWindows.back());
        EXPECT_TRUE(WaitFor([&] { return dialog.IsShownOnScreen(); }));
        steps(dialog);
        dialog.CloseWindow(code);
        if (dialog.getCloseCode() != code) dialog.CloseWindow(kDialogCancel);
    });
}

class MapDialogs : public ChartTest {
protected:
    // EXPECT rather than ASSERT, because a constructor cannot return early with a fatal failure.
    MapDialogs() {
        Fill(chart, Gaussian, 9, 9);
        EXPECT_TRUE(ShowAndActivate(chart));
    }

    vzArray& chart = *new vzArray(nullptr, "map");
    // Must follow chart, from which it is initialised.
    vzArrayCfg& cfg = chart.Config();
    MessageBoxes boxes;
};

TEST_F(MapDialogs, DisplayOptionsChangeWhatWasTouched) {
    // Answers the colour chooser that the edit button opens from within the display dialog, so it
    // must live until the command is done. The colour is set on the GTK object itself;
    // g_object_get hands out a reference, which is given back.
    const ModalAnswers<wxColourDialog> colours([](wxColourDialog& chooser) {
        const GdkRGBA cyan{0, 1, 1, 1};
        GObject* selection = nullptr;
        g_object_get(chooser.GetHandle(), "color-selection", &selection, nullptr);
        g_object_set(selection, "current-rgba", &cyan, nullptr);
        g_object_unref(selection);
        return wxID_OK;
    });
    InNextDialog(kDialogOk, [](DDialog& dialog) {
        auto& book = dynamic_cast<wxNotebook&>(*dialog.FindChild(1000));
        for (std::size_t page = 0; page < book.GetPageCount(); ++page) {
            book.SetSelection(page);
            KeepScreenshot(dialog, "dialog-display-" + std::to_string(page));
        }
        Choose(dialog, "IDC_VIEWTYPE", 1, wxEVT_RADIOBOX);
        EXPECT_FALSE(Control(dialog, "IDC_CONTOURPOSITION").IsEnabled());
        Click(Control(dialog, "IDC_EDITTOPCOLOUR"));
        Type(dialog, "IDC_NLEVELS", "9999");
        dynamic_cast<wxSlider&>(Control(dialog, "IDC_LABELSPACE")).SetValue(4);
    });
    chart.DoCommand(kvzCmDisplayOptions);
    EXPECT_EQ(cfg.type3d, kvzFlatView);
    EXPECT_TRUE(cfg.isContourShown);
    EXPECT_EQ(cfg.meshProp.topColour, vzColour(0, 255, 255));
    // 9999 levels are cut to 512, and slider position 4 is stored as 25. The light direction was
    // not touched and must keep its exact value, not one rounded by its sliders.
    EXPECT_EQ(cfg.colMapProp.nlevels, 512);
    EXPECT_EQ(cfg.conProp.contourlabelspace, 25);
    EXPECT_EQ(cfg.gorProp.lightDirX, vzGouraudProperties().lightDirX);
    EXPECT_THAT(LinesIn(chart, cfg.conProp.penColour), Not(IsEmpty()));
}

TEST_F(MapDialogs, ADefaultOutlastsCancel) {
    InNextDialog(kDialogCancel, [](DDialog& dialog) {
        wxWindow& page = Control(dialog, "IDD_GOURAUD");
        for (const char* name : {"IDC_LIGHTTHETA", "IDC_LIGHTPHI"})
            dynamic_cast<wxSlider&>(Control(page, name)).SetValue(0);
        Click(Control(page, "IDC_SETDEF"));
    });
    chart.CmDisplOpt();
    // With both angles at 0 the light points along x. The button changes the shared defaults at
    // once, so cancelling undoes nothing there, while the chart keeps its own direction.
    EXPECT_FLOAT_EQ(vzp().gorProp.lightDirX, 1);
    EXPECT_EQ(cfg.gorProp.lightDirX, vzGouraudProperties().lightDirX);
}

TEST_F(MapDialogs, AxesTakeOnlyNumbers) {
    InNextDialog(kDialogOk, [](DDialog& dialog) {
        KeepScreenshot(dialog, "dialog-axes");
        Type(dialog, "IDC_VZAXMAX", "1,5");
        // A decimal comma is refused with the one message counted below; spaces around a number
        // are accepted.
        EXPECT_FALSE(dialog.CheckEntries());
        Type(dialog, "IDC_VZAXMAX", " 1.5 ");
        Type(dialog, "IDC_VZAYLABEL", "height");
        dialog.CheckDlgButton("IDC_VZAZLOG", true);
    });
    chart.DoCommand(kvzCmEditAxes);
    EXPECT_THAT(boxes.texts, SizeIs(1));
    EXPECT_EQ(chart.AxisParams(kvzX).max, 1.5);
    EXPECT_TRUE(chart.AxisParams(kvzY).options & kvzAxisLog) << "the value axis of the box";
    // The x label was left alone, so the title from the data must not be copied into the
    // configuration.
    EXPECT_STREQ(cfg.xLabel, "");
    EXPECT_THAT(TextsOf(chart), Contains("height"));
}

TEST_F(MapDialogs, TheViewpointNeedsABox) {
    InNextDialog(kDialogOk, [](DDialog& dialog) {
        KeepScreenshot(dialog, "dialog-viewpoint");
        Type(dialog, "IDC_VZXSIDE3D", "0");
        // A box side of 0 is refused. The later 0.5 gives a box 4000 units wide, and the skip of
        // -3 is raised to 1.
        EXPECT_FALSE(dialog.CheckEntries());
        Type(dialog, "IDC_VZXSIDE3D", "0.5");
        Type(dialog, "IDC_XSKIP", "-3");
        Click(Control(dialog, "IDC_VZUPDATE"));
    });
    chart.DoCommand(kvzCmEditViewpoint);
    EXPECT_EQ(chart.Box3D().right - chart.Box3D().left, 4000);
    EXPECT_EQ(cfg.skipX, 1);
}

TEST_F(MapDialogs, ACrossSectionIsAskedFor) {
    InNextDialog(kDialogOk, [](DDialog& dialog) {
        KeepScreenshot(dialog, "dialog-section");
        // Nine rows over -2 to 2 lie 0.5 apart, so -0.5 is exactly a row and appears unrounded in
        // the title.
        Type(dialog, "IDC_POSITION", "-0.5");
    });
    chart.DoCommand(kvzCmPlotSection);
    EXPECT_EQ(vzGetChildPlot(&chart)->GetTitle(), "horizontal cross-section plot: y = -0.5 ");
}

TEST_F(MapDialogs, VectorOptionsAndAxesStayWithinBounds) {
    vzVectorW vectors;
    // The vector chart has no window of its own here, so the map serves as parent for its dialogs.
    vectors.SetMessageParent(&chart);
    Fill(vectors, Gaussian, Gaussian, 5, 5);
    InNextDialog(kDialogOk, [](DDialog& dialog) {
        KeepScreenshot(dialog, "dialog-vector");
        EXPECT_FALSE(Control(dialog, "IDC_EDITPENCOLOUR").IsEnabled());
        Type(dialog, "IDC_THICKNESSES", "45");
        Type(dialog, "IDC_COLOURLEVELS", "1");
    });
    vectors.DoCommand(kvzCmVectorOptions);
    // Neither entry is taken as typed: 45 thicknesses end as 1, and 1 colour level ends as 80.
    EXPECT_EQ(vectors.Properties().noOfThicknesses, 1);
    EXPECT_EQ(vectors.Properties().noOfColLevels, 80);

    // A tiny upper limit has to pass through the dialog's text entry without loss when only the
    // other axis is edited.
    vectors.SetYData(0, 2e-7f, "y");
    InNextDialog(kDialogOk, [](DDialog& dialog) { Type(dialog, "IDC_VZAXMIN", "-1"); });
    vectors.DoCommand(kvzCmEditAxes);
    EXPECT_EQ(vectors.AxisParams(kvzX).min, -1);
    EXPECT_EQ(vectors.AxisParams(kvzY).max, 2e-7f);
}

TEST_F(MapDialogs, TheSchemeEditorChangesPointsOnlyOnOk) {
    vzMapScheme scheme = vzGetMapScheme(8);
    InNextDialog(kDialogCancel, [](DDialog& dialog) {
        // Appending stops at eight points and deleting stops at one, so the ninth click has no
        // effect either way.
        for (int k = 0; k < 9; ++k) Click(Control(dialog, "IDC_APPEND"));
        KeepScreenshot(dialog, "dialog-scheme");
        EXPECT_EQ(dynamic_cast<wxListBox&>(Control(dialog, "IDC_POINTLIST")).GetCount(), 8u);
        for (int k = 0; k < 9; ++k) Click(Control(dialog, "IDC_DELETE"));
        EXPECT_EQ(dynamic_cast<wxListBox&>(Control(dialog, "IDC_POINTLIST")).GetString(0), "1 1.0000 FFFFFF");
    });
    EditMapScheme(&chart, scheme).DoExecute();
    EXPECT_EQ(scheme.count, 2);

    InNextDialog(kDialogOk, [](DDialog& dialog) {
        // The value is typed before another point is selected, so moving the selection must store
        // it in the first point. The inserted point then lies halfway, (0.2 + 1) / 2 = 0.6, with
        // grey 255 / 2 = 127.
        Type(dialog, "IDC_FVALUE", "0.2");
        Choose(dialog, "IDC_POINTLIST", 1, wxEVT_LISTBOX);
        Click(Control(dialog, "IDC_INSERT"));
    });
    EXPECT_EQ(EditMapScheme(&chart, scheme).DoExecute(), kDialogOk);
    EXPECT_THAT(std::span(scheme.positions.data(), scheme.count), ElementsAre(0.2f, FloatEq(0.6f), 1));
    EXPECT_EQ(scheme.colours[1], vzColour(127, 127, 127));

    InNextDialog(kDialogCancel, [](DDialog& dialog) {
        SendCommand(Control(dialog, "IDC_POINTLIST"), wxEVT_LISTBOX_DCLICK, 2);  // as after a refused click
        EXPECT_EQ(dynamic_cast<wxTextCtrl&>(Control(dialog, "IDC_FVALUE")).GetValue(), "1");
    });
    EditMapScheme(&chart, scheme).DoExecute();
}

}  // namespace
