/*
 * Picks the frame class for a node and creates the frame. FindFactory tests the node's class and
 * returns a function that makes the matching frame, or null. Display stops on null, and
 * CreateFrame relies on that test, as it calls the function at once.
 */
#include "common/commands/ktcommand.h"
#include "common/process/ktprocess.h"
#include "ui/nodes/frameview.h"
#include "wx/wglib/fibrewindows/fwguideframe.h"
#include "wx/wglib/generalwindows/mwguideframe.h"
#include "wx/wglib/nodes/wgslabwgnode.h"
#include "wx/wglib/nodes/wguidenode.h"
#include "wx/wglib/ribwindows/rwguideframe.h"
#include "wx/wglib/ribwindows/slabwgframe.h"

/// Opens the editor that fits a slab node or a waveguide node.
class wgNodeFrameView : public ktFrameNodeView {
    KT_DECLARE_CLASS(wgNodeFrameView)
public:
    bool Display() override { return FindFactory() && ktFrameNodeView::Display(); }

protected:
    wxFrame* CreateFrame(wxWindow* parent) override;
    void OnPublish() override;

private:
    using Factory = wxFrame* (*)(ktNodeView* view, wxWindow* parent);

    // Gives each frame class a plain function of one type, so that FindFactory can return a
    // pointer to it.
    template <class Frame>
    static wxFrame* New(ktNodeView* view, wxWindow* parent) {
        return new Frame(view, parent);
    }

    /// Null for a node of any other class.
    Factory FindFactory() const;
};

KT_IMPLEMENT_CLASS(wgNodeFrameView, ktNodeView)

wgNodeFrameView::Factory wgNodeFrameView::FindFactory() const {
    // A null node fails each cast and so ends at null, like a node of a foreign class.
    const ktProjectNode* node = getProjectNode();
    if (dynamic_cast<const wgSlabWGNode*>(node)) return New<SlabWGFrame>;
    if (dynamic_cast<const RWGuideNode*>(node)) return New<RWGuideFrame>;
    if (dynamic_cast<const FWGuideNode*>(node)) return New<FWGuideFrame>;
    if (dynamic_cast<const MWGuideNode*>(node)) return New<MWGuideFrame>;
    return nullptr;
}

wxFrame* wgNodeFrameView::CreateFrame(wxWindow* parent) {
    const FPFlagsKeeper ofTheWindows;  // a statement may be showing the view
    return FindFactory()(this, parent);
}

void wgNodeFrameView::OnPublish() {
    ktNodeView::OnPublish();
    // Without a frame the cast gives null, and nothing more is published.
    if (auto* frame = dynamic_cast<wgNodeFrame*>(getFrame())) PublishVar("", static_cast<KTObject&>(*frame), "");
}
