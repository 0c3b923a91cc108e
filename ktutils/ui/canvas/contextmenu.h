#pragma once

#include <memory>

class wxMenu;

/// Owns a menu that a canvas object has made for one right-click. A command of the menu may delete the object, but the
/// toolkit needs the menu until the command has ended.
wxMenu* uiKeepContextMenu(std::unique_ptr<wxMenu> menu);
