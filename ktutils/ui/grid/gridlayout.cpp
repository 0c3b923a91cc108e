// Where the grid's rows and columns lie, and scrolling.

#include <wx/dcclient.h>

#include <algorithm>
#include <numeric>
#include <utility>

#include "ui/grid/cellhandlers.h"
#include "ui/grid/editorinput.h"
#include "ui/grid/propertygrid.h"

namespace {

/// What a text field needs above and below its text, with the grid line.
constexpr int kFieldFrameHeight = 5;

// The first pixel below the row: position 25 and height 8 give 33, which is the position of the
// next row.
int GetRowBottom(const wxPropEditorRow* row) {
    return row->GetPosition() + row->GetHeight();
}

}  // namespace

// Rows

bool wxPropEditor::SetFont(const wxFont& font) {
    if (!wxScrolled<wxControl>::SetFont(font)) return false;
    // Nothing can be measured before the window exists; Create calls UpdateRowHeights itself.
    if (!GetHandle()) return true;
    // Controls are measured before the rows, whose heights depend on controlHeight.
    for (auto& [name, type] : dataTypes_)
        if (type.control) MeasureControl(type);
    UpdateRowHeights();
    return true;
}

void wxPropEditor::SetMargins(int x, int y) {
    margins_ = {x, y};
    UpdateRowHeights();
}

void wxPropEditor::UpdateRowHeights() {
    // A character height of 16 and a vertical margin of 2 give 16 + 4 + 5 = 25, unless the minimum
    // is larger.
    lineHeight_ = std::max(GetCharHeight() + 2 * margins_.y + kFieldFrameHeight, kMinLineHeight);
    // Spacers keep the height they were added with. Rows whose value has no control get the plain
    // line height.
    for (Row* row : allRows_)
        if (!row->IsSpacer()) row->SetHeight(GetRowHeight(*row->GetValue()).value_or(lineHeight_));
    InvalidateLayout();
    PlaceEditor();
}

int wxPropEditor::GetItemsPerPage() const {
    // At least one, so that the page keys still move in a window lower than a line.
    return std::max(GetClientSize().y / GetLineHeight(), 1);
}

// Only marks the layout as outdated. GetVisibleRows rebuilds the rows when they are next needed,
// and OnIdle or EnsureVisible the scrollbars, so adding many rows in sequence costs one layout.
void wxPropEditor::InvalidateLayout() {
    InvalidateBestSize();
    scrollbarsDirty_ = true;
    // Without a row list a full repaint is already due, and RefreshRow relies on the same rule.
    if (visibleRows_) Refresh();
    visibleRows_.reset();
}

// The rows in display order, with their positions set. The reference holds until the next
// InvalidateLayout.
const std::vector<wxPropEditorRow*>& wxPropEditor::GetVisibleRows() {
    if (visibleRows_) return *visibleRows_;
    visibleRows_.emplace();
    // Rows under a collapsed parent are not reached by the loop and so stay without a position,
    // which GetRowRect and DoExpandRow take as hidden. Heights of 25, 8 and 25 give the positions
    // 0, 25 and 33.
    root_->ResetPositions();
    int top = 0;
    for (Row* row = root_->GetFirstChild(); row; row = row->GetNext()) {
        row->SetPosition(top);
        top += row->GetHeight();
        visibleRows_->push_back(row);
    }
    return *visibleRows_;
}

int wxPropEditor::GetTotalHeight() {
    const std::vector<Row*>& rows = GetVisibleRows();
    return rows.empty() ? 0 : GetRowBottom(rows.back());
}

wxSize wxPropEditor::DoGetBestSize() const {
    int height = 4;
    // Includes the rows of collapsed parents, so expanding or collapsing does not change the best
    // size.
    for (const Row* row : allRows_) height += row->GetHeight();
    return {GetTotalColWidth(), height};
}

