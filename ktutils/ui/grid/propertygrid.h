#pragma once

#include <wx/control.h>
#include <wx/scrolwin.h>

#include <array>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "ui/grid/gridevent.h"
#include "ui/grid/gridrow.h"

class wxPropCellDataTypeHandler;
class wxPropEditorEvtHandler;
struct ktGridColours;

/// Window style: column borders can be dragged within a header row.
constexpr long wxPROPEDITOR_RESIZE_COLUMNS = 1;
/// Window style: SetSelection starts an edit.
constexpr long wxPROPEDITOR_EDIT_ON_SELECT = 2;

/// The property grid: a tree of rows, each with a name, a value that is edited in place and perhaps an extra text.
///
/// The grid owns its rows, which live until Clear. Operations on a null row do nothing or give an empty result.
class wxPropEditor : public wxScrolled<wxControl> {
public:
    using Row = wxPropEditorRow;
    using HandlerCreator = std::unique_ptr<wxPropCellDataTypeHandler> (*)();
    /// Says what is wrong with the value that the user has entered for a row; empty when nothing is.
    using EntryCheck = std::function<wxString(Row*, const wxPropCellValue&)>;
    static constexpr int kFitToContent = -1;

    wxPropEditor();
    explicit wxPropEditor(wxWindow* parent, int id = wxID_ANY, const wxPoint& pos = wxDefaultPosition,
                          const wxSize& size = wxDefaultSize, long style = 0);
    ~wxPropEditor() override;
    bool Create(wxWindow* parent, int id = wxID_ANY, const wxPoint& pos = wxDefaultPosition,
                const wxSize& size = wxDefaultSize, long style = 0);

    // Set-up

    /// Replaces what was registered under that name.
    void RegisterDataType(const wxString& name, HandlerCreator creator);
    template <class Handler>
    void RegisterDataType(const wxString& name) {
        RegisterDataType(name,
                         []() -> std::unique_ptr<wxPropCellDataTypeHandler> { return std::make_unique<Handler>(); });
    }
    void AddExtraColumn();
    bool HasExtraColumn() const { return hasExtraColumn_; }
    int GetColumnCount() const { return hasExtraColumn_ ? 3 : 2; }
    /// In pixels, or kFitToContent.
    void SetColumnWidths(int name, int value, int extra);
    /// Null pointers are skipped.
    void GetColumnWidths(int* name, int* value, int* extra) const;
    /// Around the texts of cells.
    void SetMargins(int x, int y);
    /// Tab moves between the rows that can be edited instead of starting an edit.
    void SetTabNavigation(bool on) { tabNavigation_ = on; }
    bool SetFont(const wxFont& font) override;
    void ScrollWindow(int dx, int dy, const wxRect* rect = nullptr) override;
    void SetEntryCheck(EntryCheck check) { entryCheck_ = std::move(check); }
    /// Is called whenever the selection or GetWrongEntry has changed.
    void SetStatusListener(std::function<void()> listener) { statusListener_ = std::move(listener); }

    // Rows. A value whose type is unknown or cannot be edited adds nothing and gives null.

    /// A null parent is the top level.
    Row* AddRow(Row* parent, const wxString& name, const wxPropCellValue& value, const wxString& extra = {});
    Row* AddRow(const wxString& name, const wxPropCellValue& value, const wxString& extra = {}) {
        return AddRow(nullptr, name, value, extra);
    }
    Row* AddRowBool(Row* parent, const wxString& name, bool value, const wxString& extra = {}) {
        return AddRow(parent, name, value, extra);
    }
    Row* AddRowBool(const wxString& name, bool value, const wxString& extra = {}) { return AddRow(name, value, extra); }
    Row* AddHeader(const wxString& name, const wxString& text, const wxString& extra = {});
    Row* AddSubheader(const wxString& name);
    /// -1: a third of a line.
    Row* AddSpacer(int height = -1);
    /// Also drops an open edit, without events, and resets the column widths.
    void Clear();

