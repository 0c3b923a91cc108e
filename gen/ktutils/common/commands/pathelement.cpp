#include "common/commands/pathelement.h"

#include "common/commands/statementtext.h"
#include "common/errors/kterror.h"
#include "common/text/numbertext.h"

namespace {

constexpr std::size_t kNotFound = std::string_view::npos;
constexpr std::string_view kEndsOfName = "([.";

bool Refuse(const char* reason) {
    error.set("parse error: %s\n", reason);
    return false;
}

// These two take the group at the front of `text` off it.

bool TakeArguments(std::string_view& text, PathElement& element) {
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

    int& index = element.indexCount++ == 0 ? element.i : element.j;
    const std::string_view number = Trimmed(text.substr(1, closing - 1));
    int failed = 0;
    if (!number.empty()) index = atoI(number, failed);
    if (failed) return Refuse("index not a number?");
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
        text.remove_prefix(LengthOfName(text));
    }
    if (!text.empty()) element.rest = text.data() + 1;
    return element;
}

bool PathElement::CheckIndexCount(int ndims) const {
    if (indexCount <= ndims) return true;
    error.set(ndims > 0 ? "too many indices in %s!\n" : "%s is not an array!\n", Excerpt(name).Chars());
    return false;
}
