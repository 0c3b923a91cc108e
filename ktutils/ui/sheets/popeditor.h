#pragma once

#include <wx/gdicmn.h>
#include <wx/string.h>

class wxWindow;

/// Opens a window of its own for the variable of a property row whose value cannot be typed into a cell.
class PopEditor {
public:
    PopEditor(wxWindow* owner, const char* title);
    virtual ~PopEditor() = default;

    /// True when the variable was changed.
    virtual bool Execute(bool readOnly) = 0;
    /// The text of the cell.
    virtual wxString GetValueString() { return "more..."; }

    /// Where the editor's window opens, in screen coordinates.
    wxPoint GetEditorPosn() const;
    /// The row's variable; null until the editor is given to a row.
    void* getProp() const { return variable_; }
    wxWindow* getParent() const { return owner_; }
    void setParent(wxWindow* owner) { owner_ = owner; }
    const wxString& getTitle() const { return title_; }
    void setTitle(const char* title);

private:
    friend class KTPropVoid;

    void* variable_ = nullptr;
    wxWindow* owner_;
    wxString title_;
};
