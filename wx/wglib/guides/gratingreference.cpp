#include "wx/wglib/guides/gratingreference.h"

#include <charconv>

#include "common/text/ascii.h"

std::optional<GratingReference> ParseGratingReference(TextView text) {
    constexpr std::size_t kLongestName = 99;
    const std::string_view trimmed = WithoutLeadingSpace(text);
    const std::size_t colon = trimmed.find(':');
    if (colon == 0 || colon > kLongestName) return std::nullopt;

    const std::string_view number = WithoutLeadingSpace(trimmed.substr(colon + 1));
    int profile = 0;
    std::from_chars(number.data(), number.data() + number.size(), profile);
    if (profile < 1) return std::nullopt;
    return GratingReference{trimmed.substr(0, colon), profile};
}
