#include "common/text/splittext.h"

#include "common/text/utf8.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr std::size_t npos = std::string_view::npos;

std::size_t CountLeadSpace(std::string_view text) {
    return std::ranges::find_if(text, [](unsigned char c) { return c > ' '; }) - text.begin();
}

std::string_view TakeBlanks(std::string_view& text) {
    const std::string_view blanks = text.substr(0, text.find_first_not_of(" \t"));
    text.remove_prefix(blanks.size());
    return blanks;
}

/// The position of the bracket that closes the one at `open`; only brackets of that kind nest.
std::size_t FindClosingBracket(std::string_view text, std::size_t open, char closing) {
    int depth = 0;
    for (std::size_t i = open; i < text.size(); ++i) {
        depth += (text[i] == text[open]) - (text[i] == closing);
        if (depth == 0) return i;
    }
    return npos;
}

/// The position of the first separator outside quotes and brackets.
std::size_t FindFieldEnd(std::string_view text, std::string_view separators) {
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (separators.find(text[i]) != npos) return i;
        switch (text[i]) {
            case '"': i = text.find('"', i + 1); break;
            case '(': i = FindClosingBracket(text, i, ')'); break;
            case '[': i = FindClosingBracket(text, i, ']'); break;
            case '{': i = FindClosingBracket(text, i, '}'); break;
        }
        if (i == npos) break;
    }
    return text.size();
}

}  // namespace

void RemoveLeadSpace(char* text) {
    const char* first = text + CountLeadSpace(text);
    if (*first) std::memmove(text, first, std::strlen(first) + 1);
}

void minimisestring(char* text, char c) {
    std::size_t length = std::strlen(text);
    while (length > 0 && (text[length - 1] == c || text[length - 1] == ' ')) --length;
    text[length] = '\0';
}

void minimisestring(KTString& text) {
    text = Trimmed(text);
}

void maximisestring(char* text, char c, int width) {
    width = std::max(width, 0);
    std::fill(text + strnlen(text, width), text + width, c);
    for (int i = width - 1; i >= 0 && (text[i] == ' ' || text[i] == c); --i) text[i] = c;
    text[width] = '\0';
}

int parsefunc(const char* text, char* name, char* args, int size) {
    const TextView whole = text;
    if (whole.empty()) return 0;
    CopyToBuffer(name, size, "");
    CopyToBuffer(args, size, "");

    const std::size_t start = CountLeadSpace(whole);
    const std::size_t open = whole.find_first_of(" ()", start);
    if (open == npos) {
        CopyToBuffer(name, size, whole.substr(start));
        return static_cast<int>(whole.size());
    }
    if (whole[open] != '(') return 0;

    CopyToBuffer(name, size, whole.substr(start, open - start));
    const std::size_t close = FindClosingBracket(whole, open, ')');
    if (close == npos) return 0;
    CopyToBuffer(args, size, whole.substr(open + 1, close - open - 1));
    return static_cast<int>(close + 1);
}

StringTok::~StringTok() {
    while (next) next = std::move(next->next);  // one by one, so that a long chain does not exhaust the stack
}

std::unique_ptr<StringTok> sliceup(TextView text, TextView pattern, int& count) {
    auto first = std::make_unique<StringTok>();
    first->str = TakeBlanks(text);
    StringTok* last = first.get();
    count = 0;

    for (std::size_t field = pattern.find('%'); field != npos && !text.empty(); ++count) {
        const std::size_t nextField = pattern.find('%', field + 1);
        const std::string_view separators = pattern.substr(field + 1, nextField - field - 1);
        const std::size_t end = FindFieldEnd(text, separators);

        last->next = std::make_unique<StringTok>();
        last = last->next.get();
        last->str = text.substr(0, end);

        text.remove_prefix(std::min(end + 1, text.size()));
        if (separators.starts_with(' ')) TakeBlanks(text);
        field = nextField;
    }
    return first;
}
