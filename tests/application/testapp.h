#pragma once

#include <functional>

#include "ui/application/ktapp.h"

/// A small program on the application framework, with a main frame. It publishes "x", and "call()" for a test's code.
class TestApp : public ktApp {
public:
    static TestApp& Get() { return static_cast<TestApp&>(*m_instance); }

    bool OnInit() override;
    int OnExit() override;
    void PopulateToolBar(wxToolBar* toolBar) override;

    wxNotebook& Notebook() { return *windows_.notebook.get(); }
    wxMenu& FileMenu() { return *menus_.file.get(); }

    int x = 0;
    std::function<void()> onCall;
    std::function<void()> onExit;

protected:
    void OnPublish() override;
};

/// The user clicks the gear or the warning signal.
void ClickSignal(wxWindow& signal);
