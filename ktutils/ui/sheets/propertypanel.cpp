/*
 * Ties records to grid rows and carries values between the records' variables and the cells.
 * Create has to come first, since it makes the grid and the help line; rows are then bound, and
 * Execute fills them, fits the columns and sizes the panel. During an edit a row may swap its
 * display text for an editing text, and the grid's events and status calls decide when it swaps
 * back. Values reach the variables either at the end of an edit or when GetData collects them all.
 */
#include "ui/sheets/propertypanel.h"

#include <wx/display.h>
#include <wx/settings.h>
#include <wx/sizer.h>

#include <algorithm>

#include "common/containers/indexfault.h"
#include "common/objects/ktevents.h"
#include "ui/grid/propertygrid.h"
#include "ui/sheets/helpline.h"
#include "ui/sheets/properties.h"
#include "ui/sheets/propertycells.h"
#include "ui/toolkit/wxtext.h"

namespace {

// The width limits are in pixels and apply only to columns whose width is automatic; a requested
// width is kept as it is.
constexpr int kMinNameWidth = 110;
constexpr int kMinValueWidth = 160;
constexpr int kMaxValueWidth = 240;
constexpr int kMinUnitsWidth = 50;
constexpr int kMinHeight = 150;
constexpr double kMaxShareOfScreen = 0.85;

}  // namespace

// Leaves the grid null until Create is called. Binding rows, Clear, CloseCell and the best size
// allow for that; most other calls use the grid directly.
PropertyEditorPnl::PropertyEditorPnl() = default;

PropertyEditorPnl::PropertyEditorPnl(wxWindow* parent, int x, int y, bool unitsColumn) {
    Create(parent, x, y, unitsColumn);
}

PropertyEditorPnl::~PropertyEditorPnl() {
    // The grid goes first: its cells refer to the records.
    DestroyChildren();
}

void PropertyEditorPnl::Create(wxWindow* parent, int x, int y, bool unitsColumn) {
    wxPanel::Create(parent, wxID_ANY, wxPoint(x, y), wxSize(300, 18), wxTAB_TRAVERSAL | wxNO_BORDER);
    SetMinSize({wxDefaultCoord, kMinHeight});

    grid_ = new wxPropEditor(this);
    helpLine_ = new ktHelpLine(this);
    grid_->SetTabNavigation(true);
    if (unitsColumn) grid_->AddExtraColumn();
    ktRegisterPropertyCells(*grid_);
    // Comes after AddExtraColumn, because the header shows its units title only if the grid
    // already has that column.
    AddHeader();

    // Headers and other unbound rows have no record to ask, so they yield an empty text.
    grid_->SetEntryCheck([this](Row* row, const wxPropCellValue& value) {
        const KTProperty* property = FindProperty(row);
        return property ? property->CheckEntry(value) : wxString();
    });
    grid_->SetStatusListener([this] { OnGridStatus(); });
    grid_->Bind(wxEVT_PROPEDITOR_SHOW_EDITOR, &PropertyEditorPnl::OnShowEditor, this);
    grid_->Bind(wxEVT_PROPEDITOR_START_EDIT, &PropertyEditorPnl::OnStartEdit, this);
    grid_->Bind(wxEVT_PROPEDITOR_END_EDIT, &PropertyEditorPnl::OnEndEdit, this);
    Bind(wxEVT_SIZE, [this](wxSizeEvent&) { LayOutChildren(); });
    // Skipping the event lets the grid's own size handling run as well.
    grid_->Bind(wxEVT_SIZE, [this](wxSizeEvent& event) {
        event.Skip();
        ShareOutWidth();
    });
    LayOutChildren();
}

// Rows

void PropertyEditorPnl::AddHeader() {
    AddHeader("Parameter", "Value", "Units");
}

void PropertyEditorPnl::AddHeader(const wxString& name, const wxString& value, const wxString& units) {
    grid_->AddHeader(name, value, grid_->HasExtraColumn() ? units : wxString());
}

