/*
 * Keeps right-click menus alive until a later one replaces them, and gives menus a visible title
 * row.
 */
#include "ui/canvas/contextmenu.h"

#include <wx/control.h>
#include <wx/menu.h>

#include <vector>

#include "ui/canvas/uicanvas.h"

wxMenu* uiKeepContextMenu(std::unique_ptr<wxMenu> menu) {
    // Never destroyed: static objects outlive the toolkit.
    static auto& menus = *new std::vector<std::unique_ptr<wxMenu>>;
    // A menu made while another is in use must not destroy that one.
    if (!uiCanvas::IsInRightClickMenu()) menus.clear();
    return menus.emplace_back(std::move(menu)).get();
}

void uiSetMenuTitle(wxMenu& menu, const wxString& title) {
    menu.SetTitle(title);
    menu.InsertSeparator(0);
    // Both insertions are at 0, so the separator, put in first, ends up below the title.
    menu.Insert(0, wxID_ANY, wxControl::EscapeMnemonics(title))->Enable(false);
}