wxRect wxPropEditor::GetRowRect(const Row* row) {
    // Called for its effect: positions may be outdated until the list is rebuilt. The result is in
    // window coordinates, with a negative y for a row above the view, and is empty for a null or
    // hidden row.
    GetVisibleRows();
    if (!row || !row->HasPosition()) return {};
    return {0, CalcScrolledPosition({0, row->GetPosition()}).y, GetTotalColWidth(), row->GetHeight()};
}

void wxPropEditor::RefreshRow(const Row* row) {
    // Must be read before GetRowRect, which fills visibleRows_.
    const bool wholeRepaintPending = !visibleRows_;
    if (!row || wholeRepaintPending) return;
    const wxRect rect = GetRowRect(row).Intersect(GetClientRect());
    if (!rect.IsEmpty()) RefreshRect(rect);
}

wxPropEditorRow* wxPropEditor::HitTestRow(const wxPoint& point) {
    if (point.x < 0 || point.x > GetTotalColWidth()) return nullptr;
    const int y = CalcUnscrolledPosition(point).y;
    const std::span<Row* const> rows = HitTestRowRange(y, y);
    return rows.empty() ? nullptr : rows.front();
}

// Binary searches, possible because positions ascend. Both ends are inclusive: with rows at 0, 25
// and 33, the range 30 to 33 gives the second and third. Above the first row or below the last the
// span is empty. It points into visibleRows_, so it must not outlive the layout.
std::span<wxPropEditorRow* const> wxPropEditor::HitTestRowRange(int logicalTop, int logicalBottom) {
    const std::vector<Row*>& rows = GetVisibleRows();
    const auto first = std::ranges::upper_bound(rows, logicalTop, {}, GetRowBottom);
    return {first, std::ranges::upper_bound(first, rows.end(), logicalBottom, {}, &Row::GetPosition)};
}

// Columns

void wxPropEditor::AddExtraColumn() {
    hasExtraColumn_ = true;
    InvalidateLayout();
}

void wxPropEditor::SetColumnWidths(int name, int value, int extra) {
    widths_ = {name, value, extra};
    for (const Column column : {kNameColumn, kValueColumn, kExtraColumn})
        if (widths_[column] == kFitToContent) widths_[column] = GetMaxWidth(column);
    InvalidateBestSize();
    PlaceEditor();
    Refresh();
}

void wxPropEditor::GetColumnWidths(int* name, int* value, int* extra) const {
    if (name) *name = widths_[kNameColumn];
    if (value) *value = widths_[kValueColumn];
    if (extra) *extra = hasExtraColumn_ ? widths_[kExtraColumn] : 0;
}

// The sum of the widths before the column. One past a column gives its right border, as
// HitTestColumnBorder uses it.
int wxPropEditor::GetColumnLeft(int column) const {
    return std::accumulate(widths_.begin(), widths_.begin() + column, 0);
}

int wxPropEditor::GetMaxWidth(Column column) {
    constexpr int kSpare = 15;
    wxClientDC dc(this);
    dc.SetFont(GetFont());

    const auto measure = [&](const Row* row) {
        if (column == kNameColumn) return dc.GetTextExtent(row->GetDisplayName()).x;
        if (column == kExtraColumn) return dc.GetTextExtent(row->GetExtra()).x;
        wxPropCellDataTypeHandler* handler = GetHandler(row);
        return handler ? handler->GetWidth(*row->GetValue(), dc) : 0;
    };

    int widest = 0;
    for (const Row* row : GetVisibleRows()) {
        wxDCFontChanger font(dc);
        // Headers are drawn bold and so are measured bold. Sub-headers are skipped, as their text
        // may run across all columns.
        if (row->IsHeader()) font.Set(GetFont().Bold());
        if (!row->IsSubheader()) widest = std::max(widest, measure(row));
    }
    return widest + kSpare;
}

