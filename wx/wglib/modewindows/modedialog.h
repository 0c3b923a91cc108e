#pragma once

#include <functional>
#include <initializer_list>
#include <optional>

#include "wx/wglib/modewindows/wgdialog.h"

/// The base of the mode windows. Each command ends by showing its failure; while a calculation runs, commands are
/// ignored and the window does not close.
class wgModeDialog : public WGDialog {
public:
    using WGDialog::WGDialog;

    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;
    void CloseWindow(int code) override;

protected:
    static constexpr char kBoxTitle[] = "SOLVARIX";

    void OnControl(const char* name, std::function<void()> action);
    /// The same, for an action that needs the controls' values: it runs only after ReadControls has succeeded.
    void OnControlAfterReading(const char* name, std::function<void()> action);
    /// GetData, unless an entry is wrong; the user is then told which.
    bool ReadControls();

    /// For CheckEntries: unless `isRight`, brings the control to the user with the reason. Answers `isRight`.
    /// What is hidden or disabled is always right.
    bool Require(bool isRight, const char* control, const char* reason);
    /// The number or expression that stands in a field now; NaN when it is neither.
    double TypedValue(const char* control) const;

    void ShowControls(std::initializer_list<const char*> names, bool show);
    void EnableControls(std::initializer_list<const char*> names, bool enable);
    /// After controls were shown or hidden.
    void FitToControls();

    /// Asks the calculation that runs to stop.
    static void RequestStop();

    /// True for Yes.
    bool Ask(const char* question);
    /// Nothing when the user takes back what led to the question.
    std::optional<bool> AskOrGoBack(const char* question);
    void Tell(const char* text, const char* title = kBoxTitle);
};
