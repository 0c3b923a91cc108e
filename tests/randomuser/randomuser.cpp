/*
 * Drives the program from inside its own event loop, one random action at a time. WalkTo runs a
 * loop, and Step, called from a timer and then an idle source, schedules its successor before it
 * acts, so the chain goes on inside the nested loops that an action opens. DoStep picks a window
 * and hands it to UseWindow, which calls handlers directly, or to UseDisplay, which sends X
 * events. Enter answers message boxes and choosers before they are shown. Each step draws from its
 * own Choices, made from the seed and the step number, and notes what it does in the shared story
 * that failures print.
 */
#include "randomuser.h"

#include <gtest/gtest.h>  // before X11, which defines names of its own as macros

#include <X11/extensions/XTest.h>
#include <gdk/gdkx.h>
#include <gtk/gtk.h>
#include <wx/colordlg.h>
#include <wx/dirdlg.h>
#include <wx/filedlg.h>
#include <wx/fontdlg.h>
#include <wx/frame.h>
#include <wx/msgdlg.h>
#include <wx/popupwin.h>

#include <chrono>
#include <cstdio>
#include <cstring>
#include <deque>

#include "common/process/ktrun.h"
#include "support/userinput.h"
#include "support/windows.h"
#include "ui/application/ktapp.h"
#include "ui/application/runcontrol.h"
#include "ui/grid/propertygrid.h"
#include "ui/mainwindow/ktnodeview.h"
#include "ui/projects/ktprojman.h"
#include "ui/scripting/ktcmdinput.h"

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/common_interface_defs.h>
#endif

namespace {

// Keeps the steps from filling the loop: each waits this long and then for an idle moment.
constexpr unsigned kPauseMs = 2;

// All in steps
constexpr int kLongestRun = 8;
// Leave counts in multiples of this: past 25 steps a dialog is left, past 50 only Escape and
// closing are tried, and from 75 on a close that returns is reported as a failure.
constexpr int kLongestStayInDialog = 25;
constexpr std::size_t kLengthOfStory = 40;

// Shared by all walks in the process, since the log writer and the sanitizer's callback are plain
// functions without an object to ask.
std::deque<std::string> story;

// Callers tell a step before they carry it out, so that a crash inside the action still finds it
// as the last line. Times count from the first call. With 40 lines kept, the 41st pushes out the
// oldest.
void Tell(const std::string& line) {
    static const auto start = std::chrono::steady_clock::now();
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    if (std::getenv("KT_WALK")) std::fprintf(stderr, "%7.2f s  %s\n", time.count(), line.c_str());
    story.push_back(line);
    if (story.size() > kLengthOfStory) story.pop_front();
}

void PrintStory() {
    std::fprintf(stderr, "The last steps:\n%s", RandomUser::Story().c_str());
}

/// GTK's critical warnings mean that it was used wrongly.
GLogWriterOutput ReportToolkitFault(GLogLevelFlags level, const GLogField* fields, gsize count, gpointer) {
    // The text is allocated for the caller, so both ways out have to free it.
    gchar* text = g_log_writer_format_fields(level, fields, count, false);
    // Scroll bars have no size before a dialog of the toolkit is laid out, and a file chooser that is closed at once
    // still reads its folder.
    const bool isKnown = std::strstr(text, "gtk_box_gadget_distribute") || std::strstr(text, "GTK_IS_TREE_");
    // GLib gives graver levels the smaller numbers: critical is 8, warning 16. This therefore
    // drops warnings, messages and debug output, and lets criticals and errors through.
    if (level >= G_LOG_LEVEL_WARNING || isKnown) {
        g_free(text);
        return G_LOG_WRITER_HANDLED;
    }
#ifdef __SANITIZE_ADDRESS__
    __sanitizer_print_stack_trace();
#endif
    ADD_FAILURE() << text << "\n" << RandomUser::Story();
    g_free(text);
    return G_LOG_WRITER_HANDLED;
}

// Lists a node before those below it, and leaves out the parent it was called with.
void CollectNodes(ktProjectNode& parent, std::vector<ktProjectNode*>& nodes) {
    for (ktProjectNode* node : parent.getNodes()) {
        nodes.push_back(node);
        CollectNodes(*node, nodes);
    }
}

// Offers only what the box has buttons for: with yes, no and cancel the draw is among three
// answers. A style that names none of them gives OK without a draw.
int AnswerTo(const wxMessageDialog& box, Choices& choices) {
    std::vector<int> answers;
    const long style = box.GetMessageDialogStyle();
    if (style & wxYES) answers.insert(answers.end(), {wxID_YES, wxID_NO});
    if (style & wxOK) answers.push_back(wxID_OK);
    if (style & wxCANCEL) answers.push_back(wxID_CANCEL);
    return answers.empty() ? wxID_OK : choices.Any(answers);
}

wxString PathIn(const wxFileDialog& chooser) {
    // GetPath must not be used on a chooser for several files, so there the first of its paths
    // stands for the choice.
    if (!chooser.HasFlag(wxFD_MULTIPLE)) return chooser.GetPath();
    wxArrayString paths;
    chooser.GetPaths(paths);
    return paths.empty() ? wxString() : paths[0];
}

// Bound to the main frame for the life of the user. A handler bound at run time comes before those
// of the event table, and as it does not skip the event, the frame stays open for the steps that
// follow.
void VetoClose(wxCloseEvent& event) {
    event.Veto();
}

}  // namespace

