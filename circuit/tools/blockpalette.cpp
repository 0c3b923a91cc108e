/*
 * Keeps the button, the menu and the chosen block of a circuit's window in step with its
 * libraries. A change event or another circuit leads to Refill, which lists the blocks anew, finds
 * the chosen one again and rebuilds both controls. Blocks are numbered from 1 through all
 * libraries, and that number links command ids, palette items, menu items and the statement that
 * the placement tool runs. Blocks without a circuit are not offered but still use up a number.
 */
#include "circuit/tools/blockpalette.h"

#include <algorithm>

#include "circuit/blocks/vqbb.h"
#include "circuit/blocks/vqbblibproject.h"
#include "circuit/blocks/vqbblibrarylist.h"
#include "circuit/document/vqdevice.h"
#include "circuit/frame/vqeditorframe.h"
#include "ui/toolkit/pictures.h"
#include "ui/toolkit/wxtext.h"

namespace {

// Each offered block needs a command id of its own, so the id range sets the limit.
constexpr int kMostBlocks = kVqIdLastBlock - kVqIdFirstBlock + 1;
/// A larger library takes several rows of the palette, which would else leave the screen.
constexpr int kMostColumns = 32;

// The inverse is in the constructor's choose: block 1 has kVqIdFirstBlock, block 5 the id four
// higher.
int IdOfBlock(int block) {
    return kVqIdFirstBlock + block - 1;
}

wxBitmapBundle GenericPicture() {
    return ktGetBitmapBundle("IDB_Vq_generic_bb_ref", nullptr);
}

// Carries the button's own id instead of a block's, so it never stands for a choice.
ktDropDownItem ItemWithoutBlock() {
    return {kVqIdBlockButton, GenericPicture(), "Building block reference",
            "Add building block reference to the device"};
}

ktDropDownItem ItemOf(const VqBB& block, int number) {
    const wxString name = ToWx(block.getName()), library = ToWx(GetProjectFileNameOnly(&block));
    const wxBitmap* own = block.GetToolPicture().GetBitmap();
    return {IdOfBlock(number), own ? wxBitmapBundle(*own) : GenericPicture(), name + " (" + library + ")",
            "Add a " + name + " (from " + library + ") to the device"};
}

}  // namespace

// The tool gets a function instead of a number, so it sees the choice as it is at each click.
// chosen_ is declared after tool_ and not yet set here, so the function must not be called during
// construction.
VqBlockPalette::VqBlockPalette(VqEditorFrame& frame) : frame_(frame), tool_(frame, [this] { return chosen_; }) {
    const auto canPlace = [this] { return !frame_.IsReadOnly() && GetNumBlocks() > 0; };
    const auto choose = [this](int id) {
        SetBBButton(id - kVqIdFirstBlock + 1);
        ActivateBBRefTool();
    };
    frame.BindCommand(kVqIdBlockMenu, {}, canPlace);
    frame.BindCommand(kVqIdBlockButton, std::bind_front(&VqBlockPalette::ActivateBBRefTool, this), canPlace);
    frame.BindCommands(kVqIdFirstBlock, kVqIdLastBlock, choose, canPlace);
}

void VqBlockPalette::AddButton() {
    button_ = &frame_.AddDropDownButton(kVqIdBlockButton, {ItemWithoutBlock()}, 1, wxITEM_CHECK);
    // Before the first Refill there is no chosen block, and this shows the placeholder.
    FillBBDropDown();
}

void VqBlockPalette::AppendMenu(wxMenu& insertMenu) {
    // The menu that it is appended to owns it. The weak reference turns null when that one
    // destroys it, and BuildBBMenu then does nothing.
    menu_ = new wxMenu;
    insertMenu.Append(kVqIdBlockMenu, "&Building block", menu_);
    BuildBBMenu();
}

void VqBlockPalette::ActivateBBRefTool() {
    if (frame_.GetStatusBar()) frame_.SetStatusText({});
    frame_.ActivateTool(kVqIdBlockButton, tool_);
}

int VqBlockPalette::GetNumBlocks() const {
    return frame_.GetCircuit() ? frame_.GetCircuit()->GetBBLibraryList().GetNumBBs() : 0;
}

void VqBlockPalette::SetBBButton(int block) {
    // Brings rows and items up to date first, so that the number is checked and shown against the
    // present libraries. A number out of range leaves the choice as it was.
    Refill();
    if (block < 1 || block > GetNumBlocks()) return;
    const VqBB* wanted = frame_.GetCircuit()->GetBBLibraryList().GetBB(block);
    if (!wanted->GetDevice()) return;  // the button could not show it
    chosen_ = block;
    chosenBlock_ = wanted;
    if (button_) button_->ShowItem(IdOfBlock(block));
}

