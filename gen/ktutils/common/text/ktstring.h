#pragma once

#include <compare>
#include <concepts>
#include <cstdarg>
#include <iosfwd>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

class KTRegex;
class KTString;
class wxString;

/// Parameter type for "any text": a string view that also takes a null C string, as the empty text.
class TextView : public std::string_view {
public:
    constexpr TextView() : std::string_view("") {}
    constexpr TextView(const char* text) : std::string_view(text ? text : "") {}
    constexpr TextView(std::string_view text) : std::string_view(text) {}
    TextView(const std::string& text) : std::string_view(text) {}
    TextView(const KTString& text);
};

/// A piece of a KTString; valid only while that string is neither changed nor destroyed.
class KTSubString : public std::string_view {
public:
    constexpr KTSubString() : std::string_view("") {}
    constexpr explicit KTSubString(std::string_view piece) : std::string_view(piece) {}

    int Length() const { return static_cast<int>(size()); }
    bool Empty() const { return empty(); }
};

template <class T>
concept AnyText = std::convertible_to<const T&, TextView>;

/// A `char` itself, not a number that would convert to one.
template <class T>
concept Character = std::same_as<T, char>;

/// What KTString searches for: a character, any text or a regular expression. Only for use as a parameter.
class TextPattern {
public:
    TextPattern(Character auto c) : character_(c), text_(&character_, 1) {}
    template <AnyText T>
    TextPattern(const T& text) : text_(TextView(text)) {}
    TextPattern(const KTRegex& regex) : regex_(&regex) {}
    TextPattern(const TextPattern&) = delete;

    std::string_view Text() const { return text_; }
    /// Null unless the pattern is a regular expression.
    const KTRegex* Regex() const { return regex_; }

private:
    char character_ = 0;
    std::string_view text_;
    const KTRegex* regex_ = nullptr;
};

/// The system's string: UTF-8 bytes. Positions count bytes from 0; letters and cases are those of ASCII.
///
/// A search "from start" finds the first occurrence at or after a start >= 0, and for a start < 0 the last one that
/// ends at or before Length() + start. An empty pattern is never found. A null C string is the empty text.
class KTString {
public:
    enum CaseCompare { exact = 0, ignoreCase = 1 };
    enum StripType { leading = 1, trailing = 2, both = 3 };

    constexpr KTString() = default;
    KTString(const char* text) : KTString(TextView(text)) {}
    /// The first n characters; n < 0: up to the NUL.
    KTString(const char* text, int n) : KTString(text && n >= 0 ? TextView(std::string_view(text, n)) : text) {}
    KTString(std::string_view text) : text_(text), defined_(true) {}
    KTString(std::string text) : text_(std::move(text)), defined_(true) {}
    KTString(Character auto c) : text_(1, c), defined_(true) {}
    KTString Copy() const { return *this; }

    // Access

    int Length() const { return static_cast<int>(text_.size()); }
    bool Empty() const { return text_.empty(); }
    /// True for a string that was never given a value, not even an empty one.
    bool IsNull() const { return !defined_; }
    bool IsDefined() const { return defined_; }
    const char* Chars() const { return text_.c_str(); }
    const char* GetData() const { return text_.c_str(); }
    std::string_view View() const { return text_; }
    const std::string& Str() const { return text_; }
    operator const char*() const { return text_.c_str(); }
    operator std::string_view() const { return text_; }
    operator wxString() const;
    /// `if (text)` would always be true: ask Empty() or IsNull().
    explicit operator bool() const = delete;

    /// An index outside the string is reported on the standard error stream and gives the character 0.
    char Elem(std::integral auto i) const { return Holds(i) ? text_[i] : InvalidIndex(); }
    char operator[](std::integral auto i) const { return Elem(i); }
    char& operator[](std::integral auto i) { return Holds(i) ? text_[i] : InvalidIndex(); }
    char operator()(int i) const { return Elem(i); }
    char& operator()(int i) { return (*this)[i]; }
    char Firstchar() const { return Elem(0); }
    char Lastchar() const { return Elem(Length() - 1); }

    int Allocation() const { return static_cast<int>(text_.capacity()); }
    /// Checks that the terminating NUL is in its place and reports when it is not.
    int OK() const;
    void Error(const char* message) const;

