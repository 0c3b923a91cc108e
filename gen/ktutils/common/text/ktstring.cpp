/*
 * Implements a byte string on top of std::string, with formatting, comparing and trimming
 * functions around it. Pattern searches go through Find, which hands literals to FindLiteral and
 * regular expressions to KTRegex and returns both results as an Occurrence. The methods that cut
 * out or delete a piece turn that into positions and leave the range check to At, From and Del.
 * Pieces are views into the string, whereas formatting and replacing build a new text first and
 * assign it last.
 */
#include "common/text/ktstring.h"

#include "common/text/ascii.h"
#include "common/text/ktregex.h"
#include "common/text/textfault.h"

#include <algorithm>
#include <cstdio>
#include <optional>
#include <ostream>

// Being constant-initialized, it exists before any dynamic initializer runs, so other static
// objects may use it. It was never given a value, so IsNull() is true.
constinit const KTString KT_nilString;

namespace {

constexpr std::size_t npos = std::string_view::npos;

// The default means "not found". Its End() is then -1 + 0 = -1, which Before and From refuse like
// any other invalid position, so callers need no test of their own.
struct Occurrence {
    int position = -1;
    int length = 0;

    explicit operator bool() const { return position >= 0; }
    int End() const { return position + length; }
};

int LengthOf(std::string_view text) {
    return static_cast<int>(text.size());
}

// For a negative start the text is cut behind the last byte allowed and searched from its end:
// "abc" in "abcabc" is found at 3 for start -1, but at 0 for start -2, where only "abcab" is left.
// The first test also keeps the cut length from going negative, which as an unsigned count would
// mean the whole text.
Occurrence FindLiteral(std::string_view text, std::string_view pattern, int start) {
    if (pattern.empty() || start < -LengthOf(text)) return {};
    const std::size_t position =
        start >= 0 ? text.find(pattern, start) : text.substr(0, LengthOf(text) + start + 1).rfind(pattern);
    if (position == npos) return {};
    return {static_cast<int>(position), LengthOf(pattern)};
}

Occurrence Find(std::string_view text, const TextPattern& pattern, int start) {
    if (!pattern.Regex()) return FindLiteral(text, pattern.Text(), start);
    Occurrence found;
    found.position = pattern.Regex()->Search(text.data(), LengthOf(text), found.length, start);
    return found;
}

/// The text from p on or, for p < 0, up to and including length + p. Nothing when p lies outside.
std::optional<std::string_view> AnchoredAt(std::string_view text, int p) {
    // One step below -length is still valid and gives the empty front: for "abcd", p = -2 gives
    // "abc" and p = -5 gives "".
    if (p > LengthOf(text) || p < -LengthOf(text) - 1) return std::nullopt;
    return p >= 0 ? text.substr(p) : text.substr(0, LengthOf(text) + p + 1);
}

bool SameLetter(char a, char b) {
    return ToAsciiUpper(a) == ToAsciiUpper(b);
}

}  // namespace

void ReportTextFault(const char* context, const char* message) {
    std::fprintf(stderr, "%s: %s\n", context, message);
}

void KTString::Error(const char* message) const {
    ReportTextFault("KTString", message);
}

// Callers may write through the reference, so the character is set to 0 again on each call, and
// each thread has its own.
char& KTString::InvalidIndex() const {
    Error("invalid index");
    thread_local char standIn;
    standIn = 0;
    return standIn;
}

int KTString::OK() const {
    if (Chars()[Length()] != 0) Error("invariant failure");
    return 1;
}

// A refused length leaves the string as it was, and undefined if it was undefined.
void KTString::Alloc(int n) {
    constexpr int kMaxLength = 1'073'741'808;
    if (n < 0 || n > kMaxLength)
        Error("Requested length out of range");
    else
        Edit().resize(n);
}

KTString& KTString::Append(char c, int n) {
    // A negative count would turn into a huge unsigned one, so it is taken as 0.
    Edit().append(std::max(n, 0), c);
    return *this;
}

