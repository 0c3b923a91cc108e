#pragma once

// Dialogs and panels that edit a list of records, one at a time. Their layout has the list box, radio box or choice
// "IDC_DATALIST" and may have the buttons "IDC_NEW", "IDC_DELETE", "IDC_CUT", "IDC_COPY" and "IDC_PASTE", the choice
// "IDC_NEWTYPE" and the static text "IDC_TYPESTRING".

#include <map>
#include <vector>

#include "common/text/ktstring.h"
#include "ui/dialogs/ddialog.h"

class wxControl;

/// The logic of a list editor. The derived class keeps the records and the selection, a copy of one record whose
/// fields it binds to the controls. Indices count from 1. Failures are reported through `error`.
class ListEditorBase {
public:
    /// A fixed list has no blank line for appending, and New, Delete and Cut do nothing.
    static constexpr int kFixedList = 1;

    virtual ~ListEditorBase() = default;

    /// Must be overridden when there are types.
    virtual void OnGetSelectionType(KTString& type);
    /// The selection's line in the list.
    virtual void OnGetSelectionString(KTString& text);
    virtual bool OnDeleteElt(int index) = 0;
    virtual void OnInsertNewElt(int index, const KTString& type) = 0;
    virtual void OnCopyListEltToSelection(int index) = 0;
    virtual void OnCopySelectionToListElt(int index) = 0;
    virtual void OnCopyEltToClipboard(int index) = 0;
    virtual void OnPasteElt(int index) = 0;
    virtual int OnGetNumElts() = 0;

    /// Shows the panel, in the place of the control named `placeholder`, for records of the type; "" is every type.
    void DConnectType(DPanel* panel, const char* placeholder, const char* type);
    void DConnectType(wxControl* control, const char* type);

    /// Shows that record. What was typed is not stored: call GetData first.
    void SetListSelection(unsigned index);
    /// 0 or more than the number of records when none is being edited.
    int GetListSelection() const { return current_; }

    /// Stores the selection in the current record and renews its line.
    void CopySelectionToListElt();

protected:
    ListEditorBase(DWindowB& owner, int flags);

    void SetupTypes();
    void RefillListBox();
    void UpdateListSelection();
    bool CheckTypePanels();
    /// False when the command is not one of the list's.
    bool HandleListCommand(const wxString& name, const wxCommandEvent& event);

    virtual void OnDefaultAction(wxControl*) {}

private:
    struct TypeInfo {
        KTString type;
        wxWindow* window;
        DPanel* panel;  ///< null for a single control
        KTString placeholder;
    };

    bool IsFixed() const { return flags_ & kFixedList; }
    bool HasCurrent() { return current_ >= 1 && current_ <= OnGetNumElts(); }
    bool IsInUse(const TypeInfo& info) { return HasCurrent() && (info.type.Empty() || info.type == currentType_); }

    void PlacePanel(DPanel& panel, wxWindow* placeholder);
    void ShowCurrentType();
    wxString LineOfSelection();
    void ShowChangedList();

    bool StoreEdits();
    void Choose(int index);
    void Insert(const std::function<void(int index)>& insertRecord);
    void New();
    bool Copy();
    void Delete();

    DWindowB& owner_;
    int flags_;
    wxWindow* list_;
    int current_ = 1;
    KTString currentType_;
    std::vector<TypeInfo> typeInfos_;
    std::vector<std::string> typeNames_;
    int newType_ = 0;
    bool newTypeIsBound_ = false;
    bool clipboardFull_ = false;
    std::map<wxWindow*, wxSizer*> panelStacks_;  // by placeholder
};

/// Joins the list's logic with DDialog or DPanel.
template <class Window>
class ListEditorWindow : public Window, public ListEditorBase {
public:
    ListEditorWindow(wxWindow* parent, const char* layout, int flags = 0)
        : Window(parent, layout), ListEditorBase(static_cast<DWindowB&>(*this), flags) {}

    void GetData() override {
        Window::GetData();
        CopySelectionToListElt();
    }

    void SetData() override {
        RefillListBox();
        Window::SetData();
    }

    void SetupWindow() override {
        SetupTypes();
        Window::SetupWindow();
        UpdateListSelection();
    }

    bool CheckEntries() override { return Window::CheckEntries() && CheckTypePanels(); }

    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override {
        if (!HandleListCommand(name, event)) Window::OnCommand(control, name, event);
    }
};

using ListEditorPanel = ListEditorWindow<DPanel>;

class ListEditorDlg : public ListEditorWindow<DDialog> {
public:
    using ListEditorWindow::ListEditorWindow;

    /// OK leaves the dialog open when storing the record fails.
    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;
};
