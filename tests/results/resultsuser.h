#pragma once

#include <gmock/gmock.h>
#include <wx/button.h>
#include <wx/filedlg.h>
#include <wx/notebook.h>

#include "circuit/frame/vqeditorframe.h"
#include "support/dialoguser.h"
#include "support/formuser.h"
#include "support/runningprogram.h"
#include "support/scriptedcircuit.h"
#include "support/userinput.h"
#include "ui/charts/lines/vzchart.h"
#include "ui/dialogs/controls.h"
#include "ui/dialogs/ddialog.h"
#include "wx/tdtw/calculatorwindow/tdframe.h"
#include "wx/tdtw/calculatorwindow/tdpanel.h"

/// Also reads what result windows show, and reaches the commands that have no visible button.
class Form : public FormUser {
public:
    explicit Form(wxWindow& window) : FormUser(window), window_(window) {}

    wxWindow& operator[](const char* name) const {
        wxWindow* control = FindChild(&window_, name);
        return control ? *control : Get(name);
    }

    void Press(const char* name) const { Click((*this)[name]); }
    void Type(const char* name, const char* text) const { Get<wxTextEntry>(name).SetValue(text); }
    std::string Text(const char* name) const { return GetEntryText(Get(name)).value_or(FromWx(Get(name).GetLabel())); }
    double Number(const char* name) const { return std::stod(Text(name)); }
    std::vector<std::string> Items(const char* name) const {
        std::vector<std::string> items;
        for (const wxString& item : dynamic_cast<wxItemContainer&>((*this)[name]).GetStrings())
            items.push_back(FromWx(item));
        return items;
    }
    /// Presses the button and gives the chart that opens.
    vzChart& Plot(const char* name = "IDC_PLOT") const {
        const vzChart* before = FindShown<vzChart>();
        Press(name);
        vzChart* chart = FindShown<vzChart>();
        if (!chart || chart == before) throw std::runtime_error(std::string("no chart from ") + name);
        return *chart;
    }

private:
    wxWindow& window_;
};

inline std::vector<double> Values(std::span<const double> values) {
    return {values.begin(), values.end()};
}

/// For the screenshots, once the window has been painted.
inline void Look(wxWindow& window, const std::string& name) {
    if (!std::getenv("KT_SCREENSHOTS")) return;
    wxGetTopLevelParent(&window)->Raise();
    WaitFor([] { return false; }, 600);
    KeepScreenshot(*wxGetTopLevelParent(&window), name);
}

/// A circuit with its editor, and the way to its calculator window.
class CircuitWindows : public testing::Test, public CircuitIn<RunningProgram> {
protected:
    ~CircuitWindows() override { EXPECT_THAT(boxes.texts, testing::IsEmpty()); }

    VqEditorFrame& Editor() { return editor_ ? *editor_ : *(editor_ = &OpenWindow<VqEditorFrame>("c")); }
    TDFrame& Window() {
        if (!window_) {
            Editor().ToggleCalculatorWindow();
            window_ = FindShown<TDFrame>();
            WaitFor([&] { return window_->IsActive(); });
        }
        return *window_;
    }
    Form Main() { return Form(Window().GetRunPanel()); }

    /// The texts of the message boxes since the last call.
    std::string TakeMessages() {
        std::string all;
        for (const std::string& text : std::exchange(boxes.texts, {})) all += text;
        return all;
    }

    /// Works in the modal dialog that `open` shows, and closes it unless the steps have.
    template <class Dialog = DDialog>
    void InDialog(const std::function<void()>& open, const std::type_identity_t<std::function<void(Dialog&)>>& steps) {
        const WhenShown<Dialog> user([&](Dialog& dialog) {
            steps(dialog);
            if (dialog.getCloseCode() != kDialogOk) dialog.Close();
        });
        open();
    }

    MessageBoxes boxes;

private:
    VqEditorFrame* editor_ = nullptr;
    TDFrame* window_ = nullptr;
};

/// Turns the notebook of a window to the page of that class.
template <class Page>
Page& TurnTo(wxWindow& window) {
    Page& page = *FindInside<Page>(window);
    auto& notebook = dynamic_cast<wxNotebook&>(*page.GetParent());
    notebook.SetSelection(notebook.FindPage(&page));
    return page;
}

/// Answers every file chooser with this name in the working folder.
inline ModalAnswers<wxFileDialog> ChooseFile(const char* name) {
    return ModalAnswers<wxFileDialog>([path = ToWx(sFullPath(name).Str())](wxFileDialog& chooser) {
        // It may still be reading its first folder, and then forgets what it is told.
        const auto isChosen = [&] { return chooser.GetPath() == path; };
        EXPECT_TRUE(WaitFor([&] { return chooser.SetPath(path), WaitFor(isChosen, 1000); }, 30000));
        return wxID_OK;
    });
}