RandomUser::RandomUser(Walk walk, std::vector<std::string> statements, std::vector<std::string> files)
    : walk_(std::move(walk)), statements_(std::move(statements)), files_(std::move(files)) {
    Register();
    // GLib accepts a writer function once per process, so a second RandomUser must not set it
    // again. It stays in place after the user is destroyed, which works because it needs no
    // object.
    [[maybe_unused]] static const bool once = (g_log_set_writer_func(ReportToolkitFault, nullptr, nullptr), true);
#ifdef __SANITIZE_ADDRESS__
    __sanitizer_set_death_callback(PrintStory);
#endif
    ktApp::getInstance()->getMainFrame()->Bind(wxEVT_CLOSE_WINDOW, VetoClose);
}

RandomUser::~RandomUser() {
#ifdef __SANITIZE_ADDRESS__
    __sanitizer_set_death_callback(nullptr);
#endif
    ktApp::getInstance()->getMainFrame()->Unbind(wxEVT_CLOSE_WINDOW, VetoClose);
}

std::string RandomUser::Story() {
    std::string all;
    for (const std::string& line : story) all += line + "\n";
    return all;
}

// Steps count on from the previous call, so the argument is a total and not a number of further
// steps. The loop lives on this stack frame, and loop_ is valid only while it runs.
void RandomUser::WalkTo(int step) {
    lastStep_ = step;
    wxEventLoop loop;
    loop_ = &loop;
    ScheduleStep();
    loop.Run();
    loop_ = nullptr;
}

/// When all that is pending is done, also in the loops of dialogs, menus and calculations.
void RandomUser::ScheduleStep() {
    // Removing the source makes it fire once. GLib does not enter a source again while it is being
    // dispatched, so a step that sits in a nested loop needs a fresh source for the next one.
    const auto whenIdle = [](gpointer user) -> gboolean {
        return static_cast<RandomUser*>(user)->Step(), G_SOURCE_REMOVE;
    };
    // A static needs no capture, and without captures the lambda below can still become the plain
    // function pointer that GLib wants.
    static const GSourceFunc kWhenIdle = whenIdle;
    const auto afterPause = [](gpointer user) -> gboolean {
        return g_idle_add_full(G_PRIORITY_LOW, kWhenIdle, user, nullptr), G_SOURCE_REMOVE;
    };
    g_timeout_add(kPauseMs, afterPause, this);
}

void RandomUser::Step() {
    // Some loops let the program paint, but keep clicks and keys for later.
    const wxEventLoopBase* active = wxEventLoopBase::GetActive();
    // While a loop yields without user input, a real user's clicks would have to wait, so the step
    // waits as well.
    const bool takesInput =
        !active || !active->IsYielding() || active->IsEventAllowedInsideYield(wxEVT_CATEGORY_USER_INPUT);
    // At rest means that no step is still on the stack, nothing is calculated, WalkTo's own loop
    // is the active one and no menu or modal window holds a grab.
    const bool isAtRest = depth_ == 0 && running == 0 && active == loop_ && !gtk_grab_get_current();
    // The one way out that schedules nothing, so no source is left behind to call Step after
    // WalkTo has returned. If the walk is not at rest, steps go on beyond lastStep_ until dialogs
    // and runs have ended.
    if (step_ >= lastStep_ && isAtRest) return loop_->ScheduleExit();

    // Has to come before DoStep, which may not return until a dialog is closed, and it takes
    // further steps to close it.
    ScheduleStep();
    if (!takesInput || waits_) return;
    ++step_;
    // An omitted step still uses up its number. The others draw from the seed and their own
    // number, so they keep their draws when some are left out.
    if (walk_.omitted.contains(step_)) return;
    ++depth_;
    {
        const testing::ScopedTrace trace(__FILE__, __LINE__, "step " + std::to_string(step_));
        DoStep(Choices(walk_.seed, step_));
    }
    --depth_;
    // Inside a nested step or a run, code further up the stack may still deal with the error, so
    // only the outermost step judges it. The reset keeps it from being reported again by later
    // steps.
    if (depth_ == 0 && running == 0 && error) {
        ADD_FAILURE() << "error left pending: " << error.chars() << "\n" << Story();
        error.reset();
    }
}

