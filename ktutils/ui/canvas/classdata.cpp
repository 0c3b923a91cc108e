/*
 * Makes the menu that a class shares on its first request and registers it with a wxModule, which
 * deletes it when the toolkit shuts down. Both sides hold weak references, so whichever goes first
 * deletes the menu and the other then finds null.
 */
#include "ui/canvas/classdata.h"

#include <wx/module.h>

#include <vector>

namespace {

/// Deletes the menus of static class data, which would otherwise outlive the toolkit.
class ClassMenus : public wxModule {
public:
    static void Add(wxMenu* menu) {
        // A menu deleted by its owner leaves a null entry; dropping those here keeps the list
        // short.
        std::erase(All(), static_cast<wxMenu*>(nullptr));
        All().emplace_back(menu);
    }

    bool OnInit() override { return true; }
    void OnExit() override {
        for (const wxWeakRef<wxMenu>& menu : All()) delete menu.get();
        All().clear();
    }

private:
    static std::vector<wxWeakRef<wxMenu>>& All() {
        static std::vector<wxWeakRef<wxMenu>> menus;
        return menus;
    }

    wxDECLARE_DYNAMIC_CLASS(ClassMenus);
};

wxIMPLEMENT_DYNAMIC_CLASS(ClassMenus, wxModule);

}  // namespace

UICClassData::~UICClassData() {
    delete menu_.get();
}

wxMenu& UICClassData::getMenu() {
    if (!menu_) {
        menu_ = new wxMenu;
        ClassMenus::Add(menu_);
    }
    return *menu_;
}
