#pragma once

#include <memory>

class wxMenu;
class wxString;

/// Owns a menu that a canvas object has made for one right-click. A command of the menu may delete the object, but the
/// toolkit needs the menu until the command has ended.
wxMenu* uiKeepContextMenu(std::unique_ptr<wxMenu> menu);

/// Puts a title above the entries. wxMenu::SetTitle alone shows none in a menu that exists.
void uiSetMenuTitle(wxMenu& menu, const wxString& title);
