// What keys and the mouse do in the grid. The keys of the editing control are in editorinput.cpp.

#include <algorithm>

#include "ui/grid/editorinput.h"
#include "ui/grid/propertygrid.h"

// A key hook event goes to the focused window first and then up through its parents, so this one
// binding also sees keys typed in the editing control.
void wxPropEditor::BindInput() {
    Bind(wxEVT_CHAR_HOOK, &wxPropEditor::OnKeyDown, this);
    // Where "+" and "*" are typed with Shift, only the character tells them.
    Bind(wxEVT_CHAR, [this](wxKeyEvent& event) {
        // Stops at the first function that takes the character. BeginByTyping gets a "+" or "*"
        // only when ProcessExpansionKey has returned false for it.
        event.Skip(!ProcessExpansionKey(event.GetKeyCode()) && !wxPropEditorEvtHandler::BeginByTyping(*this, event));
    });
    Bind(wxEVT_LEFT_DOWN, &wxPropEditor::OnMouseLeftDown, this);
    Bind(wxEVT_LEFT_UP, &wxPropEditor::OnMouseLeftUp, this);
    Bind(wxEVT_LEFT_DCLICK, &wxPropEditor::OnMouseLeftDClick, this);
    Bind(wxEVT_MOTION, &wxPropEditor::OnMouseMove, this);
}

// Keys

void wxPropEditor::OnKeyDown(wxKeyEvent& event) {
    // Keys hooked in the editing control are left to it, except Escape during a column resize.
    const bool leftOverByEditor = event.GetEventObject() != this;
    // Escape is consumed here, so it undoes the resize without also clearing the selection. Other
    // keys pass by the grid until the resize ends. HasModifiers() counts Ctrl and Alt but not
    // Shift, which is how Shift+Tab still gets to ProcessTab.
    if (resize_ && event.GetKeyCode() == WXK_ESCAPE)
        EndColumnResize(true);
    else if (resize_ || leftOverByEditor || event.HasModifiers() || !ProcessKey(event))
        event.Skip();
}

/// False when the key is to go on.
bool wxPropEditor::ProcessKey(const wxKeyEvent& event) {
    // FindMoveTarget relies on this: without rows the root has no first child to step from.
    if (allRows_.empty()) return false;
    switch (event.GetKeyCode()) {
        case WXK_RETURN:
        case WXK_NUMPAD_ENTER:
            if (!editor_) ShowEditor();
            return StartEdit();
        case WXK_TAB:
            if (!tabNavigation_) return StartEdit();
            ProcessTab(event.ShiftDown() ? Direction::kUp : Direction::kDown);
            return true;
        case WXK_ESCAPE:
            UnsetSelection();
            SendEvent(wxEVT_PROPEDITOR_CLOSE, nullptr);
            // False although something was done: the key goes on, for instance to a dialog that
            // closes on Escape.
            return false;
        default: return ProcessMoveKey(event.GetKeyCode()) || ProcessExpansionKey(event.GetKeyCode());
    }
}

// A move key counts as handled even at the first or last row, where nothing moves.
bool wxPropEditor::ProcessMoveKey(int key) {
    switch (key) {
        case WXK_UP:
        case WXK_NUMPAD_UP:
        case WXK_LEFT:
        case WXK_NUMPAD_LEFT: MoveTo(FindMoveTarget(Direction::kUp, 1)); break;
        case WXK_DOWN:
        case WXK_NUMPAD_DOWN:
        case WXK_RIGHT:
        case WXK_NUMPAD_RIGHT: MoveTo(FindMoveTarget(Direction::kDown, 1)); break;
        case WXK_PAGEUP:
        case WXK_NUMPAD_PAGEUP: MoveTo(FindMoveTarget(Direction::kUp, GetItemsPerPage())); break;
        case WXK_PAGEDOWN:
        case WXK_NUMPAD_PAGEDOWN: MoveTo(FindMoveTarget(Direction::kDown, GetItemsPerPage())); break;
        case WXK_HOME:
        // The count need only be large enough, as FindMoveTarget stops at the end of the rows.
        case WXK_NUMPAD_HOME: MoveTo(FindMoveTarget(Direction::kUp, GetRowCount())); break;
        case WXK_END:
        case WXK_NUMPAD_END: MoveTo(FindMoveTarget(Direction::kDown, GetRowCount())); break;
        default: return false;
    }
    return true;
}

