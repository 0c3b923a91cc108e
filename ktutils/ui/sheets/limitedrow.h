#pragma once

#include "common/commands/valuelimits.h"
#include "ui/sheets/properties.h"

/// The row of a plain number, such as a KTPropInt, that takes what statements can assign to it.
template <class Row>
class ktLimitedRow : public Row {
public:
    template <class... Arguments>
    explicit ktLimitedRow(const ktLimits& limits, Arguments... arguments) : Row(arguments...), limits_(limits) {}

    wxString CheckEntry(const wxPropCellValue& value) const override {
        const wxString fault = Row::CheckEntry(value);
        if (!fault.empty() || limits_.Admit(value.GetDouble())) return fault;
        return wxString::Format("The number must be %s.", limits_.Describe().Chars());
    }

private:
    ktLimits limits_;
};