    int GetRowCount() const { return static_cast<int>(allRows_.size()); }
    wxString GetRowName(const Row* row) const { return row ? row->GetName() : wxString(); }
    wxString GetRowExtra(const Row* row) const { return row ? row->GetExtra() : wxString(); }
    wxString GetRowTooltip(const Row* row) const { return row ? row->GetTip() : wxString(); }
    wxPropCellValue GetRowValue(const Row* row) const { return row ? *row->GetValue() : wxPropCellValue(""); }
    void SetRowName(Row* row, const wxString& name);
    void SetRowExtra(Row* row, const wxString& extra);
    void SetRowTooltip(Row* row, const wxString& tip);
    /// The row's editing control follows, unless the user has changed it.
    void SetRowValue(Row* row, const wxPropCellValue& value);
    bool IsReadOnly(const Row* row) const { return row && row->IsReadOnly(); }
    /// Leaves headers, sub-headers and spacers alone.
    void SetReadOnly(Row* row, bool readOnly);

    bool HasChildren(const Row* row) const { return row && row->HasChildren(); }
    // True when the state changed.
    bool ExpandRow(Row* row) { return DoExpandRow(row, true); }
    bool CollapseRow(Row* row) { return DoExpandRow(row, false); }
    bool ToggleRow(Row* row) { return row && DoExpandRow(row, !row->IsExpanded()); }

    /// In window coordinates.
    wxRect GetRowRect(const Row* row);
    void RefreshRow(const Row* row);

    // Selection and editing

    void SetSelection(Row* row);
    Row* GetSelection() const { return selection_; }
    /// An open edit is accepted, or cancelled when its entry is wrong.
    void UnsetSelection();
    /// False when nothing is selected.
    bool GetSelectionName(wxString& name) const;
    /// False when no editing control is shown or the edit is vetoed.
    bool StartEdit();
    /// False when the entry is wrong: the edit then stays open, and its cell is marked and has the focus.
    bool EndEdit(bool cancel = false);
    bool IsEditing() const { return editing_; }
    /// The editing control of the selection; null when none is shown.
    wxControl* GetEditorControl() const { return editor_; }
    /// Why the open edit could not be ended; else empty.
    const wxString& GetWrongEntry() const { return wrongEntry_; }
    /// For handlers whose dialog has changed the value being edited.
    void NotifyChanged();

protected:
    wxSize DoGetBestSize() const override;
    bool ShouldScrollToChildOnFocus(wxWindow*) override { return false; }

private:
    friend class wxPropEditorEvtHandler;

    enum Column { kNameColumn, kValueColumn, kExtraColumn };
    enum class Direction { kUp, kDown };
    using ColumnWidths = std::array<int, 3>;
    static constexpr ColumnWidths kInitialWidths = {100, 100, 100};
    static constexpr int kMinLineHeight = 18;

    struct DataType {
        HandlerCreator create = nullptr;
        std::unique_ptr<wxPropCellDataTypeHandler> handler;
        wxControl* control = nullptr;
        std::unique_ptr<wxPropEditorEvtHandler> controlInput;
        int controlHeight = 0;
    };

    struct ColumnResize {
        Column column;
        int oldWidth;
    };

    // Types and rows: propertygrid.cpp
    DataType* FindDataType(const wxString& name);
    wxPropCellDataTypeHandler* GetHandler(const Row* row);
    bool PrepareControl(DataType& type, const wxPropCellValue& value);
    void MeasureControl(DataType& type);
    std::optional<int> GetRowHeight(const wxPropCellValue& value);
    Row* DoAddRow(Row* parent, const wxString& name, const wxPropCellValue& value, int style, const wxString& extra,
                  std::optional<int> height);
    bool DoExpandRow(Row* row, bool expand);