void RandomUser::DoStep(Choices choices) {
    // A grab of the toolkit shuts out the program's windows, so it has to be dealt with before a
    // window is picked.
    if (AnswerToolkit(choices)) return Tell(std::to_string(step_) + ": menu or desktop dialog");
    // The first 8 steps in a run act as usual and the 9th stops it. The count goes back to zero
    // only when a step finds nothing running, so a run that goes on is stopped again at each
    // further step.
    if (running > 0 && ++stepsInRun_ > kLongestRun) return EndRun();
    if (running == 0) stepsInRun_ = 0;

    std::vector<wxWindow*> windows = FindWindowsWithInput();
    if (windows.empty()) return Tell(std::to_string(step_) + ": no window takes input");
    wxWindow* main = ktApp::getInstance()->getMainFrame();
    wxWindow& window = **choices.Pick(
        windows, [](const wxWindow* each) { return NameOf(*each); },
        [&](const wxWindow* each) {
            return each == main ? 1.0 : dynamic_cast<const wxPopupWindow*>(each) ? 6.0 : 2.0;
        });

    if (dynamic_cast<wxDialog*>(&window)) {
        // The reference is weak and turns null when the dialog is destroyed, so a new dialog at
        // the same address starts counting from zero.
        if (dialog_.get() != &window) stepsInDialog_ = 0;
        dialog_ = &window;
        ++stepsInDialog_;
        if (step_ > lastStep_ || choices.Chance(0.08) || stepsInDialog_ > kLongestStayInDialog)
            return Leave(window, choices);
    } else if (step_ > lastStep_) {
        // After the last step nothing new is begun: popups get Escape, dialogs are left above, and
        // other windows are not touched.
        if (dynamic_cast<wxPopupWindow*>(&window)) PressEscape(window);
        return;
    }
    // Of the steps in the main window a quarter open a node, 0.75 * 0.2 = 15% type a statement and
    // 60% go to its controls. A walk in one document types nothing.
    if (&window == main && choices.Chance(0.25)) return OpenNode(choices);
    if (&window == main && choices.Chance(0.2) && walk_.node.empty()) return TypeStatement(choices);
    walk_.throughDisplay ? UseDisplay(window, choices) : UseWindow(window, choices);
}

void RandomUser::UseWindow(wxWindow& window, Choices& choices) {
    const std::string place = std::to_string(step_) + ": " + NameOf(window) + ": ";
    // Closing is likelier during a calculation, so that views also vanish while it is at work. The
    // main frame can be drawn too, but vetoes it.
    if (dynamic_cast<wxFrame*>(&window) && choices.Chance(running > 0 ? 0.2 : 0.03)) {
        Tell(place + "close");
        window.Close();
        return;
    }
    if (choices.Chance(0.02)) {
        // Gives widths from 150 to 1149 and heights from 100 to 899.
        const wxSize size(150 + choices.IndexOf(1000), 100 + choices.IndexOf(800));
        Tell(place + "resize");
        return window.SetSize(size);
    }
    std::vector<Target> targets = FindTargets(window, choices);
    // Changing them empties the histories, which a walk in one document checks.
    if (!walk_.node.empty())
        std::erase_if(targets, [](const Target& each) { return each.name.find("Preferences") != std::string::npos; });
    const Target* target = choices.Pick(
        targets, [](const Target& each) -> const std::string& { return each.name; },
        [](const Target& each) { return each.weight; });
    if (!target) return Leave(window, choices);
    // Told before acting, because act may open a dialog and come back many steps later, or destroy
    // the window.
    Tell(place + target->name);
    target->act();
}

