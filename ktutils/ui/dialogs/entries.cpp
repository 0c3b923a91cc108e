/*
 * Converts between typed text and numbers for entry fields.
 */
#include "ui/dialogs/entries.h"

#include "common/text/numbertext.h"
#include "ui/toolkit/wxtext.h"

std::optional<double> ktReadNumberEntry(const wxString& entry) {
    const std::string text = FromWx(entry.Strip(wxString::both));
    const auto number = ScanDecimal(text);
    // The number must use up the whole text: "12" is read, "12x" gives nothing.
    if (!number || number->length != text.size()) return std::nullopt;
    return number->value;
}

wxString ktWriteNumberEntry(double number, const wxString& format) {
    return ktFormat(format.empty() ? "%g" : FromWx(format).c_str(), number);
}
