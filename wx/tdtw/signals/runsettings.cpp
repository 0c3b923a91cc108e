/*
 * Publishes, copies, compares and checks the settings of an object by walking through the table
 * that GetSettings returns. Each entry yields the address of its member as a variant, and
 * std::visit picks the code for its type. A class without a table passes all the checks, since
 * all_of is true for an empty range.
 */
#include "wx/tdtw/signals/runsettings.h"

#include <algorithm>

#include "common/commands/ktcommand.h"
#include "common/records/recordline.h"

namespace {

/// The table gives addresses in objects that can be changed; reading needs none of that.
RunSetting::Address Find(const RunSetting& setting, const KTObject& object) {
    return setting.addressIn(const_cast<KTObject&>(object));
}

}  // namespace

bool RunConfigured::IsExpressionFree() const {
    return std::ranges::all_of(GetSettings(), [&](const RunSetting& each) {
        return std::visit([](const auto* value) { return ktRecordField::IsConstant(*value); }, Find(each, *this));
    });
}

void RunConfigured::PublishSettings() {
    for (const RunSetting& each : GetSettings()) {
        const auto publish = [&](auto* value) {
            if (each.readOnly)
                PublishVar(each.name, *value, each.help, kReadOnly);
            else
                ktPublishInRange(*this, each.name, *value, each.limits, each.help);
        };
        std::visit(publish, each.addressIn(*this));
    }
}

// The table of this object is applied to the other one as well, with an unchecked static_cast in
// At. Both must therefore be of the class that the table belongs to; std::get then finds the same
// pointer type on both sides.
void RunConfigured::CopySettings(const RunConfigured& other) {
    for (const RunSetting& each : GetSettings()) {
        const auto copy = [&]<class T>(T* to) {
            ktRecordField::Copy(*to, *std::get<T*>(Find(each, other)), GetNameSpace());
        };
        std::visit(copy, each.addressIn(*this));
    }
}

bool RunConfigured::HasSameSettings(const RunConfigured& other) const {
    return std::ranges::all_of(GetSettings(), [&](const RunSetting& each) {
        return std::visit([&]<class T>(T* value) { return *value == *std::get<T*>(Find(each, other)); },
                          Find(each, *this));
    });
}

// Stops at the first setting that fails. A plain int has no CheckEvaluates and always passes.
bool RunConfigured::CheckSettingsEvaluate(const char* ownerName) const {
    return std::ranges::all_of(GetSettings(), [&](const RunSetting& each) {
        const auto check = [&](auto* value) {
            if constexpr (requires { value->CheckEvaluates(each.name, ownerName); })
                return value->CheckEvaluates(each.name, ownerName);
            else
                return true;
        };
        return std::visit(check, Find(each, *this));
    });
}
