#pragma once

#include <unordered_map>

#include "common/text/ktstring.h"

/// The names in a circuit, so that a free one is found without a look at every object. A name may be there twice.
class VqNameRegister {
public:
    void Add(const KTString& name) { ++counts_[name]; }
    void Remove(const KTString& name);
    bool Holds(const KTString& name) const { return counts_.contains(name); }
    /// The first of "prefix-1", "prefix-2", ... that is not there.
    KTString FirstFree(const KTString& prefix);

private:
    std::unordered_map<KTString, int> counts_;
    std::unordered_map<KTString, int> takenUpTo_;  ///< by prefix: none of the numbers up to this one is free
};
