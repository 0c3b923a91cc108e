/*
 * Checks the number typed for ports or contacts, first by the rules of any whole number and then
 * against the range from 0 to VqElement::kMaxTerminals.
 */
#include "circuit/sheets/countrow.h"

#include "circuit/elements/vqelement.h"
#include "ui/toolkit/wxtext.h"

VqTerminalCountRow::VqTerminalCountRow(const char* name, const char* help, ktParameter<int>& count,
                                       ktNameSpace* nameSpace)
    : KTPropParamInt(name, help, "", false, &count, nameSpace), nameSpace_(nameSpace) {}

wxString VqTerminalCountRow::CheckEntry(const wxPropCellValue& value) const {
    if (const wxString fault = KTPropParamInt::CheckEntry(value); !fault.empty()) return fault;

    // As a real number, so that a huge one is seen as what it is.
    ktParameter<double> count;
    // Keeps what stands before " = ": "2*n = 4" is evaluated as "2*n". Without that sign find
    // gives npos and the whole text is taken.
    count.SetValueOrExpression(nameSpace_, FromWx(value.GetString().substr(0, value.GetString().find(" = "))));
    if (const KTString fault = count.GetFault(); !fault.Empty()) return ToWx(fault).Trim();
    if (count >= 0 && count <= VqElement::kMaxTerminals) return {};
    return wxString::Format("The number must lie between 0 and %d.", VqElement::kMaxTerminals);
}
