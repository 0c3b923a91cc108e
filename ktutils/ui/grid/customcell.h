#pragma once

#include <wx/control.h>

#include "ui/grid/cellhandlers.h"

class wxButton;

/// A handler of values that are edited in a dialog. The dialog changes a working copy, which the row takes when the
/// edit ends.
class wxPropCellCustomHandler : public wxPropCellDataTypeHandler {
public:
    wxControl* GetEditor(const wxPropCellValue& value, wxPropEditor* grid) override;
    bool AcceptChanges(wxPropCellValue* value) override;
    /// This body gives the width of the button.
    int GetWidth(const wxPropCellValue& value, wxDC& dc) override = 0;
    bool IsModified() const override { return modified_; }
    bool IsInDialog() const override { return inDialog_; }

    /// Opens the dialog over `parent`, which is the grid; true when it changed the value.
    virtual bool EditValue(wxPropCellValue& value, wxWindow* parent) = 0;

protected:
    /// What was typed into the cell to open the dialog, for its field if it has one for the value; else empty.
    const wxString& GetTypedText() const { return typedText_; }

private:
    friend class wxPropCellCustomControl;

    wxPropCellValue working_;
    wxString typedText_;
    bool modified_ = false;
    bool inDialog_ = false;
    wxControl* control_ = nullptr;
};

/// Shows a custom handler's working value beside an ellipsis button. The button, a click or typing opens the dialog.
class wxPropCellCustomControl : public wxControl {
public:
    wxPropCellCustomControl(wxPropCellCustomHandler* handler, wxPropEditor* grid);

    /// What the button does.
    void OpenDialog(const wxString& typedText = {});

protected:
    wxSize DoGetBestClientSize() const override;

private:
    void OnPaint(wxPaintEvent& event);
    void OnSize(wxSizeEvent& event);
    void OnChar(wxKeyEvent& event);

    wxPropCellCustomHandler* handler_;
    wxPropEditor* grid_;
    wxButton* button_;
};
