#pragma once

#include <string_view>

class wxListBox;

/// Puts printed pieces of text together as the lines of a list box, of which it keeps the last few hundred.
class ktMessageLines {
public:
    /// A piece without a final line feed is continued by the next.
    void Print(wxListBox& list, std::string_view piece);

private:
    bool atLineStart_ = true;
};
