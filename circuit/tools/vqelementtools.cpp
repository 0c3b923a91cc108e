/*
 * Builds the placement tools of a circuit window from constant tables, one row for each tool and
 * one group for each toolbar button and sub-menu. Constructing VqElementTools creates an editor
 * for each row and binds the commands on the frame. Buttons and menus merely carry the same ids,
 * so they can be added later, or left out, without touching the tools. A chosen id becomes the
 * current tool of its group, and its editor is then handed to the frame under the id of the
 * group's button.
 */
#include "circuit/tools/vqelementtools.h"

#include <algorithm>
#include <map>
#include <span>

#include "circuit/frame/vqeditorframe.h"
#include "circuit/tools/blockpalette.h"
#include "circuit/tools/terminaltools.h"
#include "ui/toolkit/pictures.h"

namespace {

// One row of the tables below. A row without typeWord and cursor needs a case of its own in
// NewEditor; the default there would pass the nulls on to the element editor.
struct Tool {
    int id;
    const char* picture;
    const char* label;
    /// What it adds, for its help.
    const char* kind;
    // Of the tools that add an element
    const char* typeWord = nullptr;
    const char* cursor = nullptr;
};

constexpr Tool kConnectors[] = {
    {kVqIdLink, "IDB_Vq_link", "Link", "a link"},
    {kVqIdWire, "IDB_Vq_wire", "Wire", "a wire"},
};

constexpr Tool kJoins[] = {
    {kVqIdFacet, "IDB_Vq_facet", "Facet", "a facet", "facet", "IDC_Vq_facet"},
    {kVqIdPowerSplitter, "IDB_Vq_rhs_power_splitter", "Power Splitter", "a power splitter", "powersplitter",
     "IDC_Vq_rhs_power_splitter"},
    {kVqIdPowerCoupler, "IDB_Vq_power_coupler", "Power Coupler", "a power coupler", "powercoupler",
     "IDC_Vq_power_coupler"},
    {kVqIdGeneralJoin, "IDB_Vq_general_join", "General Join", "a general join", "generaljoin", "IDC_Vq_general_join"},
};

constexpr Tool kPassiveSections[] = {
    {kVqIdWGSection, "IDB_Vq_WG_section", "Waveguide Section", "a passive waveguide section", "wgsection",
     "IDC_Vq_wg_section"},
    {kVqIdDispWGSection, "IDB_Vq_disp_wg_section", "Dispersive Waveguide Section",
     "a dispersive (passive) waveguide section", "dispwgsection", "IDC_Vq_wg_section"},
    {kVqIdTaperSection, "IDB_Vq_taper_section", "Taper Section", "a passive taper section", "tapersection",
     "IDC_Vq_taper_section"},
    {kVqIdYJunction, "IDB_Vq_y_junction", "Y-Junction", "a y-junction", "yjunction", "IDC_Vq_y_junction"},
    {kVqIdDireCoupler, "IDB_Vq_dire_coupler", "Directional Coupler", "a directional coupler", "direcoupler",
     "IDC_Vq_dire_coupler"},
    {kVqIdWGCross, "IDB_Vq_wg_cross", "Waveguide Cross", "a waveguide cross", "wgcross", "IDC_Vq_wg_cross"},
    {kVqIdMZI, "IDB_Vq_MZI", "Mach-Zehnder Interferometer", "a Mach-Zehnder interferometer", "mzi", "IDC_Vq_mzi"},
    {kVqIdFIRSection, "IDB_Vq_FIR_section", "Finite Impulse Response Section", "a FIR section", "firSection",
     "IDC_Vq_fir_model"},
};

constexpr Tool kDrivenSections[] = {
    {kVqIdGainWGSection, "IDB_Vq_gain_wg_section", "Gain Waveguide Section", "a gain waveguide section",
     "gainwgsection", "IDC_Vq_wg_section"},
    {kVqIdEAModulator, "IDB_Vq_ea_modulator", "EA Modulator-Detector", "an EA modulator-detector", "eamodulator",
     "IDC_Vq_wg_section"},
    {kVqIdSimpleModulator, "IDB_Vq_simple_modulator", "Simple Modulator-Detector", "a simple modulator-detector",
     "simplemodulator", "IDC_Vq_wg_section"},
    {kVqIdGainTaperSection, "IDB_Vq_gain_taper_section", "Gain Taper Section", "a gain taper section",
     "gaintapersection", "IDC_Vq_taper_section"},
    {kVqIdTaperEAModulator, "IDB_Vq_taper_ea_modulator", "Taper EA Modulator-Detector", "a taper EA modulator-detector",
     "tapereamodulator", "IDC_Vq_taper_section"},
};

constexpr Tool kAttachments[] = {
    {kVqIdOptoSource, "IDB_Vq_opto_source", "Optical Source", "an optical source"},
    {kVqIdCurrDrive, "IDB_Vq_curr_drive", "Current Drive", "a current drive"},
    {kVqIdVoltDrive, "IDB_Vq_volt_drive", "Voltage Drive", "a voltage drive"},
    {kVqIdMonitor, "IDB_Vq_monitor", "Monitor", "a monitor"},
};

/// Tools that share a button, a palette and a sub-menu.
struct Group {
    int buttonId;
    int menuId;
    const char* menuLabel;
    int columns;
    // Refers to one of the tables above without owning it; they have static storage, so the span
    // stays valid.
    std::span<const Tool> tools;
};

/// In the order of their buttons.
constexpr Group kGroups[] = {
    {kVqIdConnectorButton, kVqIdConnectorMenu, "&Connector", 2, kConnectors},
    {kVqIdJoinButton, kVqIdJoinMenu, "&Join", 4, kJoins},
    {kVqIdSectionButton, kVqIdSectionMenu, "&Section", 3, kPassiveSections},
    {kVqIdDrivenSectionButton, kVqIdDrivenSectionMenu, "&Driven Section", 3, kDrivenSections},
    {kVqIdAttachmentButton, kVqIdAttachmentMenu, "&Attachment", 4, kAttachments},
};

// The kind brings its own article: "a link" gives "Add a link to the device".
wxString HelpOf(const Tool& tool) {
    return wxString("Add ") + tool.kind + " to the device";
}

// Connectors and attachments are told apart by id. The other rows share one editor class, which
// gets the row's typeWord and cursor, so a further element of that sort needs a table row but no
// case here.
std::unique_ptr<uiVqPlacementEditor> NewEditor(const Tool& tool, VqEditorFrame& frame) {
    using Attachment = uiVqAttachmentPlacementEditor;
    switch (tool.id) {
        case kVqIdLink: return std::make_unique<uiVqLinkPlacementEditor>(frame);
        case kVqIdWire: return std::make_unique<uiVqWirePlacementEditor>(frame);
        case kVqIdOptoSource: return std::make_unique<Attachment>(frame, Attachment::kOptoSource);
        case kVqIdCurrDrive: return std::make_unique<Attachment>(frame, Attachment::kCurrDrive);
        case kVqIdVoltDrive: return std::make_unique<Attachment>(frame, Attachment::kVoltDrive);
        case kVqIdMonitor: return std::make_unique<Attachment>(frame, Attachment::kMonitor);
        default: return std::make_unique<uiVqElementPlacementEditor>(frame, tool.typeWord, tool.cursor);
    }
}

/// A group in one window. Its button stands for the tool that was chosen last.
class GroupPalette {
public:
    // The first tool counts as chosen from the start, so the group's button works before the user
    // has picked anything. The bound commands hold `this`, so a palette must stay at one address;
    // the owner keeps it behind a unique_ptr for that reason.
    GroupPalette(const Group& group, VqEditorFrame& frame)
        : group_(group), frame_(frame), chosen_(group.tools.front().id) {
        // The editors are made once and kept, because the frame is given a reference to one of
        // them when a tool is activated.
        for (const Tool& tool : group.tools) editors_[tool.id] = NewEditor(tool, frame);
        const auto canPlace = [&frame] { return !frame.IsReadOnly(); };
        // The sub-menu entry has no action of its own; it is bound for the rule alone, which
        // depends on the circuit being editable.
        frame.BindCommand(group.menuId, {}, canPlace);
        frame.BindCommand(group.buttonId, std::bind_front(&GroupPalette::ActivateGroupTool, this), canPlace);
        // The first and last rows give the bounds of the id range, so these two must hold the
        // lowest and highest id of the table. An id inside the range that has no row would make
        // editors_.at throw once it is chosen.
        frame.BindCommands(group.tools.front().id, group.tools.back().id,
                           std::bind_front(&GroupPalette::OnGroupToolChosen, this), canPlace);
    }

