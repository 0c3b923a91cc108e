// The toolbar and the status bar.

#include <wx/aui/auibar.h>
#include <wx/weakref.h>

#include "editor/frame/frametools.h"
#include "editor/frame/kteditorframe.h"
#include "editor/frame/toolbarart.h"
#include "editor/frame/toolbuttons.h"
#include "ui/toolkit/pictures.h"

namespace {

// Builds the toolbar and the status bar, mostly from constant tables of buttons. BuildToolBar
// creates the bar, runs the button groups in order and puts a separator after each group that
// returns true; FinishToolBar then drops a trailing separator and lays everything out. The helpers
// that add buttons use toolBar_ unchecked, so CreateEditorToolBar has to run before them. Pictures
// of the edit buttons and the basic canvas tools are looked up with the handle of the core
// library, the others with a null handle.
constexpr ktToolButton kEditButtons[] = {
    {kCmdCut, "cut", "Cut", "Cut the selected objects to clipboard"},
    {kCmdCopy, "copy", "Copy", "Copy the selected objects to clipboard"},
    {kCmdPaste, "paste", "Paste", "Paste objects from clipboard"},
    {kCmdUndo, "undo", "Undo", "Undo the last operation"},
    {kCmdRedo, "redo", "Redo", "Redo the operation last undone"},
};

constexpr ktToolButton kCanvasTools[] = {
    {kCmdSelectTool, "IDB_normal_cursor", "Select tool", "Select, move, resize or deform objects"},
    {kCmdScrollTool, "IDB_scroll_hand", "Scroll tool", "Scroll the device in the window"},
    {kCmdZoomTool, "IDB_zoom_in", "Zoom tool", "Zoom in and out"},
};

// Sixteen items for a grid of four columns, so the order carries meaning: the columns stand for
// no, left, centre and right alignment, the rows for no, top, centre and bottom. The blank item
// fills the corner where neither applies and shifts the rest by one. For example,
// kCmdFirstAlignItem + 5 is entry 6, which is row 1, column 2 counted from 0: top and horizontal
// centre.
constexpr ktToolButton kAlignItems[] = {
    {kCmdBlankItem, "IDB_drop_down_blank", "", ""},
    {kCmdFirstAlignItem, "IDB_align_left", "Align left", "Align the selected objects along their left edges"},
    {kCmdFirstAlignItem + 1, "IDB_align_hcentre", "Align centre-horizontal",
     "Align the selected objects at their horizontal centres"},
    {kCmdFirstAlignItem + 2, "IDB_align_right", "Align right", "Align the selected objects along their right edges"},
    {kCmdFirstAlignItem + 3, "IDB_align_top", "Align top", "Align the selected objects along their top edges"},
    {kCmdFirstAlignItem + 4, "IDB_align_top_left", "Align top and left",
     "Align the selected objects along their top and left edges"},
    {kCmdFirstAlignItem + 5, "IDB_align_top_hcentre", "Align top and centre-horizontal",
     "Align the selected objects along their top edges and at their horizontal centres"},
    {kCmdFirstAlignItem + 6, "IDB_align_top_right", "Align top and right",
     "Align the selected objects along their top and right edges"},
    {kCmdFirstAlignItem + 7, "IDB_align_vcentre", "Align centre-vertical",
     "Align the selected objects along their vertical centres"},
    {kCmdFirstAlignItem + 8, "IDB_align_vcentre_left", "Align centre-vertical and left",
     "Align the selected objects at their vertical centres and along their left edges"},
    {kCmdFirstAlignItem + 9, "IDB_align_vcentre_hcentre", "Align centre",
     "Align the selected objects at their centres"},
    {kCmdFirstAlignItem + 10, "IDB_align_vcentre_right", "Align centre-vertical and right",
     "Align the selected objects along their vertical centres and along their right edges"},
    {kCmdFirstAlignItem + 11, "IDB_align_bottom", "Align bottom",
     "Align the selected objects along their bottom edges"},
    {kCmdFirstAlignItem + 12, "IDB_align_bottom_left", "Align bottom and left",
     "Align the selected objects along their bottom and left edges"},
    {kCmdFirstAlignItem + 13, "IDB_align_bottom_hcentre", "Align bottom and centre-horizontal",
     "Align the selected objects along their bottom edges and at their horizontal centres"},
    {kCmdLastAlignItem, "IDB_align_bottom_right", "Align bottom and right",
     "Align the selected objects along their bottom and right edges"},
};

// These are the ids that the Tools menu uses as well, so both share the handler bound in
// BindToolCommands.
constexpr ktToolButton kAlignToolItems[] = {
    {kCmdResizeAlignTool, "IDB_resize_align", "Resize alignment tool", "Align shapes by resizing"},
    {kCmdRotateAlignTool, "IDB_rotate_align", "Rotate alignment tool", "Align shapes by moving and rotating"},
};

constexpr ktToolButton kOrderItems[] = {
    {kCmdFirstOrderItem, "IDB_order_bring_forward", "Bring forward", "Bring the selected object forward"},
    {kCmdFirstOrderItem + 1, "IDB_order_send_backward", "Send backward", "Send the selected object backward"},
    {kCmdFirstOrderItem + 2, "IDB_order_bring_to_front", "Bring to front", "Bring the selected object to the front"},
    {kCmdLastOrderItem, "IDB_order_send_to_back", "Send to back", "Send the selected object to the back"},
};

void Add(wxAuiToolBar& bar, int id, const wxBitmapBundle& picture, const wxString& shortHelp, const wxString& longHelp,
         wxItemKind kind) {
    // The two empty arguments are the label and the picture for the disabled state; the texts
    // serve as tooltip and as help in the status bar.
    bar.AddTool(id, {}, picture, {}, kind, shortHelp, longHelp, nullptr);
}

void AddWithCorePictures(wxAuiToolBar& bar, std::span<const ktToolButton> buttons, wxItemKind kind) {
    for (const ktToolButton& button : buttons)
        Add(bar, button.id, ktGetBitmapBundle(button.picture, ktCoreDLLInstanceHandle), button.shortHelp,
            button.longHelp, kind);
}

}  // namespace

