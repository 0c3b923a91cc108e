#include "common/commands/valuelimits.h"

#include <algorithm>
#include <deque>

namespace {

/// Each once, and for good.
std::deque<ktLimits>& AllLimits() {
    static std::deque<ktLimits> all;
    return all;
}

}  // namespace

KTString ktLimits::Describe() const {
    if (AdmitAll()) return "";
    if (least == most) return ktFormat("%g", least);
    if (most == kNone) return ktFormat(excludesLeast ? "greater than %g" : "at least %g", least);
    if (least == -kNone) return ktFormat("at most %g", most);
    return ktFormat(excludesLeast ? "greater than %g and at most %g" : "from %g to %g", least, most);
}

void* ktKeepLimits(const ktLimits& limits) {
    const auto kept = std::ranges::find(AllLimits(), limits);
    return kept != AllLimits().end() ? &*kept : &AllLimits().emplace_back(limits);
}

const ktLimits* ktFindLimits(const void* publisherData) {
    const auto kept =
        std::ranges::find(AllLimits(), publisherData, [](const ktLimits& each) -> const void* { return &each; });
    return kept != AllLimits().end() ? &*kept : nullptr;
}