// Takes ownership of the record. If there is no grid, or it refuses the row, the record is
// destroyed on return and nothing is registered.
wxPropEditorRow* PropertyEditorPnl::BindProperty(std::unique_ptr<KTProperty> property) {
    if (!grid_) return nullptr;
    const wxString units = grid_->HasExtraColumn() ? ToWx(property->getUnits()) : wxString();
    Row* row = grid_->AddRow(ToWx(property->getName()), property->PropertyToCell(), units);
    if (!row) return nullptr;

    row->SetTip(ToWx(property->getHelpString()));
    row->SetReadOnly(property->getReadOnly());
    row->SetTakesExpression(property->TakesExpression());
    helpLine_->ReserveRoomFor(row->GetTip());
    property->setOwner(GetParent());
    bindings_.push_back({std::move(property), row});
    // Read after the push_back, so the first record gets 1, which BindingAt turns back into
    // element 0.
    indexOfRow_[row] = GetNumRows();
    return row;
}

// The rows go before the records, because the cells refer to them. The pointer to the reformatted
// row is dropped first, as that row is about to disappear.
void PropertyEditorPnl::Clear() {
    if (!grid_) return;
    reformattedRow_ = nullptr;
    helpLine_->ReleaseRoom();
    grid_->Clear();
    indexOfRow_.clear();
    bindings_.clear();
}

// With three bound rows, 1 to 3 are valid, while 0 and 4 are reported as faults.
const PropertyEditorPnl::Binding& PropertyEditorPnl::BindingAt(int index) const {
    if (index < 1 || index > GetNumRows()) ktIndexFault("code error in PropertyEditorPnl - no row %d", index);
    return bindings_[index - 1];
}

// A null row is never entered in the map, so it gives -1 just as a header does.
int PropertyEditorPnl::GetRowIndex(const Row* row) const {
    const auto found = indexOfRow_.find(row);
    return found == indexOfRow_.end() ? -1 : found->second;
}

KTProperty* PropertyEditorPnl::FindProperty(const Row* row) const {
    const int index = GetRowIndex(row);
    return index < 0 ? nullptr : GetProperty(index);
}

// Searches in the order of binding and stops at the first match. Without a match, index keeps the
// caller's value.
bool PropertyEditorPnl::GetPropListIdx(const char* name, int& index) const {
    const auto found = std::ranges::find_if(
        bindings_, [&](const Binding& binding) { return TextView(binding.property->getName()) == TextView(name); });
    if (found == bindings_.end()) return false;
    index = GetRowIndex(found->row);
    return true;
}

const void* PropertyEditorPnl::FindPropertyInList(const char* name) const {
    int index = 0;
    return GetPropListIdx(name, index) ? GetProperty(index)->getVariable() : nullptr;
}

// The record and the grid each hold this flag, so both have to be set.
void PropertyEditorPnl::SetPropReadOnly(int index, bool readOnly) {
    GetProperty(index)->setReadOnly(readOnly);
    grid_->SetReadOnly(GetRow(index), readOnly);
}

void PropertyEditorPnl::SetPropReadOnly(const char* name, bool readOnly) {
    if (int index = 0; GetPropListIdx(name, index)) SetPropReadOnly(index, readOnly);
}

// Disables the grid as a whole and leaves the flags of single rows alone, so ungreying does not
// unlock a read-only row.
void PropertyEditorPnl::GreyAll(bool grey) {
    grid_->Enable(!grey);
    grid_->Refresh();
}

// Selection

void PropertyEditorPnl::SetSelection(Row* row) {
    grid_->SetSelection(row);
}

wxPropEditorRow* PropertyEditorPnl::GetSelection() const {
    return grid_->GetSelection();
}

void PropertyEditorPnl::UnsetSelection() {
    grid_->UnsetSelection();
}

bool PropertyEditorPnl::GetSelectionName(wxString& name) const {
    return grid_->GetSelectionName(name);
}

// Values