void RandomUser::UseDisplay(wxWindow& window, Choices& choices) {
    Display* display = GDK_DISPLAY_XDISPLAY(gdk_display_get_default());
    // X delivers the events to whatever lies under the pointer or has the focus, not to a window
    // named here.
    window.Raise();
    std::vector<wxWindow*> surfaces = FindSurfaces(window);
    if (surfaces.empty()) return Leave(window, choices);
    // The root of the area favours large surfaces less strongly: 400 by 400 against 40 by 40
    // weighs 400 to 40, where the areas would give 100 to 1.
    wxWindow& surface = **choices.Pick(
        surfaces, [](const wxWindow* each) { return NameOf(*each); },
        [](const wxWindow* each) { return std::sqrt(each->GetSize().x * each->GetSize().y); });
    const std::string place = std::to_string(step_) + ": " + NameOf(window) + ": " + NameOf(surface) + ": ";

    if (choices.Chance(0.3)) {
        static constexpr KeySym kKeys[] = {XK_Return, XK_Escape, XK_Tab,     XK_Delete, XK_BackSpace, XK_Up, XK_Down,
                                           XK_Left,   XK_Right,  XK_space,   XK_a,      XK_p,         XK_1,  XK_5,
                                           XK_period, XK_minus,  XK_Home,    XK_End,    XK_z,         XK_y,  XK_v,
                                           XK_c,      XK_x,      XK_Page_Up, XK_F2,     XK_F10,       XK_s,  XK_w};
        const KeySym key = choices.Any(kKeys);
        // 70% of the keys come alone, 21% with Control and 9% with Shift.
        const KeySym modifier = choices.Chance(0.7) ? 0 : choices.Chance(0.7) ? XK_Control_L : XK_Shift_L;
        Tell(place + "key " + std::to_string(key) + (modifier ? " with " + std::to_string(modifier) : ""));
        if (modifier) XTestFakeKeyEvent(display, XKeysymToKeycode(display, modifier), true, 0);
        XTestFakeKeyEvent(display, XKeysymToKeycode(display, key), true, 0);
        XTestFakeKeyEvent(display, XKeysymToKeycode(display, key), false, 0);
        // Without this release the modifier would stay down on the display and change the steps
        // that follow.
        if (modifier) XTestFakeKeyEvent(display, XKeysymToKeycode(display, modifier), false, 0);
    } else {
        const auto moveTo = [&](const wxPoint& point) {
            const wxPoint onScreen = surface.ClientToScreen(point);
            XTestFakeMotionEvent(display, -1, onScreen.x, onScreen.y, 0);
        };
        // Left in 75% of the cases, right in 20%, and in 5% button 4 or 5, which X uses for the
        // wheel.
        const int button = choices.Chance(0.75) ? 1 : choices.Chance(0.8) ? 3 : 4 + choices.IndexOf(2);
        const wxPoint from = ChoosePoint(surface, choices), to = ChoosePoint(surface, choices);
        const bool drags = choices.Chance(0.3), repeats = choices.Chance(0.3);
        Tell(place +
             (drags     ? "drag "
              : repeats ? "double click "
                        : "click ") +
             std::to_string(button) + " at " + std::to_string(from.x) + "," + std::to_string(from.y));
        moveTo(from);
        XTestFakeButtonEvent(display, button, true, 0);
        if (drags) moveTo((from + to) / 2), moveTo(to);
        XTestFakeButtonEvent(display, button, false, 0);
        if (repeats) XTestFakeButtonEvent(display, button, true, 0), XTestFakeButtonEvent(display, button, false, 0);
    }
    // Only sends the requests. The events return through the X server and are handled later, when
    // this step may already be over.
    XFlush(display);
}

void RandomUser::TypeStatement(Choices& choices) {
    KtCommandInputCtrl* console = ktApp::getInstance()->getCommandInputCtrl();
    if (!console || !console->IsEnabled()) return;
    const std::string& statement = choices.Any(statements_);
    Tell(std::to_string(step_) + ": types " + statement);
    // The prompt is part of the text in the input, so it is put back in front of the statement.
    console->setInputText(console->getPrompt() + ToWx(statement));
    SendKey(*console, WXK_RETURN);
}

void RandomUser::OpenNode(Choices& choices) {
    std::vector<ktProjectNode*> nodes;
    CollectNodes(*ktProjectManager::getProjectManager(), nodes);
    if (!walk_.node.empty())
        std::erase_if(nodes, [&](const auto* each) { return each->getName().Str() != walk_.node; });
    // The same name may fit several nodes, and all of them stay in the draw. During a run no node
    // is opened and the step passes without effect.
    if (nodes.empty() || running > 0) return;
    ktProjectNode& node = **choices.Pick(
        nodes, [](const ktProjectNode* each) { return std::string(each->getName().Str()); },
        [](const ktProjectNode*) { return 1.0; });
    Tell(std::to_string(step_) + ": opens " + node.getName().Str());
    if (node.CanEnShow()) ktNodeViewManager::getNodeViewManager()->ShowView(&node, true);
}

