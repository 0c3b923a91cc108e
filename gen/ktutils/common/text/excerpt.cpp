/*
 * Shortens a text over 400 bytes to a prefix followed by "...".
 */
#include "common/text/excerpt.h"

#include "common/text/utf8.h"

KTString Excerpt(TextView text) {
    constexpr std::size_t kLongest = 400;
    if (text.size() <= kLongest) return text;
    return KTString(Utf8Prefix(text, kLongest)) + "...";
}
