#include "ui/toolkit/wxtext.h"

#include "common/text/ktstring.h"

wxString ToWx(std::string_view utf8) {
    return wxString::FromUTF8(utf8.data(), utf8.size());
}

std::string FromWx(const wxString& text) {
    return text.utf8_string();
}

KTString::operator wxString() const {
    return ToWx(text_);
}
