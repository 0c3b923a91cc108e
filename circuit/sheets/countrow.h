#pragma once

#include "ui/sheets/properties.h"

/// The row of a number of ports or contacts. Its cell refuses what no element can have.
class VqTerminalCountRow : public KTPropParamInt {
public:
    VqTerminalCountRow(const char* name, const char* help, ktParameter<int>& count, ktNameSpace* nameSpace);

    wxString CheckEntry(const wxPropCellValue& value) const override;

private:
    ktNameSpace* nameSpace_;
};
