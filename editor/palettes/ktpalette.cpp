#include "editor/palettes/ktpalette.h"

#include <wx/display.h>
#include <wx/settings.h>

#include "common/process/ktrun.h"
#include "editor/frame/kteditorframe.h"
#include "editor/frame/toolbarart.h"
#include "ui/toolkit/pictures.h"
#include "ui/toolkit/placement.h"

namespace {

struct Tool {
    const char* picture;
    const char* shortHelp;
    const char* longHelp;  ///< "%s" is the kind of item
};

/// In the order of the commands.
constexpr Tool kTools[] = {
    {"undo", "Undo", "Undo the last operation"},
    {"redo", "Redo", "Redo the operation last undone"},
    {"IDB_palette_new", "Add", "Add a new %s"},
    {"IDB_palette_remove", "Remove", "Remove the selected %s"},
    {"IDB_palette_duplicate", "Duplicate", "Duplicate the selected %s"},
    {"IDB_palette_properties", "Properties", "Edit the properties of the selected %s"},
    {"IDB_palette_edit", "Edit", "Edit the selected %s"},
    {"IDB_palette_raise", "Raise", "Raise the selected %s"},
    {"IDB_palette_lower", "Lower", "Lower the selected %s"},
};

constexpr long kStyle = wxCAPTION | wxSYSTEM_MENU | wxCLOSE_BOX | wxCLIP_CHILDREN | wxFRAME_NO_TASKBAR |
                        wxFRAME_TOOL_WINDOW | wxFRAME_FLOAT_ON_PARENT;
constexpr int kGap = 8;
/// A window that the user cannot resize never gets smaller than it was made.
const wxSize kFirstSize(64, 48);

wxAcceleratorTable MakeKeys() {
    const wxAcceleratorEntry keys[] = {
        {wxACCEL_CTRL, 'Z', ktPalette::kUndo},          {wxACCEL_ALT, WXK_BACK, ktPalette::kUndo},
        {wxACCEL_CTRL, 'Y', ktPalette::kRedo},          {wxACCEL_ALT | wxACCEL_SHIFT, WXK_BACK, ktPalette::kRedo},
        {wxACCEL_NORMAL, WXK_INSERT, ktPalette::kAdd},  {wxACCEL_NORMAL, WXK_DELETE, ktPalette::kRemove},
        {wxACCEL_CTRL, 'D', ktPalette::kDuplicate},     {wxACCEL_ALT, WXK_RETURN, ktPalette::kProperties},
        {wxACCEL_NORMAL, WXK_RETURN, ktPalette::kEdit}, {wxACCEL_CTRL, WXK_UP, ktPalette::kRaise},
        {wxACCEL_CTRL, WXK_DOWN, ktPalette::kLower},
    };
    return wxAcceleratorTable(std::size(keys), keys);
}

}  // namespace

wxPoint ktGetPalettePosition(const ktEditorFrame& frame, int id) {
    const wxWindow* bar = frame.GetEditorToolBar();
    return (bar ? bar : &frame)->ClientToScreen(frame.GetToolPosition(id)) + frame.FromDIP(wxPoint(kGap, kGap));
}

ktPalette::ktPalette(ktEditorFrame& frame, const wxString& title, const wxPoint& position)
    : wxMiniFrame(&frame, wxID_ANY, title, position, kFirstSize, kStyle), frame_(frame) {
    SetExtraStyle(GetExtraStyle() | wxWS_EX_BLOCK_EVENTS);  // the editor window means other things by the same ids
    SetAcceleratorTable(MakeKeys());

    const auto isEnabled = [this](int id) { return IsReady() && IsCommandEnabled(static_cast<Command>(id)); };
    const auto run = [this, isEnabled](wxCommandEvent& event) {
        if (isEnabled(event.GetId())) DoCommand(static_cast<Command>(event.GetId()));
    };
    const auto update = [this, isEnabled](wxUpdateUIEvent& event) {
        // The tools keep their looks during a drag, or they would flash at every click.
        if (!frame_.IsDragging()) event.Enable(isEnabled(event.GetId()));
    };
    Bind(wxEVT_MENU, run, kUndo, kLower);
    Bind(wxEVT_UPDATE_UI, update, kUndo, kLower);
    Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent&) { Hide(); });
    Bind(wxEVT_IDLE, [this](wxIdleEvent& event) {
        event.Skip();
        if (IsShown() && !frame_.IsDragging()) CatchUp();
    });
}

