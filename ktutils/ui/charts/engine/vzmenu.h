#pragma once

#include <wx/menu.h>

#include <initializer_list>
#include <utility>

/// The menu commands that every chart has. The canvas carries them out.
enum vzCommandId : int {
    kvzCmPrint = 11002,
    kvzCmPrintSetup = 11003,
    kvzCmClose = 11004,
    kvzCmAddText = 11006,
    kvzCmAddLine = 11007,
    kvzCmAddArrow = 11008,
    kvzCmUndo = 11009,
    kvzCmDrawOptions = 11011,
    kvzCmExportImage = 11017,
    kvzCmMaximise = 11036,
};

/// The pop-up menu of a chart. It handles no command itself: they reach the window that shows it.
class vzMenu : public wxMenu {
public:
    using wxMenu::wxMenu;

    /// Each item is a command and its label.
    void AppendGroup(int id, const char* title, std::initializer_list<std::pair<int, const char*>> items);
    void AppendAnnotations();
};