KTString& KTString::Prepend(char c, int n) {
    Edit().insert(0, std::max(n, 0), c);
    return *this;
}

KTString& KTString::Insert(int pos, TextView text) {
    Edit().insert(std::clamp(pos, 0, Length()), text);
    return *this;
}

KTString& KTString::Replace(int pos, int n, TextView text) {
    if (!Holds(pos)) return *this;
    // The smallest limit wins: "wxyz" with n = 5 at position 3 of "abcde" writes min(5, 2, 4) = 2
    // characters, giving "abcwx". A string that holds pos has been defined already, so Edit() is
    // not needed.
    const int count = std::min({n, Length() - pos, LengthOf(text)});
    if (count > 0) text_.replace(pos, count, text.data(), count);
    return *this;
}

KTString& KTString::Del(int pos, int n) {
    // Comparing n with the room left, instead of adding pos and n, cannot overflow; a pos behind
    // the end leaves no room and fails as well.
    if (pos >= 0 && n > 0 && n <= Length() - pos) text_.erase(pos, n);
    return *this;
}

KTString& KTString::Del(const TextPattern& pattern, int start) {
    const Occurrence found = Find(text_, pattern, start);
    return Del(found.position, found.length);
}

// The search goes on behind each hit in the unchanged text, so replacements are never searched
// themselves: "a" by "aa" turns "banana" into "baanaanaa" and returns 3. A match of length 0 ends
// the loop, which could not advance otherwise.
int KTString::GSub(const TextPattern& pattern, TextView replacement) {
    std::string result;
    int count = 0;
    int done = 0;
    for (Occurrence found; (found = Find(text_, pattern, done)).length > 0; done = found.End()) {
        result.append(text_, done, found.position - done).append(replacement);
        ++count;
    }
    if (count > 0) text_ = std::move(result.append(text_, done));
    return count;
}

int KTString::_gsub(const char* pattern, int patternLength, const char* replacement, int replacementLength) {
    return GSub(KTString(pattern, patternLength), KTString(replacement, replacementLength));
}

int KTString::_gsub(const KTRegex& pattern, const char* replacement, int replacementLength) {
    return GSub(pattern, KTString(replacement, replacementLength));
}

void KTString::Upcase() {
    std::ranges::transform(text_, text_.begin(), ToAsciiUpper);
}

void KTString::Downcase() {
    std::ranges::transform(text_, text_.begin(), ToAsciiLower);
}

void KTString::Reverse() {
    std::ranges::reverse(text_);
}

void KTString::Capitalize() {
    bool inWord = false;
    for (char& c : text_) {
        c = inWord ? ToAsciiLower(c) : ToAsciiUpper(c);
        // Digits and apostrophes continue a word but do not begin one: "it's 3rd" becomes "It's
        // 3Rd".
        inWord = IsNameLetter(c) || (inWord && (IsAsciiDigit(c) || c == '\''));
    }
}

void KTString::sprintf(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    *this = ktFormatV(format, arguments);
    va_end(arguments);
}

int KTString::Index(const TextPattern& pattern, int start) const {
    return Find(text_, pattern, start).position;
}

int KTString::Index(TextView pattern, int start, CaseCompare mode) const {
    if (start < 0 || start > Length()) return -1;
    // This must come before the exact search, which never finds an empty pattern.
    if (pattern.empty()) return start;
    if (mode == exact) return Index(pattern, start);
    const auto found = std::ranges::search(View().substr(start), pattern, SameLetter);
    return found.empty() ? -1 : static_cast<int>(found.data() - Chars());
}

int KTString::Search(int start, int len, char c) const {
    return Search(start, len, &c, 1);
}

