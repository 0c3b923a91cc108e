#include "common/commands/statementtext.h"

#include <algorithm>
#include <tuple>
#include <vector>

#include "common/errors/kterror.h"

namespace {

constexpr std::size_t kNotFound = std::string_view::npos;

// Each character of the first text is written as a backslash and its counterpart in the second.
constexpr std::string_view kEscapedCharacters = "\\\"\n\t\r";
constexpr std::string_view kEscapeLetters = "\\\"ntr";

struct Call {
    std::string_view name;
    std::string_view argText;
    std::vector<std::size_t> commas;  // the positions in argText of those between arguments, from the right
};

/// Looks from the right for the "(" that a final ")" belongs to.
Call SplitCall(std::string_view text) {
    if (!text.ends_with(')')) return {text, {}, {}};
    std::vector<std::size_t> commas;
    bool quoted = false;
    int depth = 0;
    for (std::size_t i = text.size(); i-- > 0;) {
        if (IsQuoteMark(text, i)) quoted = !quoted;
        if (quoted) continue;
        if (text[i] == ')') ++depth;
        if (text[i] == ',' && depth == 1) commas.push_back(i);
        if (text[i] == '(' && --depth == 0) {
            for (std::size_t& comma : commas) comma -= i + 1;
            return {Trimmed(text.substr(0, i)), text.substr(i + 1, text.size() - i - 2), std::move(commas)};
        }
    }
    error.set("parse error: missing '(' ?\n");
    return {};
}

}  // namespace

void ParseFunc(KTString& name, KTString& argText, const KTString& text) {
    const Call call = SplitCall(Trimmed(text));
    // Both are copied before either is stored, as `text` may be one of the two.
    std::tie(name, argText) = std::pair(KTString(call.name), KTString(Trimmed(call.argText)));
}

void ParseFunc(KTString& name, List<KTString>& args, const KTString& text) {
    const Call call = SplitCall(Trimmed(text));
    List<KTString> fromTheRight;
    std::string_view remaining = call.argText;
    for (const std::size_t comma : call.commas) {
        fromTheRight.append(Trimmed(remaining.substr(comma + 1)));
        remaining = remaining.substr(0, comma);
    }
    if (!Trimmed(remaining).empty()) fromTheRight.append(Trimmed(remaining));
    name = KTString(call.name);
    args = std::move(fromTheRight);
    args.reverse();
}

bool ParseAssignment(KTString& lhs, KTString& rhs, const KTString& statement) {
    const std::string_view text = statement;
    const std::size_t equals = FindUnquoted(text, "=", text.starts_with('"') ? 1 : 0);
    if (equals == kNotFound) return false;
    KTString right = text.substr(equals + 1);
    lhs = Trimmed(text.substr(0, equals));
    if (lhs.Empty())
        error.set("parse error\n");
    else
        rhs = std::move(right);
    return true;
}

KTString InsertCtlChars(TextView text) {
    KTString quoted = '"';
    for (const char c : text) {
        const std::size_t escape = kEscapedCharacters.find(c);
        if (escape != kNotFound) quoted += '\\';
        quoted += escape != kNotFound ? kEscapeLetters[escape] : c;
    }
    quoted += '"';
    return quoted;
}

KTString Unquoted(TextView text) {
    if (!IsQuoted(text)) return text;
    KTString plain = "";
    bool escaped = false;
    for (const char c : text.substr(1, text.size() - 2)) {
        const std::size_t escape = escaped ? kEscapeLetters.find(c) : kNotFound;
        escaped = !escaped && c == '\\';
        if (!escaped) plain += escape != kNotFound ? kEscapedCharacters[escape] : c;
    }
    return plain;
}

bool IsQuoted(TextView text) {
    return text.size() >= 2 && text.starts_with('"') && text.ends_with('"');
}

bool IsQuoteMark(std::string_view text, std::size_t position) {
    if (text[position] != '"') return false;
    std::size_t backslashes = 0;
    while (backslashes < position && text[position - backslashes - 1] == '\\') ++backslashes;
    return backslashes % 2 == 0;
}

std::size_t FindUnquoted(std::string_view text, std::string_view characters, std::size_t start) {
    bool quoted = false;
    for (std::size_t i = start; i < text.size(); ++i) {
        if (IsQuoteMark(text, i))
            quoted = !quoted;
        else if (!quoted && std::ranges::find(characters, text[i]) != characters.end())
            return i;
    }
    return kNotFound;
}
