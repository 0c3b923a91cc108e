// The menu bar, and the menus of the canvas.

#include "editor/frame/backgroundviews.h"
#include "editor/frame/kteditorframe.h"

namespace {

// Fills the menu bar and the right-click menus of the canvas by appending items to menus that the
// callers pass in. BuildMenuBar runs one build method per title, and those methods hand the work
// on to Append steps, some of which depend on what the window or its device supports. The align
// sub-menu is shared by the Object menu and the canvas, while the order sub-menu has a second
// variant with its own command ids for the canvas. A sub-menu is filled before it is attached, and
// from then on its parent menu owns it.
void AppendSubMenu(wxMenu& menu, int id, const wxString& title, const std::function<void(wxMenu&)>& build) {
    auto* inner = new wxMenu;
    build(*inner);
    menu.Append(id, title, inner);
}

void AppendGridItem(wxMenu& menu) {
    menu.AppendSeparator();
    menu.Append(kCmdGridSettings, "&Grid Settings...");
}

}  // namespace

void ktEditorFrame::BuildMenuBar() {
    // A frame that already has a bar keeps it, so conditions such as HasGrid are not asked again
    // by a later call.
    if (GetMenuBar()) return;
    // The order of this table is the order of the menus on the bar.
    const std::pair<void (ktEditorFrame::*)(wxMenu&), const char*> menus[] = {
        {&ktEditorFrame::BuildFileMenu, "&File"},     {&ktEditorFrame::BuildEditMenu, "&Edit"},
        {&ktEditorFrame::CreateZoomMenu, "&View"},    {&ktEditorFrame::BuildInsertMenu, "&Insert"},
        {&ktEditorFrame::BuildObjectMenu, "&Object"}, {&ktEditorFrame::BuildToolsMenu, "&Tools"},
    };
    auto* bar = new wxMenuBar;
    for (const auto& [build, title] : menus) {
        auto menu = std::make_unique<wxMenu>();
        (this->*build)(*menu);
        // A filled menu is released to the bar, which then owns it. One that stayed empty is
        // deleted by its unique_ptr, so a build method that appends nothing leaves no title
        // behind.
        if (menu->GetMenuItemCount() > 0) bar->Append(menu.release(), title);
    }
    SetMenuBar(bar);
}

// File

void ktEditorFrame::BuildFileMenu(wxMenu& menu) {
    // The save and print steps each end with their own separator, which is why the close item can
    // follow without adding one.
    AppendSaveMenuItems(menu);
    AppendPrintMenuItems(menu);
    AppendCloseMenuItem(menu);
}

void ktEditorFrame::AppendSaveMenuItems(wxMenu& menu) {
    // The text after the tab is the keyboard shortcut, which wxWidgets takes from the label and
    // shows at the right of the item.
    menu.Append(kCmdSaveProject, "&Save Project\tCtrl+S");
    menu.Append(kCmdSaveProjectAs, "Save Project &As...");
    menu.AppendSeparator();
}

void ktEditorFrame::AppendPrintMenuItems(wxMenu& menu) {
    menu.Append(kCmdPrint, "&Print...\tCtrl+P");
    menu.Append(kCmdPrintSetup, "Print Preview Set&up...");
    menu.Append(kCmdPrintPreview, "Print Pre&view...");
    menu.AppendSeparator();
}

void ktEditorFrame::AppendCloseMenuItem(wxMenu& menu) {
    menu.Append(kCmdClose, "&Close");
}

// Edit

void ktEditorFrame::BuildEditMenu(wxMenu& menu) {
    AppendEditMenuItems(menu);
    AppendOptionsMenuItem(menu);
}

void ktEditorFrame::AppendEditMenuItems(wxMenu& menu) {
    menu.Append(kCmdUndo, "&Undo\tCtrl+Z");
    menu.Append(kCmdRedo, "&Redo\tCtrl+Y");
    menu.AppendSeparator();
    menu.Append(kCmdCut, "Cu&t\tCtrl+X");
    menu.Append(kCmdCopy, "&Copy\tCtrl+C");
    menu.Append(kCmdPaste, "&Paste\tCtrl+V");
    menu.AppendSeparator();
    menu.Append(kCmdDelete, "&Delete\tDelete");
    menu.Append(kCmdSelectAll, "Select &All\tCtrl+A");
    // The grid item brings its own separator, so a window without a grid has no stray line here.
    if (HasGrid()) AppendGridItem(menu);
}

void ktEditorFrame::AppendOptionsMenuItem(wxMenu& menu) {
    menu.AppendSeparator();
    menu.Append(kCmdOptions, "&Options...");
}

// View

void ktEditorFrame::CreateZoomMenu(wxMenu& menu) {
    // The lambda runs before AppendSubMenu returns and uses nothing of the frame, so it captures
    // nothing.
    AppendSubMenu(menu, kCmdZoomMenu, "&Zoom", [](wxMenu& zoom) {
        zoom.Append(kCmdZoomPrevious, "&Previous\tCtrl+{");
        zoom.Append(kCmdZoomIn, "&In\tCtrl+]");
        zoom.Append(kCmdZoomOut, "&Out\tCtrl+[");
        zoom.Append(kCmdZoomToFit, "&Fit window\tCtrl+}");
        zoom.Append(kCmdZoomOneToOne, "&1:1");
        zoom.Append(kCmdZoomAspectRatio, "&Aspect ratio...");
    });
}