    // Changing in place

    /// Sets the length; new characters are NULs.
    void Alloc(int n);
    KTString& operator+=(TextView text) { return Append(text); }
    KTString& operator+=(char c) { return Append(c); }
    KTString& Append(TextView text) {
        Edit().append(text);
        return *this;
    }
    KTString& Append(char c) {
        Edit().push_back(c);
        return *this;
    }
    KTString& Append(char c, int n);
    KTString& Prepend(TextView text) { return Insert(0, text); }
    KTString& Prepend(char c, int n = 1);
    KTString& Insert(int pos, TextView text);
    /// Overwrites from pos with the first n characters of the text; the length never changes.
    KTString& Replace(int pos, int n, TextView text);
    /// Does nothing unless all n characters exist.
    KTString& Del(int pos, int n);
    KTString& Del(const TextPattern& pattern, int start = 0);
    KTString& Del(Character auto c, int start = 0) { return Del(TextPattern(c), start); }
    KTString& Remove(int pos, int n) { return Del(pos, n); }
    KTString& Remove(int pos) { return Del(pos, pos < 0 ? 0 : Length() - pos); }
    KTString& RemoveLast() { return Remove(Length() - 1); }
    /// Replaces every occurrence, left to right, and returns their number.
    int GSub(const TextPattern& pattern, TextView replacement);
    void Upcase();
    void Downcase();
    void UpperCase() { Upcase(); }
    void LowerCase() { Downcase(); }
    void Reverse();
    void Capitalize();
    /// The arguments may point into this string.
    void sprintf(const char* format, ...) __attribute__((format(printf, 2, 3)));

    // Searching and testing; positions are -1 for "not found"

    int Index(const TextPattern& pattern, int start = 0) const;
    /// Forwards only; an empty pattern is found at start.
    int Index(TextView pattern, int start, CaseCompare mode) const;
    /// Index within the first len characters.
    int Search(int start, int len, char c) const;
    int Search(int start, int len, const char* pattern, int patternLength = -1) const;
    int First(const TextPattern& pattern) const;
    int Last(const TextPattern& pattern) const { return Index(pattern, -1); }
    bool Contains(const TextPattern& pattern) const { return Index(pattern) >= 0; }
    bool Contains(TextView pattern, CaseCompare mode) const { return Index(pattern, 0, mode) >= 0; }
    /// The pattern begins at p or, for p < 0, ends at Length() + p.
    bool Contains(const TextPattern& pattern, int p) const;
    /// The pattern is all from p on or, for p < 0, all up to and including Length() + p.
    bool Matches(const TextPattern& pattern, int p = 0) const;
    /// Counts overlapping occurrences too.
    int Freq(const TextPattern& pattern) const;
    bool IsAscii() const;
    /// Nothing but letters; true for the empty string.
    bool IsWord() const;
    /// Nothing but digits; true for the empty string.
    bool IsNumber() const;
    /// Negative, zero or positive; bytes compare as unsigned.
    int CompareTo(TextView other, CaseCompare mode = exact) const;

    // Pieces: empty when the range is invalid or the pattern is not found

    KTSubString At(int first, int len) const;
    KTSubString operator()(int first, int len) const { return At(first, len); }
    KTSubString Before(int p) const;
    KTSubString Through(int p) const;
    KTSubString After(int p) const;
    KTSubString From(int p) const;
    KTSubString At(const TextPattern& pattern, int start = 0) const;
    KTSubString Before(const TextPattern& pattern, int start = 0) const;
    KTSubString Through(const TextPattern& pattern, int start = 0) const;
    KTSubString After(const TextPattern& pattern, int start = 0) const;
    KTSubString From(const TextPattern& pattern, int start = 0) const;
    KTSubString At(Character auto c, int start = 0) const { return At(TextPattern(c), start); }
    KTSubString Before(Character auto c, int start = 0) const { return Before(TextPattern(c), start); }
    KTSubString Through(Character auto c, int start = 0) const { return Through(TextPattern(c), start); }
    KTSubString After(Character auto c, int start = 0) const { return After(TextPattern(c), start); }
    KTSubString From(Character auto c, int start = 0) const { return From(TextPattern(c), start); }
    KTSubString Strip(StripType ends = trailing, char c = ' ') const;
    /// A copy of the characters first to last, both included.
    KTString SubString(int first, int last) const;

