/*
 * Searches for a node of one kind outwards through the project tree and, for the guide queries,
 * hands back the guide that node holds.
 */
#include "wx/tdtw/models/waveguidelookup.h"

#include "wx/wglib/guides/rwguide.h"
#include "wx/wglib/nodes/wguidenode.h"

namespace {

template <class Node>
auto* FindGuideOf(const ktProjectNode* start, TextView path) {
    // The cast is unchecked: it holds because the search is given the class info of the same Node.
    const auto* node = static_cast<Node*>(FindNodeObjectOfKind(start, path, Node::getStaticClassInfo()));
    return node ? node->GetGuide() : nullptr;
}

}  // namespace

ktProjectNode* FindNodeObjectOfKind(const ktProjectNode* start, TextView path, const ktClassInfo* kind) {
    if (path.empty()) return nullptr;
    // The nearest base wins and hides a match farther up.
    for (const ktProjectNode* base = start; base; base = base->getParent())
        if (ktProjectNode* node = base->FindNode(path, nullptr, kind); node && node->IsKindOf(kind)) return node;
    return nullptr;
}

WGuide* FindWGuideObject(const ktProjectNode* start, TextView path) {
    return FindGuideOf<WGuideNode>(start, path);
}

RWGuide* FindRWGuideObject(const ktProjectNode* start, TextView path) {
    return FindGuideOf<RWGuideNode>(start, path);
}
