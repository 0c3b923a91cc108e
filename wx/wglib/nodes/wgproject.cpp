#include "wx/wglib/nodes/wgproject.h"

#include "common/commands/ktcommand.h"
#include "wx/wglib/nodes/wguidenode.h"

KT_IMPLEMENT_CLASS(wgProject, ktProject)
KT_IMPLEMENT_CLASS(wgProjectNode, ktProjectNode)

namespace {

void SetPolishMode(ktProjectNode& node, bool on) {
    if (const auto* guideNode = dynamic_cast<WGuideNode*>(&node)) {
        WGuide& guide = *guideNode->GetGuide();
        guide.polishMode = on && guide.analDerivs == 1;
        if (!on) guide.analDerivs = 0;
    }
    for (ktProjectNode* child : node.getNodes()) SetPolishMode(*child, on);
}

void PublishPolishMode(ktProjectNode& node) {
    const auto set = [&node](bool on) { SetPolishMode(node, on); };
    node.PublishFunction("analderivs_setpolishmode", set, "( on ): internal use");
}

}  // namespace

void wgProject::OnPublish() {
    PublishPolishMode(*this);
    ktProject::OnPublish();
}

void wgProjectNode::OnPublish() {
    PublishPolishMode(*this);
    ktProjectNode::OnPublish();
}
