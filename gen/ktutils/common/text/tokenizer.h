#pragma once

#include "common/containers/list.h"
#include "common/text/ktstring.h"

/// The tokens of a text, split at any of the delimiter characters; there are no empty ones.
class KTStringTokenizer : public List<KTString> {
public:
    /// With returnDelimiters each delimiter is a token too.
    explicit KTStringTokenizer(TextView text, TextView delimiters = " \t\r\n", bool returnDelimiters = false);

    bool HasMoreTokens() const { return next_ <= size(); }
    /// Empty when none is left.
    KTString GetNextToken() { return HasMoreTokens() ? (*this)[next_++] : KTString(""); }

private:
    int next_ = 1;
};
