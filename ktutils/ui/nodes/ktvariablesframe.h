#pragma once

#include <vector>

#include "ui/nodes/frameview.h"

class PropertyEditorPnl;
class ktNamedVariable;
class ktVariablesNode;
class wxPropEditorEvent;

class ktVariablesNodeView : public ktFrameNodeView {
    KT_DECLARE_CLASS(ktVariablesNodeView)
protected:
    wxFrame* CreateFrame(wxWindow* parent) override;
};

/// The window of a variables node: a row for each variable with its name, expression and value. It changes the node
/// by statements only, and follows the node at idle time, so that a script's thousand changes cost one update.
class ktVariablesFrame : public ktNodeFrame, private ktEventListener {
public:
    enum CommandId : int {
        kIdSave = 100,
        kIdSaveAs,
        kIdClose,
        kIdNewVariable,
        kIdRenameVariable,
        kIdRaiseVariable,
        kIdLowerVariable,
        kIdDeleteVariable,
    };

    ktVariablesFrame(ktNodeView* view, wxWindow* parent);
    ~ktVariablesFrame() override;

    /// Null once the window is closed.
    ktVariablesNode* GetVariablesNode() const;
    PropertyEditorPnl& GetPanel() const { return *panel_; }

    using ktNodeFrame::SetTitle;
    /// The node's type and name.
    void SetTitle();
    /// Runs a command of the node, such as "addvariable(x)", and shows its result.
    void Execute(const KTString& command);
    void DoSaveProject();
    bool CommitEdit() override;

    /// Makes the rows anew; the selected variable stays selected.
    void UpdatePropertyEditor();
    void FitNameColumn();
    /// Brings the expressions and values of the rows up to date.
    void HandleVariableChanged();

private:
    struct ShownVariable {
        const ktNamedVariable* variable;  ///< null once it is removed
        KTString expression;              ///< the row's cell is bound to it
    };

    void InitMenuBar();
    void InitToolBar();
    void InitPropertyEditor();

    void OnEvent(ktEvent& event, int datum) override;
    void FollowNode();
    bool RowsMatchNode() const;
    bool HasTypedText() const;
    int IndexOf(const void* variable) const;
    int SelectedIndex() const;
    KTString SelectedName() const;
    void Select(const KTString& name);

    bool CanDo(int commandId) const;
    void OnMenuCommand(wxCommandEvent& event);
    void SaveProjectAs();
    void NewVariable();
    void RenameVariable();
    void DeleteVariable();

    void OnPropEditorChanged(wxPropEditorEvent& event);
    void OnActivate(wxActivateEvent& event);
    void OnClose(wxCloseEvent& event);

    PropertyEditorPnl* panel_ = nullptr;
    std::vector<ShownVariable> shown_;
    const void* movedVariable_ = nullptr;  ///< is to be selected; only compared
    bool outOfDate_ = false;

    wxDECLARE_ABSTRACT_CLASS(ktVariablesFrame);
};
