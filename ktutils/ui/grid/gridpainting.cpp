// How the grid looks.

#include <wx/dcclient.h>

#include "ui/grid/cellhandlers.h"
#include "ui/grid/gridcolours.h"
#include "ui/grid/propertygrid.h"
#include "ui/toolkit/theme.h"

namespace {

// Without a pen no outline is drawn, so the colour fills exactly the rectangle.
void Fill(wxDC& dc, const wxRect& rect, const wxColour& colour) {
    dc.SetPen(*wxTRANSPARENT_PEN);
    dc.SetBrush(colour);
    dc.DrawRectangle(rect);
}

}  // namespace

void wxPropEditor::OnPaint(wxPaintEvent&) {
    wxPaintDC dc(this);
    const ktGridColours colours;
    const wxRect area = GetUpdateRegion().GetBox();
    // With wxBG_STYLE_PAINT nothing is erased beforehand, so the ground must also cover the area
    // beside and below the rows.
    Fill(dc, area, colours.ground);

    dc.SetFont(GetFont());
    // Rows are looked up in scrolled-out coordinates, and only those that touch the area are
    // drawn.
    const int top = CalcUnscrolledPosition(area.GetTopLeft()).y;
    for (const Row* row : HitTestRowRange(top, top + area.height)) DrawRow(dc, *row, colours);
}

void wxPropEditor::DrawRow(wxDC& dc, const Row& row, const ktGridColours& colours) {
    const wxRect rect = GetRowRect(&row);
    Fill(dc, rect, colours.line);  // what the cells leave of it are the grid lines
    if (!row.IsSelectable()) return DrawBand(dc, row, rect, colours);

    const bool selected = &row == selection_;
    const wxRect name = GetCellRect(rect, kNameColumn);
    Fill(dc, name, selected ? colours.selection : colours.ground);
    dc.SetTextForeground(selected ? colours.selectionText : IsEnabled() ? colours.text : colours.dimText);
    ktDrawCellText(row.GetDisplayName(), dc, GetTextRect(name));

    DrawValueCell(dc, row, GetCellRect(rect, kValueColumn), colours);

    if (!hasExtraColumn_) return;
    const wxRect extra = GetCellRect(rect, kExtraColumn);
    Fill(dc, extra, colours.ground);
    dc.SetTextForeground(IsEnabled() ? colours.text : colours.dimText);
    ktDrawCellText(row.GetExtra(), dc, GetTextRect(extra));
}

/// A header, sub-header or spacer.
void wxPropEditor::DrawBand(wxDC& dc, const Row& row, const wxRect& rect, const ktGridColours& colours) {
    // The pixel left at the bottom is the grid line. No vertical lines cross a band.
    const wxRect band(rect.x, rect.y, rect.width, rect.height - 1);
    Fill(dc, band, row.IsHeader() ? colours.header : colours.subheader);

    const wxDCFontChanger bold(dc, GetFont().Bold());
    dc.SetTextForeground(IsEnabled() ? colours.text : colours.dimText);
    // A sub-header's name may use the full width. A spacer comes this way too, with an empty name.
    if (!row.IsHeader()) return ktDrawCellText(row.GetDisplayName(), dc, GetTextRect(band));

    // In the order of the columns, which index this array; a header's text is kept as its value.
    const wxString titles[] = {row.GetDisplayName(), row.GetValue()->GetString(), row.GetExtra()};
    for (int column = 0; column < GetColumnCount(); ++column)
        ktDrawCellText(titles[column], dc, GetTextRect(GetCellRect(rect, static_cast<Column>(column))));
}

void wxPropEditor::DrawValueCell(wxDC& dc, const Row& row, const wxRect& cell, const ktGridColours& colours) {
    // The control shows the value itself. The cell around it gets the control's colour, so that no
    // differing edge is seen.
    if (&row == selection_ && editor_) return Fill(dc, cell, GetEditorColour(colours));

    const bool editable = !row.IsReadOnly() && IsEnabled();
    Fill(dc, cell, editable && row.TakesExpression() ? colours.expression : colours.ground);
    wxPropCellDataTypeHandler* handler = GetHandler(&row);
    if (!handler) return;
    // Keeps a long value from running into the next column; the clipping ends with the function.
    const wxDCClipper clip(dc, cell);
    dc.SetTextForeground(editable ? colours.editableText : colours.dimText);
    handler->Draw(*row.GetValue(), dc, GetTextRect(cell));
}

// Needs a selection. A wrong entry outranks the read-only colour, and that one the colour for
// expressions.
wxColour wxPropEditor::GetEditorColour(const ktGridColours& colours) const {
    if (!wrongEntry_.empty()) return ktWrongEntryColour();
    if (selection_->IsReadOnly()) return ktReadOnlyFieldColour();
    return selection_->TakesExpression() ? colours.expression : colours.ground;
}

void wxPropEditor::StyleEditor() {
    // Needs a selection with its control and handler. A read-only text field may keep the focus;
    // other controls give it up before they are made read-only.
    if (selection_->IsReadOnly() && !dynamic_cast<wxTextCtrl*>(editor_)) TakeFocusFromEditor();
    activeHandler_->MakeReadonly(editor_, selection_->IsReadOnly());
    // A choice control keeps its own background.
    if (!dynamic_cast<wxChoice*>(editor_)) editor_->SetBackgroundColour(GetEditorColour(ktGridColours()));
    // The cell around the control takes its colour from the same state, so it is repainted along
    // with it.
    RefreshRow(selection_);
}
