#pragma once

#include "ui/dialogs/ddialog.h"

class PopEditor;
class wxListBox;

/// A list with New, Cut, Copy, Paste and Edit, for items that are edited in a window of their own. The derived class
/// keeps the items; indices count from 1.
class ktListPropEditorBase : public DDialog {
public:
    /// While the dialog lives, it is the owner window of `editor`, which may be null.
    ktListPropEditorBase(wxWindow* parent, const char* title, PopEditor* editor);
    ~ktListPropEditorBase() override;

    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;
    /// Refills the list.
    void SetData() override;

    virtual wxString getListLine(int index);
    virtual int GetNoOfElements() = 0;
    virtual void NewElement(int index) = 0;
    virtual void CutElement(int index) = 0;
    virtual void CopyElement(int index) = 0;
    virtual void PasteElement(int index) = 0;
    virtual void EditElement(int index) = 0;

protected:
    PopEditor* getEditor() const { return editor_; }

private:
    bool Perform(const wxString& name, const wxCommandEvent& event);

    PopEditor* editor_;
    wxWindow* formerOwner_;
    wxListBox* listBox_;
};
