#pragma once

#include <wx/evtloop.h>
#include <wx/modalhook.h>
#include <wx/weakref.h>

#include <set>
#include <string>
#include <vector>

#include "targets.h"

class wxFileDialog;

/// A user who does anything at all, drawn from a seed: in every window that takes input, in the dialogs and menus that
/// come up, and while a calculation runs. What goes wrong is reported with the steps that led there.
class RandomUser : private wxModalDialogHook {
public:
    struct Walk {
        unsigned seed = 1;
        int steps = 100;
        bool throughDisplay = false;  ///< real mouse and key events; such a walk cannot be repeated exactly
        std::string node{};           ///< the only one to open, if it is given
        std::set<int> omitted{};      ///< steps to leave out, to find those that matter
    };

    /// Statements to type, and the names of files to choose.
    RandomUser(Walk walk, std::vector<std::string> statements, std::vector<std::string> files);
    ~RandomUser() override;

    /// Goes on from where it is, and comes back when no dialog is open and no calculation runs.
    void WalkTo(int step);

    /// The last steps, a line each.
    static std::string Story();

private:
    void ScheduleStep();
    void Step();
    void DoStep(Choices choices);
    void UseWindow(wxWindow& window, Choices& choices);
    void UseDisplay(wxWindow& window, Choices& choices);
    void TypeStatement(Choices& choices);
    void OpenNode(Choices& choices);
    void Leave(wxWindow& dialog, Choices& choices);
    void PressEscape(wxWindow& window);
    void EndRun();
    bool Choose(wxFileDialog& chooser, const wxString& path);

    int Enter(wxDialog* dialog) override;

    Walk walk_;
    std::vector<std::string> statements_;
    std::vector<std::string> files_;
    int lastStep_ = 0;
    wxEventLoopBase* loop_ = nullptr;
    int step_ = 0;
    int depth_ = 0;
    int stepsInRun_ = 0;
    int answers_ = 0;
    bool waits_ = false;
    wxWeakRef<wxWindow> dialog_;
    int stepsInDialog_ = 0;
};
