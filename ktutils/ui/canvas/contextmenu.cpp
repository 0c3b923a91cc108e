#include "ui/canvas/contextmenu.h"

#include <wx/menu.h>

#include <vector>

#include "ui/canvas/uicanvas.h"

wxMenu* uiKeepContextMenu(std::unique_ptr<wxMenu> menu) {
    // Never destroyed: static objects outlive the toolkit.
    static auto& menus = *new std::vector<std::unique_ptr<wxMenu>>;
    if (!uiCanvas::IsInRightClickMenu()) menus.clear();
    return menus.emplace_back(std::move(menu)).get();
}
