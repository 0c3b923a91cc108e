/*
 * Shows a value beside an ellipsis button and has it edited in a dialog. GetEditor copies the
 * row's value into working_, OpenDialog lets EditValue change that copy, and AcceptChanges hands
 * it back when the grid ends the edit. The control paints from the same copy.
 */
#include "ui/grid/customcell.h"

#include <wx/button.h>
#include <wx/dcclient.h>

#include "ui/grid/gridcolours.h"
#include "ui/grid/propertygrid.h"
#include "ui/toolkit/wxtext.h"

namespace {

int GetButtonWidth(int characterWidth) {
    // Two and a half characters; multiplying first keeps the half, so 7 pixels give 17.
    return characterWidth * 5 / 2;
}

}  // namespace

wxControl* wxPropCellCustomHandler::GetEditor(const wxPropCellValue& value, wxPropEditor* grid) {
    if (!control_) control_ = new wxPropCellCustomControl(this, grid);
    // The open dialog works on a reference to working_, so reloading now would overwrite its
    // changes.
    if (inDialog_) return control_;
    working_ = value;
    modified_ = false;
    control_->Refresh();
    return control_;
}

bool wxPropCellCustomHandler::AcceptChanges(wxPropCellValue* value) {
    if (value) *value = working_;
    return true;
}

int wxPropCellCustomHandler::GetWidth(const wxPropCellValue&, wxDC& dc) {
    return GetButtonWidth(dc.GetCharWidth());
}

wxPropCellCustomControl::wxPropCellCustomControl(wxPropCellCustomHandler* handler, wxPropEditor* grid)
    : wxControl(grid, wxID_ANY, wxDefaultPosition, wxDefaultSize,
                wxWANTS_CHARS | wxBORDER_NONE | wxFULL_REPAINT_ON_RESIZE),
      handler_(handler),
      grid_(grid),
      button_(new wxButton(this, wxID_ANY, ToWx("…"), wxDefaultPosition, wxDefaultSize, wxBU_EXACTFIT)) {
    SetBackgroundStyle(wxBG_STYLE_PAINT);
    // The keyboard focus stays with the control, whose OnChar opens the dialog on typing.
    button_->SetCanFocus(false);
    button_->Bind(wxEVT_BUTTON, [this](wxCommandEvent&) { OpenDialog(); });
    Bind(wxEVT_LEFT_UP, [this](wxMouseEvent&) { OpenDialog(); });
    Bind(wxEVT_CHAR, &wxPropCellCustomControl::OnChar, this);
    Bind(wxEVT_PAINT, &wxPropCellCustomControl::OnPaint, this);
    Bind(wxEVT_SIZE, &wxPropCellCustomControl::OnSize, this);
}

void wxPropCellCustomControl::OpenDialog(const wxString& typedText) {
    if (!IsThisEnabled() || handler_->inDialog_ || !grid_->StartEdit()) return;

    handler_->inDialog_ = true;
    handler_->typedText_ = typedText;
    const bool changed = handler_->EditValue(handler_->working_, grid_);
    // Must be cleared before EndEdit, which returns without ending anything while the handler is
    // in a dialog.
    handler_->inDialog_ = false;

    // Only ever set here, so cancelling a second dialog does not lose an earlier change.
    if (changed) handler_->modified_ = true;
    // The grid may have hidden this control or moved to another one while the dialog ran.
    if (grid_->GetEditorControl() == this) grid_->EndEdit();  // the dialog was the whole edit
}

wxSize wxPropCellCustomControl::DoGetBestClientSize() const {
    return button_->GetBestSize();
}

void wxPropCellCustomControl::OnPaint(wxPaintEvent&) {
    wxPaintDC dc(this);
    dc.SetBackground(GetBackgroundColour());
    dc.Clear();
    dc.SetFont(grid_->GetFont());
    const ktGridColours colours;
    dc.SetTextForeground(IsEnabled() ? colours.text : colours.dimText);
    const wxRect beside(0, 0, button_->GetPosition().x, GetClientSize().y);
    handler_->Draw(handler_->working_, dc, beside.Deflate(ktCellTextIndent, 0));
}

void wxPropCellCustomControl::OnSize(wxSizeEvent&) {
    const wxSize size = GetClientSize();
    // At least as wide as high: with characters 7 pixels wide, a height of 24 gives 24 and a
    // height of 16 gives 17.
    const int width = std::max(GetButtonWidth(GetCharWidth()), size.y);
    button_->SetSize(size.x - width, 0, width, size.y);
}

void wxPropCellCustomControl::OnChar(wxKeyEvent& event) {
    const wxChar typed = event.GetUnicodeKey();
    if (typed < WXK_SPACE || typed == WXK_DELETE || event.HasModifiers()) return event.Skip();
    // Strip turns a typed space into an empty text, so the space bar acts like the button.
    OpenDialog(wxString(typed).Strip());
}