void RandomUser::Leave(wxWindow& window, Choices& choices) {
    const std::string place = std::to_string(step_) + ": " + NameOf(window) + ": ";
    // Past 50 steps the buttons are given up, since OK may be refused again and again, and the
    // draw is between Escape and closing.
    const bool insists = stepsInDialog_ > 2 * kLongestStayInDialog;
    switch (insists ? 2 + choices.IndexOf(2) : choices.IndexOf(4)) {
        case 0:
        case 1: {
            const int id = choices.Chance(0.5) ? wxID_OK : wxID_CANCEL;
            wxWindow* button = window.FindWindow(id);
            if (!button) button = wxWindow::FindWindowByName(id == wxID_OK ? "IDOK" : "IDCANCEL", &window);
            // A missing or disabled button costs just this step; a later one draws again.
            if (!button || !button->IsEnabled()) return;
            Tell(place + (id == wxID_OK ? "OK" : "Cancel"));
            return Click(*button);
        }
        case 2: return PressEscape(window);
        default: Tell(place + "close"); window.Close();
    }
    // Reached only after Close has returned. The count is reset below so that the same dialog is
    // not reported at each further step.
    if (stepsInDialog_ < 3 * kLongestStayInDialog) return;
    ADD_FAILURE() << NameOf(window) << " cannot be closed\n" << Story();
    stepsInDialog_ = 0;
    window.Close(true);
}

/// A wrong entry keeps its window open until the key has dropped it.
void RandomUser::PressEscape(wxWindow& window) {
    Tell(std::to_string(step_) + ": " + NameOf(window) + ": Escape");
    wxWindow* target = &window;
    // Escape has to go to the editor inside the grid, which holds the entry; the window itself
    // would not drop it.
    for (wxWindow* each : FindSurfaces(window))
        if (auto* grid = dynamic_cast<wxPropEditor*>(each); grid && grid->IsEditing())
            target = grid->GetEditorControl();
    SendKey(*target, WXK_ESCAPE);
}

void RandomUser::EndRun() {
    // If the installed display is of another kind or there is none, the cast gives null and
    // nothing is clicked.
    auto* control = dynamic_cast<ktRunCtrl*>(RunDisplay::Installed());
    Tell(std::to_string(step_) + ": stops the calculation");
    wxMouseEvent click(wxEVT_LEFT_DOWN);
    if (control) control->ProcessWindowEvent(click);
}

/// The chooser reads folders in the background, and may drop a path that it is given meanwhile.
bool RandomUser::Choose(wxFileDialog& chooser, const wxString& path) {
    // The waiting below lets events through, steps among them. With this set, Step only schedules
    // the next one and uses up no number.
    waits_ = true;
    // Enter is called before the dialog comes up, so it is shown here for the time in which it
    // takes the path, and hidden again afterwards.
    gtk_widget_show(chooser.GetHandle());
    const bool chosen = WaitFor(
        [&] {
            // Set anew whenever the inner wait of 100 ends without the path in place, until the
            // outer wait of 1000 runs out.
            chooser.SetPath(path);
            return WaitFor([&] { return PathIn(chooser) == path; }, 100);
        },
        1000);
    gtk_widget_hide(chooser.GetHandle());
    waits_ = false;
    return chosen;
}

// Called by wx before a modal dialog is shown. Any answer but wxID_NONE becomes the dialog's
// result without showing it; with wxID_NONE it opens, and further steps work it in its own loop.
int RandomUser::Enter(wxDialog* dialog) {
    // The large offset keeps these draws apart from those of the steps. The third answer of a
    // walk, given in step 12, draws with 1,000,012,003.
    Choices choices(walk_.seed, 1'000'000'000 + 1000 * step_ + ++answers_);
    int answer = wxID_NONE;
    std::string text;
    if (const auto* box = dynamic_cast<wxMessageDialog*>(dialog)) {
        text = "box \"" + FromWx(box->GetMessage()) + "\"";
        answer = AnswerTo(*box, choices);
    } else if (auto* chooser = dynamic_cast<wxFileDialog*>(dialog)) {
        const std::string& file = choices.Any(files_);
        text = "file chooser " + file;
        // The path is tried in 70% of the cases. If the chooser does not take it in time, the
        // answer is Cancel, so OK is never given with another path.
        answer = choices.Chance(0.7) && Choose(*chooser, wxGetCwd() + "/" + ToWx(file)) ? wxID_OK : wxID_CANCEL;
    } else if (dynamic_cast<wxDirDialog*>(dialog) || dynamic_cast<wxFontDialog*>(dialog) ||
               dynamic_cast<wxColourDialog*>(dialog)) {
        text = "chooser";
        answer = choices.Chance(0.5) ? wxID_OK : wxID_CANCEL;
    }
    if (answer != wxID_NONE) Tell("    " + text + " -> " + std::to_string(answer));
    return answer;
}
