// The index preview of 40,000 samples, from the guide to the painted window, beside the toolkit showing a ready picture
// of the window's size.

#include <benchmark/benchmark.h>
#include <wx/dcclient.h>
#include <wx/image.h>
#include <wx/panel.h>

#include "support/runningprogram.h"
#include "support/windows.h"
#include "ui/charts/windows/vzcanvas.h"
#include "wx/wglib/frames/wgrixview.h"
#include "wx/wglib/nodes/wguidenode.h"

namespace {

const wxSize kWindowSize(700, 700);

// Three slices share one slab: it is built in slice 1 and pasted into 2 and 3 as a reference.
// Slices 1 and 3 are etched by 1.5, which leaves slice 2 standing between them as the rib.
constexpr char kRib[] =
    "p.addsubnode(rwguideNode,G); Ref& g = p.findnode(G); g.setmaterbase(materials.mat); g.insertslice(1);"
    "Ref& s = g.slices[1]; s.insertlayer(1); s.insertlayer(2); s.insertlayer(3); s.layers[1].material=InP;"
    "s.layers[2].material=Well; g.copyslab(1); g.insertslice(2); g.pasteslabref(2); g.insertslice(3);"
    "g.pasteslabref(3); s.etch=1.5; g.slices[3].etch=1.5";
constexpr char kSplineFibre[] = "p.addsubnode(fwguideNode,G); Ref& g = p.findnode(G); g.subtype=2; g.spline_nseg=500";
// The ellipse is centred in a guide of 3 by 3.
constexpr char kEllipse[] =
    "p.addsubnode(mwguideNode,G); Ref& g = p.findnode(G); g.width=3; g.height=3; g.insertshape(1,ellipse,1.5,1.5);"
    "g.shapes[1].nr11=2";

// The statements must leave a guide under the name g, which is looked up below.
void Preview(benchmark::State& state, const char* guideStatements) {
    RunningProgram program;
    program.Do(guideStatements);
    program.Do("g.evlist.svp.lambda=1.55");
    const WGuide& guide = *program.At<WGuideNode>("g").GetGuide();

    wgRixPreviewSettings settings;
    wxFrame owner(nullptr, wxID_ANY, "owner");
    wgRIXView preview(&owner, settings);
    preview.SetClientSize(kWindowSize);
    // The first sampling and the opening of the window happen before the loop, so only later
    // updates are timed.
    preview.Update(guide);
    ShowAndActivate(preview);
    vzCanvas& canvas = *FindInside<vzCanvas>(preview);
    for (auto _ : state) {
        preview.Update(guide);
        // Paints at once what the new samples have invalidated. Without it the painting would wait
        // for the event loop and be missing from the time.
        canvas.Update();
    }
    // A preview or canvas that is hidden after the updates is taken as a failure, since the time
    // would then not include a painted picture.
    if (!preview.IsShown() || !canvas.IsShown()) state.SkipWithError("the guide was not sampled");
}

void ReadyPicture(benchmark::State& state) {
    // Already as large as the window, so painting needs no scaling. Declared before the frame, it
    // outlives the paint handler that refers to it.
    const wxImage picture(kWindowSize);
    wxFrame frame(nullptr, wxID_ANY, "picture");
    auto* panel = new wxPanel(&frame);
    // A handler for paint events has to create a wxPaintDC, even if it draws nothing, as this
    // marks the area as painted.
    panel->Bind(wxEVT_PAINT, [&](wxPaintEvent&) { wxPaintDC(panel).DrawBitmap(picture, 0, 0); });
    frame.SetClientSize(kWindowSize);
    ShowAndActivate(frame);
    for (auto _ : state) {
        // Refresh only marks the panel as out of date; Update then paints it before returning, so
        // each round holds exactly one painting.
        panel->Refresh();
        panel->Update();
    }
}

BENCHMARK_CAPTURE(Preview, rib, kRib)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(Preview, spline_fibre, kSplineFibre)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(Preview, ellipse, kEllipse)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(ReadyPicture)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
