/*
 * Keeps rows read-only while their condition fails. Each rule is applied when it is added, and all
 * of them again after every change that the sheet reports.
 */
#include "editor/sheets/rowrules.h"

#include "ui/grid/propertygrid.h"
#include "ui/sheets/propertysheet.h"

ktRowRules::ktRowRules(ktPropertyEditor& sheet) : sheet_(sheet) {
    // The handler captures this, so the rules must stay at one address and last as long as the
    // sheet sends events.
    sheet.Bind(wxEVT_PROPEDITOR_CHANGED, [this](wxPropEditorEvent& event) {
        event.Skip();
        UpdateReadOnlyRows();
    });
}

void ktRowRules::EditableWhen(Rows rows, std::function<bool()> condition) {
    Apply(rules_.emplace_back(std::move(rows), std::move(condition)));
}

void ktRowRules::Apply(const Rule& rule) const {
    wxPropEditor& grid = sheet_.GetPanel().GetGrid();
    const bool locked = !rule.condition();
    for (Row* row : rule.rows) grid.SetReadOnly(row, locked);
}

void ktRowRules::UpdateReadOnlyRows() const {
    for (const Rule& rule : rules_) Apply(rule);
}

bool ktIsTicked(const wxPropEditorRow* row) {
    return row->GetValue()->GetBool();
}

int ktGetChoice(const wxPropEditorRow* row) {
    return static_cast<int>(row->GetValue()->GetIndex());
}