void wxPropEditor::UpdateLastColWidth() {
    const int last = GetColumnCount() - 1;
    // The last column takes what the others leave: 300 pixels less a name column of 120 give 180.
    // When nothing is left it keeps its former width.
    const int width = GetClientSize().x - GetColumnLeft(last);
    if (width > 0) widths_[last] = width;
    PlaceEditor();
    Refresh();
}

/// Without the grid lines at its right and bottom.
wxRect wxPropEditor::GetCellRect(const wxRect& rowRect, Column column) const {
    const bool isLast = column == GetColumnCount() - 1;
    return {GetColumnLeft(column), rowRect.y, widths_[column] - (isLast ? 0 : 1), rowRect.height - 1};
}

wxRect wxPropEditor::GetControlRect(const wxRect& cellRect) const {
    return cellRect.Deflate(margins_.x / 2, 0);
}

/// Where a control would have its text, so that the text does not jump when an edit starts.
wxRect wxPropEditor::GetTextRect(const wxRect& cellRect) const {
    return GetControlRect(cellRect).Deflate(ktCellTextIndent, 0);
}

// Scrolling

void wxPropEditor::UpdateScrollbars() {
    scrollbarsDirty_ = false;
    // The scroll unit is one line, while rows may be higher or lower, so scroll positions are not
    // row numbers. The zero rate rules out horizontal scrolling.
    SetScrollRate(0, GetLineHeight());
    SetVirtualSize(0, GetTotalHeight());
}

/// The toolkit's way also moves the hidden controls, which GTK refuses with a warning.
void wxPropEditor::ScrollWindow(int, int dy, const wxRect*) {
    // Without the flag a coordinate of -1 would mean "leave unchanged", and the control would stay
    // behind its row.
    if (editor_) editor_->Move(editor_->GetPosition() + wxPoint(0, dy), wxSIZE_ALLOW_MINUS_ONE);
    Refresh();
}

void wxPropEditor::EnsureVisible(const Row* row) {
    // Scroll limits its target to the virtual size, which must therefore be current.
    if (scrollbarsDirty_) UpdateScrollbars();
    const wxRect rect = GetRowRect(row);
    const int unit = GetLineHeight();
    const int height = GetClientSize().y;
    if (rect.y < 0) {
        // For the first selectable row the view goes to the very top, if the row still fits there,
        // so that the headers above it show too.
        const bool isFirstSelectable = FindSelectable(root_->GetFirstChild(), Direction::kDown) == row;
        const bool showHeaders = isFirstSelectable && GetRowBottom(row) <= height;
        // Rounds down so that the row's top is in view: position 60 with a unit of 25 scrolls by 2
        // units, to 50.
        Scroll(wxDefaultCoord, showHeaders ? 0 : row->GetPosition() / unit);
    } else if (rect.GetBottom() >= height) {
        // Rounds up so that the row's bottom is in view: a bottom of 130 in a height of 100 needs
        // 30 pixels, which makes 2 units of 25.
        Scroll(wxDefaultCoord, (GetRowBottom(row) - height + unit - 1) / unit);
    }
}

/// The explanation of a row that was just selected may take its place. One that the user has scrolled away stays there,
/// unless its entry is wrong.
void wxPropEditor::OnSize(wxSizeEvent& event) {
    event.Skip();
    const int heightBefore = std::exchange(height_, GetClientSize().y);
    const wxRect rect = selection_ ? GetRowRect(selection_) : wxRect();
    // Judged by the old height and before UpdateScrollbars can shift the view. A window that was
    // too low to show the whole row counts as having it in view.
    const bool wasInView = heightBefore <= rect.height || (rect.y < heightBefore && rect.GetBottom() >= 0);
    UpdateScrollbars();
    UpdateLastColWidth();
    if (selection_ && (wasInView || !wrongEntry_.empty())) EnsureVisible(selection_);
}

void wxPropEditor::OnIdle(wxIdleEvent& event) {
    event.Skip();
    if (!scrollbarsDirty_) return;
    UpdateScrollbars();
    // New scrollbars may have shifted the view, and the rows may have moved.
    PlaceEditor();
}
