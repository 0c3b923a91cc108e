// The structure window's commands for sections and sub-gridding regions, and its windows on cuts.

#include "editor/history/runstatement.h"
#include "editor/sections/sectiontools.h"
#include "editor/sections/uiscale.h"
#include "editor/views/uiobjectfactory.h"
#include "editor/views/viewstatement.h"
#include "structure/document/ktsubgridregion.h"
#include "structure/frame/fseditorframe.h"
#include "structure/sectionviews/ktexcitationviewframe.h"
#include "structure/sectionviews/uisubgridregion.h"

void FsEditorFrame::BindSectionCommands() {
    uiObjectFactory::Get().Register<ktShapeSubGridRegion, uiShapeSubGridRegion>();
    BindCommand(kCmdSectionMenu, {});
    BindCommands(kCmdSideSection, kCmdGenericSection, [this](int id) { sectionTools_->Activate(id); });
    // Only a right-clicked shape that has a sub-gridding region gets this far. The removal runs as
    // a statement on the shape's path through the command manager, not as a direct change to the
    // shape.
    BindCommand(kCmdRemoveSubGridRegion, [this] {
        if (const ktAppPlacedObject* shape = GetLastRightClickPrjObject(); shape && FindShapeSubGridRegion(*shape))
            ktRunStatement(GetCommandManager(), Call(shape->GetPath(), "removesubgridregion"));
    });
}

void FsEditorFrame::BuildSectionMenu(wxMenu& menu) {
    ktSectionTools::BuildMenu(menu);
}

void FsEditorFrame::BuildFrame() {
    ktEditorFrame::BuildFrame();
    ktUpdateStructureScale(*this);
}

// The windows of excitors

bool FsEditorFrame::SetDevice(ktDevice* device) {
    // The excitor windows follow only once the base class has accepted the device; if it refuses,
    // they stay with the excitors they had. A window may close itself in FollowInto, which does
    // not disturb the loop, since GetAllOf returns a vector of its own.
    if (!ktEditorFrame::SetDevice(device)) return false;
    for (ktExcitationViewFrame* frame : ktExcitationViewFrame::GetAllOf(*this)) frame->FollowInto(*device);
    return true;
}

void FsEditorFrame::SetTitle(const wxString& title) {
    ktEditorFrame::SetTitle(title);
    for (ktExcitationViewFrame* frame : ktExcitationViewFrame::GetAllOf(*this)) frame->UpdateTitle();
}

void FsEditorFrame::ClearFieldPlots() {
    ktEditorFrame::ClearFieldPlots();
    for (ktExcitationViewFrame* frame : ktExcitationViewFrame::GetAllOf(*this)) frame->ClearPlot();
}

void FsEditorFrame::OnClosing() {
    // With true the close is forced, so no window can veto it and outlast its plan.
    for (ktExcitationViewFrame* frame : ktExcitationViewFrame::GetAllOf(*this)) frame->Close(true);
}
