#pragma once

// Trimming, padding and splitting the lines of files.

#include "common/text/ktstring.h"

#include <memory>

/// Removes leading blanks and control characters, unless the text is nothing else.
void RemoveLeadSpace(char* text);
/// Removes trailing blanks and trailing c.
void minimisestring(char* text, char c);
/// Removes blanks, tabs, CR and LF at both ends.
void minimisestring(KTString& text);
/// Cuts the text to `width` characters or pads it with c, which also replaces its trailing blanks. The buffer must hold
/// width + 1 bytes.
void maximisestring(char* text, char c, int width);

/// Splits "name(args)" into two buffers of `size` bytes, either of which may be null. Returns the position behind the
/// closing parenthesis (the length when there are none); 0 when they do not balance or a blank stands outside them.
int parsefunc(const char* text, char* name, char* args, int size);

/// One piece of a split text, and the chain of those after it.
struct StringTok {
    ~StringTok();

    KTString str;
    std::unique_ptr<StringTok> next;
};

/// Splits the text into one field for each "%" of the pattern; the characters after a "%" are those that end its field,
/// except inside quotes and brackets. The first node holds the leading blanks; `count` is the number of the others.
std::unique_ptr<StringTok> sliceup(TextView text, TextView pattern, int& count);
