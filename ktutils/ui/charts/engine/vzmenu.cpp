/*
 * Fills a chart's pop-up menu with submenus, among them a ready one of annotation commands.
 */
#include "ui/charts/engine/vzmenu.h"

void vzMenu::AppendGroup(int id, const char* title, std::initializer_list<std::pair<int, const char*>> items) {
    // Not deleted here, because Append hands the submenu over to this menu, which destroys it.
    auto* group = new wxMenu;
    for (const auto& [command, label] : items) group->Append(command, label);
    Append(id, title, group);
}

void vzMenu::AppendAnnotations() {
    AppendGroup(1, "&Anotations",
                {{kvzCmAddText, "Add &text"},
                 {kvzCmAddLine, "Add &line"},
                 {kvzCmAddArrow, "Add &arrow"},
                 {kvzCmDrawOptions, "Draw &Options"},
                 {kvzCmUndo, "&Undo"}});
}
