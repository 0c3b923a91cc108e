#include "circuit/blockwindows/vqbblibprojframe.h"

#include <wx/sizer.h>

#include "circuit/blockwindows/versionbox.h"

KT_IMPLEMENT_CLASS(VqBBLibProjView, ktNodeView)
wxIMPLEMENT_ABSTRACT_CLASS(VqBBLibProjFrame, VqBBNodeFrame);

namespace {

constexpr int kRoomForTheTitle = 360;

}  // namespace

wxFrame* VqBBLibProjView::CreateFrame(wxWindow* parent) {
    return new VqBBLibProjFrame(this, parent);
}

VqBBLibProjFrame::VqBBLibProjFrame(ktNodeView* view, wxWindow* parent) : VqBBNodeFrame(view, parent) {
    auto* panel = new wxPanel(this);
    auto* sizer = new wxBoxSizer(wxVERTICAL);
    sizer->SetMinSize(FromDIP(kRoomForTheTitle), 0);
    version_ = new VqVersionBox(panel, "BB Library Version", *getProjectNode(), kIdVersion, kIdSetVersion);
    sizer->Add(version_, wxSizerFlags().Expand().DoubleBorder());
    panel->SetSizer(sizer);
    SetContent(panel);
    Bind(wxEVT_ACTIVATE, [this](wxActivateEvent& event) {
        event.Skip();
        if (getProjectNode()) version_->TakeEntry();
    });
}

bool VqBBLibProjFrame::CommitEdit() {
    version_->TakeEntry();
    return true;
}
