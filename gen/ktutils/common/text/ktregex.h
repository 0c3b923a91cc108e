#pragma once

#include <memory>

struct re_pattern_buffer;

/// A compiled regular expression in Emacs syntax: \( \) group, \| separates alternatives. A faulty pattern is reported
/// on the standard error stream and matches nothing.
class KTRegex {
public:
    /// `fast` builds a table that speeds up searches; `translate` maps all 256 bytes before they are compared. The
    /// engine sizes its buffer itself.
    explicit KTRegex(const char* pattern, int fast = 0, int bufferSize = 40, const char* translate = nullptr);

    /// The length of the match that begins at p, -1 for none. For p < 0: at 0, within the first len + p characters.
    int Match(const char* text, int len, int p = 0) const;
    /// The position of the first match from start on, -1 for none. For start < 0: backwards from len + start.
    int Search(const char* text, int len, int& matchLength, int start = 0) const;

private:
    struct Release {
        void operator()(re_pattern_buffer* compiled) const;
    };
    std::unique_ptr<re_pattern_buffer, Release> compiled_;
};

extern const KTRegex KTRegexWhite;
extern const KTRegex KTRegexInt;
extern const KTRegex KTRegexDouble;
extern const KTRegex KTRegexAlpha;
extern const KTRegex KTRegexLowercase;
extern const KTRegex KTRegexUppercase;
extern const KTRegex KTRegexAlphanum;
extern const KTRegex KTRegexIdentifier;
