#pragma once

#include <optional>
#include <string_view>

/// The first element of a path: name(arguments)[i][j].rest. It points into the text it was parsed from.
struct PathElement {
    /// Nothing, with the reason in `error`, when the element does not parse.
    static std::optional<PathElement> Parse(const char* path);

    bool HasRest() const { return *rest != '\0'; }
    /// Records an error, and is false, when there are more indices than dimensions.
    bool CheckIndexCount(int ndims) const;

    std::string_view name;
    std::string_view arguments;
    int indexCount = 0;
    int i = 1;
    int j = 1;
    const char* rest = "";
};