void PropertyEditorPnl::Execute(bool readOnly) {
    // Passing false does not unlock rows that are already read-only.
    if (readOnly)
        for (int i = 1; i <= GetNumRows(); ++i) SetPropReadOnly(i, true);
    // The values go in before the columns are fitted, because automatic widths are measured from
    // the content.
    SetData();
    FitColumns();

    InvalidateBestSize();
    if (wxSizer* sizer = GetContainingSizer())
        sizer->GetContainingWindow()->Layout();
    else
        SetSize(GetBestSize());
    // Done explicitly, since a panel whose size stays the same gets no size event although its
    // widths or help text may have changed.
    LayOutChildren();
    ShareOutWidth();
}

// The row open for editing gets its editing text again, so a refresh does not put the display
// value into it.
void PropertyEditorPnl::SetData() {
    for (const auto& [property, row] : bindings_)
        grid_->SetRowValue(row,
                           row == reformattedRow_ ? property->PropertyToCellForEdit() : property->PropertyToCell());
}

void PropertyEditorPnl::GetData() {
    for (const auto& [property, row] : bindings_) {
        property->CellToProperty(*row->GetValue());
        // Only ever sets the flag, and raises no event, unlike setDirty.
        dirty_ |= property->getChanged();
    }
}

bool PropertyEditorPnl::CloseCell() {
    return !grid_ || grid_->EndEdit();
}

void PropertyEditorPnl::setDirty(bool dirty) {
    dirty_ = dirty;
    RaisePropChanged(getEventSource());
}

void PropertyEditorPnl::setEventSource(ktEventSource* source) {
    eventSource_.reset(source);
}

// The course of an edit

void PropertyEditorPnl::OnShowEditor(wxPropEditorEvent& event) {
    event.Skip();
    const KTProperty* property = FindProperty(event.GetRow());
    // A row that is already reformatted is left alone, as OnStartEdit comes through here too and a
    // second rewrite could replace its text.
    if (!property || !property->ShouldReformatForEdit() || event.GetRow() == reformattedRow_) return;
    reformattedRow_ = event.GetRow();
    grid_->SetRowValue(reformattedRow_, property->PropertyToCellForEdit());
}

/// A control that stays shown after an edit shows the display value, so the next edit has to reformat it again.
void PropertyEditorPnl::OnStartEdit(wxPropEditorEvent& event) {
    OnShowEditor(event);
    // Remembered for OnEndEdit: if the count is 4 now and still 4 afterwards, nothing is
    // announced; 5 announces a change.
    if (const KTProperty* property = FindProperty(event.GetRow())) changesBeforeEdit_ = property->getChangeCount();
}

void PropertyEditorPnl::OnEndEdit(wxPropEditorEvent& event) {
    event.Skip();
    Row* row = event.GetRow();
    KTProperty* property = FindProperty(row);
    // With no reformatting and no event source, the value simply stays in the cell until GetData
    // fetches it.
    if (!property || (!property->ShouldReformatForEdit() && !getEventSource())) return;

    property->CellToProperty(*row->GetValue());
    if (row == reformattedRow_) reformattedRow_ = nullptr;
    // Written from the record rather than the typed text, so the cell shows the value in its
    // display format.
    grid_->SetRowValue(row, property->PropertyToCell());
    if (property->getChangeCount() != changesBeforeEdit_) setDirty(true);
}

/// For a row that is left without having been edited, or while the grid still announces its edit.
void PropertyEditorPnl::RestoreDisplayValue() {
    // Cleared before the row is rewritten, so a status call during the rewrite has nothing left to
    // restore. A null row finds no record and ends here.
    Row* row = std::exchange(reformattedRow_, nullptr);
    KTProperty* property = FindProperty(row);
    // Text that differs from the editing text was typed by the user and still has to reach
    // OnEndEdit, so it must not be overwritten.
    if (property && row->GetValue()->GetString() == property->PropertyToCellForEdit().GetString())
        grid_->SetRowValue(row, property->PropertyToCell());
}