int KTString::Search(int start, int len, const char* pattern, int patternLength) const {
    if (len <= 0 || !pattern) return -1;
    const auto literal = patternLength < 0 ? std::string_view(pattern) : std::string_view(pattern, patternLength);
    // A negative start counts from the end of the shortened text: in "abcabc" with len 4 and start
    // -1, "abc" is found at 0, within "abca".
    return FindLiteral(View().substr(0, len), literal, start).position;
}

int KTString::First(const TextPattern& pattern) const {
    const int position = Index(pattern);
    // As with strchr, looking for the character NUL gives the position of the terminator when the
    // text holds none: 3 for "abc".
    const bool asksForTerminator = position < 0 && pattern.Text() == std::string_view("", 1);
    return asksForTerminator ? Length() : position;
}

bool KTString::Contains(const TextPattern& pattern, int p) const {
    if (pattern.Regex()) return pattern.Regex()->Match(Chars(), Length(), p) >= 0;
    const auto part = AnchoredAt(text_, p);
    // An empty literal is contained at every valid p, although Index never finds one.
    return part && (p >= 0 ? part->starts_with(pattern.Text()) : part->ends_with(pattern.Text()));
}

bool KTString::Matches(const TextPattern& pattern, int p) const {
    if (pattern.Regex())
        return p <= Length() && pattern.Regex()->Match(Chars(), Length(), p) == (p >= 0 ? Length() - p : -p);
    return AnchoredAt(text_, p) == pattern.Text();
}

int KTString::Match(int start, int len, int exact, const char* pattern, int patternLength) const {
    // Cutting first makes a negative start count from the end of the piece: with len 4 and start
    // -1, "cd" fits "abcdef" and gives 2.
    const KTString front = View().substr(0, std::max(len, 0));
    const KTString literal(pattern, patternLength);
    return (exact ? front.Matches(literal, start) : front.Contains(literal, start)) ? literal.Length() : -1;
}

int KTString::Freq(const TextPattern& pattern) const {
    int count = 0;
    // Going on one byte after the start of a hit, not behind its end, is what counts overlaps:
    // "aa" occurs twice in "aaa".
    for (int position = Index(pattern); position >= 0; position = Index(pattern, position + 1)) ++count;
    return count;
}

bool KTString::IsAscii() const {
    // The view is made from the C string, so it ends at the first NUL; IsWord and IsNumber do the
    // same.
    return std::ranges::all_of(std::string_view(Chars()), [](unsigned char c) { return c < 0x80; });
}

bool KTString::IsWord() const {
    return std::ranges::all_of(std::string_view(Chars()), IsAsciiLetter);
}

bool KTString::IsNumber() const {
    return std::ranges::all_of(std::string_view(Chars()), IsAsciiDigit);
}

int KTString::CompareTo(TextView other, CaseCompare mode) const {
    return mode == ignoreCase ? FCompare(*this, other) : View().compare(other);
}

KTSubString KTString::At(int first, int len) const {
    // The last test also refuses a first behind the end, where substr would throw. First may equal
    // Length() if len is 0.
    if (first < 0 || len < 0 || len > Length() - first) return {};
    return KTSubString(View().substr(first, len));
}

KTSubString KTString::Before(int p) const {
    return At(0, p);
}

KTSubString KTString::Through(int p) const {
    return Holds(p) ? At(0, p + 1) : KTSubString();
}

KTSubString KTString::After(int p) const {
    // After(-1) is the whole string. Testing p before adding 1 keeps the largest int from
    // overflowing.
    return p < Length() ? From(p + 1) : KTSubString();
}

KTSubString KTString::From(int p) const {
    return Holds(p) ? At(p, Length() - p) : KTSubString();
}

KTSubString KTString::At(const TextPattern& pattern, int start) const {
    const Occurrence found = Find(text_, pattern, start);
    return At(found.position, found.length);
}

KTSubString KTString::Before(const TextPattern& pattern, int start) const {
    return Before(Index(pattern, start));
}

KTSubString KTString::Through(const TextPattern& pattern, int start) const {
    return Before(Find(text_, pattern, start).End());
}

