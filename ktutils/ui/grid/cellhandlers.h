#pragma once

#include <wx/choice.h>
#include <wx/textctrl.h>

#include "ui/grid/cellvalue.h"

class wxDC;
class wxPropEditor;

/// What a text field leaves free before its text, its border included. Other editing controls do the same.
inline constexpr int ktCellTextIndent = 4;

/// Left aligned and vertically centred; a text that does not fit ends in an ellipsis.
void ktDrawCellText(const wxString& text, wxDC& dc, const wxRect& rect);

/// Draws, measures and edits the cells of one data type. A grid has one handler for each type, and the handler one
/// control, a child of that grid, which serves all rows of the type in turn.
class wxPropCellDataTypeHandler {
public:
    virtual void Draw(const wxPropCellValue& value, wxDC& dc, const wxRect& rect) = 0;
    /// The control, loaded with the value; null when the type cannot be edited.
    virtual wxControl* GetEditor(const wxPropCellValue& value, wxPropEditor* grid) = 0;
    /// Reads the control into the value; false, leaving the value alone, when the entry is wrong.
    virtual bool AcceptChanges(wxPropCellValue* value) = 0;
    virtual int GetWidth(const wxPropCellValue& value, wxDC& dc) = 0;
    virtual void MakeReadonly(wxControl* control, bool readOnly);
    virtual ~wxPropCellDataTypeHandler() = default;

    /// The control holds something other than what GetEditor loaded.
    virtual bool IsModified() const { return true; }
    /// Tells the user why AcceptChanges failed.
    virtual wxString DescribeWrongEntry() const;
    /// A dialog is at work on the value, so the edit cannot end.
    virtual bool IsInDialog() const { return false; }
};

/// A handler of values that are shown as a line of text.
class wxPropCellStringViewableHandler : public wxPropCellDataTypeHandler {
public:
    void Draw(const wxPropCellValue& value, wxDC& dc, const wxRect& rect) override;
    int GetWidth(const wxPropCellValue& value, wxDC& dc) override;
    virtual wxString GetValueText(const wxPropCellValue& value) = 0;
};

/// Edits in a text field. A text left as it was loaded leaves the value exactly as it was, whatever digits it hides.
class wxPropCellStringHandler : public wxPropCellStringViewableHandler {
public:
    wxControl* GetEditor(const wxPropCellValue& value, wxPropEditor* grid) override;
    bool AcceptChanges(wxPropCellValue* value) override;
    void MakeReadonly(wxControl* control, bool readOnly) override;
    bool IsModified() const override;
    wxString GetValueText(const wxPropCellValue& value) override;

protected:
    /// False when the text is no value of this type.
    virtual bool Parse(const wxString& text, wxPropCellValue& value) const;
    /// Says that the entry is not `what`, such as "a number".
    wxString DescribeEntryAsNot(const wxString& what) const;

private:
    wxTextCtrl* field_ = nullptr;
    wxString loadedText_;
};

class wxPropCellIntegerHandler : public wxPropCellStringHandler {
public:
    wxString GetValueText(const wxPropCellValue& value) override;
    wxString DescribeWrongEntry() const override;

protected:
    bool Parse(const wxString& text, wxPropCellValue& value) const override;
};

class wxPropCellRealHandler : public wxPropCellStringHandler {
public:
    wxString GetValueText(const wxPropCellValue& value) override;
    wxString DescribeWrongEntry() const override;

protected:
    bool Parse(const wxString& text, wxPropCellValue& value) const override;
};

/// Edits the index of a list of labels.
class wxPropCellChoiceHandler : public wxPropCellDataTypeHandler {
public:
    void Draw(const wxPropCellValue& value, wxDC& dc, const wxRect& rect) override;
    wxControl* GetEditor(const wxPropCellValue& value, wxPropEditor* grid) override;
    bool AcceptChanges(wxPropCellValue* value) override;
    int GetWidth(const wxPropCellValue& value, wxDC& dc) override;
    bool IsModified() const override;
    wxString DescribeWrongEntry() const override;

protected:
    virtual wxArrayString GetLabels(const wxPropCellValue& value) const { return value.GetArrayString(); }
    virtual unsigned GetChosen(const wxPropCellValue& value) const { return value.GetIndex(); }
    virtual void SetChosen(wxPropCellValue& value, unsigned index) const { value.SetIndex(index); }

private:
    wxChoice* choice_ = nullptr;
    int loadedIndex_ = wxNOT_FOUND;
};

/// A choice of "True" and "False".
class wxPropCellBoolHandler : public wxPropCellChoiceHandler {
public:
    wxPropCellBoolHandler();

protected:
    wxArrayString GetLabels(const wxPropCellValue&) const override { return labels_; }
    unsigned GetChosen(const wxPropCellValue& value) const override { return value.GetBool() ? 0 : 1; }
    void SetChosen(wxPropCellValue& value, unsigned index) const override { value = index == 0; }

private:
    wxArrayString labels_;
};

/// For cells without a value.
class wxPropCellVoidHandler : public wxPropCellDataTypeHandler {
public:
    void Draw(const wxPropCellValue&, wxDC&, const wxRect&) override {}
    wxControl* GetEditor(const wxPropCellValue&, wxPropEditor*) override { return nullptr; }
    bool AcceptChanges(wxPropCellValue*) override { return true; }
    int GetWidth(const wxPropCellValue&, wxDC&) override { return 0; }
};
