#pragma once

#include <limits>
#include <optional>

#include "common/commands/ktcommand.h"

/// What a number may be, both limits included. Without limits, anything.
struct ktLimits {
    static constexpr double kNone = std::numeric_limits<double>::infinity();
    static constexpr double kStaysBlank = kNone;

    double least = -kNone;
    double most = kNone;
    bool excludesLeast = false;
    /// The value that an emptied parameter takes, or kStaysBlank. Without one, statements cannot empty it.
    std::optional<double> blank{};

    bool operator==(const ktLimits&) const = default;
    bool AdmitAll() const { return least == -kNone && most == kNone; }
    bool Admit(double number) const {
        return AdmitAll() || ((excludesLeast ? number > least : number >= least) && number <= most);
    }
    /// Such as "from 1 to 3" or "greater than 0", to stand behind "must be"; empty without limits.
    KTString Describe() const;
};

inline constexpr ktLimits ktPositive{0, ktLimits::kNone, true};
inline constexpr ktLimits ktNotNegative{0};
/// Of a code that is 0 for off and 1 for on.
inline constexpr ktLimits ktSwitch{0, 1};

/// How limits travel with a published member: as its publisher data, by which they are known again.
void* ktKeepLimits(const ktLimits& limits);
/// Null for any other publisher data.
const ktLimits* ktFindLimits(const void* publisherData);

/// For OnPublish: a number or a parameter that statements can only set within the limits, since another value would
/// have no meaning. An expression that cannot be evaluated yet is taken.
template <class T>
void ktPublishInRange(KTObject& object, const char* name, T& variable, const ktLimits& limits,
                      const char* description) {
    if (object.IsAskedFor(name))
        object.PublishObj(name, PublishContainerScalar(variable), description, kWritable, ktKeepLimits(limits));
}
