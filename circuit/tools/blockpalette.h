#pragma once

#include <wx/menu.h>
#include <wx/weakref.h>

#include <vector>

#include "circuit/tools/placementtools.h"
#include "common/objects/ktevents.h"
#include "ui/toolkit/dropdowntool.h"

class VqBB;

/// The building blocks that a circuit's window offers: their button with its palette, their menu, and the chosen one.
/// It follows the circuit's libraries.
class VqBlockPalette : private ktEventListener {
public:
    explicit VqBlockPalette(VqEditorFrame& frame);

    void AddButton();
    void AppendMenu(wxMenu& insertMenu);
    /// The frame shows another circuit.
    void FollowCircuit();
    /// Makes a block the chosen one, by its number among those of all libraries.
    void SetBBButton(int block);

private:
    /// The blocks of a library, null for one without a circuit.
    using Row = std::vector<const VqBB*>;

    void OnEvent(ktEvent& event, int datum) override;
    std::vector<Row> ListBlocks() const;
    void Refill();
    void FillBBDropDown();
    void BuildBBMenu();
    void ActivateBBRefTool();
    int GetNumBlocks() const;

    VqEditorFrame& frame_;
    uiVqBBRefPlacementEditor tool_;
    ktDropDownTool* button_ = nullptr;
    wxWeakRef<wxMenu> menu_;
    std::vector<Row> rows_;
    int chosen_ = 1;
    const VqBB* chosenBlock_ = nullptr;  ///< only compared, to find it again when the numbers change
};
