#include <wx/filedlg.h>
#include <wx/image.h>
#include <wx/stattext.h>

#include <cstring>

#include "common/process/ktrun.h"
#include "guidewindows.h"
#include "ui/charts/maps/vzarrayw.h"
#include "ui/charts/windows/vzcanvas.h"
#include "ui/printing/print.h"
#include "ui/projects/nodeclipboard.h"
#include "wx/wglib/frames/wgrixview.h"
#include "wx/wglib/guides/rwguide.h"
#include "wx/wglib/ribwindows/rwguideframe.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class GuideFrames : public GuideWindows {
protected:
    GuideFrames() {
        AddRib();
        frame = &OpenWindow<RWGuideFrame>("g");
    }

    wgRIXView& OpenPreview(const std::function<void(Form)>& settings = [](Form) {}) {
        InDialog(*frame, kWgIdRixPreview, [&](Form form) {
            settings(form);
            form.Press("IDOK");
        });
        return *frame->GetRixView();
    }

    static const vzArrayW& ChartIn(const wgRIXView& preview) {
        return dynamic_cast<vzArrayW&>(*FindInside<vzCanvas>(preview)->GetWidget(5, 5));
    }
    static double ValueAt(const wgRIXView& preview, double x, double y) {
        const vzArrayW& chart = ChartIn(preview);
        return chart.ZData()[chart.GetXDataIndex(x)][chart.GetYDataIndex(y)];
    }

    wxWeakRef<RWGuideFrame> frame;
};

TEST_F(GuideFrames, ThePreviewShowsIndexOrLossAndFollowsTheGuide) {
    wgRIXView& preview = OpenPreview([](Form form) { KeepScreenshot(form.Window(), "preview-dialog"); });
    EXPECT_FLOAT_EQ(ValueAt(preview, 3, 3.8), 3.44f);
    EXPECT_FLOAT_EQ(ValueAt(preview, 1, 3.8), 1);
    ShowAndActivate(preview);
    KeepScreenshot(preview, "preview");

    Do("g.slices[1].etch=0; g.slices[1].layers[2].alphaCM22=25");
    EXPECT_TRUE(WaitFor([&] { return ValueAt(preview, 1, 3.8) > 3; }));

    const wgRIXView& again = OpenPreview([](Form form) {
        form.Choose("IDC_TENSORCPT", 4);
        form.Type("IDC_XMIN", "2");
    });
    EXPECT_EQ(&again, &preview);
    EXPECT_NEAR(ValueAt(preview, 3, 3.8), 25, 1e-4);
    EXPECT_EQ(ChartIn(preview).GetXDataIndex(1), -1);

    Do("g.evlist.svp.lambda=0");
    EXPECT_TRUE(WaitFor([&] { return !ChartIn(preview).HasData(); }));
    EXPECT_EQ(FindInside<wxStaticText>(preview)->GetLabel(), "ERROR: invalid wavelength");
    EXPECT_FALSE(error);
}

TEST_F(GuideFrames, ThePreviewRefusesAnEmptyWindowAndCancelKeepsItsSettings) {
    InDialog(*frame, kWgIdRixPreview, [](Form form) {
        form.Type("IDC_NXSEG", "0");
        form.Press("IDOK");
        form.Type("IDC_NXSEG", "20");
        form.Type("IDC_YMIN", "5");
        form.Press("IDOK");
    });
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("segments"), HasSubstr("empty")));
    EXPECT_FALSE(frame->GetRixView());
    OpenPreview([](Form form) { EXPECT_EQ(form.Text("IDC_NXSEG"), "200"); });
}

TEST_F(GuideFrames, ThePreviewIsHiddenAndDestroyedWithItsFrame) {
    const wxWeakRef<wxFrame> preview = &OpenPreview();
    frame->ProcessCommand(kWgIdHide);
    EXPECT_FALSE(frame->IsShown() || preview->IsShown());
    EXPECT_EQ(&OpenWindow("g"), frame.get());
    EXPECT_TRUE(preview->IsShown());

    Do("g.slices[1].width=5; g.delete()");
    EXPECT_TRUE(WaitFor([&] { return !frame && !preview; }));
}

