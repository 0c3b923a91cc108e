/*
 * Keeps copies of slabs and other elements with their expressions in a name space of the
 * clipboard's own, so that they do not depend on a project staying open. Copying a slab also
 * records the slab itself and its source document as watched pointers, which become null on
 * deletion. wgSameOwners uses the source to tell whether an element came from the object's
 * project. The last two functions turn command arguments into sorted indices and positions.
 */
#include "wx/wglib/guides/wgclipboard.h"

#include <algorithm>
#include <set>

#include "common/commands/ktcommand.h"
#include "common/parameters/ktnamespace.h"
#include "ui/projects/ktprojnode.h"

namespace {

// Defined before wgClipBoard, it is destroyed after it, and so outlives the elements whose
// expressions were made in it.
ktNameSpace clipBoardNameSpace;

const ktProject* ProjectOf(const ktNodeObject* object) {
    const ktProjectNode* node = object ? object->getOwnerNode() : nullptr;
    return node ? node->getRootProject() : nullptr;
}

}  // namespace

List<wgClipBoardElt> wgClipBoard;

wgWatchedObject::wgWatchedObject(ktNodeObject* object) : object_(object) {
    if (object) ListenTo(object->getEventNode(), KTEVT_DELETING);
}

void wgWatchedObject::OnEvent(ktEvent& event, int) {
    if (event.data1 == event.getSource()) object_ = nullptr;
}

ktNameSpace* wgClipBoardNameSpace() {
    return &clipBoardNameSpace;
}

ktNameSpace* wgPasteNameSpace(ktNodeObject& document) {
    // Without any, the expressions would be evaluated where they came from, and that project may be closed.
    ktNameSpace* own = document.GetNameSpace();
    return own ? own : &clipBoardNameSpace;
}

void wgCopySlabToClipBoard(wgSlabWG& slab, ktNodeObject& source) {
    // The copy is made before the old element goes, as that element may hold the slab being
    // copied.
    wgClipBoardElt element{.slabCopy = slab.NewCopy(&clipBoardNameSpace), .original = &slab, .source = &source};
    wgClipBoard.unalloc();
    wgClipBoard.append(std::move(element));
}

bool wgSameOwners(const wgClipBoardElt& element, const ktNodeObject& object) {
    const ktProject* project = ProjectOf(&object);
    // Without the first test, two objects that belong to no project would count as having the same
    // owner.
    return project && project == ProjectOf(element.source.get());
}

// The set sorts and drops duplicates: arguments 3 1 3 give 1, 3. After a bad argument the indices
// before it are still returned, so callers must look at `error`.
std::vector<int> wgArgsToIndexList(const KTCommandArgList& call) {
    std::set<int> indices;
    for (int i = 1; i <= call.nargs(); ++i) {
        const int index = call[i].to_int();
        if (error) break;
        indices.insert(index);
    }
    return {indices.begin(), indices.end()};
}

std::optional<std::vector<int>> wgArgsToPositions(const KTCommandArgList& call, int count, const char* message) {
    std::vector<int> positions = wgArgsToIndexList(call);
    if (error) return std::nullopt;
    // The positions are sorted, so the smallest bad one is reported: for 7 0 2 with a count of 4,
    // that is 0.
    const auto culprit = std::ranges::find_if(positions, [=](int each) { return each < 1 || each > count; });
    if (positions.empty())
        error.set("%s: none is given\n", message);
    else if (culprit != positions.end())
        error.set("%s: %d is not from 1 to %d\n", message, *culprit, count);
    if (error) return std::nullopt;
    return positions;
}
