#pragma once

#include "circuit/blockwindows/vqbblistpage.h"

class VqBBVariableBase;

/// The page on which the author of a building block defines its variables.
class VqBBVariablePanel : public VqBBListPage {
public:
    enum CommandId : int { kIdList = 116, kIdNewVariable, kIdRenameVariable, kIdDeleteVariable };

    VqBBVariablePanel(wxWindow* parent, VqBB& block);

private:
    /// A variable as its rows show it.
    struct Rows {
        Rows() = default;
        explicit Rows(const VqBBVariableBase& variable);

        KTString type, name, description, units, defaultValue, rangeMin, rangeMax;
        bool isEditable = false;
    };

    std::vector<KTString> ListEntries() override;
    void AddRows(int index) override;
    void OnRowChanged(const KTString& rowName) override;
    KTString CheckEntry(const KTString& rowName, const KTString& text) const override;

    void AddToolBar();
    bool CanDo(int commandId) const;
    void OnToolCommand(wxCommandEvent& event);
    void NewVariable();
    void RenameVariable();
    /// Runs a command of the block's variables.
    void Execute(const KTString& command);
    void SelectVariable(const KTString& name);

    std::vector<Rows> listed_;
    Rows shown_;
};