    template <AnyText T>
    bool operator==(const T& other) const {
        return View() == std::string_view(TextView(other));
    }
    template <AnyText T>
    std::strong_ordering operator<=>(const T& other) const {
        return View() <=> std::string_view(TextView(other));
    }
    bool operator==(const KTString& other) const { return text_ == other.text_; }
    std::strong_ordering operator<=>(const KTString& other) const { return text_ <=> other.text_; }
    // Without these, std::ranges::sort and std::less<> compare the addresses that a text converts to.
    bool operator<(const KTString& other) const { return text_ < other.text_; }
    bool operator>(const KTString& other) const { return text_ > other.text_; }
    bool operator<=(const KTString& other) const { return text_ <= other.text_; }
    bool operator>=(const KTString& other) const { return text_ >= other.text_; }

protected:
    // The primitives for derived classes; a length of -1 is that of the C string

    /// Contains(pattern, start), or with `exact` Matches, in the first len characters: the pattern's length or -1.
    int Match(int start, int len, int exact, const char* pattern, int patternLength = -1) const;
    KTSubString _substr(int first, int len) const { return At(first, len); }
    int _gsub(const char* pattern, int patternLength, const char* replacement, int replacementLength);
    int _gsub(const KTRegex& pattern, const char* replacement, int replacementLength);

private:
    bool Holds(std::integral auto i) const { return static_cast<std::size_t>(i) < text_.size(); }
    [[gnu::cold]] char& InvalidIndex() const;
    std::string& Edit() {
        defined_ = true;
        return text_;
    }

    std::string text_;
    bool defined_ = false;
};

inline TextView::TextView(const KTString& text) : std::string_view(text.View()) {}

template <>
struct std::hash<KTString> {
    std::size_t operator()(const KTString& text) const { return std::hash<std::string_view>()(text.View()); }
};

template <class T>
concept KTText = std::same_as<std::remove_cvref_t<T>, KTString> || std::same_as<std::remove_cvref_t<T>, KTSubString>;

/// Joins a KTString or KTSubString with any text or character, on either side. A chain reuses its first temporary.
template <class Left, class Right>
requires(KTText<Left> && (AnyText<Right> || Character<Right>)) ||
    (KTText<Right> && (AnyText<std::remove_cvref_t<Left>> || Character<std::remove_cvref_t<Left>>)) KTString operator+(
        Left&& left, const Right& right) {
    KTString sum(std::forward<Left>(left));
    sum += right;
    return sum;
}

std::ostream& operator<<(std::ostream& stream, const KTString& text);

/// printf into a new string of any length.
KTString ktFormat(const char* format, ...) __attribute__((format(printf, 1, 2)));
KTString ktFormatV(const char* format, va_list arguments) __attribute__((format(printf, 1, 0)));

/// Compares ignoring case: negative, zero or positive.
int FCompare(TextView a, TextView b);
inline bool EqualsIgnoringCase(TextView a, TextView b) {
    return a.size() == b.size() && FCompare(a, b) == 0;
}

KTString Reverse(KTString text);
KTString Upcase(KTString text);
KTString Downcase(KTString text);
KTString Capitalize(KTString text);
KTString KT_Replicate(char c, int n);
KTString KT_Replicate(TextView text, int n);

/// The text without blanks, tabs, CR and LF at both ends.
std::string_view Trimmed(TextView text);
/// Removes "//" comments up to their line feed, then all line feeds.
void RemoveComments(KTString& text);

/// A copy for code that writes into a C string; null for null.
std::unique_ptr<char[]> strdupnew(const char* text);
inline void strdupnew(std::unique_ptr<char[]>& target, const char* text) {
    target = strdupnew(text);
}

extern const KTString KT_nilString;

// Unit texts: "µ", "°", "µm" and "°C"
extern const KTString ktMuString;
extern const KTString ktDegreesString;
extern const KTString ktMicronsString;
extern const KTString ktDegreesCString;
