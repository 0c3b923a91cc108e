/*
 * Puts two tools on a wxAuiToolBar, one that shows the current item and an arrow that toggles a
 * popup of buttons. The popup is built at the first opening and then only hidden, until the items
 * are replaced or this object goes. A click on a button closes it, puts the item on the tool and
 * sends the item's command through the toolbar. The toolbar's handlers also decide, by update
 * events, which buttons are enabled.
 */
#include "ui/toolkit/dropdowntool.h"

#include <wx/bmpbuttn.h>
#include <wx/frame.h>
#include <wx/panel.h>
#include <wx/sizer.h>

#include <algorithm>

#include "ui/toolkit/pictures.h"
#include "ui/toolkit/placement.h"

namespace {

void ShowInStatusBar(wxWindow& bar, const wxString& help) {
    auto* frame = dynamic_cast<wxFrame*>(wxGetTopLevelParent(&bar));
    if (frame && frame->GetStatusBar()) frame->SetStatusText(help);
}

// Sends an update event at once instead of waiting for idle time. A command for which no handler
// calls Enable counts as enabled.
bool IsCommandEnabled(wxWindow& bar, int id) {
    wxUpdateUIEvent query(id);
    query.SetEventObject(&bar);
    bar.ProcessWindowEvent(query);
    return !query.GetSetEnabled() || query.GetEnabled();
}

}  // namespace

ktDropDownTool::ktDropDownTool(wxAuiToolBar& bar, int id, std::vector<ktDropDownItem> items, int columns,
                               wxItemKind kind)
    : bar_(bar), id_(id), arrowId_(wxWindow::NewControlId()), items_(std::move(items)), columns_(columns) {
    // The list must not be empty: at throws std::out_of_range before any tool is added.
    const ktDropDownItem& first = items_.at(0);
    bar.AddTool(id, {}, first.picture, {}, kind);
    bar.AddTool(arrowId_, wxString(), ktGetBitmapBundle("dropdown_arrow", ktCoreDLLInstanceHandle));
    ShowItem(first.id);

    // Since this class is a wxEvtHandler, the toolkit removes these bindings when the object is
    // destroyed.
    bar.Bind(wxEVT_TOOL, &ktDropDownTool::OnArrow, this, arrowId_);
    bar.Bind(wxEVT_UPDATE_UI, &ktDropDownTool::OnUpdateArrow, this, arrowId_);
}

ktDropDownTool::~ktDropDownTool() {
    // The weak reference is null if the toolbar has already destroyed the palette as its child, so
    // nothing is deleted twice.
    delete palette_.get();
}

void ktDropDownTool::SetItems(std::vector<ktDropDownItem> items, int columns) {
    ClosePalette();
    // The old buttons stand for the old items; with the reference null again, the next OpenPalette
    // builds new ones.
    delete palette_.get();
    items_ = std::move(items);
    columns_ = columns;
}

void ktDropDownTool::ShowItem(int itemId) {
    const auto item = std::ranges::find(items_, itemId, &ktDropDownItem::id);
    if (item == items_.end()) return;
    shownItem_ = itemId;
    bar_.SetToolBitmap(id_, item->picture);
    bar_.SetToolShortHelp(id_, item->shortHelp);
    bar_.SetToolLongHelp(id_, item->longHelp);
    bar_.Refresh();
}

void ktDropDownTool::OpenPalette() {
    if (!palette_) CreatePalette();
    // Asked at each opening, because the buttons are kept while the state of their commands may
    // change.
    for (const ktDropDownItem& item : items_)
        if (item.id != wxID_NONE) palette_->FindWindow(item.id)->Enable(IsCommandEnabled(bar_, item.id));

    palette_->Move(bar_.ClientToScreen(bar_.GetToolRect(id_).GetBottomLeft()));
    ktCheckWindowOnScreen(palette_);
    palette_->Popup();
}

void ktDropDownTool::ClosePalette() {
    if (GetPalette()) palette_->Dismiss();
}

wxWindow* ktDropDownTool::GetPalette() const {
    return palette_ && palette_->IsShown() ? palette_.get() : nullptr;
}

void ktDropDownTool::CreatePalette() {
    palette_ = new wxPopupTransientWindow(&bar_, wxPU_CONTAINS_CONTROLS);
    palette_->Bind(wxEVT_CHAR_HOOK,
                   [this](wxKeyEvent& key) { key.GetKeyCode() == WXK_ESCAPE ? ClosePalette() : key.Skip(); });
    // Bound to the hiding itself, so it also covers a palette that the toolkit dismisses after a
    // click elsewhere.
    palette_->Bind(wxEVT_SHOW, [this](wxShowEvent& event) {
        event.Skip();
        // The palette had the pointer, so the bar has not learnt that it has left the arrow.
        wxMouseEvent leaving(wxEVT_LEAVE_WINDOW);
        if (!event.IsShown() && !bar_.IsBeingDeleted()) bar_.ProcessWindowEvent(leaving);
    });
    auto* panel = new wxPanel(palette_, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxBORDER_THEME);
    auto* grid = new wxGridSizer(columns_);
    // A spacer of size 0 still takes up a grid cell: with three columns, an item, a gap and an
    // item put the second item in the third column.
    for (const ktDropDownItem& item : items_)
        item.id == wxID_NONE ? grid->AddSpacer(0) : grid->Add(MakeButton(*panel, item));
    panel->SetSizer(grid);
    auto* all = new wxBoxSizer(wxVERTICAL);
    all->Add(panel);
    palette_->SetSizerAndFit(all);
    palette_->Layout();
}

wxWindow* ktDropDownTool::MakeButton(wxWindow& parent, const ktDropDownItem& item) {
    auto* button = new wxBitmapButton(&parent, item.id, item.picture, wxDefaultPosition, wxDefaultSize, wxBORDER_NONE);
    button->SetMinSize(item.picture.GetDefaultSize() + parent.FromDIP(wxSize(12, 12)));
    button->SetToolTip(item.shortHelp);
    button->Bind(wxEVT_BUTTON, [this](wxCommandEvent& event) { Choose(event.GetId()); });
    const auto showHelpOn = [&](const wxEventTypeTag<wxMouseEvent>& type, const wxString& help) {
        // The handler copies the help text, as it runs long after this method's references have
        // ended. Skip leaves the button its own reaction to the pointer.
        button->Bind(type, [this, help](wxMouseEvent& event) {
            ShowInStatusBar(bar_, help);
            event.Skip();
        });
    };
    showHelpOn(wxEVT_ENTER_WINDOW, item.longHelp);
    showHelpOn(wxEVT_LEAVE_WINDOW, {});
    return button;
}

// The palette is closed before the command is sent, because ProcessWindowEvent returns only when
// the handler is done, and that may open a dialog.
void ktDropDownTool::Choose(int itemId) {
    ClosePalette();
    ShowItem(itemId);
    wxCommandEvent command(wxEVT_TOOL, itemId);
    command.SetEventObject(&bar_);
    bar_.ProcessWindowEvent(command);
}

void ktDropDownTool::OnArrow(wxCommandEvent&) {
    // The second click of a quick pair may reach the bar after the first has opened the palette.
    GetPalette() ? ClosePalette() : OpenPalette();
}

// The arrow has no state of its own: it is enabled just when the tool beside it is.
void ktDropDownTool::OnUpdateArrow(wxUpdateUIEvent& event) {
    event.Enable(bar_.GetToolEnabled(id_));
}
