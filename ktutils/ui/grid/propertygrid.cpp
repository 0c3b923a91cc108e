// The grid's data types and rows.

#include "ui/grid/propertygrid.h"

#include <algorithm>

#include "ui/grid/cellhandlers.h"
#include "ui/grid/editorinput.h"
#include "ui/toolkit/theme.h"

wxIMPLEMENT_DYNAMIC_CLASS(wxPropEditor, wxControl);

// Only registers the types. Handlers are made on first use, and the window by Create.
wxPropEditor::wxPropEditor() {
    RegisterDataType<wxPropCellStringHandler>(wxPropCellValue::kStringType);
    RegisterDataType<wxPropCellBoolHandler>(wxPropCellValue::kBoolType);
    RegisterDataType<wxPropCellIntegerHandler>(wxPropCellValue::kIntegerType);
    RegisterDataType<wxPropCellRealHandler>(wxPropCellValue::kRealType);
    RegisterDataType<wxPropCellChoiceHandler>(wxPropCellValue::kChoiceType);
    RegisterDataType<wxPropCellVoidHandler>(wxPropCellValue::kNoneType);
}

wxPropEditor::wxPropEditor(wxWindow* parent, int id, const wxPoint& pos, const wxSize& size, long style)
    : wxPropEditor() {
    Create(parent, id, pos, size, style);
}

wxPropEditor::~wxPropEditor() {
    // The controls go first: they refer to their handlers.
    editor_ = nullptr;
    // The base destructor would destroy the controls too late, after dataTypes_ and the handlers
    // in it are gone.
    DestroyChildren();
}

bool wxPropEditor::Create(wxWindow* parent, int id, const wxPoint& pos, const wxSize& size, long style) {
    // Set before the window is created, as some platforms need it; OnPaint then has to fill the
    // whole area itself.
    SetBackgroundStyle(wxBG_STYLE_PAINT);
    if (!(style & wxBORDER_MASK)) style |= wxBORDER_NONE;
    // wxWANTS_CHARS asks for keys such as Tab and Return, which dialog navigation could otherwise
    // take.
    if (!wxScrolled<wxControl>::Create(parent, id, pos, size, style | wxWANTS_CHARS | wxVSCROLL)) return false;

    ktUseCompactStyle(*this);
    // The arrow and page keys move the selection in ProcessMoveKey instead of scrolling.
    DisableKeyboardScrolling();
    UpdateRowHeights();
    Bind(wxEVT_PAINT, &wxPropEditor::OnPaint, this);
    Bind(wxEVT_SIZE, &wxPropEditor::OnSize, this);
    Bind(wxEVT_IDLE, &wxPropEditor::OnIdle, this);
    BindInput();
    return true;
}

// Data types

void wxPropEditor::RegisterDataType(const wxString& name, HandlerCreator creator) {
    DataType& type = dataTypes_[name];
    if (type.control) {
        // A type may be registered again. If its control is the one in use, it is hidden first, so
        // that editor_ is not left pointing to a destroyed window. The control also goes before
        // its handler, which the assignment below releases.
        if (type.control == editor_) HideEditor();
        type.control->Destroy();
    }
    type = DataType();
    type.create = creator;
}

/// Null unless the type has a handler.
wxPropEditor::DataType* wxPropEditor::FindDataType(const wxString& name) {
    const auto found = dataTypes_.find(name);
    if (found == dataTypes_.end()) return nullptr;
    DataType& type = found->second;
    // Made when first asked for and then kept, so all rows of a type share one handler.
    if (!type.handler && type.create) type.handler = type.create();
    return type.handler ? &type : nullptr;
}

wxPropCellDataTypeHandler* wxPropEditor::GetHandler(const Row* row) {
    const DataType* type = row ? FindDataType(row->GetValue()->GetName()) : nullptr;
    return type ? type->handler.get() : nullptr;
}

/// Has the type's control made, unless it exists; false when the type has none.
bool wxPropEditor::PrepareControl(DataType& type, const wxPropCellValue& value) {
    // One control serves all rows of its type, so the value passed in matters only on the first
    // call. A type without a control is asked again each time.
    if (type.control) return true;
    type.control = type.handler->GetEditor(value, this);
    if (!type.control) return false;
    type.controlInput = std::make_unique<wxPropEditorEvtHandler>(this, type.control);
    MeasureControl(type);
    type.control->Hide();
    return true;
}

void wxPropEditor::MeasureControl(DataType& type) {
    type.control->SetFont(GetFont());
    // The best size is cached and would still be that of the old font.
    type.control->InvalidateBestSize();
    type.controlHeight = type.control->GetBestSize().y;
}

