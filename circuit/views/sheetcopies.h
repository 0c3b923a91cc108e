#pragma once

#include <memory>
#include <vector>

#include "circuit/elements/vqattachment.h"
#include "circuit/elements/vqelement.h"
#include "editor/objects/ktcopymap.h"

/// The copies that one property sheet works on. They refer to each other, and have the parents of their originals.
class VqSheetCopies {
public:
    /// Is made at the first request. An attachment's copy sits on copies of its elements.
    template <class T>
    T& Of(T& original) {
        if (!map_.Holds(&original)) Add(original);
        return *map_.Map(&original);
    }

    /// The statements that make the object equal to its copy; empty when it is.
    KTString GetChangeScript(ktAppObject& original) { return original.GetChangeScript(Of(original), map_); }

private:
    void Add(ktAppObject& original) {
        if (const auto* attachment = dynamic_cast<const VqAttachment*>(&original))
            for (const VqTerminal* end : attachment->GetEnds()) map_.MapOrCopy(end->GetElement());
        if (dynamic_cast<VqElement*>(&original))
            map_.MapOrCopy(&original);
        else
            others_.push_back(original.Copy(map_));
    }

    ktCopyMap map_;  ///< owns the elements, which so outlive what sits on them
    std::vector<std::unique_ptr<ktAppObject>> others_;
};
