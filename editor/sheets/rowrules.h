#pragma once

#include <functional>
#include <vector>

class ktPropertyEditor;
class wxPropEditorRow;

/// Locks rows of a sheet while others say that their values do not count. Conditions ask the cells: the variables get
/// their values only when the sheet closes.
class ktRowRules {
public:
    using Row = wxPropEditorRow;
    using Rows = std::vector<Row*>;

    /// A member of the sheet. It follows every edit.
    explicit ktRowRules(ktPropertyEditor& sheet);
    ktRowRules(const ktRowRules&) = delete;
    ktRowRules& operator=(const ktRowRules&) = delete;

    /// Holds from now on.
    void EditableWhen(Rows rows, std::function<bool()> condition);

private:
    struct Rule {
        Rows rows;
        std::function<bool()> condition;
    };

    void Apply(const Rule& rule) const;
    void UpdateReadOnlyRows() const;

    ktPropertyEditor& sheet_;
    std::vector<Rule> rules_;
};

/// What the cell of a check-box row shows, and that of a choice row: the index of its label, from 0.
bool ktIsTicked(const wxPropEditorRow* row);
int ktGetChoice(const wxPropEditorRow* row);