/// Nothing for a value that cannot be edited.
std::optional<int> wxPropEditor::GetRowHeight(const wxPropCellValue& value) {
    constexpr int kGridLine = 1;
    DataType* type = FindDataType(value.GetName());
    if (!type || !PrepareControl(*type, value)) return std::nullopt;
    // The grid line takes one pixel of the row. With a line height of 25, a control of 30 makes
    // the row 31 high, and one of 20 leaves it at 25.
    return std::max(GetLineHeight(), type->controlHeight + kGridLine);
}

// Adding rows

wxPropEditorRow* wxPropEditor::AddRow(Row* parent, const wxString& name, const wxPropCellValue& value,
                                      const wxString& extra) {
    return DoAddRow(parent, name, value, Row::kPlainStyle, extra, GetRowHeight(value));
}

wxPropEditorRow* wxPropEditor::AddHeader(const wxString& name, const wxString& text, const wxString& extra) {
    return DoAddRow(nullptr, name, text, Row::kHeaderStyle, extra, GetRowHeight(text));
}

wxPropEditorRow* wxPropEditor::AddSubheader(const wxString& name) {
    return DoAddRow(nullptr, name, "", Row::kSubheaderStyle, {}, GetRowHeight(""));
}

wxPropEditorRow* wxPropEditor::AddSpacer(int height) {
    // A negative height stands for a third of a line: 8 for a line height of 24.
    return DoAddRow(nullptr, {}, wxPropCellValue(nullptr, wxPropCellValue::kNoneType), Row::kSpacerStyle, {},
                    height < 0 ? GetLineHeight() / 3 : height);
}

wxPropEditorRow* wxPropEditor::DoAddRow(Row* parent, const wxString& name, const wxPropCellValue& value, int style,
                                        const wxString& extra, std::optional<int> height) {
    // No height means that the value has no handler or control. No row is added then, and the
    // caller gets null.
    if (!height) return nullptr;
    // The parent owns the new row, while allRows_ merely points to it. Its order is that of
    // adding, which differs from the display order when a row is added under an earlier parent.
    allRows_.push_back(new Row(parent ? parent : root_.get(), name, value, style, extra, *height));
    InvalidateLayout();
    return allRows_.back();
}

void wxPropEditor::Clear() {
    // Done while the selected row still exists. Replacing the root below frees all rows, so row
    // pointers held elsewhere end here.
    HideEditor();
    ++generation_;
    selection_ = nullptr;
    resize_.reset();
    widths_ = kInitialWidths;
    UnsetToolTip();
    InvalidateLayout();
    allRows_.clear();
    root_ = std::make_unique<Row>();
    ReportStatus();
}

// Changing rows

void wxPropEditor::SetRowName(Row* row, const wxString& name) {
    if (row) row->SetName(name);
    RefreshRow(row);
}

void wxPropEditor::SetRowExtra(Row* row, const wxString& extra) {
    if (row) row->SetExtra(extra);
    RefreshRow(row);
}

void wxPropEditor::SetRowTooltip(Row* row, const wxString& tip) {
    if (row) row->SetTip(tip);
}

void wxPropEditor::SetRowValue(Row* row, const wxPropCellValue& value) {
    if (!row) return;
    row->SetValue(value);
    RefreshRow(row);
    if (row != selection_ || !editor_) return;
    // The new value may be of another type, for which the open control is wrong. Otherwise the
    // control is reloaded, unless the user has changed its content, which is then kept.
    if (GetHandler(row) != activeHandler_)
        HideEditor();
    else if (!activeHandler_->IsModified())
        LoadEditor();
}

void wxPropEditor::SetReadOnly(Row* row, bool readOnly) {
    // Bands must not get here: clearing the read-only bit of a header turns style 5 into 4, which
    // no longer counts as a header and would be selectable.
    if (!row || !row->IsSelectable()) return;
    row->SetReadOnly(readOnly);
    RefreshRow(row);
    if (row == selection_ && editor_) StyleEditor();
}

bool wxPropEditor::DoExpandRow(Row* row, bool expand) {
    if (!HasChildren(row) || row->IsExpanded() == expand) return false;
    row->Expand(expand);
    InvalidateLayout();

    // Called to set the positions anew. A selected row that then has none lies in the collapsed
    // part and is deselected before the editor is placed.
    GetVisibleRows();
    if (selection_ && !selection_->HasPosition()) UnsetSelection();
    PlaceEditor();
    return true;
}
