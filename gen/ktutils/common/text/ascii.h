#pragma once

// Character classes that do not depend on the locale and are safe for bytes from 0x80 up.

#include <string_view>

constexpr bool IsAsciiDigit(char c) {
    return c >= '0' && c <= '9';
}
constexpr bool IsAsciiUpper(char c) {
    return c >= 'A' && c <= 'Z';
}
constexpr bool IsAsciiLower(char c) {
    return c >= 'a' && c <= 'z';
}
constexpr bool IsAsciiLetter(char c) {
    return IsAsciiUpper(c) || IsAsciiLower(c);
}
/// Blank, tab, line feed, vertical tab, form feed or carriage return.
constexpr bool IsAsciiSpace(char c) {
    return c == ' ' || (c >= '\t' && c <= '\r');
}
/// What counts as a letter in names: an ASCII letter or a byte of any character beyond ASCII.
constexpr bool IsNameLetter(char c) {
    return IsAsciiLetter(c) || static_cast<unsigned char>(c) >= 0x80;
}
constexpr char ToAsciiUpper(char c) {
    return IsAsciiLower(c) ? static_cast<char>(c - 'a' + 'A') : c;
}
constexpr char ToAsciiLower(char c) {
    return IsAsciiUpper(c) ? static_cast<char>(c - 'A' + 'a') : c;
}

constexpr std::string_view WithoutLeadingSpace(std::string_view text) {
    while (!text.empty() && IsAsciiSpace(text.front())) text.remove_prefix(1);
    return text;
}