KTSubString KTString::After(const TextPattern& pattern, int start) const {
    return From(Find(text_, pattern, start).End());
}

KTSubString KTString::From(const TextPattern& pattern, int start) const {
    return From(Index(pattern, start));
}

KTSubString KTString::Strip(StripType ends, char c) const {
    std::string_view rest = text_;
    while ((ends & leading) && rest.starts_with(c)) rest.remove_prefix(1);
    while ((ends & trailing) && rest.ends_with(c)) rest.remove_suffix(1);
    return KTSubString(rest);
}

KTString KTString::SubString(int first, int last) const {
    // A last before first gives a count of 0 or less, and thus an empty text.
    return Holds(first) && Holds(last) ? At(first, last - first + 1) : KTSubString();
}

std::ostream& operator<<(std::ostream& stream, const KTString& text) {
    return stream << text.View();
}

KTString ktFormat(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    KTString text = ktFormatV(format, arguments);
    va_end(arguments);
    return text;
}

KTString ktFormatV(const char* format, va_list arguments) {
    char shortText[512];
    va_list firstPass;
    // Formatting uses up an argument list, so the first pass works on a copy and leaves the
    // original for a second one.
    va_copy(firstPass, arguments);
    // A formatting error gives a negative length, which is treated as an empty text.
    const int length = std::max(std::vsnprintf(shortText, sizeof shortText, format, firstPass), 0);
    va_end(firstPass);
    // The length excludes the NUL, so 511 characters still fit, while 512 need the second pass.
    if (length < std::ssize(shortText)) return KTString(shortText, length);

    std::string longText(length, '\0');
    std::vsnprintf(longText.data(), longText.size() + 1, format, arguments);
    return longText;
}

int FCompare(TextView a, TextView b) {
    const auto [inA, inB] = std::ranges::mismatch(a, b, SameLetter);
    // When one text is the beginning of the other, the shorter comes first: "ab" against "ABc"
    // gives 2 - 3 = -1.
    if (inA == a.end() || inB == b.end()) return LengthOf(a) - LengthOf(b);
    return static_cast<unsigned char>(ToAsciiUpper(*inA)) - static_cast<unsigned char>(ToAsciiUpper(*inB));
}

KTString Reverse(KTString text) {
    text.Reverse();
    return text;
}

KTString Upcase(KTString text) {
    text.Upcase();
    return text;
}

KTString Downcase(KTString text) {
    text.Downcase();
    return text;
}

KTString Capitalize(KTString text) {
    text.Capitalize();
    return text;
}

KTString KT_Replicate(char c, int n) {
    return std::string(std::max(n, 0), c);
}

KTString KT_Replicate(TextView text, int n) {
    std::string result;
    for (int i = 0; i < n; ++i) result += text;
    return result;
}

std::string_view Trimmed(TextView text) {
    constexpr std::string_view kWhite = " \t\r\n";
    // In an all-white text nothing is found, so min removes everything; below, npos + 1 wraps to 0
    // and keeps the result empty.
    text.remove_prefix(std::min(text.find_first_not_of(kWhite), text.size()));
    return text.substr(0, text.find_last_not_of(kWhite) + 1);
}

void RemoveComments(KTString& text) {
    std::string joined;
    for (std::string_view rest = text; !rest.empty();) {
        const std::string_view line = rest.substr(0, rest.find('\n'));
        joined += line.substr(0, line.find("//"));
        // The last line may lack a line feed, so the step over it is limited to what is left.
        rest.remove_prefix(std::min(line.size() + 1, rest.size()));
    }
    text = std::move(joined);
}

std::unique_ptr<char[]> strdupnew(const char* text) {
    if (!text) return nullptr;
    const std::string_view original = text;
    // The array starts out zeroed, which supplies the terminating NUL that copy does not write.
    auto copy = std::make_unique<char[]>(original.size() + 1);
    original.copy(copy.get(), original.size());
    return copy;
}
