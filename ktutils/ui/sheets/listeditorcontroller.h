#pragma once

#include <wx/event.h>

#include <memory>

#include "common/objects/ktevents.h"

class PropertyEditorPnl;
class ktHomoListEditorBase;
class lheEventListener;
class wxListBox;
class wxSplitterEvent;
class wxSplitterWindow;

/// Builds the controls of a list editor in its window and turns their events into the editor's actions.
class ktHomoListEditorController : public wxEvtHandler {
public:
    explicit ktHomoListEditorController(ktHomoListEditorBase& editor);
    ~ktHomoListEditorController() override;

    PropertyEditorPnl& GetPanel() const { return *panel_; }
    wxListBox& GetListBox() const { return *listBox_; }
    void SetSashRatio(float ratio);

    /// Sizes the controls to their content.
    void LayOut();
    /// One line for each item and an empty one; the current item is selected.
    void RefillList();
    void UpdateCurrentLine();

private:
    wxWindow* MakeListPane();
    wxWindow* MakePanelPane();
    void PlaceSash();
    void OnSplitterSize(wxSizeEvent& event);
    void OnSashDrag(wxSplitterEvent& event);
    void SelectCurrentLine();
    /// From 1; 0 without a selection.
    int GetChosenLine() const;
    bool IsItem(int line) const;
    void FollowSelection();
    void OnButton(wxCommandEvent& event);
    void OnListBox(wxCommandEvent& event);
    void OnClose(wxCloseEvent& event);

    ktHomoListEditorBase& editor_;
    float sashRatio_ = 0.35f;
    wxSplitterWindow* splitter_;
    wxListBox* listBox_ = nullptr;
    PropertyEditorPnl* panel_ = nullptr;
    ktEventSource panelEvents_;
    std::unique_ptr<lheEventListener> listener_;
};