    // The order of the rows is also the order of the items in the palette, which is laid out in
    // the group's number of columns.
    void AddButton() {
        std::vector<ktDropDownItem> items;
        for (const Tool& tool : group_.tools)
            items.push_back({tool.id, ktGetBitmapBundle(tool.picture, nullptr), tool.label, HelpOf(tool)});
        button_ = &frame_.AddDropDownButton(group_.buttonId, std::move(items), group_.columns, wxITEM_CHECK);
    }

private:
    // Serves the palette and the sub-menu alike, since both use the tool's id. The choice has to
    // be stored first, because ActivateGroupTool looks the editor up by it.
    void OnGroupToolChosen(int id) {
        chosen_ = id;
        // A window may have the menu without the toolbar button; the tool is activated all the
        // same.
        if (button_) button_->ShowItem(id);
        ActivateGroupTool();
    }

    void ActivateGroupTool() {
        // Removes what an earlier tool may have left there, such as the word that a terminal is
        // taken. A frame without a status bar is allowed.
        if (frame_.GetStatusBar()) frame_.SetStatusText({});
        // The id passed is that of the group's button and not of the tool, so whichever tool of
        // the group is in use, it is the one button that stands for it. IsToolCommand knows the
        // same ids.
        frame_.ActivateTool(group_.buttonId, *editors_.at(chosen_));
    }