// Object

void ktEditorFrame::BuildObjectMenu(wxMenu& menu) {
    menu.Append(kCmdShowSelected, "&Show\tEnter");
    menu.Append(kCmdProperties, "&Properties...\tAlt+Enter");
    // Reads device_ without a test, so the device must be in place before the menu bar is built.
    if (device_->HasConstraints()) menu.Append(kCmdSelectedConstraints, "&Constraints...");
    if (HasAlignCommands()) AppendAlignMenu(menu);
    if (HasOrderCommands()) AppendOrderMenu(menu);
}

void ktEditorFrame::AppendAlignMenu(wxMenu& menu) {
    // Capturing this is sound because the callback is called at once and not stored.
    AppendSubMenu(menu, kCmdAlignMenu, "&Align", [this](wxMenu& inner) { BuildAlignMenu(inner); });
}

void ktEditorFrame::BuildAlignMenu(wxMenu& menu) {
    menu.Append(kCmdAlignLeft, "&Left");
    menu.Append(kCmdAlignRight, "&Right");
    menu.Append(kCmdAlignTop, "&Top");
    menu.Append(kCmdAlignBottom, "&Bottom");
    menu.Append(kCmdAlignCentre, "&Centre");
    menu.AppendSeparator();
    menu.Append(kCmdAlignMore, "&More...");
}

void ktEditorFrame::AppendOrderMenu(wxMenu& menu) {
    AppendSubMenu(menu, kCmdOrderMenu, "&Order", [this](wxMenu& inner) { BuildOrderMenu(inner); });
}

void ktEditorFrame::BuildOrderMenu(wxMenu& menu) {
    menu.Append(kCmdBringForward, "Bring &Forward");
    menu.Append(kCmdSendBackward, "Send &Backward");
    menu.Append(kCmdBringToFront, "Bring To Fron&t");
    menu.Append(kCmdSendToBack, "Send To Bac&k");
}

// Tools

void ktEditorFrame::BuildToolsMenu(wxMenu& menu) {
    AppendToolMenuItems(menu);
    // With align tools the menu reads select, scroll, zoom, rotate, line, two align tools, line,
    // crop; without them it is select, scroll, zoom, line, crop.
    if (HasAlignTools()) {
        menu.AppendCheckItem(kCmdRotateTool, "&Rotate");
        menu.AppendSeparator();
        // The ticks of the two align items are set by the update handler in BindToolCommands,
        // which compares each id with currentAlignTool.
        menu.AppendCheckItem(kCmdResizeAlignTool, "Res&ize Align");
        menu.AppendCheckItem(kCmdRotateAlignTool, "Rot&ate Align");
    }
    menu.AppendSeparator();
    menu.Append(kCmdCrop, "Cr&op");
}

void ktEditorFrame::AppendToolMenuItems(wxMenu& menu) {
    menu.AppendCheckItem(kCmdSelectTool, "&Select");
    menu.AppendCheckItem(kCmdScrollTool, "Scro&ll");
    menu.AppendCheckItem(kCmdZoomTool, "&Zoom");
}

// The canvas

void ktEditorFrame::SetupCanvasClassData(UICClassData& data) {
    // Leaves out the align and order sub-menus that AppendCanvasMenus puts first.
    // RegisterViewClasses uses this shorter form for the menu of the constraint views.
    uiCanvas::AddCommonMenus(data.getMenu(), true);
    if (HasGrid()) AppendGridItem(data.getMenu());
    data.pen = *wxBLACK_PEN;
    data.brush = wxBrush(ktGetCanvasGroundColour());
}

void ktEditorFrame::AppendCanvasMenus(wxMenu& menu) {
    if (HasAlignCommands()) AppendAlignMenu(menu);
    if (HasOrderCommands()) AppendContextOrderMenu(menu);
    // The line divides the sub-menus from the common items, so it is added only if at least one
    // sub-menu was.
    if (HasAlignCommands() || HasOrderCommands()) menu.AppendSeparator();
    uiCanvas::AddCommonMenus(menu, true);
    if (HasGrid()) AppendGridItem(menu);
}

void ktEditorFrame::AppendContextOrderMenu(wxMenu& menu) {
    AppendSubMenu(menu, kCmdContextOrderMenu, "&Order", [this](wxMenu& inner) { BuildContextOrderMenu(inner); });
}

void ktEditorFrame::BuildContextOrderMenu(wxMenu& menu) {
    // The labels follow BuildOrderMenu but the ids differ, so a handler can tell a choice made on
    // the canvas from one made in the menu bar.
    menu.Append(kCmdBringClickedForward, "Bring &Forward");
    menu.Append(kCmdSendClickedBackward, "Send &Backward ");
    menu.Append(kCmdBringClickedToFront, "Bring To Fron&t");
    menu.Append(kCmdSendClickedToBack, "Send To Bac&k");
}