// Called from both the key hook and the character event. A key that the hook consumes brings no
// character event, so one press does not act twice.
bool wxPropEditor::ProcessExpansionKey(int key) {
    switch (key) {
        case '*':
        case WXK_NUMPAD_MULTIPLY: return ToggleRow(selection_);
        case '+':
        case WXK_NUMPAD_ADD: return ExpandRow(selection_);
        case '-':
        case WXK_NUMPAD_SUBTRACT: return CollapseRow(selection_);
        default: return false;
    }
}

/// To the next row that can be edited. Beyond the first and the last, Tab leaves the grid.
void wxPropEditor::ProcessTab(Direction direction) {
    const bool up = direction == Direction::kUp;
    const auto beyond = [up](Row* row) { return up ? row->GetPrev() : row->GetNext(); };
    // With a selection the search begins beyond it. Without one it begins at the outermost shown
    // row, which may itself be the target.
    Row* target = selection_ ? beyond(selection_) : up ? root_->GetLastChild() : root_->GetFirstChild();
    while (target && (!target->IsSelectable() || target->IsReadOnly())) target = beyond(target);
    if (target) return MoveTo(target);
    // If the edit cannot be ended, the focus and the selection stay where they are.
    if (!EndEdit()) return;
    UnsetSelection();
    Navigate(up ? wxNavigationKeyEvent::IsBackward : wxNavigationKeyEvent::IsForward);
}

/// Scrolls to where the move ends, and gives the row to select there; null when nothing selectable lies below.
wxPropEditorRow* wxPropEditor::FindMoveTarget(Direction direction, int rows) {
    const bool up = direction == Direction::kUp;
    Row* row = selection_ ? selection_ : up ? root_->GetLastChild() : root_->GetFirstChild();
    // Headers, sub-headers and spacers count as steps too. With three rows left, a page of ten
    // moves by three.
    for (; rows > 0; --rows) {
        Row* next = up ? row->GetPrev() : row->GetNext();
        if (!next) break;
        row = next;
    }
    // Shows the row stepped to rather than the one to be selected, so that headers can be scrolled
    // into view although they cannot be selected.
    EnsureVisible(row);
    Row* target = FindSelectable(row, direction);
    // Going up from the first selectable row ends on the header above it, where the search finds
    // nothing. The first selectable row is then the target again.
    return target || !up ? target : FindSelectable(root_->GetFirstChild(), Direction::kDown);
}

// The start row itself may be the result; a null start gives null.
wxPropEditorRow* wxPropEditor::FindSelectable(Row* start, Direction direction) {
    Row* row = start;
    while (row && !row->IsSelectable()) row = direction == Direction::kUp ? row->GetPrev() : row->GetNext();
    return row;
}

void wxPropEditor::MoveTo(Row* row) {
    // When the selection is refused, no editor is opened for the row.
    if (!SelectItem(row)) return;
    if (!editing_) ShowEditor();
    StartEdit();
}

// Mouse. GTK sends all motion to the window in which the button went down, so no capture is needed.

void wxPropEditor::OnMouseLeftDown(wxMouseEvent& event) {
    buttonDown_ = true;
    UnsetToolTip();  // the editor that appears under the pointer would else bring it back
    // During an edit this would pull the focus out of the editing control.
    if (!editing_) SetFocus();

    const std::optional<Column> border = HitTestColumnBorder(event.GetPosition());
    if (!border) return SelectItemByPos(event.GetPosition());
    // A refused end of the edit leaves resize_ empty, so the drag does not move the border.
    if (!EndEdit()) return;
    UnsetSelection();
    resize_ = ColumnResize{*border, widths_[*border]};
}

