/*
 * Draws, measures and edits cells through a text field or a drop-down list. GetEditor creates a
 * handler's one control on first use, then only reloads it and remembers what it loaded.
 * IsModified compares the control with that memory, and AcceptChanges writes the entry back. The
 * number handlers keep the text field's behaviour and replace only the conversion to and from
 * text.
 */
#include "ui/grid/cellhandlers.h"

#include <wx/dc.h>
#include <wx/intl.h>

#include <algorithm>

#include "ui/dialogs/entries.h"
#include "ui/grid/propertygrid.h"
#include "ui/toolkit/theme.h"

void ktDrawCellText(const wxString& text, wxDC& dc, const wxRect& rect) {
    if (text.empty() || rect.width <= 0) return;
    wxString line = text;
    // DrawText would start a new line at each break and leave the one-line cell.
    line.Replace("\n", " ");
    if (dc.GetTextExtent(line).x > rect.width)
        line = wxControl::Ellipsize(line, dc, wxELLIPSIZE_END, rect.width, wxELLIPSIZE_FLAGS_NONE);
    // In a cell 20 pixels high, characters 14 pixels high start 3 pixels below its top.
    dc.DrawText(line, rect.x, rect.y + (rect.height - dc.GetCharHeight()) / 2);
}

void wxPropCellDataTypeHandler::MakeReadonly(wxControl* control, bool readOnly) {
    if (control) control->Enable(!readOnly);
}

wxString wxPropCellDataTypeHandler::DescribeWrongEntry() const {
    return "This entry cannot be used.";
}

// Texts

void wxPropCellStringViewableHandler::Draw(const wxPropCellValue& value, wxDC& dc, const wxRect& rect) {
    ktDrawCellText(GetValueText(value), dc, rect);
}

int wxPropCellStringViewableHandler::GetWidth(const wxPropCellValue& value, wxDC& dc) {
    return dc.GetTextExtent(GetValueText(value)).x;
}

wxControl* wxPropCellStringHandler::GetEditor(const wxPropCellValue& value, wxPropEditor* grid) {
    if (!field_) field_ = new wxTextCtrl(grid, wxID_ANY, "", wxDefaultPosition, wxDefaultSize, wxTE_PROCESS_ENTER);
    // ChangeValue sends no text event. SetValue would send one, and the grid would take the
    // loading for typing and begin an edit.
    field_->ChangeValue(GetValueText(value));
    field_->DiscardEdits();
    field_->SelectAll();
    // Read back from the field, so that a text the field itself altered on loading does not count
    // as modified.
    loadedText_ = field_->GetValue();
    return field_;
}

bool wxPropCellStringHandler::AcceptChanges(wxPropCellValue* value) {
    // Only a changed text is parsed: 0.12345 shown as 0.12 would otherwise be stored as 0.12.
    return !value || !IsModified() || Parse(field_->GetValue(), *value);
}

void wxPropCellStringHandler::MakeReadonly(wxControl* control, bool readOnly) {
    auto* field = dynamic_cast<wxTextCtrl*>(control);
    if (!field) return;
    field->SetEditable(!readOnly);
    // The null colour gives the field its default background back.
    field->SetBackgroundColour(readOnly ? ktReadOnlyFieldColour() : wxNullColour);
}

bool wxPropCellStringHandler::IsModified() const {
    return field_ && field_->GetValue() != loadedText_;
}

wxString wxPropCellStringHandler::GetValueText(const wxPropCellValue& value) {
    return value.GetString();
}

bool wxPropCellStringHandler::Parse(const wxString& text, wxPropCellValue& value) const {
    value = text;
    return true;
}

wxString wxPropCellStringHandler::DescribeEntryAsNot(const wxString& what) const {
    const wxString entry = field_->GetValue().Strip(wxString::both);
    // With "a number", a blank entry gives: Enter a number. The entry 12x gives: "12x" is not a
    // number.
    return entry.empty() ? "Enter " + what + "." : "\"" + entry + "\" is not " + what + ".";
}

// Numbers

wxString wxPropCellIntegerHandler::GetValueText(const wxPropCellValue& value) {
    return wxString::Format("%ld", value.GetLong());
}

wxString wxPropCellIntegerHandler::DescribeWrongEntry() const {
    return DescribeEntryAsNot("a whole number");
}

bool wxPropCellIntegerHandler::Parse(const wxString& text, wxPropCellValue& value) const {
    long number = 0;
    // ToLong must consume the whole text, so 12.5, a blank entry and a number too large for a long
    // are refused before the value is touched.
    if (!text.Strip(wxString::both).ToLong(&number)) return false;
    value = number;
    return true;
}

wxString wxPropCellRealHandler::GetValueText(const wxPropCellValue& value) {
    return ktWriteNumberEntry(value.GetDouble(), value.GetFormat());
}

wxString wxPropCellRealHandler::DescribeWrongEntry() const {
    return DescribeEntryAsNot("a number");
}

bool wxPropCellRealHandler::Parse(const wxString& text, wxPropCellValue& value) const {
    const std::optional<double> number = ktReadNumberEntry(text);
    if (number) value = *number;
    return number.has_value();
}

// Choices

void wxPropCellChoiceHandler::Draw(const wxPropCellValue& value, wxDC& dc, const wxRect& rect) {
    const wxArrayString labels = GetLabels(value);
    // An index past the last label, such as 0 in an empty list, draws nothing.
    if (GetChosen(value) < labels.size()) ktDrawCellText(labels[GetChosen(value)], dc, rect);
}

wxControl* wxPropCellChoiceHandler::GetEditor(const wxPropCellValue& value, wxPropEditor* grid) {
    if (!choice_) choice_ = new wxChoice(grid, wxID_ANY, wxDefaultPosition, wxDefaultSize, 0, nullptr, wxBORDER_NONE);
    const wxArrayString labels = GetLabels(value);
    // Refilling the list would be wasted work when successive rows have the same labels.
    if (choice_->GetStrings() != labels) choice_->Set(labels);
    // An index without a label loads as no selection, so picking any label then counts as a
    // modification.
    loadedIndex_ = GetChosen(value) < labels.size() ? static_cast<int>(GetChosen(value)) : wxNOT_FOUND;
    choice_->SetSelection(loadedIndex_);
    return choice_;
}

bool wxPropCellChoiceHandler::AcceptChanges(wxPropCellValue* value) {
    // With nothing selected there is no index to store, and the value keeps its own.
    if (!choice_ || !value || choice_->GetSelection() == wxNOT_FOUND) return true;
    SetChosen(*value, choice_->GetSelection());
    return true;
}

int wxPropCellChoiceHandler::GetWidth(const wxPropCellValue& value, wxDC& dc) {
    constexpr int kArrowCharacters = 5;
    int widest = 0;
    for (const wxString& label : GetLabels(value)) widest = std::max(widest, dc.GetTextExtent(label).x);
    // Leaves room for the arrow: characters 7 pixels wide add 35 pixels to the widest label.
    return widest + kArrowCharacters * dc.GetCharWidth();
}

bool wxPropCellChoiceHandler::IsModified() const {
    return choice_ && choice_->GetSelection() != loadedIndex_;
}

wxString wxPropCellChoiceHandler::DescribeWrongEntry() const {
    return "Choose one of the entries.";
}

wxPropCellBoolHandler::wxPropCellBoolHandler() {
    // The order matters, as GetChosen and SetChosen take index 0 for true.
    labels_.Add(wxGetTranslation("True"));
    labels_.Add(wxGetTranslation("False"));
}
