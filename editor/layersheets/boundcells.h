#pragma once

// A row and its variable meet when the sheet closes. These let them meet earlier, for rows that follow each other.

#include "ui/grid/propertygrid.h"
#include "ui/sheets/properties.h"
#include "ui/sheets/propertysheet.h"

inline KTProperty& ktPropertyOf(ktPropertyEditor& sheet, const wxPropEditorRow* row) {
    return *sheet.GetPanel().GetProperty(sheet.GetPanel().GetRowIndex(row));
}

/// From the cell to the variable.
inline void ktStoreCell(ktPropertyEditor& sheet, const wxPropEditorRow* row) {
    ktPropertyOf(sheet, row).CellToProperty(*row->GetValue());
}

/// From the variable to the cell.
inline void ktRenewCell(ktPropertyEditor& sheet, wxPropEditorRow* row) {
    sheet.GetPanel().GetGrid().SetRowValue(row, ktPropertyOf(sheet, row).PropertyToCell());
}

/// A null row is skipped.
inline void ktEnableRow(ktPropertyEditor& sheet, wxPropEditorRow* row, bool editable) {
    sheet.GetPanel().GetGrid().SetReadOnly(row, !editable);
}
