/*
 * Shows on the tool bar that a calculation runs, and lets the user end it. The installed ktRunCtrl
 * is told of the start, ticks, progress and end of runs; it turns its gear and passes the rest to
 * ktApp, which handles the gauge and the scheduling policy. State changes only ask for a repaint,
 * and the drawing is done in the paint handlers. A click on the gear sets the global error and
 * interrupts nothing by itself. The warning signal keeps its own lit state, which a click resets
 * after showing the warnings.
 */
#include "ui/application/runcontrol.h"

#include <sched.h>
#include <wx/dcclient.h>
#include <wx/frame.h>
#include <wx/gauge.h>
#include <wx/statusbr.h>
#include <wx/toolbar.h>

#include <algorithm>

#include "common/errors/kterror.h"
#include "ui/application/ktapp.h"
#include "ui/application/warningskept.h"
#include "ui/toolkit/pictures.h"

namespace {

constexpr int kSignalSize = 20;
constexpr int kNormalCPUPriority = 3;

// Replaces only the parts left at wxDefaultCoord: {-1, 30} becomes {20, 30}.
wxSize SizeOfSignal(wxSize size) {
    size.SetDefaults({kSignalSize, kSignalSize});
    return size;
}

/// Where a picture stands in the middle of a signal.
wxPoint PictureCorner(const wxWindow& signal) {
    return wxRect(0, 0, ktSmallIconSize, ktSmallIconSize).CentreIn(wxRect(signal.GetSize())).GetTopLeft();
}

}  // namespace

// ktRunGadget

void ktRunGadget::Init(wxWindow* window, const RectT<int>& background, const RectT<int>& bitmapRect, bool withBitmaps) {
    window_ = window;
    background_ = background;
    bitmapRect_ = bitmapRect;
    // Without bitmaps the frames stay empty, and DoPaint skips them through IsOk.
    for (int frame = 0; withBitmaps && frame < kFrameCount; ++frame)
        frames_[frame] = ktGetBitmapBundle(ktFormat("IDB_GEAR%d", frame), ktCoreDLLInstanceHandle);
}

void ktRunGadget::Start() {
    // A living ktWarningsKept marks a run that is no calculation, whose start must not wipe the
    // list.
    if (ktApp* app = ktApp::getInstance(); app && !ktWarningsKept::IsAny()) app->ClearWarnings();
    percent_ = 0;
    frame_ = 1;
    running_ = true;
    DoPaint(true);
}

void ktRunGadget::Stop() {
    percent_ = 100;
    frame_ = kRestFrame;
    running_ = false;
    DoPaint(true);
}

void ktRunGadget::Percent(int percent) {
    percent_ = std::clamp(percent, 0, 100);
    DoPaint(false);
}

void ktRunGadget::Click() {
    // Cycles through frames 1, 2, 3 and back to 1, as 3 % 3 + 1 is 1. Frame 0 is the gear at rest
    // and is never reached from here.
    frame_ = frame_ % (kFrameCount - 1) + 1;
    DoPaint(false);
}

void ktRunGadget::Spin() {
    for (int click = 0; click < 100; ++click) Click();
}

void ktRunGadget::DoPaint(bool withBackground) {
    if (window_) window_->Refresh(withBackground);
}

void ktRunGadget::DoPaint(wxDC* dc, bool withBackground) {
    // An empty rectangle, as ktRunCtrl passes, means that no background is drawn.
    if (withBackground && background_.Width() > 0) {
        const wxDCBrushChanger brush(*dc, wxBrush(wxColour("DARK GREY")));
        const wxDCPenChanger pen(*dc, *wxTRANSPARENT_PEN);
        dc->DrawRectangle(background_.left, background_.top, background_.Width(), background_.Height());
    }
    if (const wxBitmapBundle& gear = frames_[frame_]; gear.IsOk())
        dc->DrawBitmap(gear.GetBitmapFor(window_), bitmapRect_.left, bitmapRect_.top, true);
}

// ktRunCtrl

ktRunCtrl::ktRunCtrl(wxWindow* parent, int id, const wxPoint& pos, const wxSize& size, long style)
    : wxControl(parent, id, pos, SizeOfSignal(size), style | wxBORDER_NONE) {
    const wxPoint corner = PictureCorner(*this);
    // The gear's place is worked out once, from the size at creation; ktWarnSignal does so at each
    // paint.
    gadget_.Init(this, {}, {corner.x, corner.y, corner.x + ktSmallIconSize, corner.y + ktSmallIconSize}, true);
    SetToolTip("A click ends the running calculation");
    Bind(wxEVT_PAINT, &ktRunCtrl::OnPaint, this);
    Bind(wxEVT_LEFT_DOWN, &ktRunCtrl::OnLeftClick, this);
    // Comes last, since from here on runs may call the handlers, which need the gadget set up.
    Install(this);
}

