/*
 * Works the mode dialogs as a user would, without showing them, on waveguides built by script
 * statements. A test queues the steps for a dialog before opening it; the modal hook then takes
 * the oldest entry, checks the layout, runs the steps on a Form and answers with the queued
 * button. Entries must therefore stand in the order in which dialogs open, and one left over fails
 * the test when the fixture is destroyed. A guide has to be added before the helpers that look up
 * g are called.
 */
#pragma once

#include <gmock/gmock.h>
#include <wx/app.h>
#include <wx/listbox.h>

#include <deque>

#include "support/runningprogram.h"
#include "support/userinput.h"
#include "ui/dialogs/controls.h"
#include "ui/dialogs/ddialog.h"
#include "wx/wglib/engines/wgsolversettings.h"
#include "wx/wglib/modes/wgevlist.h"
#include "wx/wglib/modewindows/wgmodefindersettings.h"
#include "wx/wglib/modewindows/wgmodewindows.h"

/// The controls of a dialog, by their names.
class Form {
public:
    explicit Form(DDialog& window) : dialog(window) {}

    // Throws when the name is unknown, so a misspelt control ends the test with its name instead
    // of a null pointer.
    wxWindow& operator[](const char* name) const {
        wxWindow* control = dialog.FindChild(name);
        if (!control) throw std::runtime_error(std::string("no control ") + name);
        return *control;
    }

    void Press(const char* name) const { Click(Usable(name)); }
    void Type(const char* name, const std::string& text) const { SetControlText(Usable(name), text); }
    // The selection is made first and the event sent after it, so that handlers read the new item.
    // List boxes and choices announce it with different events.
    void Choose(const char* name, int item) const {
        wxWindow& control = Usable(name);
        EXPECT_TRUE(SelectItem(control, item)) << name;
        SendCommand(control, dynamic_cast<wxListBox*>(&control) ? wxEVT_LISTBOX : wxEVT_CHOICE, item);
    }
    // A handler may take the check back at once, so the state after this call need not be the one
    // asked for.
    void Check(const char* name, bool on) const {
        dialog.CheckDlgButton(name, on);
        SendCommand(Usable(name), wxEVT_CHECKBOX, on);
    }

    // Controls without an entry text, such as labels, give their label instead.
    std::string Text(const char* name) const {
        return GetEntryText((*this)[name]).value_or(FromWx((*this)[name].GetLabel()));
    }
    // Throws on an empty text; anything after the number, such as a unit, is ignored.
    double Number(const char* name) const { return std::stod(Text(name)); }
    std::vector<std::string> Rows(const char* name = "IDC_ROOTLIST") const {
        std::vector<std::string> rows;
        for (const wxString& row : dynamic_cast<wxListBox&>((*this)[name]).GetStrings()) rows.push_back(FromWx(row));
        return rows;
    }

    // Not owned: a Form is of use only while its dialog exists, in practice during the steps.
    DDialog& dialog;

private:
    // A control that is disabled or hidden fails the test, but the action still goes on. Both
    // questions concern the control itself, not its parents.
    wxWindow& Usable(const char* name) const {
        wxWindow& control = (*this)[name];
        EXPECT_TRUE(control.IsThisEnabled() && control.IsShown()) << name << " is out of the user's reach";
        return control;
    }
};

/// Works through the dialogs that are expected, in their order, without showing them.
class ExpectedDialogs : public wxModalDialogHook {
public:
    using Steps = std::function<void(const Form&)>;

    ExpectedDialogs() { Register(); }
    // The message is built only when the check fails, so front() is not called on an empty queue.
    ~ExpectedDialogs() override { EXPECT_TRUE(waiting_.empty()) << waiting_.front().layout << " did not open"; }

    /// After the steps the button is pressed.
    void Add(const char* layout, Steps steps, int button = wxID_OK) { waiting_.push_back({layout, steps, button}); }

private:
    struct Expected {
        std::string layout;
        Steps steps;
        int button;
    };

    // wxWidgets calls this before it shows a modal dialog. Any result but wxID_NONE keeps the
    // dialog from opening and becomes its return value.
    int Enter(wxDialog* window) override {
        auto* dialog = dynamic_cast<DDialog*>(window);
        // Other dialogs, and those opened while nothing is queued, appear as usual.
        if (!dialog || waiting_.empty()) return wxID_NONE;
        // Copied and removed before the steps run, because these may queue and open further
        // dialogs, which must not meet this entry again.
        const Expected next = waiting_.front();
        waiting_.pop_front();
        EXPECT_EQ(FromWx(dialog->GetName()), next.layout);
        if (next.steps) next.steps(Form(*dialog));
        return next.button;
    }

    std::deque<Expected> waiting_;
};

/// Acts in the middle of a calculation, when that writes this line to the message window.
class OnMessage {
public:
    // The hook captures nothing, so text and action are static and only one object may be in use
    // at a time.
    OnMessage(std::string text, std::function<void()> action) {
        text_ = std::move(text);
        action_ = std::move(action);
        before_ = SetPrintHook([](int, const char* line) {
            // The action is taken out before it is called, so it runs once, even if it causes the
            // same line to be written again.
            if (action_ && std::string_view(line).starts_with(text_)) std::exchange(action_, nullptr)();
        });
    }
    ~OnMessage() {
        SetPrintHook(before_);
        EXPECT_FALSE(action_) << text_ << " was not written";
    }

private:
    static inline std::string text_;
    static inline std::function<void()> action_;
    PrintHook before_;
};