void ktPalette::CreateControls(std::initializer_list<Command> tools, wxWindow& rows, wxWindow* note) {
    auto* bar = new wxAuiToolBar(this, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxAUI_TB_PLAIN_BACKGROUND);
    bar->SetArtProvider(new ktFadingToolBarArt);
    bar->SetCanFocus(false);
    for (const Command command : tools) {
        const Tool& tool = kTools[command - kUndo];
        wxString longHelp = tool.longHelp;
        longHelp.Replace("%s", GetItemTypeName());
        const ktModuleHandle module = command <= kRedo ? ktCoreDLLInstanceHandle : nullptr;
        bar->AddTool(command, {}, ktGetBitmapBundle(tool.picture, module), {}, wxITEM_NORMAL, tool.shortHelp, longHelp,
                     nullptr);
        if (command == kRedo) bar->AddSeparator();
    }
    bar->Realize();

    // A palette has no status bar of its own.
    const auto showHelp = [this, bar](wxMouseEvent& event) {
        event.Skip();
        const wxAuiToolBarItem* tool = event.Leaving() ? nullptr : bar->FindToolByPosition(event.GetX(), event.GetY());
        if (frame_.GetStatusBar()) frame_.SetStatusText(tool ? tool->GetLongHelp() : wxString());
    };
    bar->Bind(wxEVT_MOTION, showHelp);
    bar->Bind(wxEVT_LEAVE_WINDOW, showHelp);

    auto* top = new wxBoxSizer(wxHORIZONTAL);
    top->Add(bar, wxSizerFlags(1));
    if (note) top->Add(note, wxSizerFlags().CentreVertical().Border(wxLEFT | wxRIGHT, FromDIP(kGap)));
    SetSizer(new wxBoxSizer(wxVERTICAL));
    GetSizer()->Add(top, wxSizerFlags().Expand());
    GetSizer()->Add(&rows, wxSizerFlags(1).Expand());
    SetBackgroundColour(wxSystemSettings::GetColour(wxSYS_COLOUR_BTNFACE));
    rows_ = &rows;
    CatchUp();
}

void ktPalette::FitToRows(wxSize size) {
    size.y = std::min(size.y, wxDisplay(&frame_).GetGeometry().height * 3 / 4);
    size.x = std::max(size.x, GetTextExtent(GetTitle() + "MMMM").x);
    rows_->SetMinSize(size);
    const wxSize whole = ClientToWindowSize(GetSizer()->GetMinSize());
    SetSizeHints(whole, whole);
    SetSize(whole);
    Layout();
}

// Showing

void ktPalette::ToggleShown() {
    CatchUp();
    Show(!IsShown());
    if (!IsShown()) return;
    Raise();
    rows_->SetFocus();
}

void ktPalette::MoveClearOf(std::span<ktPalette* const> others) {
    const auto covers = [this](const ktPalette* other) {
        return other && other != this && other->IsShown() && other->GetRect().Intersects(GetRect());
    };
    for (std::size_t moves = 0; moves < others.size(); ++moves)
        if (const auto covered = std::ranges::find_if(others, covers); covered != others.end())
            Move(GetPosition().x, (*covered)->GetRect().GetBottom() + FromDIP(kGap));
    ktCheckWindowOnScreen(this);
}

void ktPalette::Outdate() {
    outdated_ = true;
    if (!frame_.GetDevice()) Hide();
}

void ktPalette::CatchUp() {
    const bool rebuilt = std::exchange(outdated_, false);
    if (rebuilt) RebuildRows();
    if (const int row = GetCurrentItem(); std::exchange(markedRow_, row) != row || rebuilt) ShowSelection(row);
}

// Commands and keys

bool ktPalette::IsReady() const {
    return !running && frame_.GetDevice() && !frame_.IsDragging();
}

bool ktPalette::IsCommandEnabled(Command command) const {
    const ktCommandManager* history = frame_.GetCommandManager();
    switch (command) {
        case kUndo: return history && history->CanUndo();
        case kRedo: return history && history->CanRedo();
        case kAdd:
        case kRaise:
        case kLower: return true;
        default: return GetCurrentItem() >= 1 && GetCurrentItem() <= GetItemCount();
    }
}

void ktPalette::DoCommand(Command command) {
    switch (command) {
        case kUndo: return frame_.Undo();
        case kRedo: return frame_.Redo();
        case kProperties: return EditItemProperties(GetCurrentItem());
        case kEdit: return EditCurrentItem();
        default: return;
    }
}

void ktPalette::OnPaletteKey(wxKeyEvent& key) {
    if (!IsReady()) return key.Skip();
    if (key.GetModifiers() == wxMOD_CONTROL && key.GetKeyCode() == 'S') return frame_.SaveProject();
    const int row = key.HasAnyModifiers() ? 0 : GetRowForKey(key.GetKeyCode());
    row == 0 ? key.Skip() : SelectItem(row);
}
