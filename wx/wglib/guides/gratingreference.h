#pragma once

#include <optional>

#include "common/text/ktstring.h"

/// How the text of a waveguide layer names a grating profile: "set:2".
struct GratingReference {
    bool operator==(const GratingReference&) const = default;

    KTString setName;  ///< of a grating-set node
    int profile = 0;   ///< from 1
};

/// What follows the number is ignored.
std::optional<GratingReference> ParseGratingReference(TextView text);

inline bool IsNameColonIndex(TextView text) {
    return ParseGratingReference(text).has_value();
}