    const Group& group_;
    VqEditorFrame& frame_;
    std::map<int, std::unique_ptr<uiVqPlacementEditor>> editors_;
    // Null until AddButton has run.
    ktDropDownTool* button_ = nullptr;
    int chosen_;
};

}  // namespace

// Holds everything that the commands refer to. The label tool belongs to no group, so it is bound
// here by itself, under one id that serves as both its command and its button.
class VqElementTools::Palettes {
public:
    explicit Palettes(VqEditorFrame& owner) : frame(owner), blocks(owner), labelTool(owner) {
        for (const Group& group : kGroups) groups.push_back(std::make_unique<GroupPalette>(group, frame));
        frame.BindCommand(
            kVqIdLabelTool, [this] { frame.ActivateTool(kVqIdLabelTool, labelTool); },
            [this] { return !frame.IsReadOnly(); });
    }

    VqEditorFrame& frame;
    std::vector<std::unique_ptr<GroupPalette>> groups;
    VqBlockPalette blocks;
    uiVqLabelPlacementEditor labelTool;
};

VqElementTools::VqElementTools(VqEditorFrame& frame) : palettes_(std::make_unique<Palettes>(frame)) {}

// Defined here, where Palettes is a complete type, because the unique_ptr has to be able to delete
// it.
VqElementTools::~VqElementTools() = default;

bool VqElementTools::IsToolCommand(int id) {
    // Group buttons count, the tools inside them do not: kVqIdConnectorButton gives true,
    // kVqIdLink gives false.
    return id == kVqIdBlockButton || id == kVqIdLabelTool || std::ranges::count(kGroups, id, &Group::buttonId) > 0;
}

void VqElementTools::AddButtons(bool withBlocks) {
    if (withBlocks) palettes_->blocks.AddButton();
    for (const auto& group : palettes_->groups) group->AddButton();
}

void VqElementTools::AddLabelButton() {
    palettes_->frame.AddToolButton(kVqIdLabelTool, "IDB_Vq_label", "Label", "Add labels to ports or contacts",
                                   wxITEM_CHECK);
}

void VqElementTools::BuildInsertMenu(wxMenu& menu, bool withBlocks) {
    // The sub-menu made in the previous round; null in the first one. The driven sections must
    // therefore never be the first group in kGroups.
    wxMenu* previous = nullptr;
    for (const Group& group : kGroups) {
        // Not leaked: a wxMenu that is appended as a sub-menu is deleted by its parent.
        auto* items = new wxMenu;
        for (const Tool& tool : group.tools) items->Append(tool.id, tool.label, HelpOf(tool));
        // The driven sections go inside the sub-menu of the group before them, which is "&Section"
        // as long as kGroups keeps its order. The other groups go straight into the given menu.
        wxMenu& parent = group.menuId == kVqIdDrivenSectionMenu ? *previous : menu;
        parent.Append(group.menuId, group.menuLabel, items);
        previous = items;
    }
    if (withBlocks) palettes_->blocks.AppendMenu(menu);
}

void VqElementTools::OnCircuitReplaced() {
    palettes_->blocks.FollowCircuit();
}

void VqElementTools::OnLibrariesChosen() {
    palettes_->blocks.SetBBButton(1);
}