// Following the libraries

void VqBlockPalette::FollowCircuit() {
    // Drops the previous circuit first, or its changes would still cause refills. Without a
    // circuit the list is empty and the controls fall back to their empty state.
    RemoveAllSources();
    if (frame_.GetCircuit()) ListenTo(frame_.GetCircuit()->GetEventNode(), KTEVT_CHANGED);
    Refill();
}

void VqBlockPalette::OnEvent(ktEvent&, int) {
    Refill();
}

std::vector<VqBlockPalette::Row> VqBlockPalette::ListBlocks() const {
    if (!frame_.GetCircuit()) return {};
    const VqBBLibraryList& libraries = frame_.GetCircuit()->GetBBLibraryList();
    std::vector<Row> rows(libraries.GetNumLibraries());
    // One row per library, even an empty one. Libraries and their blocks count from 1, the vector
    // from 0.
    for (int i = 1; Row & row : rows) {
        const VqBBLibProject& library = *libraries.GetLibrary(i++);
        for (int k = 1; k <= library.GetNumBBs(); ++k)
            row.push_back(library.GetBB(k)->GetDevice() ? library.GetBB(k) : nullptr);
    }
    return rows;
}

void VqBlockPalette::Refill() {
    std::vector<Row> rows = ListBlocks();
    // The rows are compared by their pointers, so an event that leaves the lists alone costs no
    // rebuild.
    if (rows == rows_) return;
    rows_ = std::move(rows);

    // The chosen block stays the chosen one; if it has gone, the first takes its place.
    const VqBB* const before = std::exchange(chosenBlock_, nullptr);
    int number = 0;
    for (const Row& row : rows_) {
        for (const VqBB* block : row) {
            // The first block on offer is taken provisionally and replaced when the former one
            // turns up. If that was number 3 and a library of two blocks now comes before it, the
            // choice goes to 1 and then to 5.
            if (++number <= kMostBlocks && block && (!chosenBlock_ || block == before))
                std::tie(chosen_, chosenBlock_) = std::pair(number, block);
        }
    }

    FillBBDropDown();
    BuildBBMenu();
    // With nothing left to place, the active tool would have no use.
    if (!chosenBlock_ && frame_.GetCurrentTool() == kVqIdBlockButton) frame_.ResetTool();
    if (number > kMostBlocks) warnfn("Could not display all building blocks in menu, limit is %d.\n", kMostBlocks);
}

void VqBlockPalette::FillBBDropDown() {
    if (!button_) return;
    if (!chosenBlock_) {
        button_->SetItems({ItemWithoutBlock()}, 1);
        return button_->ShowItem(kVqIdBlockButton);
    }

    // A chosen block implies at least one row that isn't empty, so the maximum exists and columns
    // is not zero, which the remainder below relies on.
    const int columns = std::min<int>(std::ranges::max(rows_, {}, &Row::size).size(), kMostColumns);
    std::vector<ktDropDownItem> items;
    // Blanks fill up each library's last line so that the next starts a new one. With libraries of
    // 3 and 40 blocks there are 32 columns: 3 items and 29 blanks, then 40 items and 24 blanks, 96
    // in all.
    for (int number = 0; const Row& row : rows_) {
        for (const VqBB* block : row)
            if (++number <= kMostBlocks && block) items.push_back(ItemOf(*block, number));
        while (items.size() % columns != 0) items.push_back({wxID_NONE, {}, {}});
    }
    button_->SetItems(std::move(items), columns);
    button_->ShowItem(IdOfBlock(chosen_));
}

void VqBlockPalette::BuildBBMenu() {
    if (!menu_) return;
    while (menu_->GetMenuItemCount() > 0) menu_->Destroy(menu_->FindItemByPosition(0));
    for (int number = 0; const Row& row : rows_) {
        wxMenu* library = nullptr;
        for (const VqBB* block : row) {
            // Counts before skipping, so that the numbers agree with those of the palette. The
            // submenu is made at the first block shown, which spares libraries with none an empty
            // entry.
            if (++number > kMostBlocks || !block) continue;
            if (!library) {
                library = new wxMenu;
                // An ampersand in a name would else be taken as the mark of a shortcut key.
                menu_->Append(kVqIdBlockMenu, wxControl::EscapeMnemonics(ToWx(GetProjectFileNameOnly(block))), library);
            }
            library->Append(IdOfBlock(number), wxControl::EscapeMnemonics(ToWx(block->getName())),
                            ItemOf(*block, number).longHelp);
        }
    }
}
