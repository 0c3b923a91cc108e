/*
 * Runs the window of a waveguide node, whose tools and menu commands lead to the editors, the
 * solver options, the mode finder and the index preview. The guide is fetched from the node at
 * each use, because it can be gone after a dialog or a calculation. The preview is a separate
 * frame that works on settings owned here; it is created when first asked for, then follows this
 * window's refreshes, showing and hiding, and is closed when the node is left.
 */
#include <wx/app.h>
#include <wx/toolbar.h>

#include "common/process/ktrun.h"
#include "ui/application/warningskept.h"
#include "ui/mainwindow/projectcommands.h"
#include "ui/nodes/ktblockeditor.h"
#include "ui/projects/ktproject.h"
#include "ui/toolkit/pictures.h"
#include "ui/toolkit/placement.h"
#include "wx/wglib/frames/wgframes.h"
#include "wx/wglib/frames/wgrixview.h"
#include "wx/wglib/modewindows/wgmodefindersettings.h"
#include "wx/wglib/modewindows/wgmodewindows.h"
#include "wx/wglib/nodes/wguidenode.h"
#include "wx/wglib/plots/wgwindows.h"

WGuideFrame::WGuideFrame(ktNodeView* view, wxWindow* parent)
    : wgNodeFrame(view, parent),
      solverSettings_(std::make_unique<wgModeFinderSettings>(wgModeFinderSettings::ForNewWindow())),
      previewSettings_(std::make_unique<wgRixPreviewSettings>()) {}

WGuideFrame::~WGuideFrame() {
    delete rixView_.get();  // before the settings that its chart works on
}

WGuide* WGuideFrame::GetGuide() const {
    // The cast gives null for a node of another kind as well as for no node, so callers get null
    // in both cases.
    const auto* node = dynamic_cast<const WGuideNode*>(getProjectNode());
    return node ? node->GetGuide() : nullptr;
}

void WGuideFrame::AddTools() {
    wxToolBar* bar = GetToolBar();
    ktAddTool(bar, kWgIdEditWaveguide, "IDB_WGedit", "edit waveguide", nullptr);
    ktAddTool(bar, kWgIdEditAsText, "IDB_WGtextedit", "edit waveguide as text", nullptr);
    ktAddTool(bar, kWgIdRixPreview, "IDB_WGrixView", "refractive index preview", nullptr);
    ktAddTool(bar, kWgIdSolverOptions, "IDB_WGoptions", "preconfigure solver options", nullptr);
    ktAddTool(bar, kWgIdOpenSolver, "IDB_WGsolve", "open the default SOLVARIX solver", nullptr);
}

void WGuideFrame::OnMenuCommand(int id) {
    switch (id) {
        case kWgIdOpenSolver: return OpenModeFinder();
        case kWgIdRixPreview: return ShowRixPreview();
        case kWgIdSolverOptions: return EditSolverOptions();
        case kWgIdEditWaveguide: return EditWaveguide();
        case kWgIdEditAsText: ktGlobalBlockEditorFrame::EditBlock(getProjectNode()); return;
        default: return wgNodeFrame::OnMenuCommand(id);
    }
}

void WGuideFrame::OpenModeFinder() {
    // Modes must not come from the value before a wrong one, such as a variable's.
    if (CommitOpenEdits(getProjectNode()->getRootProject()))
        wgOpenModeFinder(this, solverSettings_.get(), GetGuide(), true, GetNameSpace());
}

void WGuideFrame::EditSolverOptions() {
    // The options are addressed by command path: a node named "wg" gives "wg.evlist.rvp" and
    // "wg.evlist.svp".
    const KTString list = GetCmdName(getProjectNode()) + ".evlist";
    const bool changed = EditRivexParmsByPath(this, GetGuide()->evlist.get(), list + ".rvp", list + ".svp",
                                              kRivexEverything, GetNameSpace());
    if (changed && !error) wgRaisePropChanged(GetGuide());
}

// The index preview

wgRIXView* WGuideFrame::GetRixView() const {
    return static_cast<wgRIXView*>(rixView_.get());
}

void WGuideFrame::ShowRixPreview() {
    // The guide is tested again after the dialog, since the node may have lost it while the dialog
    // was open.
    if (!wgEditRixWindow(this, previewSettings_->window, *GetGuide()) || !GetGuide()) return;

    // A closed frame is destroyed only later, so the pointer can still be set while the window is
    // on its way out. Such a preview is replaced, not reused.
    if (!rixView_ || wxTheApp->IsScheduledForDestruction(rixView_)) rixView_ = new wgRIXView(this, *previewSettings_);
    wgRIXView& preview = *GetRixView();
    const wxRect frame = GetRect();
    // The preview is a square to the right of this window, as high as the window: a frame at x =
    // 100, 800 wide and 600 high, puts it at x = 900 with 600 by 600. That may lie off the screen,
    // hence the check that follows.
    preview.SetSize(frame.x + frame.width, frame.y, frame.height, frame.height);
    ktCheckWindowOnScreen(&preview);
    {
        // The block ends the lifetime of both objects before the preview is shown.
        const ktWarningsKept warnings;
        const RunSignal sampling;
        if (GetGuide()) preview.Update(*GetGuide());
    }
    if (!GetGuide()) return;
    preview.Iconize(false);
    preview.Show();
}

void WGuideFrame::OnRefreshView() {
    if (rixView_ && GetGuide()) GetRixView()->Update(*GetGuide());
}

bool WGuideFrame::Show(bool show) {
    if (rixView_ && !wxTheApp->IsScheduledForDestruction(rixView_)) rixView_->Show(show);
    return wgNodeFrame::Show(show);
}

void WGuideFrame::OnLeaveNode() {
    // Forced, so the close cannot be vetoed. The destruction itself is deferred, which is why the
    // methods above ask whether it is scheduled.
    if (rixView_) rixView_->Close(true);
}
