// What statements can do with a rectangular guide.

#include <algorithm>
#include <map>

#include "common/commands/ktcommand.h"
#include "common/commands/valuelimits.h"
#include "wx/wglib/guides/rwguide.h"
#include "wx/wglib/guides/wgclipboard.h"

namespace {

constexpr char kOutOfRange[] = "slice index out of range";

/// Copies slices so that those which shared a slab still do.
class SliceCopier {
public:
    SliceCopier(ktNameSpace* ns, bool refersToNodes) : ns_(ns), refersToNodes_(refersToNodes) {}

    RWGsliceData Copy(const RWGsliceData& original) {
        RWGsliceData slice;
        slice.width.CopyFrom(ns_, original.width);
        slice.etch.CopyFrom(ns_, original.etch);
        slice.missing = original.missing;
        slice.slab = original.slab;
        if (original.slab && !(refersToNodes_ && original.slab->getOwnerNode())) {
            wgSlabRef& copy = copies_[original.slab.get()];
            if (!copy) copy = original.slab->NewCopy(ns_);
            slice.slab = copy;
        }
        return slice;
    }

private:
    ktNameSpace* ns_;
    bool refersToNodes_;
    std::map<const wgSlabWG*, wgSlabRef> copies_;
};

/// The clipboard's only element, if it passes the test. Else null, and an error.
const wgClipBoardElt* ElementToPaste(bool (*fits)(const wgClipBoardElt&)) {
    if (wgClipBoard.size() == 1 && fits(wgClipBoard[1])) return &wgClipBoard[1];
    error.set("nothing to paste\n");
    return nullptr;
}

bool HoldsSlices(const wgClipBoardElt& element) {
    return dynamic_cast<const RWGsliceDataList*>(element.copy.get());
}

bool HoldsSlab(const wgClipBoardElt& element) {
    return static_cast<bool>(element.slabCopy);
}

}  // namespace

class RWGuide::Commands {
public:
    static void Insert(RWGuide& guide, int position) {
        guide.InsertSlice(position);
        wgAnnounceChange(guide);
    }

    static void Copy(RWGuide& guide, const KTCommandArgList& call) {
        const auto positions = wgArgsToPositions(call, guide.slices.size(), kOutOfRange);
        if (!positions) return;
        SliceCopier copier(wgClipBoardNameSpace(), true);
        auto copies = std::make_unique<RWGsliceDataList>();
        for (const int n : *positions) copies->slices.append(copier.Copy(guide.slices[n]));
        wgClipBoard.unalloc();
        wgClipBoard.append({.copy = std::move(copies), .source = &guide});
    }

    static void Delete(RWGuide& guide, const KTCommandArgList& call) {
        const auto positions = wgArgsToPositions(call, guide.slices.size(), kOutOfRange);
        if (!positions) return;
        std::for_each(positions->rbegin(), positions->rend(), [&](int n) { guide.DeleteSlice(n); });
        wgAnnounceChange(guide);
    }

    static void Cut(RWGuide& guide, const KTCommandArgList& call) {
        Copy(guide, call);
        Delete(guide, call);
    }

    static void Paste(RWGuide& guide, int position) {
        if (!guide.CheckSliceIndex(position, guide.slices.size() + 1)) return;
        const wgClipBoardElt* element = ElementToPaste(HoldsSlices);
        if (!element) return;
        SliceCopier copier(wgPasteNameSpace(guide), wgSameOwners(*element, guide));
        for (const RWGsliceData& slice : static_cast<const RWGsliceDataList&>(*element->copy).slices)
            guide.slices.insert(position++, copier.Copy(slice));
        guide.WatchSlabs();
        wgAnnounceChange(guide);
    }

    static void CopySlab(RWGuide& guide, int position) {
        if (!guide.CheckSliceIndex(position, guide.slices.size())) return;
        if (!guide.slices[position].slab) return error.set("slice %d has no slab\n", position);
        wgSlabWG& slab = *guide.slices[position].slab;
        wgCopySlabToClipBoard(slab, slab.getOwnerNode() ? static_cast<ktNodeObject&>(slab) : guide);
    }

    static void PasteSlab(RWGuide& guide, int position) {
        if (!guide.CheckSliceIndex(position, guide.slices.size())) return;
        const wgClipBoardElt* element = ElementToPaste(HoldsSlab);
        if (!element) return;
        guide.SetSliceSlab(position, element->slabCopy->NewCopy(wgPasteNameSpace(guide)).get());
        wgAnnounceChange(guide);
    }

    static void PasteSlabRef(RWGuide& guide, int position) {
        if (!guide.CheckSliceIndex(position, guide.slices.size())) return;
        const wgClipBoardElt* element = ElementToPaste(HoldsSlab);
        if (!element) return;
        const bool isOwn = element->source.get() == &guide;
        if (!isOwn && !wgSameOwners(*element, guide)) return error.set("slab belongs to another project\n");

        // No record could name the local slab of another guide.
        auto* slab = static_cast<wgSlabWG*>(element->original.get());
        if (!slab || !(isOwn || slab->getOwnerNode())) return PasteSlab(guide, position);
        guide.SetSliceSlab(position, slab);
        wgAnnounceChange(guide);
    }
};

void RWGuide::OnPublish() {
    wgBoxedGuide::OnPublish();
    if (IsAskedFor("slices"))
        for (RWGsliceData& slice : slices) slice.JoinDocument(*this);
    PublishList("slices", slices, "slices, from the left", kWritable, "insertslice", "deleteslices");

    const auto publish = [this]<class Argument>(const char* name, void (*command)(RWGuide&, Argument),
                                                const char* help) {
        const auto call = [this, command](Argument argument) { command(*this, argument); };
        PublishFunction(name, call, help);
    };
    publish("insertslice", Commands::Insert, "(posn): insert new slice");
    publish("copyslices", Commands::Copy, "(pos1,pos2,...): copy selected slices to clipboard");
    publish("cutslices", Commands::Cut, "(pos1,pos2,...): cut selected slices to clipboard");
    publish("deleteslices", Commands::Delete, "(pos1,pos2,...): delete selected slices");
    publish("pasteslices", Commands::Paste, "(posn): paste slices at posn");
    publish("copyslab", Commands::CopySlab, "(posn): copy slab of slice at posn to clipboard");
    publish("pasteslab", Commands::PasteSlab, "(posn): paste slab into slice at posn");
    publish("pasteslabref", Commands::PasteSlabRef, "(posn): paste slab reference into slice at posn");
}

void RWGsliceData::OnPublish() {
    KTObject::OnPublish();
    PublishVar("width", width, "[um] width");
    ktPublishInRange(*this, "etch", etch, ktNotNegative, "[um] etch depth");
    if (!slab) return;
    slab->SetNameSpace(GetNameSpace());
    PublishVar("", *slab, "");
}