    // Geometry: gridlayout.cpp
    int GetLineHeight() const { return lineHeight_; }
    int GetItemsPerPage() const;
    void UpdateRowHeights();
    void InvalidateLayout();
    const std::vector<Row*>& GetVisibleRows();
    int GetTotalHeight();
    int GetColumnLeft(int column) const;
    int GetTotalColWidth() const { return GetColumnLeft(GetColumnCount()); }
    int GetMaxWidth(Column column);
    void UpdateLastColWidth();
    void UpdateScrollbars();
    void EnsureVisible(const Row* row);
    Row* HitTestRow(const wxPoint& point);
    std::span<Row* const> HitTestRowRange(int logicalTop, int logicalBottom);
    wxRect GetCellRect(const wxRect& rowRect, Column column) const;
    wxRect GetControlRect(const wxRect& cellRect) const;
    wxRect GetTextRect(const wxRect& cellRect) const;
    void OnSize(wxSizeEvent& event);
    void OnIdle(wxIdleEvent& event);

    // Painting: gridpainting.cpp
    void OnPaint(wxPaintEvent& event);
    void DrawRow(wxDC& dc, const Row& row, const ktGridColours& colours);
    void DrawBand(wxDC& dc, const Row& row, const wxRect& rect, const ktGridColours& colours);
    void DrawValueCell(wxDC& dc, const Row& row, const wxRect& cell, const ktGridColours& colours);
    wxColour GetEditorColour(const ktGridColours& colours) const;
    void StyleEditor();

    // Selection and editing: gridediting.cpp
    struct EventResult {
        bool allowed;
        bool rowsSurvived;
        explicit operator bool() const { return allowed && rowsSurvived; }
    };
    EventResult SendEvent(wxEventType type, Row* row);
    bool SelectItem(Row* row);
    void SelectItemByPos(const wxPoint& point);
    void ShowEditor();
    void LoadEditor();
    void PlaceEditor();
    void HideEditor();
    bool BeginEdit();
    bool IsInDialog() const;
    bool EditorHasFocus() const;
    void FocusEditor();
    void TakeFocusFromEditor();
    bool AcceptEntry();
    void SetWrongEntry(const wxString& message);
    void ReportStatus() const;

    // Keys and mouse: gridinput.cpp
    void BindInput();
    /// Receives wxEVT_CHAR_HOOK, which comes before a dialog takes Escape, Tab and Enter for itself.
    void OnKeyDown(wxKeyEvent& event);
    bool ProcessKey(const wxKeyEvent& event);
    bool ProcessMoveKey(int key);
    bool ProcessExpansionKey(int key);
    void ProcessTab(Direction direction);
    Row* FindMoveTarget(Direction direction, int rows);
    Row* FindSelectable(Row* start, Direction direction);
    void MoveTo(Row* row);
    void OnMouseLeftDown(wxMouseEvent& event);
    void OnMouseLeftUp(wxMouseEvent& event);
    void OnMouseLeftDClick(wxMouseEvent& event);
    void OnMouseMove(wxMouseEvent& event);
    void ProcessMouseMove(const wxPoint& point);
    void ProcessMouseDrag(const wxPoint& point);
    std::optional<Column> HitTestColumnBorder(const wxPoint& point);
    void ResizeColumn(Column column, int width);
    void EndColumnResize(bool restore);

    std::map<wxString, DataType> dataTypes_;
    std::unique_ptr<Row> root_ = std::make_unique<Row>();
    std::vector<Row*> allRows_;
    /// Counts the calls of Clear, so that code which has sent an event can tell that its rows are gone.
    unsigned generation_ = 0;

    /// In display order and with their positions set; nothing while that is to be worked out.
    std::optional<std::vector<Row*>> visibleRows_;
    bool scrollbarsDirty_ = false;
    int height_ = 0;  ///< of the client area when it was last laid out
    bool hasExtraColumn_ = false;
    ColumnWidths widths_ = kInitialWidths;
    int lineHeight_ = kMinLineHeight;
    wxSize margins_{2, 1};

    Row* selection_ = nullptr;
    wxControl* editor_ = nullptr;
    wxPropCellDataTypeHandler* activeHandler_ = nullptr;
    bool editing_ = false;
    wxString wrongEntry_;
    EntryCheck entryCheck_;
    std::function<void()> statusListener_;

    bool tabNavigation_ = false;
    bool buttonDown_ = false;
    std::optional<ColumnResize> resize_;

    wxDECLARE_DYNAMIC_CLASS(wxPropEditor);
};