// Keeps the order of the buttons, on which the grid of the align items depends.
std::vector<ktDropDownItem> ktDropDownItemsOf(std::span<const ktToolButton> buttons) {
    std::vector<ktDropDownItem> items;
    for (const ktToolButton& button : buttons)
        items.push_back({button.id, ktGetBitmapBundle(button.picture, nullptr), button.shortHelp, button.longHelp});
    return items;
}

void ktEditorFrame::BuildStatusBar() {
    wxStatusBar* bar = CreateStatusBar(3);
    const auto widthFor = [bar](const wxString& text) { return bar->GetTextExtent(text + "MM").x; };
    // The first field takes whatever width is left. The other two are measured from sample texts
    // in the bar's own font, with two wide letters added as a margin, so they suit texts up to
    // about the length of the samples.
    const int widths[] = {-1, widthFor("Object 00000"), widthFor("(-0000.000, -0000.000)M")};
    bar->SetStatusWidths(std::size(widths), widths);
}

void ktEditorFrame::BuildToolBar() {
    CreateEditorToolBar();
    // The order of this list is the order of the groups on the bar.
    for (const auto addGroup :
         {&ktEditorFrame::AddEditToolButtons, &ktEditorFrame::AddToolButtons, &ktEditorFrame::AddViewToolButtons,
          &ktEditorFrame::AddOptionalToolButtons, &ktEditorFrame::AddDeviceToolButtons})
        if ((this->*addGroup)()) toolBar_->AddSeparator();
    // The result is stored first so that both hooks run. Joining the calls as first || second
    // would skip the second hook whenever the first returned true.
    const bool firstAdded = AddToolButtonsHook1(*toolBar_);
    if (AddToolButtonsHook2(*toolBar_) || firstAdded) toolBar_->AddSeparator();
    AddPreviewToolButtons();
    FinishToolBar();
}

void ktEditorFrame::CreateEditorToolBar() {
    toolBar_ = new wxAuiToolBar(this, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxAUI_TB_PLAIN_BACKGROUND);
    // The bar takes ownership of the art provider and deletes it.
    toolBar_->SetArtProvider(new ktFadingToolBarArt);
    toolBar_->SetCanFocus(false);
    // The frame must have its sizer by now; the bar goes ahead of everything already in it.
    GetSizer()->Prepend(toolBar_, wxSizerFlags().Expand());

    const auto showHelp = [this](wxMouseEvent& event) {
        // Lets the bar handle the pointer event as well; without this its buttons would not react
        // to hovering.
        event.Skip();
        // Null when the pointer leaves the bar or is over no tool, and the help text is then
        // cleared.
        const wxAuiToolBarItem* tool =
            event.Leaving() ? nullptr : toolBar_->FindToolByPosition(event.GetX(), event.GetY());
        // Setting a text without a status bar is an error in wxWidgets, so the toolbar can also
        // work before BuildStatusBar has run.
        if (GetStatusBar()) SetStatusText(tool ? tool->GetLongHelp() : wxString());
    };
    toolBar_->Bind(wxEVT_MOTION, showHelp);
    toolBar_->Bind(wxEVT_LEAVE_WINDOW, showHelp);

    // A window that a button opens takes the pointer away unnoticed, and the button would go on looking pressed.
    Bind(wxEVT_ACTIVATE, [bar = wxWeakRef<wxAuiToolBar>(toolBar_)](wxActivateEvent& event) {
        event.Skip();
        // A made-up leave event resets the highlighted button. The handler belongs to the frame
        // and could be called after the bar is destroyed, hence the weak reference, which then
        // turns null.
        wxMouseEvent leaving(wxEVT_LEAVE_WINDOW);
        // Sent only when the window loses activation. It reaches showHelp too, which clears the
        // help text.
        if (bar && !event.GetActive()) bar->ProcessWindowEvent(leaving);
    });
}

