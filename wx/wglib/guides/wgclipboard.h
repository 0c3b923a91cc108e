#pragma once

// The clipboard of layers, slices, slabs and guides. What it holds outlives the project it came from.

#include <memory>
#include <optional>
#include <vector>

#include "wx/wglib/guides/wgslabwg.h"

/// A pointer to a guide or slab that becomes null when that is deleted.
class wgWatchedObject : private ktEventListener {
public:
    wgWatchedObject(ktNodeObject* object = nullptr);
    wgWatchedObject(const wgWatchedObject& other) : wgWatchedObject(other.object_) {}
    wgWatchedObject& operator=(const wgWatchedObject&) = delete;

    ktNodeObject* get() const { return object_; }

private:
    void OnEvent(ktEvent& event, int datum) override;

    ktNodeObject* object_;
};

struct wgClipBoardElt {
    /// A wgLayer or an RWGsliceDataList.
    std::unique_ptr<KTObject> copy{};
    wgSlabRef slabCopy{};
    /// The slab or guide itself, for pasting a reference.
    wgWatchedObject original{};
    /// Tells the project that the element came from.
    wgWatchedObject source{};
};

extern List<wgClipBoardElt> wgClipBoard;

/// Has no variables: it only keeps the texts of the clipboard's expressions.
ktNameSpace* wgClipBoardNameSpace();
/// Where expressions that are pasted into the document are re-created.
ktNameSpace* wgPasteNameSpace(ktNodeObject& document);

/// Makes a slab the only element. `source` is the document that tells its project.
void wgCopySlabToClipBoard(wgSlabWG& slab, ktNodeObject& source);

/// Whether the element's source and the object are documents of nodes in one project.
bool wgSameOwners(const wgClipBoardElt& element, const ktNodeObject& object);

/// The arguments as ints, sorted and each once. They end at the first one that is no number, which is an error.
std::vector<int> wgArgsToIndexList(const KTCommandArgList& call);
/// The same for at least one position in 1 to `count`. Else nothing, and the message in `error`.
std::optional<std::vector<int>> wgArgsToPositions(const KTCommandArgList& call, int count, const char* message);
