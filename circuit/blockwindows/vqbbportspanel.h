#pragma once

#include "circuit/blockwindows/vqbblistpage.h"

/// The page with the labels of a building block's circuit, which are the block's ports and contacts. Its edits are
/// steps in the history of that circuit.
class VqBBPortsPanel : public VqBBListPage {
public:
    static constexpr int kIdList = 120;

    VqBBPortsPanel(wxWindow* parent, VqBB& block);

private:
    struct Label {
        KTString entry;  ///< in the list
        int rank = 0;    ///< among all labels of the circuit, from 1
        bool isPort = false;
        KTString text;
        int side = 0;
    };

    std::vector<KTString> ListEntries() override;
    void AddRows(int index) override;
    void OnRowChanged(const KTString& rowName) override;

    std::vector<Label> listed_;
    Label shown_;
};
