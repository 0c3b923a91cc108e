#pragma once

#include <vector>

#include "common/text/ktstring.h"

class KTObject;

/// One argument of a call, trimmed and unquoted. An int cuts the fraction off a real number. A conversion of a text
/// that is more or less than one number records a parse error and gives 0.
class KTCommandArg {
public:
    KTCommandArg() = default;
    explicit KTCommandArg(KTString text) : text_(std::move(text)) {}

    int to_int() const;
    bool to_bool() const { return to_int() != 0; }
    float to_float() const;
    double to_double() const;
    const char* to_charp() const { return text_.Chars(); }
    const KTString& Text() const { return text_; }

    operator int() const { return to_int(); }
    operator bool() const { return to_bool(); }
    operator float() const { return to_float(); }
    operator double() const { return to_double(); }
    operator const char*() const { return to_charp(); }
    operator const KTString&() const { return text_; }

private:
    KTString text_;
};

/// The arguments of a call of a published function, counted from 1.
class KTCommandArgList {
public:
    /// Splits at every comma outside double quotes.
    explicit KTCommandArgList(TextView text, KTObject* owner = nullptr, void* data = nullptr);

    int nargs() const { return static_cast<int>(args_.size()); }
    /// Beyond nargs() it records "insufficient arguments" and gives the text "0".
    const KTCommandArg& operator[](int i) const;

    /// The object whose member the function is.
    template <class T>
    T& Owner() const {
        return static_cast<T&>(*owner);
    }

    KTObject* owner;
    /// The publisher's data word.
    void* data;

private:
    std::vector<KTCommandArg> args_;
};
