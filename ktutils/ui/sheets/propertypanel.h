#pragma once

#include <wx/panel.h>

#include <memory>
#include <unordered_map>
#include <vector>

#include "common/objects/weakeventsource.h"
#include "ui/grid/gridevent.h"
#include "ui/sheets/propertyrows.h"

class ktHelpLine;
class wxPropEditor;

/// A property grid whose rows are bound to variables, above a line that explains the selected row or names a wrong
/// entry. Indices count the bound rows from 1; headers and spacers have none.
class PropertyEditorPnl : public wxPanel, public ktPropertyRows {
public:
    static constexpr int kAutomaticWidth = -1;

    PropertyEditorPnl();
    PropertyEditorPnl(wxWindow* parent, int x, int y, bool unitsColumn);
    ~PropertyEditorPnl() override;
    /// The new grid has the default header.
    void Create(wxWindow* parent, int x, int y, bool unitsColumn);
    bool IsCreated() const { return grid_; }

    /// "Parameter", "Value" and "Units".
    void AddHeader();
    void AddHeader(const wxString& name, const wxString& value, const wxString& units);
    /// Removes the header too.
    void Clear();

    /// Fills the rows and fits the columns and the panel to them. readOnly locks every row.
    void Execute(bool readOnly = false);
    /// From the variables to the cells.
    virtual void SetData();
    /// From the cells to the variables.
    void GetData();
    /// Ends an open edit, keeping what was typed. False when that is wrong: the cell then has the focus.
    bool CloseCell();

    /// A variable was changed.
    bool getDirty() const { return dirty_; }
    /// Also raises the change events of the event source.
    void setDirty(bool dirty);
    /// Null when none was set or it was deleted.
    ktEventSource* getEventSource() const { return eventSource_.get(); }
    /// From now on an edit that changes a value reaches its variable at once and is announced on the source.
    void setEventSource(ktEventSource* source);

    int GetNumRows() const { return static_cast<int>(bindings_.size()); }
    int GetNoOfProperties() const { return GetNumRows(); }
    Row* GetRow(int index) const { return BindingAt(index).row; }
    KTProperty* GetProperty(int index) const { return BindingAt(index).property.get(); }
    /// -1 for a row that is not bound.
    int GetRowIndex(const Row* row) const;

    void SetSelection(int index) { SetSelection(GetRow(index)); }
    void SetSelection(Row* row);
    Row* GetSelection() const;
    void UnsetSelection();
    bool GetSelectionName(wxString& name) const;

    /// These act on the first row of that name, if there is one.
    void SetPropReadOnly(const char* name, bool readOnly);
    void GreyProp(const char* name, bool grey) { SetPropReadOnly(name, grey); }
    void GreyAll(bool grey);

    // In pixels or kAutomaticWidth; for the next Execute.
    void SetNameColumnWidth(int width) { requestedWidths_.name = width; }
    void SetValueColumnWidth(int width) { requestedWidths_.value = width; }
    void SetUnitsColumnWidth(int width) { requestedWidths_.units = width; }
    bool SetPropEditorFont(const wxFont& font);
    wxFont GetPropEditorFont() const;

    /// For changing a row's texts or value so that the change is shown.
    wxPropEditor& GetGrid() const { return *grid_; }
    /// What the line below the grid says.
    wxString GetHelpLineText() const;

protected:
    /// The variable of the first row of that name; null without one.
    const void* FindPropertyInList(const char* name) const;
    bool GetPropListIdx(const char* name, int& index) const;
    void SetPropReadOnly(int index, bool readOnly);
    wxSize DoGetBestSize() const override;

private:
    friend class ktPropertyRows;
    friend class ktPropertyEditor;

    struct Binding {
        std::unique_ptr<KTProperty> property;
        Row* row;
    };

    struct Widths {
        int name = kAutomaticWidth;
        int value = kAutomaticWidth;
        int units = kAutomaticWidth;
    };

    PropertyEditorPnl& GetPanelForRows() override { return *this; }
    Row* BindProperty(std::unique_ptr<KTProperty> property);
    const Binding& BindingAt(int index) const;
    KTProperty* FindProperty(const Row* row) const;
    void FitColumns();
    void ShareOutWidth();
    void LayOutChildren();
    void RestoreDisplayValue();
    void OnGridStatus();
    void OnShowEditor(wxPropEditorEvent& event);
    void OnStartEdit(wxPropEditorEvent& event);
    void OnEndEdit(wxPropEditorEvent& event);

    wxPropEditor* grid_ = nullptr;
    ktHelpLine* helpLine_ = nullptr;
    std::vector<Binding> bindings_;
    std::unordered_map<const Row*, int> indexOfRow_;
    Widths requestedWidths_;
    Widths widths_;
    /// The row that holds its text for editing in place of its display value, if any.
    Row* reformattedRow_ = nullptr;
    int changesBeforeEdit_ = 0;
    bool dirty_ = false;
    ktWeakEventSource eventSource_;
};
