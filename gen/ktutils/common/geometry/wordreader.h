#pragma once

#include <algorithm>
#include <string_view>

#include "common/text/ascii.h"
#include "common/text/numbertext.h"

/// Reads the words and numbers of a weight function's definition or table, between which stands white space.
class WordReader {
public:
    explicit WordReader(std::string_view text) : rest_(text) {}

    /// Empty at the end of the text.
    std::string_view ReadWord() {
        SkipSpace();
        return Take(std::ranges::find_if(rest_, IsAsciiSpace) - rest_.begin());
    }

    /// A word, or what stands between double quotes.
    std::string_view ReadName() {
        SkipSpace();
        if (!rest_.starts_with('"')) return ReadWord();
        Take(1);
        const std::string_view name = Take(rest_.find('"'));
        Take(1);
        return name;
    }

    /// False, with nothing taken, when no number comes next.
    bool ReadNumber(double& value) {
        SkipSpace();
        const auto number = ScanDecimal(rest_);
        if (!number) return false;
        value = number->value;
        Take(number->length);
        return true;
    }

    /// Goes on behind the next c, or to the end.
    void SkipPast(char c) {
        Take(rest_.find(c));
        Take(1);
    }

private:
    void SkipSpace() { Take(std::ranges::find_if_not(rest_, IsAsciiSpace) - rest_.begin()); }

    std::string_view Take(std::size_t most) {
        const std::string_view taken = rest_.substr(0, most);
        rest_.remove_prefix(taken.size());
        return taken;
    }

    std::string_view rest_;
};
