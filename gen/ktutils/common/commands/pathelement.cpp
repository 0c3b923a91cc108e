/*
 * Splits the first element off a path. Parse takes the name up to the first bracket or dot, then
 * lets the helpers take one bracket group after another off the front of the same view, until a
 * dot or the end is reached. A helper that fails records the reason in `error`, and Parse then
 * gives nothing.
 */
#include "common/commands/pathelement.h"

#include <charconv>

#include "common/commands/statementtext.h"
#include "common/errors/kterror.h"

namespace {

constexpr std::size_t kNotFound = std::string_view::npos;
constexpr std::string_view kEndsOfName = "([.";

bool Refuse(const char* reason) {
    error.set("parse error: %s\n", reason);
    return false;
}

bool ReadWhole(std::string_view digits, int& number) {
    // Demanding that the end is reached refuses "12x"; a number too large for an int fails as
    // well.
    const auto [end, failure] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
    return failure == std::errc() && end == digits.data() + digits.size();
}

// These two take the group at the front of `text` off it.

bool TakeArguments(std::string_view& text, PathElement& element) {
    // Parentheses in quotes do not count. In "(a(b)c)" the search stops at 2, 4 and 6 while the
    // depth goes 2, 1, 0, which leaves "a(b)c" as the arguments.
    std::size_t position = 0;
    for (int depth = 1; depth > 0; depth += text[position] == '(' ? 1 : -1) {
        position = FindUnquoted(text, "()", position + 1);
        if (position == kNotFound) return Refuse("')' missing?");
    }
    element.arguments = text.substr(1, position - 1);
    text.remove_prefix(position + 1);
    return true;
}

bool TakeIndex(std::string_view& text, PathElement& element) {
    const std::size_t closing = text.find(']');
    if (closing == kNotFound) return Refuse("']' missing?");
    if (element.indexCount == 2) return Refuse("too many indices!");

    // Empty brackets count as an index but keep the default 1: "[2][]" gives i = 2, j = 1 and
    // indexCount = 2.
    int& index = element.indexCount++ == 0 ? element.i : element.j;
    const std::string_view number = Trimmed(text.substr(1, closing - 1));
    if (!number.empty() && !ReadWhole(number, index)) return Refuse("index not a number?");
    text.remove_prefix(closing + 1);
    return true;
}

std::size_t LengthOfName(std::string_view text) {
    return std::ranges::find_first_of(text, kEndsOfName) - text.begin();
}

}  // namespace

std::optional<PathElement> PathElement::Parse(const char* path) {
    std::string_view text = TextView(path);
    PathElement element;
    element.name = text.substr(0, LengthOfName(text));
    text.remove_prefix(element.name.size());
    while (!text.empty() && text.front() != '.') {
        const bool parsed = text.front() == '(' ? TakeArguments(text, element) : TakeIndex(text, element);
        if (!parsed) return std::nullopt;
        // Without the minimum, substr would throw when nothing but blanks is left, since the
        // position is then npos.
        text = text.substr(std::min(text.find_first_not_of(' '), text.size()));
        if (LengthOfName(text) == 0) continue;
        error.set("parse error: \"%s\" behind a bracket?\n", Excerpt(text).Chars());
        return std::nullopt;
    }
    // The view reaches to the end of the path, so the rest is a NUL-terminated text. A trailing
    // dot leaves it empty, as if there were no dot.
    if (!text.empty()) element.rest = text.data() + 1;
    return element;
}

bool PathElement::CheckIndexCount(int ndims) const {
    if (indexCount <= ndims) return true;
    error.set(ndims > 0 ? "too many indices in %s!\n" : "%s is not an array!\n", Excerpt(name).Chars());
    return false;
}
