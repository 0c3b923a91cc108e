// The plan of a structure, and a section through it. The aims: 10,000 shapes repaint in 100 ms, also along a cut that
// was just opened or changed, and an arc of 1 mm radius as fast at 1 nm a pixel as at full view. Beside them, the
// toolkit drawing as many plain rectangles.

#include <benchmark/benchmark.h>
#include <wx/dcmemory.h>

#include "structure/frame/fseditorframe.h"
#include "support/canvasuser.h"
#include "support/runningprogram.h"

namespace {

constexpr int kShapes = 10'000;
constexpr int kColumns = 125;
constexpr int kPitch = 5;  // pixels, and um

class Plan : public RunningProgram {
public:
    // Members are initialised in the order of their declaration: window first, which runs the
    // script, then canvas and user, which are made from it.
    explicit Plan(const std::string& script) : window(Build(script)), canvas(*window.GetCanvas()), user(canvas) {}

    FsEditorFrame& window;
    uiCanvas& canvas;
    CanvasUser user;

private:
    // Runs before canvas and user exist, so it may use only what RunningProgram offers. The
    // scripts of the benchmarks, and later calls of Do, refer to the name d that is declared here.
    FsEditorFrame& Build(const std::string& script) {
        Do("p.addsubnode(FsDevice,S); Ref& c = p.findnode(S); Ref& d = c.device; d.setdimensions(-10,1010,-10,1010);" +
           script);
        return OpenWindow<FsEditorFrame>("c");
    }
};

/// Each call has a %d for z and one for x; they take turns.
std::string Rows(const std::vector<const char*>& calls) {
    std::string script;
    // Shape 126 lands in column 1 of row 1, at 5, 5. As 125 is a multiple of 5, a list of five
    // calls gives each column one kind of shape.
    for (int i = 0; i < kShapes; ++i)
        script += ktFormat(calls[i % calls.size()], kPitch * (i % kColumns), kPitch * (i / kColumns)).Str();
    return script;
}

void Repaint(benchmark::State& state, const std::string& script, PointT<double> corner, double pixelsPerMicron) {
    // Building the plan stays outside the loop, so only the repaints are timed.
    Plan plan(script);
    plan.user.ShowFrom(corner, pixelsPerMicron);
    for (auto _ : state) plan.canvas.RefreshNow(true);
}

void RepaintRectangles(benchmark::State& state) {
    Repaint(state, Rows({"d.addrectangle(1,%d,%d,0,3,3);"}), {-5, -5}, 1);
}

void RepaintMixedShapes(benchmark::State& state) {
    Repaint(state,
            Rows({"d.addrectangle(1,%d,%d,30,3,2);", "d.addellipse(1,%d,%d,0,3,3);", "d.addarc(1,%d,%d,0,3,90,1);",
                  "d.addsinusoidalpath(1,%d,%d,0,4,2,1,1,0,0);", "d.addpolygon(1,%d,%d,0,0,0,3,0,2,3,0,2);"}),
            {-5, -5}, 1);
}

// One ellipse in a subdevice, repeated 125 x 80 = 10,000 times by a single reference, to set
// against as many separate objects.
void RepaintArray(benchmark::State& state) {
    Repaint(state,
            "Ref& s = d.addsubfsdevice(-5,5,-5,5); s.addellipse(1,0,0,0,3,3); Ref& r = d.addfsdeviceref(0,0,1);"
            "r.setaxisspacing(5,5); r.setaxisnumobjects(125,80)",
            {-5, -5}, 1);
}

constexpr char kArc[] = "d.addarc(1,0,0,0,1000,90,0.2)";

void RepaintWholeArc(benchmark::State& state) {
    Repaint(state, kArc, {-10, -10}, 0.4);
}

// The corner lies near the point at 0.7 radians on a circle of radius 1000 about (0, 1000), which
// is roughly (644.22, 235.16). Taking off 0.4 and 0.2 um, at 1000 pixels per um, leaves that point
// 400 and 200 pixels from the corner.
void RepaintArcAtOneNanometre(benchmark::State& state) {
    Repaint(state, kArc, {1000 * std::sin(0.7) - 0.4, 1000 * (1 - std::cos(0.7)) - 0.2}, 1000);
}

/// Through 125 of the shapes, which a mask layer etches with sloping walls.
class SectionOfGuides : public Plan {
public:
    // Row 40 is placed at 40 * 5 = 200, where the section is cut. The section is added last, so
    // that back() finds it among the objects.
    SectionOfGuides()
        : Plan("Ref& m = d.objectlayers.layers[1]; m.operation=2; m.profile=2; m.profiletaperangle=10;" +
               Rows({"d.addrectangle(1,%d,%d,0,3,3);"}) + "d.addsidesection(200)") {
        window.ShowViewFrame(*window.GetDevice()->GetObjects().back());
        section = window.GetDependentFrames().back();
        // Drawn once here, so that the first drawing stays out of the timed loops.
        section->GetCanvas()->RefreshNow(true);
    }

    ktEditorFrame* section;
};

void OpenSection(benchmark::State& state) {
    SectionOfGuides plan;
    for (auto _ : state) {
        plan.section->RebuildCanvasObjects(false);
        plan.section->GetCanvas()->RefreshNow(true);
    }
}

void RepaintSection(benchmark::State& state) {
    SectionOfGuides plan;
    for (auto _ : state) plan.section->GetCanvas()->RefreshNow(true);
}

void ChangeUnderSectionPreview(benchmark::State& state) {
    SectionOfGuides plan;
    wxCommandEvent preview(wxEVT_MENU, kCmdPreview);
    plan.section->ProcessWindowEvent(preview);
    for (int step = 0; auto _ : state) {
        // The position goes 1, 0, 1 and so on, so each pass sets a value other than the one
        // before.
        plan.Do(ktFormat("d.objects[1].positionx=%d", ++step % 2).Str());
        plan.section->GetCanvas()->RefreshNow(true);
    }
}

void ToolkitRectangles(benchmark::State& state) {
    wxBitmap picture(800, 600, 24);
    for (auto _ : state) {
        wxMemoryDC dc(picture);
        dc.SetBrush(*wxBLUE_BRUSH);
        for (int i = 0; i < kShapes; ++i) dc.DrawRectangle(kPitch * (i % kColumns), kPitch * (i / kColumns), 4, 4);
    }
}

void Timed(benchmark::internal::Benchmark* each) {
    // With a fixed count the library need not repeat a benchmark to find a suitable one, which
    // would build a new plan at each try.
    each->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(20);
}

BENCHMARK(RepaintRectangles)->Apply(Timed);
BENCHMARK(RepaintMixedShapes)->Apply(Timed);
BENCHMARK(RepaintArray)->Apply(Timed);
BENCHMARK(RepaintWholeArc)->Apply(Timed);
BENCHMARK(RepaintArcAtOneNanometre)->Apply(Timed);
BENCHMARK(OpenSection)->Apply(Timed);
BENCHMARK(RepaintSection)->Apply(Timed);
BENCHMARK(ChangeUnderSectionPreview)->Apply(Timed);
BENCHMARK(ToolkitRectangles)->Apply(Timed);

}  // namespace