void ktEditorFrame::FinishToolBar() {
    // The count is made signed before the subtraction, so an empty bar gives -1 and fails the test
    // below instead of wrapping to a huge index.
    const int last = static_cast<int>(toolBar_->GetToolCount()) - 1;
    // A separator is left at the end when nothing was added after the last group that asked for
    // one.
    if (last >= 0 && toolBar_->FindToolByIndex(last)->GetKind() == wxITEM_SEPARATOR) toolBar_->DeleteByIndex(last);
    // Realize works out the size of the bar from its tools, so it must follow the last change to
    // them and precede Layout, which gives the bar its space.
    toolBar_->Realize();
    Layout();
    ResetTool();
}

wxPoint ktEditorFrame::GetToolPosition(int id) const {
    // The point is relative to the toolbar, not to the screen. Without a bar or such a tool the
    // result is wxDefaultPosition.
    return toolBar_ && toolBar_->FindTool(id) ? toolBar_->GetToolRect(id).GetBottomLeft() : wxDefaultPosition;
}

void ktEditorFrame::AddToolButton(int id, std::string_view picture, const wxString& shortHelp, const wxString& longHelp,
                                  wxItemKind kind) {
    Add(*toolBar_, id, ktGetBitmapBundle(picture, nullptr), shortHelp, longHelp, kind);
}

ktDropDownTool& ktEditorFrame::AddDropDownButton(int id, std::vector<ktDropDownItem> items, int columns,
                                                 wxItemKind kind) {
    // Each tool is held by its own unique_ptr, so the returned reference stays valid when the
    // vector grows. AddOptionalToolButtons relies on this when it keeps a pointer.
    return *dropDownTools_.emplace_back(
        std::make_unique<ktDropDownTool>(*toolBar_, id, std::move(items), columns, kind));
}

// The groups

bool ktEditorFrame::AddEditToolButtons() {
    AddWithCorePictures(*toolBar_, kEditButtons, wxITEM_NORMAL);
    return true;
}

bool ktEditorFrame::AddToolButtons() {
    AddWithCorePictures(*toolBar_, kCanvasTools, wxITEM_CHECK);
    // Not part of kCanvasTools because it is conditional and its picture is looked up with a null
    // handle.
    if (HasAlignTools()) AddToolButton(kCmdRotateTool, "IDB_rotate", "Rotate tool", "Rotate objects", wxITEM_CHECK);
    return true;
}

bool ktEditorFrame::AddViewToolButtons() {
    AddToolButton(kCmdZoomToFit, "IDB_zoom_to_fit", "Zoom to fit", "Zoom to fit device in window");
    if (HasGrid()) AddToolButton(kCmdGridSettings, "IDB_grid_settings", "Grid settings...", "Change the grid settings");
    return true;
}

bool ktEditorFrame::AddOptionalToolButtons() {
    // The list starts with the blank item, so the button is told to show align left instead.
    if (HasAlignCommands())
        AddDropDownButton(kCmdAlignButton, ktDropDownItemsOf(kAlignItems), 4, wxITEM_NORMAL)
            .ShowItem(kCmdFirstAlignItem);
    // The pointer is kept so that ActivateAlignTool can switch the picture on the button; it tests
    // for null, as this button is not made for windows without align tools.
    if (HasAlignTools())
        tools_->alignButton = &AddDropDownButton(kCmdAlignTools, ktDropDownItemsOf(kAlignToolItems), 2, wxITEM_CHECK);
    if (HasOrderCommands()) AddDropDownButton(kCmdOrderButton, ktDropDownItemsOf(kOrderItems), 2, wxITEM_NORMAL);
    // Repeats the three conditions above, so a group without buttons gets no separator.
    return HasAlignCommands() || HasAlignTools() || HasOrderCommands();
}

void ktEditorFrame::AddPreviewButton() {
    AddToolButton(kCmdPreview, "IDB_preview", "Show/hide preview", "Show or hide the preview of the structure",
                  wxITEM_CHECK);
    // A new check button starts unpressed, so it is brought in line with the remembered state.
    CheckTool(kCmdPreview, previewShown_);
}

void ktEditorFrame::AddPreviewMaterialsButton() {
    AddToolButton(kCmdPreviewMaterials, "IDB_preview_materials", "Show/hide materials",
                  "Show or hide material RIX, alpha, etc. in the preview of the structure", wxITEM_CHECK);
    CheckTool(kCmdPreviewMaterials, previewMaterialsShown_);
}