void PropertyEditorPnl::OnGridStatus() {
    const Row* row = grid_->GetSelection();
    if (row != reformattedRow_) RestoreDisplayValue();

    // A fault is taken to belong to the selected row, whose name starts the message.
    const wxString& fault = grid_->GetWrongEntry();
    if (fault.empty())
        helpLine_->SetText(grid_->GetRowTooltip(row), false);
    else
        helpLine_->SetText(row->GetName() + ": " + fault + " Esc brings back the old value.", true);
    LayOutChildren();
}

wxString PropertyEditorPnl::GetHelpLineText() const {
    return helpLine_->GetText();
}

// Sizes

bool PropertyEditorPnl::SetPropEditorFont(const wxFont& font) {
    return grid_->SetFont(font);
}

wxFont PropertyEditorPnl::GetPropEditorFont() const {
    return grid_->GetFont();
}

void PropertyEditorPnl::FitColumns() {
    static_assert(kAutomaticWidth == wxPropEditor::kFitToContent);
    grid_->SetColumnWidths(requestedWidths_.name, requestedWidths_.value, requestedWidths_.units);
    grid_->GetColumnWidths(&widths_.name, &widths_.value, &widths_.units);

    // Read back from the grid, a measured value column of 90 becomes 160 and one of 300 becomes
    // 240; a requested 300 stays 300.
    if (requestedWidths_.name == kAutomaticWidth) widths_.name = std::max(widths_.name, kMinNameWidth);
    if (requestedWidths_.value == kAutomaticWidth)
        widths_.value = std::clamp(widths_.value, kMinValueWidth, kMaxValueWidth);
    if (requestedWidths_.units == kAutomaticWidth && grid_->HasExtraColumn())
        widths_.units = std::max(widths_.units, kMinUnitsWidth);
}

/// The value column takes all the width that is to spare.
void PropertyEditorPnl::ShareOutWidth() {
    // The name width is still automatic until FitColumns has run, so earlier size events change
    // nothing.
    if (widths_.name == kAutomaticWidth) return;
    const int spare = grid_->GetClientSize().x - widths_.name - widths_.units;
    // With 110 for names, 50 for units and a client width of 500, the value column gets 340. At
    // 300 only 140 are spare, so a fitted 160 is kept. widths_ itself is not changed, so the
    // column can shrink again later.
    grid_->SetColumnWidths(widths_.name, std::max(widths_.value, spare), widths_.units);
}

void PropertyEditorPnl::LayOutChildren() {
    const wxSize size = GetClientSize();
    // The help line gets at most half the panel: if it wants 70 of 100 pixels, it gets 50. At zero
    // it is hidden.
    const int helpHeight = std::min(helpLine_->GetHeightFor(size.x), size.y / 2);
    helpLine_->Show(helpHeight > 0);
    if (helpHeight > 0) helpLine_->SetSize(0, size.y - helpHeight, size.x, helpHeight);

    constexpr int kSmallestGrid = 60;  // GTK complains about less room than the scroll bar needs
    grid_->SetSize(0, 0, std::max(size.x, kSmallestGrid), std::max(size.y - helpHeight, kSmallestGrid));
}

wxSize PropertyEditorPnl::DoGetBestSize() const {
    if (!grid_) return wxPanel::DoGetBestSize();
    wxSize size = grid_->GetBestSize();
    if (widths_.name != kAutomaticWidth) size.x = widths_.name + widths_.value + widths_.units;
    // The width has to be settled first, since the height of the help line depends on it.
    size.y = std::max(size.y, kMinHeight) + helpLine_->GetHeightFor(size.x);

    const int mostHeight = static_cast<int>(kMaxShareOfScreen * wxDisplay(this).GetClientArea().height);
    // On a client area 1000 pixels high the limit is 850. Beyond it the rows have to scroll, so
    // the width grows by a vertical scroll bar.
    if (size.y > mostHeight) size = {size.x + wxSystemSettings::GetMetric(wxSYS_VSCROLL_X, this), mostHeight};
    return size;
}
