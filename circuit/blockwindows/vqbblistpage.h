#pragma once

#include <wx/panel.h>

#include <vector>

#include "ui/mainwindow/useractions.h"

class PropertyEditorPnl;
class VqBB;
class wxListBox;

/// A page of a building block's window: a list of entries, and beside it a grid with the rows of the selected one.
/// The rows are bound to copies, and the page keeps no pointer into the block.
class VqBBListPage : public wxPanel {
public:
    /// Makes the list anew. The selected entry stays so; when it is gone, the one that is in its place now.
    void FillList();
    /// From 0; one beyond the end selects the last entry.
    void Select(int index);
    /// -1 in an empty list.
    int GetSelectedIndex() const { return selected_; }

    /// Takes what is being typed. False when that is wrong: the cell then has the focus.
    bool CloseCell();
    /// Takes what is being typed, or drops it when it is wrong.
    void LeaveCell();
    /// The list is made anew at the next idle time at which no cell is being edited.
    void MarkOutOfDate() { outOfDate_ = true; }

    PropertyEditorPnl& GetGridPanel() const { return *grid_; }

protected:
    /// The derived class ends its construction with FillList.
    VqBBListPage(wxWindow* parent, VqBB& block, int listId);

    /// Null once it is deleted.
    VqBB* GetBlock() const;
    wxListBox& GetListBox() const { return *list_; }

    // These are called only while the block exists.
    virtual std::vector<KTString> ListEntries() = 0;
    virtual void AddRows(int index) = 0;
    /// The bound copies hold what the cells say.
    virtual void OnRowChanged(const KTString& rowName) = 0;
    /// Why the text cannot stand in that row; empty when it can.
    virtual KTString CheckEntry(const KTString& /*rowName*/, const KTString& /*text*/) const { return ""; }

private:
    void RebuildRows();
    void OnEntryClicked(wxCommandEvent& event);

    WatchedNode block_;
    wxListBox* list_;
    PropertyEditorPnl* grid_;
    int selected_ = -1;
    bool outOfDate_ = false;
};