/// Statements know the guide as `g` and its list as `e`. Eigenvalues are effective indices; questions get Yes.
class ModeWindowTest : public testing::Test, public RunningProgram {
protected:
    ModeWindowTest() {
        WgSolverSettings.evaltype = 1;
        boxes.answer = wxID_YES;
    }
    ~ModeWindowTest() override { WgSolverSettings = settingsBefore_; }

    void NameGuide() { Do("Ref& g = p.findnode(G); Ref& e = g.evlist"); }

    // One index on all three diagonal entries makes the layer isotropic. %g keeps six significant
    // digits.
    void SetLayer(const std::string& layer, double size, double index) {
        Do(ktFormat("Ref& y = %s; y.size=%g; y.nr11=%g; y.nr22=%g; y.nr33=%g", layer.c_str(), size, index, index, index)
               .Str());
    }

    /// 3 um wide and 1 um high, of 3.44 on 3.40 under air, with 0.5 um beside it; the window is 9 by 5 um.
    void AddRib(int cells = 30) {
        Do("p.addsubnode(rwguideNode,G)");
        NameGuide();
        Do("g.insertslice(1); Ref& s = g.slices[1]; s.insertlayer(1); s.insertlayer(2); s.insertlayer(3)");
        SetLayer("s.layers[1]", 3, 3.40);
        SetLayer("s.layers[2]", 1, 3.44);
        SetLayer("s.layers[3]", 1, 1);
        // The first slice becomes number 2 between two new ones, and all three share its slab.
        // Etching 1.5 um off the 5 um at the sides removes the air and half of the guiding layer,
        // leaving 3.5 um.
        Do("g.insertslice(1); g.insertslice(3); g.copyslab(2); g.pasteslabref(1); g.pasteslabref(3);"
           "g.slices[1].width=3; g.slices[2].width=3; g.slices[3].width=3; g.slices[1].etch=1.5; g.slices[3].etch=1.5");
        Do(ktFormat("e.svp.lambda=1.15; e.rvp.maxnmodes=2; e.rvp.nx=%d; e.rvp.ny=%d", cells, cells).Str());
    }

    /// A metal box of 4 by 2 um, filled with the index 2. Its first mode is Ey = sin(pi x / 4).
    void AddBox() {
        Do("p.addsubnode(rwguideNode,G)");
        NameGuide();
        Do("g.insertslice(1); g.slices[1].width=4; g.slices[1].insertlayer(1)");
        SetLayer("g.slices[1].layers[1]", 2, 2);
        Do("e.svp.lambda=1; e.rvp.maxnmodes=2; e.rvp.nx=40; e.rvp.ny=20");
    }

    /// It guides three round modes.
    void AddFibre() {
        Do("p.addsubnode(fwguideNode,G)");
        NameGuide();
        // The sizes are radial: the core ends at 8 and the cladding at 8 + 12 = 20, so the picture
        // is 40 wide with its centre at 20.
        SetLayer("g.layers[1]", 8, 1.46);
        SetLayer("g.layers[2]", 12, 1.45);
        Do("e.svp.lambda=1");
    }

    wgEVlist& ModeList() { return At<wgEVlist>("g.evlist"); }
    WGuide& Guide() { return *ModeList().guide; }

    void OpenFinder() { wgOpenModeFinder(wxTheApp->GetTopWindow(), &settings, &Guide(), true, Guide().GetNameSpace()); }
    void InFinder(ExpectedDialogs::Steps steps) {
        dialogs.Add("IDD_GWGSOLVER", steps, wxID_CANCEL);
        OpenFinder();
    }

    // The values are the positions in the choice IDC_BUILDMETHOD.
    enum Method { kSearch, kPolish };
    void Build(const Form& finder, Method method = kSearch, ExpectedDialogs::Steps options = nullptr) {
        // The inner dialog is queued only once the builder is open and its own entry is gone. The
        // steps hold copies of the arguments.
        dialogs.Add("IDD_EVLISTBUILDEROPTIONS", [=, this](const Form& builder) {
            builder.Choose("IDC_BUILDMETHOD", method);
            if (!options) return;
            dialogs.Add("IDD_RIVEXPARMS", options);
            builder.Press("IDC_SHOWRIVEXPARMS");
        });
        finder.Press("IDC_BUILDEVLIST");
    }

    /// The message boxes since the last call.
    std::vector<std::string> TakeBoxes() { return std::exchange(boxes.texts, {}); }

    MessageBoxes boxes;
    ExpectedDialogs dialogs;
    wgModeFinderSettings settings;

private:
    // Initialised before the constructor's body runs, so it holds the settings from before the
    // test changed them.
    wgSolverSettingsRecord settingsBefore_ = WgSolverSettings;
};