void wxPropEditor::OnMouseLeftUp(wxMouseEvent&) {
    // Ignores a release whose press is already settled, as after Escape has ended a resize.
    if (!std::exchange(buttonDown_, false)) return;
    if (resize_) return EndColumnResize(false);
    if (!editing_) ShowEditor();
    StartEdit();
}

void wxPropEditor::OnMouseLeftDClick(wxMouseEvent& event) {
    // The second press of a double click arrives as this event instead of a left-down. Off the
    // selected row it counts as a plain press, so a column border can still be grabbed. On the
    // selected row buttonDown_ stays false, and the release that follows does nothing.
    if (HitTestRow(event.GetPosition()) != selection_)
        OnMouseLeftDown(event);
    else if (!ToggleRow(selection_))
        StartEdit();
}

void wxPropEditor::OnMouseMove(wxMouseEvent& event) {
    // Motion without the button means that it was released where the grid got no event. The flag
    // is cleared here because EndColumnResize returns early when no resize is under way; a resize
    // keeps the width it has reached.
    const bool releaseWasMissed = buttonDown_ && !event.LeftIsDown();
    if (releaseWasMissed) {
        buttonDown_ = false;
        EndColumnResize(false);
    }
    if (buttonDown_)
        ProcessMouseDrag(event.GetPosition());
    else
        ProcessMouseMove(event.GetPosition());
}

void wxPropEditor::ProcessMouseMove(const wxPoint& point) {
    if (HasFlag(wxPROPEDITOR_RESIZE_COLUMNS))
        SetCursor(HitTestColumnBorder(point) ? wxCursor(wxCURSOR_SIZEWE) : wxNullCursor);

    const wxString tip = GetRowTooltip(HitTestRow(point));
    if (tip.empty())
        UnsetToolTip();
    else if (tip != GetToolTipText())
        SetToolTip(tip);
}

void wxPropEditor::ProcessMouseDrag(const wxPoint& point) {
    if (resize_) {
        const int left = GetColumnLeft(resize_->column);
        // Keeps the border inside the window and the width from going negative. With the column's
        // left at 100 and a client width of 300, a pointer at 350 gives 200 and one at 80 gives 0.
        ResizeColumn(resize_->column, std::max(std::min(point.x, GetClientSize().x) - left, 0));
    } else if (wrongEntry_.empty()) {
        SelectItem(HitTestRow(point));
    }
}

/// The column whose right border is under the pointer and can be dragged.
std::optional<wxPropEditor::Column> wxPropEditor::HitTestColumnBorder(const wxPoint& point) {
    constexpr int kReach = 5;
    const Row* row = HitTestRow(point);
    if (!HasFlag(wxPROPEDITOR_RESIZE_COLUMNS) || !row || !row->IsHeader()) return std::nullopt;
    // The last column is left out, as its width follows from the others. Going from right to left
    // matters when a column has width 0 and two borders coincide: the right one is found, so
    // dragging can widen the collapsed column again. A border at 100 is hit from 96 to 104.
    for (int column = GetColumnCount() - 2; column >= 0; --column)
        if (std::abs(point.x - GetColumnLeft(column + 1)) < kReach) return static_cast<Column>(column);
    return std::nullopt;
}

void wxPropEditor::ResizeColumn(Column column, int width) {
    widths_[column] = width;
    UpdateLastColWidth();
}

void wxPropEditor::EndColumnResize(bool restore) {
    if (!resize_) return;
    if (restore) ResizeColumn(resize_->column, resize_->oldWidth);
    resize_.reset();
    // The button may still be down after Escape. Without this, further motion would select rows
    // and the release would open the editor.
    buttonDown_ = false;
    SetCursor(wxNullCursor);
}
