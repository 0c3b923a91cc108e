#pragma once

#include <wx/dialog.h>

#include <functional>

#include "common/containers/list.h"
#include "ui/sheets/listeditor.h"
#include "ui/toolkit/modalloop.h"

/// The list operations for a List<T>, which is changed in place. Bind the rows to the members of GetWorkingItem.
template <class T>
class ktHomoListEditorTemplate : public ktHomoListEditorBase {
public:
    using ListLineFunction = std::function<wxString(const T& item, int index)>;

    explicit ktHomoListEditorTemplate(List<T>* list) : list_(list) { Load(1); }

    /// The function holds over the provider.
    void setListLineFunction(ListLineFunction function) { lineFunction_ = std::move(function); }
    void setListLineProvider(ktHomoListPopEditor* provider) { lineProvider_ = provider; }

    T& GetWorkingItem() { return working_; }
    /// Null outside the list.
    T* GetItem(int index) { return list_->get_ptr(index); }

    wxString getListLine(int index) override {
        T* item = GetItem(index);
        if (item && lineFunction_) return lineFunction_(*item, index);
        if (item && lineProvider_) return lineProvider_->getListLine(item, index);
        return ktHomoListPopEditor::GetDefaultListLine(index);
    }

    int GetNoOfElements() override { return list_->size(); }
    void NewElement(int index) override { Insert(index, T()); }
    void PasteElement(int index) override { Insert(index, clipboard_); }

    void CopyElement(int index) override {
        if (const T* item = GetItem(index)) clipboard_ = *item;
    }

    void CutElement(int index) override {
        if (!GetItem(index)) return;
        CopyElement(index);
        list_->erase(index);
        Load(index <= list_->size() ? index : 1);
    }

    void SelectElement(int index) override {
        if (T* current = GetItem(getCurrentIndex())) *current = working_;
        Load(index);
    }

private:
    void Load(int index) {
        if (const T* item = GetItem(index)) working_ = *item;
    }

    void Insert(int index, const T& item) {
        if (index < 1 || index > list_->size() + 1) return;
        list_->insert(index, item);
        Load(index);
    }

    List<T>* list_;
    T clipboard_ = T();
    T working_ = T();
    ListLineFunction lineFunction_;
    ktHomoListPopEditor* lineProvider_ = nullptr;
};

/// What the dialogs of all item types have in common.
class ktHomoListDialogBase : public wxDialog {
protected:
    ktHomoListDialogBase(wxWindow* parent, const wxString& title, const wxPoint& position, const wxSize& size,
                         long style);
    bool Run(ktHomoListEditorBase& editor, bool modal);

private:
    void OnClose(wxCloseEvent& event);
    void OnCharHook(wxKeyEvent& event);

    wxPoint requestedPosition_;
    ktModalLoop loop_;
    bool modal_ = true;
};

/// A list editor in a dialog. It opens at the given size, or larger when its controls need that.
template <class T>
class ktHomoListEditorDlg : public ktHomoListDialogBase, public ktHomoListEditorTemplate<T> {
public:
    ktHomoListEditorDlg(wxWindow* parent, List<T>* list, const wxString& title,
                        const wxPoint& position = wxDefaultPosition, const wxSize& size = wxDefaultSize,
                        long style = wxDEFAULT_DIALOG_STYLE | wxRESIZE_BORDER)
        : ktHomoListDialogBase(parent, title, position, size, style), ktHomoListEditorTemplate<T>(list) {}

    /// Modal: true when the list was changed; the caller owns the dialog. Modeless: false at once; the dialog, made
    /// with new, destroys itself when it is closed.
    bool Execute(bool modal = true) { return Run(*this, modal); }

    wxWindow* GetWindow() override { return this; }
};
