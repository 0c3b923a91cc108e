#pragma once

#include <memory>

#include "common/objects/weakeventsource.h"
#include "ui/sheets/propertypanel.h"

class ktHomoListEditorController;

/// Edits a list of like items: New, Cut, Copy and Paste, a list box, and a property panel whose rows are bound to a
/// working copy of the current item. The derived class keeps the items; indices count from 1.
class ktHomoListEditorBase : public ktPropertyRows {
public:
    static constexpr int kNoItem = -1;
    enum ControlId { kCopyId = 1001, kPasteId, kCutId, kNewId, kSashId, kListId };

    ktHomoListEditorBase();
    ktHomoListEditorBase(const ktHomoListEditorBase&) = delete;
    ktHomoListEditorBase& operator=(const ktHomoListEditorBase&) = delete;
    virtual ~ktHomoListEditorBase();

    /// Call it after the rows are added; it shows the first item.
    virtual void SetupWindow();
    virtual wxString getListLine(int index) = 0;
    virtual int GetNoOfElements() = 0;
    /// Inserts a new item and loads it into the working copy.
    virtual void NewElement(int index) = 0;
    /// Moves the item to the clipboard and loads the one now at that index, or else the first.
    virtual void CutElement(int index) = 0;
    virtual void CopyElement(int index) = 0;
    /// Inserts a copy of the clipboard and loads it.
    virtual void PasteElement(int index) = 0;
    /// Writes the working copy back to the current index, then loads the item at `index`.
    virtual void SelectElement(int index) = 0;
    /// The window that is filled with the controls.
    virtual wxWindow* GetWindow() = 0;

    /// The item in the working copy; kNoItem when the list is empty.
    int getCurrentIndex() const { return currentIndex_; }
    /// An item was added, removed or edited.
    bool getDirty() const { return dirty_; }
    /// Where changes are announced; may be null, and is forgotten when it is deleted.
    void setEventSource(ktEventSource* source) { eventSource_.reset(source); }
    void SetListBoxFont(const wxFont& font);
    /// The share of the window's width that lies left of the panel; only values between 0 and 1 are taken.
    void setSashRatio(float ratio);

protected:
    PropertyEditorPnl* PropEd();
    void setDirty(bool dirty);

private:
    friend class ktHomoListEditorController;

    PropertyEditorPnl& GetPanelForRows() override { return *PropEd(); }
    ktHomoListEditorController& Controller();
    bool CloseCell();
    void StoreEditedItem();
    void OnItemEdited();
    void ShowItem(int index);
    void OnListChanged(int loadedIndex);
    void OnNew(int index);
    void OnCut(int index);
    void OnCopy(int index);
    void OnPaste(int index);
    void OnChangeSelection(int index);

    int currentIndex_ = kNoItem;
    bool dirty_ = false;
    ktWeakEventSource eventSource_;
    std::unique_ptr<ktHomoListEditorController> controller_;
};

/// The pop-up editor of a row whose value is a list of like items; it opens a ktHomoListEditorDlg and names its lines.
class ktHomoListPopEditor : public PopEditor {
public:
    using PopEditor::PopEditor;

    virtual wxString getListLine(void* item, int index);
    /// "Element 3"
    static wxString GetDefaultListLine(int index);
};
