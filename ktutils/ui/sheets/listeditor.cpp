/*
 * Keeps three things in step: the derived class's list, its working copy of one item, and the
 * panel rows bound to that copy. Edits travel from the rows through GetData to the working copy
 * and from there through SelectElement into the list. The controller calls CloseCell before an
 * action, because New, Cut, Paste and a new selection overwrite the working copy.
 */
#include "ui/sheets/listeditor.h"

#include <wx/listbox.h>

#include "ui/sheets/listeditorcontroller.h"

ktHomoListEditorBase::ktHomoListEditorBase() = default;
// Defined here because the unique_ptr needs the complete controller type, which the header only
// declares.
ktHomoListEditorBase::~ktHomoListEditorBase() = default;

/// Made on first use, as the window is not known during construction.
ktHomoListEditorController& ktHomoListEditorBase::Controller() {
    if (!controller_) controller_ = std::make_unique<ktHomoListEditorController>(*this);
    return *controller_;
}

PropertyEditorPnl* ktHomoListEditorBase::PropEd() {
    return &Controller().GetPanel();
}

void ktHomoListEditorBase::SetupWindow() {
    // The working copy must hold the first item by now; ktHomoListEditorTemplate loads it in its
    // constructor.
    currentIndex_ = GetNoOfElements() > 0 ? 1 : kNoItem;
    PropEd()->Execute(false);
    PropEd()->SetFocus();
    Controller().LayOut();
    Controller().RefillList();
}

void ktHomoListEditorBase::SetListBoxFont(const wxFont& font) {
    Controller().GetListBox().SetFont(font);
}

void ktHomoListEditorBase::setSashRatio(float ratio) {
    Controller().SetSashRatio(ratio);
}

void ktHomoListEditorBase::setDirty(bool dirty) {
    dirty_ = dirty;
    RaisePropChanged(eventSource_.get());
}

/// Brings all that was entered into the list; false when the open entry is wrong. Every action begins with it.
bool ktHomoListEditorBase::CloseCell() {
    if (!PropEd()->CloseCell()) return false;
    StoreEditedItem();
    if (PropEd()->getDirty() && !dirty_) setDirty(true);
    return true;
}

void ktHomoListEditorBase::StoreEditedItem() {
    if (currentIndex_ == kNoItem) return;
    PropEd()->GetData();
    // Selecting the current index again writes the working copy to the list and reloads the same
    // item.
    SelectElement(currentIndex_);
    Controller().UpdateCurrentLine();
}

void ktHomoListEditorBase::OnItemEdited() {
    StoreEditedItem();
    setDirty(true);
}

/// For the item that has just been loaded into the working copy.
void ktHomoListEditorBase::ShowItem(int index) {
    currentIndex_ = index;
    PropEd()->UnsetSelection();
    PropEd()->SetData();
}

void ktHomoListEditorBase::OnListChanged(int loadedIndex) {
    // The index has to be set first, as RefillList selects the line it names.
    ShowItem(loadedIndex);
    Controller().RefillList();
    setDirty(true);
}

void ktHomoListEditorBase::OnNew(int index) {
    NewElement(index);
    OnListChanged(index);
}

void ktHomoListEditorBase::OnCut(int index) {
    CutElement(index);
    const int count = GetNoOfElements();
    // Must name the item that CutElement has loaded: cutting 2 of 3 stays at 2, cutting 3 of 3
    // goes to 1.
    OnListChanged(count == 0 ? kNoItem : index <= count ? index : 1);
}

void ktHomoListEditorBase::OnCopy(int index) {
    CopyElement(index);
}

void ktHomoListEditorBase::OnPaste(int index) {
    PasteElement(index);
    OnListChanged(index);
}

void ktHomoListEditorBase::OnChangeSelection(int index) {
    // Must come before ShowItem, since the write-back goes to the index that is still current.
    SelectElement(index);
    ShowItem(index);
}

wxString ktHomoListPopEditor::getListLine(void*, int index) {
    return GetDefaultListLine(index);
}

wxString ktHomoListPopEditor::GetDefaultListLine(int index) {
    return wxString::Format("Element %d", index);
}