TEST_F(GuideFrames, DuringACalculationCommandsRestAndClosingOnlyHides) {
    {
        const RunSignal calculation;
        frame->ProcessCommand(kWgIdInsertSlice);
        frame->ProcessCommand(kWgIdRixPreview);
        frame->Close();
    }
    EXPECT_EQ(frame->GetGuide()->slices.size(), 3);
    EXPECT_FALSE(frame->IsShown());
    EXPECT_EQ(&OpenWindow("g"), frame.get());
}

TEST_F(GuideFrames, ClosingTheWindowOfAGuideOutsideAnyProjectDeletesIt) {
    Do("Set loose = g.generaterwg(1.55,0,10,10,10,10,1,1); Ref& view = loose.findorcreateview()");
    wxWeakRef<RWGuideFrame> window = FindShown<RWGuideFrame>();
    ASSERT_NE(window.get(), frame.get());
    window->Close();
    EXPECT_TRUE(WaitFor([&] { return !window; }));
    EXPECT_NE(FailureOf("loose.temp"), "");

    frame->Close();
    EXPECT_TRUE(WaitFor([&] { return !frame; }));
    EXPECT_EQ(Number("g.slices[1].width"), 2);
}

TEST_F(GuideFrames, ADatabaseBesideTheProjectIsNamedWithoutItsFolder) {
    Saved();
    const std::filesystem::path elsewhere = folder.Path() / "a, \"b\"" / "other.mat";
    std::filesystem::create_directory(elsewhere.parent_path());
    std::filesystem::copy_file("materials.mat", elsewhere);

    for (const auto& [chosen, stored] : {std::pair<std::string, std::string>{elsewhere, elsewhere},
                                         {folder.Path() / "materials.mat", "materials.mat"}}) {
        const ModalAnswers<wxFileDialog> user([&](wxFileDialog& chooser) {
            chooser.SetPath(ToWx(chosen));
            WaitFor([&] { return FromWx(chooser.GetPath()) == chosen; });
            return wxID_OK;
        });
        frame->ProcessCommand(kWgIdSetMaterials);
        EXPECT_EQ(frame->GetMaterialFile().Str(), stored);
    }
    frame->ProcessCommand(kWgIdUnsetMaterials);
    EXPECT_FALSE(frame->GetGuide()->materbase);
}

TEST_F(GuideFrames, EveryKindPrintsAndExportsItsPresentPictureAndCopiesItsNode) {
    Do("p.addsubnode(fwguideNode,Fibre); p.addsubnode(slabwgNode,Stack); Ref& s = p.findnode(Stack)");
    AddLayers("s", {{"1", "2"}, {"1", "3"}});
    for (const auto& [name, layer] : {std::pair<std::string, std::string>{"Rib", "slices[1].layers[1]"},
                                      {"Fibre", "layers[1]"},
                                      {"Stack", "layers[1]"}}) {
        SCOPED_TRACE(name);
        wxFrame& window = OpenWindow("p.findnode(" + name + ")");
        Do("Ref& v = opened.findorcreateview(); v.export(a.bmp,0,0,300,200,1); opened." + layer +
           ".size=9; v.export(b.bmp,0,0,300,200,1)");
        const wxImage before("a.bmp"), after("b.bmp");
        ASSERT_EQ(after.GetSize(), wxSize(300, 200));
        EXPECT_NE(std::memcmp(before.GetData(), after.GetData(), 3 * 300 * 200), 0);

        const ktPrintToPdf paper(name + ".pdf");
        InDialog(window, kWgIdPrint, [](Form layout) { layout.Press("IDOK"); });
        EXPECT_THAT(folder.Read(name + ".pdf"), testing::StartsWith("%PDF"));

        SendKey(*window.GetChildren().back(), 'T', wxMOD_CONTROL);
        EXPECT_EQ(ktGetPrjNodeRefFromClipboard(), &At<ktProjectNode>("opened"));
    }
}

}  // namespace