ktRunCtrl::~ktRunCtrl() {
    // Another control may have been installed since; that one must stay.
    if (Installed() == this) Install(nullptr);
}

void ktRunCtrl::OnPaint(wxPaintEvent&) {
    wxPaintDC dc(this);
    gadget_.DoPaint(&dc, true);
}

void ktRunCtrl::OnLeftClick(wxMouseEvent&) {
    // Without a run, the abort would stay in `error` and hit whatever looks at it next. IsRunning
    // also covers a gear started by hand.
    if (running == 0 && !gadget_.IsRunning()) return;
    error.set("Kill pressed");
    error.code = kErrorUserAbort;
}

void ktRunCtrl::OnRunStarted() {
    Start();
    ktApp* app = ktApp::getInstance();
    if (!app) return;
    app->ShowGauge(true);
    app->UpdateCPUPriority(true);
}

void ktRunCtrl::OnRunEnded(bool wasLong) {
    Stop();
    ktApp* app = ktApp::getInstance();
    if (!app) return;
    app->ShowGauge(false);
    app->UpdateCPUPriority(false);
    if (wasLong && app->getSoundEnabled()) wxBell();
}

void ktRunCtrl::OnRunProgress(int percent) {
    // Progress goes to the gauge alone; the gadget's own percentage is left as it is.
    if (ktApp* app = ktApp::getInstance()) app->SetGaugePercent(percent);
}

// ktWarnSignal

ktWarnSignal::ktWarnSignal(wxWindow* parent, int id, const wxPoint& pos, const wxSize& size, long style)
    : wxControl(parent, id, pos, SizeOfSignal(size), style | wxBORDER_NONE),
      litPicture_(ktGetBitmapBundle("IDB_warn_signal", ktCoreDLLInstanceHandle)),
      darkPicture_(ktGetBitmapBundle("IDB_warn_signal_hidden", ktCoreDLLInstanceHandle)) {
    SetToolTip("Show the warnings");
    Bind(wxEVT_PAINT, &ktWarnSignal::OnPaint, this);
    Bind(wxEVT_LEFT_DOWN, &ktWarnSignal::OnLeftClick, this);
}

void ktWarnSignal::Light(bool lit) {
    if (lit == lit_) return;
    lit_ = lit;
    DoPaint();
}

void ktWarnSignal::OnPaint(wxPaintEvent&) {
    wxPaintDC dc(this);
    dc.DrawBitmap((lit_ ? litPicture_ : darkPicture_).GetBitmapFor(this), PictureCorner(*this), true);
}

void ktWarnSignal::OnLeftClick(wxMouseEvent&) {
    if (ktApp* app = ktApp::getInstance()) app->ShowWarnings();
    HideWarnSignal();
}

// The application's services

bool ktApp::CreateRunCtrl(wxWindow* parent, int id, const wxPoint& pos, const wxSize& size) {
    // The parent window deletes the control, as with any wx child.
    windows_.runCtrl = new ktRunCtrl(parent, id, pos, size);
    return true;
}

bool ktApp::CreateWarnSignal(wxToolBar* parent, int id, const wxPoint& pos, const wxSize& size) {
    windows_.warnSignal = new ktWarnSignal(parent, id, pos, size);
    return true;
}

void ktApp::ShowGauge(bool show) {
    wxGauge* gauge = getProgressGauge();
    if (!gauge) return;
    if (show) {
        // Reset and placed before it is shown, so that the last run's value does not flash up.
        gauge->SetValue(0);
        PlaceGauge();
    }
    gauge->Show(show);
}

void ktApp::SetGaugePercent(int percent) {
    wxGauge* gauge = getProgressGauge();
    if (!gauge) return;
    gauge->SetValue(std::clamp(percent, 0, 100));
    // Paints at once, because a calculation may keep the event loop from doing it.
    gauge->Update();
}

// A priority of 2 gives SCHED_BATCH during a run; 3 or more, or the end of the run, gives
// SCHED_OTHER.
void ktApp::UpdateCPUPriority(bool raised) {
    // Not by the nice value: an unprivileged process could never take that back.
    const bool inBackground = raised && getCPUPriority() < kNormalCPUPriority;
    // Both policies accept only a static priority of 0.
    const sched_param none{};
    sched_setscheduler(0, inBackground ? SCHED_BATCH : SCHED_OTHER, &none);
}

void ktApp::setCPUPriority(int priority) {
    ktAppBase::setCPUPriority(std::clamp(priority, kLowestCPUPriority, kHighestCPUPriority));
    // Applies to the current run at once; otherwise the next run's start picks the value up.
    if (running > 0) UpdateCPUPriority(true);
}
