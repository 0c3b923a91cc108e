// A plug-in that declares a node type, or with REFUSES one that does not start.

#include "common/errors/kterror.h"
#include "ui/application/plugins.h"
#include "ui/projects/ktnodetypes.h"
#include "ui/projects/ktprojnode.h"

#ifdef REFUSES

void ktInitPlugin(PluginInfo& info, const char**, const char*& errorText, void*) {
    info.name = "Old";
    error.set("its own trouble");
    errorText = "built for another version";
}

#else

namespace {

class SampleNode : public ktProjectNode {
    KT_DECLARE_CLASS(SampleNode)
};
KT_IMPLEMENT_CLASS(SampleNode, ktProjectNode)

struct SampleNodeInfo : ktProjectNodeInfoClass {
    void GetInfo(ktProjectNodeInfo& info) override {
        info = {SampleNode::getStaticClassInfo(), nullptr, {"sampleNode", 1, 0}, "Sample", 0, ""};
    }
} nodeInfo;

struct SampleViewInfo : ktProjectNodeViewInfoClass {
    void GetInfo(ktProjectNodeViewInfo& info) override {
        info = {.nodeClass = SampleNode::getStaticClassInfo(),
                .iconName = "notes",
                .resourceChapters = " commandwindow  diagnostics ",
                .module = &ktCoreDLLInstanceHandle};
    }
} viewInfo;

}  // namespace

void ktInitPlugin(PluginInfo& info, const char** tags, const char*&, void* applicationData) {
    info.name = "Sample";
    for (; *tags; ++tags) info.details.Append(*tags).Append(' ');
    ++*static_cast<int*>(applicationData);
    nodeInfo.Register();
    viewInfo.Register();
}

#endif
