/*
 * Lists the labels of a block's circuit as ports and contacts, and turns edits of a label into
 * statements run in that circuit's own command history. ListEntries fills listed_, AddRows copies
 * one item of it into shown_ for the grid to edit, and OnRowChanged compares the two to see
 * whether there is anything to send. An index from the list therefore fits only the listed_ of the
 * latest fill.
 */
#include "circuit/blockwindows/vqbbportspanel.h"

#include <wx/listbox.h>

#include <algorithm>

#include "circuit/blocks/vqbb.h"
#include "circuit/blocks/vqbbdevice.h"
#include "circuit/blocks/vqdevicelabels.h"
#include "circuit/document/vqdevicenode.h"
#include "common/commands/statement.h"
#include "common/text/numbertext.h"
#include "editor/history/runstatement.h"
#include "ui/sheets/propertypanel.h"

VqBBPortsPanel::VqBBPortsPanel(wxWindow* parent, VqBB& block) : VqBBListPage(parent, block, kIdList) {
    GetListBox().SetToolTip("What the tool \"Label\" has labelled in the block's circuit");
    FillList();
}

std::vector<KTString> VqBBPortsPanel::ListEntries() {
    listed_.clear();
    const VqBBDevice* circuit = GetBlock()->GetDevice();
    if (!circuit) return {};

    // Ports and contacts are counted apart, and their sum is the label's place among all labels. A
    // port, a contact and a port become Port1 with rank 1, Contact1 with rank 2 and Port2 with
    // rank 3.
    int ports = 0, contacts = 0;
    for (const VqDeviceLabel* label : circuit->GetLabelsList().GetLabels()) {
        const bool isPort = label->GetType() == VqDeviceLabel::kPort;
        const KTString terminal = isPort ? "Port" + numtoA(++ports) : "Contact" + numtoA(++contacts);
        listed_.push_back(
            {terminal + ": " + label->GetText(), ports + contacts, isPort, label->GetOwnText(), label->GetSide()});
    }
    // Sorting loses the circuit's own order, which from here on survives only in rank.
    std::ranges::sort(listed_, {}, [](const Label& label) { return TextView(label.entry); });

    std::vector<KTString> entries;
    for (const Label& label : listed_) entries.push_back(label.entry);
    return entries;
}

void VqBBPortsPanel::AddRows(int index) {
    static constexpr int kSides[] = {VqDeviceLabel::kLeft, VqDeviceLabel::kRight};
    shown_ = listed_[index];
    GetGridPanel().AddProp("name", "label text", shown_.text, "");
    if (shown_.isPort)
        GetGridPanel().AddProp("side", "side of BB on which port will appear", shown_.side, "left;right", kSides);
}

void VqBBPortsPanel::OnRowChanged(const KTString& rowName) {
    const VqBBDevice* circuit = GetBlock()->GetDevice();
    Label& known = listed_[GetSelectedIndex()];
    if (!circuit || (known.text == shown_.text && known.side == shown_.side)) return;
    // Updated before the statement runs, so that a second notice of the same value sends nothing.
    known = shown_;
    MarkOutOfDate();

    // The statement must use the rank and not the list index: rank 3 gives ".label3" wherever the
    // sorted list shows it.
    const KTString label = circuit->GetLabelsList().GetPath() + ".label" + numtoA(shown_.rank);
    ktRunStatement(&circuit->GetCircuitNode()->GetCommandManager(),
                   rowName == "side" ? Assign(label, "side", shown_.side) : Assign(label, "labeltext", shown_.text));
}
