#pragma once

// The table of layouts: dialogs, panels and menus in the toolkit's XML, found by name without regard to case.

#include <memory>
#include <string>
#include <string_view>

#include "ui/toolkit/resources.h"

class wxDialog;
class wxMenu;
class wxMenuBar;
class wxPanel;
class wxWindow;

/// Enters every chapter of the module into the table; calling it again does no harm. Needs the toolkit.
/// False when a chapter does not parse; its name is then stored in `failedChapter`.
bool ktLoadLayouts(ktModuleHandle module, std::string* failedChapter = nullptr);

/// Enters the layouts of one text. A text that was entered before is not entered twice.
bool ktResourceParseData(std::string_view xml);
bool ktResourceParseFile(std::string_view fileName);

/// Gives the controls of this name a fixed window id. Call it before the first window with that name is created.
/// "IDOK", "IDCANCEL", "IDYES" and "IDNO" already have the toolkit's standard ids.
void ktSetControlId(std::string_view controlName, int id);

/// Create a default-constructed window from a layout; false when the table has none of that name and class.
bool ktCreateFromLayout(wxDialog& dialog, wxWindow* parent, std::string_view name);
bool ktCreateFromLayout(wxPanel& panel, wxWindow* parent, std::string_view name);

/// Null when the table has none of that name and class.
std::unique_ptr<wxMenuBar> ktCreateMenuBar(std::string_view name);
std::unique_ptr<wxMenu> ktCreateMenu(std::string_view name);
