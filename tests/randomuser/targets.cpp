/*
 * Finds what a user could do in a window and turns it into targets, each with a name, a weight and
 * a function that does it. FindTargets gathers menu items, tools, controls and mouse or key
 * gestures, and scales each group to a fixed share so that a long menu does not crowd out the
 * rest. Random details such as texts and points are drawn while the list is built, so a target
 * acts without further draws. Targets hold plain references to windows and menus and have to be
 * used before other events can destroy these. AnswerToolkit deals separately with menus and
 * dialogs that belong to GTK and not to wx.
 */
#include "targets.h"

#include <gtk/gtk.h>
#include <wx/app.h>
#include <wx/aui/auibar.h>
#include <wx/bookctrl.h>
#include <wx/button.h>
#include <wx/checkbox.h>
#include <wx/ctrlsub.h>
#include <wx/frame.h>
#include <wx/listbox.h>
#include <wx/menu.h>
#include <wx/popupwin.h>
#include <wx/radiobut.h>
#include <wx/slider.h>
#include <wx/spinctrl.h>
#include <wx/statbox.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>
#include <wx/tglbtn.h>
#include <wx/toolbar.h>
#include <wx/treectrl.h>
#include <wx/weakref.h>

#include "support/userinput.h"
#include "ui/canvas/uicanvas.h"
#include "ui/canvas/uilayer.h"
#include "ui/grid/propertygrid.h"
#include "ui/scripting/ktcmdinput.h"

namespace {

// Covers signs, very large and small numbers, values that are not finite, expressions, unclosed
// brackets and quotes, format characters, separators and letters beyond ASCII.
constexpr const char* kTexts[] = {
    "0",    "1",      "2",   "3",    "-1",  "0.5", "1.55", "10",    "100",    "7.25", "-0",  "1e-30",
    "1e30", "-1e300", "nan", "inf",  "",    " ",   "abc",  "1/0",   "2*3",    "w",    "w/2", "(",
    "\"",   "a b",    "é漢", "%s%n", "1;2", "x,y", "\\",   "1 2 3", "Signal", "1:3",
};

constexpr int kKeys[] = {
    WXK_RETURN, WXK_ESCAPE, WXK_TAB, WXK_DELETE, WXK_BACK,     WXK_UP,    WXK_DOWN, WXK_LEFT,
    WXK_RIGHT,  WXK_HOME,   WXK_END, WXK_PAGEUP, WXK_PAGEDOWN, WXK_SPACE, WXK_F2,   WXK_CONTROL,
    WXK_SHIFT,  'A',        'P',     'X',        '1',          '+',       '-',
};

/// Nothing happens in these.
bool IsPlain(const wxWindow& window) {
    // A bare wxPanel is matched by its exact type, because classes derived from it may paint and
    // handle the mouse themselves. For the other three, derived classes count as plain too.
    return dynamic_cast<const wxStaticText*>(&window) || dynamic_cast<const wxStaticBox*>(&window) ||
           dynamic_cast<const wxStatusBar*>(&window) || typeid(window) == typeid(wxPanel);
}

/// All below a window but other top-level windows, as far as they are shown.
void CollectChildren(wxWindow& parent, std::vector<wxWindow*>& found) {
    // Parents come before their children. A hidden child cuts off everything below it.
    for (wxWindow* child : parent.GetChildren()) {
        if (child->IsTopLevel() || !child->IsShown() || child->IsBeingDeleted()) continue;
        found.push_back(child);
        CollectChildren(*child, found);
    }
}

// Unlike CollectChildren, goes on below hidden and top-level windows, so a popup is found however
// deep its owner sits.
void CollectPopups(wxWindow& parent, std::vector<wxWindow*>& found) {
    for (wxWindow* child : parent.GetChildren()) {
        if (dynamic_cast<wxPopupWindow*>(child) && child->IsShown()) found.push_back(child);
        CollectPopups(*child, found);
    }
}

// When a modal window holds GTK's grab, only windows with the same GTK top level pass: with a
// dialog open, the main frame is shown and enabled but gets no input. A window that wx has put on
// its list for later deletion still exists and is left out as well.
bool HasInput(wxWindow& window) {
    GtkWidget* grab = gtk_grab_get_current();
    return window.IsShown() && window.IsEnabled() && !window.IsBeingDeleted() &&
           !wxTheApp->IsScheduledForDestruction(&window) &&
           (!grab || gtk_widget_get_toplevel(grab) == gtk_widget_get_toplevel(window.GetHandle()));
}

// Menus and tools

void ChooseMenuItem(wxFrame& frame, wxMenu& top, int id) {
    // Handlers of the menu events may destroy the frame, so the weak reference is asked before the
    // frame is used again.
    const wxWeakRef<wxWindow> alive(&frame);
    for (const wxEventType type : {wxEVT_MENU_OPEN, wxEVT_MENU_CLOSE}) {
        wxMenuEvent event(type, 0, &top);
        event.SetEventObject(&top);
        frame.ProcessWindowEvent(event);
        if (!alive) return;
    }
    // Looked up by its id only now, since a handler of the open event may have rebuilt the menu
    // and deleted the item that was listed.
    if (wxMenuItem* item = frame.GetMenuBar() ? frame.GetMenuBar()->FindItem(id) : nullptr) {
        // Sends the update events first, so that the enabled state asked for next is the current
        // one.
        item->GetMenu()->UpdateUI();
        if (item->IsEnabled()) frame.ProcessCommand(item);
    }
}

// Names are paths through the menus, so equal labels in different submenus can be told apart. A
// submenu gives no target of its own, only its items do. Disabled items are listed too and do
// nothing when chosen. The outermost menu is passed down because the open and close events are
// sent for it.
void AddMenuItems(wxFrame& frame, wxMenu& top, wxMenu& menu, const std::string& path, std::vector<Target>& targets) {
    for (wxMenuItem* item : menu.GetMenuItems()) {
        const std::string name = path + "/" + FromWx(item->GetItemLabelText());
        if (item->GetSubMenu()) {
            AddMenuItems(frame, top, *item->GetSubMenu(), name, targets);
        } else if (!item->IsSeparator()) {
            targets.push_back({name, 1, [&frame, &top, id = item->GetId()] { ChooseMenuItem(frame, top, id); }});
        }
    }
}

void AddMenuBar(wxFrame& frame, std::vector<Target>& targets) {
    wxMenuBar* bar = frame.GetMenuBar();
    // A frame without a menu bar ends the loop at once, as bar is tested before its count is read.
    for (std::size_t i = 0; bar && i < bar->GetMenuCount(); ++i)
        AddMenuItems(frame, *bar->GetMenu(i), *bar->GetMenu(i), "menu " + FromWx(bar->GetMenuLabelText(i)), targets);
}

void AddTools(wxWindow& window, std::vector<Target>& targets) {
    const auto add = [&](int id, const wxString& label, bool isChecked) {
        targets.push_back(
            {"tool " + std::to_string(id > 0 ? id : 0) + " " + FromWx(label), 1, [&window, id, isChecked] {
                 wxUpdateUIEvent query(id);
                 query.SetEventObject(&window);
                 window.ProcessWindowEvent(query);
                 // A handler that says nothing about the enabled state leaves the tool usable;
                 // only an explicit no stops the press.
                 if (query.GetSetEnabled() && !query.GetEnabled()) return;
                 wxCommandEvent press(wxEVT_TOOL, id);
                 press.SetEventObject(&window);
                 // The event of a check tool carries the state after the press: 1 for a tool that
                 // was up when the targets were listed, 0 for one that was down.
                 press.SetInt(!isChecked);
                 window.ProcessWindowEvent(press);
             }});
    };
    if (auto* bar = dynamic_cast<wxToolBar*>(&window)) {
        // Separators and embedded controls are no buttons. The controls are children of the bar
        // and are found as such.
        for (std::size_t i = 0; i < bar->GetToolsCount(); ++i)
            if (const wxToolBarToolBase* tool = bar->GetToolByPos(i); tool->IsButton())
                add(tool->GetId(), tool->GetShortHelp(), tool->IsToggled());
    } else if (auto* auiBar = dynamic_cast<wxAuiToolBar*>(&window)) {
        for (std::size_t i = 0; i < auiBar->GetToolCount(); ++i) {
            const wxAuiToolBarItem* tool = auiBar->FindToolByIndex(i);
            const int kind = tool->GetKind();
            // Leaves out labels, spacers, separators and controls. A tool without help text is
            // named by its position, so that several of them keep different names.
            if (kind == wxITEM_NORMAL || kind == wxITEM_CHECK || kind == wxITEM_RADIO)
                add(tool->GetId(),
                    tool->GetShortHelp().empty() ? wxString::Format("arrow %zu", i) : tool->GetShortHelp(),
                    auiBar->GetToolToggled(tool->GetId()));
        }
    }
}

// Controls

void TypeInto(wxTextCtrl& field, const std::string& text, bool enter) {
    // Setting the focus or the value runs handlers that may destroy the field, so it is asked
    // again before each of the two events for Enter.
    const wxWeakRef<wxWindow> alive(&field);
    field.SetFocus();
    if (auto* console = dynamic_cast<KtCommandInputCtrl*>(&field)) {
        console->setInputText(console->getPrompt() + ToWx(text));
    } else if (field.IsEditable()) {
        // Replaces the whole content and, unlike ChangeValue, sends a text event.
        field.SetValue(ToWx(text));
    }
    if (alive && enter) SendKey(field, WXK_RETURN);
    // Enter goes out as a key and, where the field asks for it, also as the command that handlers
    // of wxEVT_TEXT_ENTER listen to.
    if (alive && enter && field.HasFlag(wxTE_PROCESS_ENTER)) SendCommand(field, wxEVT_TEXT_ENTER);
}

void SelectAnItem(wxControlWithItems& list, int item) {
    // Setting a selection from code sends no event, so the handlers would not learn of it without
    // the command that follows.
    list.SetSelection(item);
    SendCommand(list, list.IsKindOf(wxCLASSINFO(wxListBox)) ? wxEVT_LISTBOX : wxEVT_CHOICE, item);
}

// True means that the window is dealt with and gets no gestures, even if no target was added, as
// for an empty list. False leaves it to AddGestures.
bool AddControl(wxWindow& window, Choices& choices, std::vector<Target>& targets) {
    const auto add = [&](std::function<void()> act, double weight = 1) {
        targets.push_back({NameOf(window), weight, std::move(act)});
        return true;
    };
    if (auto* field = dynamic_cast<wxTextCtrl*>(&window)) {
        const bool enter = choices.Chance(0.5);
        // Drawn for each text field, whether or not it is chosen later, so the number of draws
        // depends only on what the window shows.
        const std::string text = ChooseText(choices);
        add([=] { TypeInto(*field, text, enter); });
        targets.back().name += " types " + text + (enter ? " and Enter" : "");
        return true;
    }
    // Reports a toggle button as not handled, so it is worked with gestures instead.
    if (dynamic_cast<wxToggleButton*>(&window)) return false;
    if (dynamic_cast<wxButton*>(&window)) return add([&window] { Click(window); });
    if (auto* box = dynamic_cast<wxCheckBox*>(&window))
        return add([box] {
            // Neither SetValue here nor the one for radio buttons sends an event, so both are
            // followed by the command that a click would cause.
            box->SetValue(!box->GetValue());
            SendCommand(*box, wxEVT_CHECKBOX, box->GetValue());
        });
    if (auto* radio = dynamic_cast<wxRadioButton*>(&window))
        return add([radio] {
            radio->SetValue(true);
            SendCommand(*radio, wxEVT_RADIOBUTTON, 1);
        });
    if (auto* list = dynamic_cast<wxControlWithItems*>(&window)) {
        // There is no item to draw, and the list still counts as handled.
        if (list->IsEmpty()) return true;
        return add([list, item = choices.IndexOf(list->GetCount())] { SelectAnItem(*list, item); });
    }
    if (auto* spin = dynamic_cast<wxSpinCtrl*>(&window))
        return add([spin, way = choices.Chance(0.5) ? 1 : -1] {
            spin->SetValue(spin->GetValue() + way);
            // Reads the value back, so that at the end of the range the event carries what the
            // control holds and not what was asked for.
            SendCommand(*spin, wxEVT_SPINCTRL, spin->GetValue());
        });
    if (auto* book = dynamic_cast<wxBookCtrlBase*>(&window)) {
        if (book->GetPageCount() == 0) return true;
        // For a book SetSelection sends the page events itself, so no command follows.
        return add([book, page = choices.IndexOf(book->GetPageCount())] { book->SetSelection(page); });
    }
    return false;
}

// Gestures

class Mouse {
public:
    // Holds the window weakly, because any event of a gesture may destroy it.
    explicit Mouse(wxWindow& window) : window_(&window) {}

    void Send(wxEventType type, const wxPoint& point, int modifiers = 0) {
        // Checked before each event: if the press closes or disables the window, the rest of the
        // gesture is dropped.
        if (!window_ || !window_->IsEnabled()) return;
        // Updated before the event is made, so the press and the moves after it report the button
        // as held, and the release no longer does.
        if (type == wxEVT_LEFT_DOWN) leftDown_ = true;
        if (type == wxEVT_LEFT_UP) leftDown_ = false;
        wxMouseEvent event(type);
        event.SetEventObject(window_);
        event.SetPosition(point);
        event.SetLeftDown(leftDown_);
        event.SetControlDown(modifiers & wxMOD_CONTROL);
        event.SetShiftDown(modifiers & wxMOD_SHIFT);
        if (type == wxEVT_MOUSEWHEEL) {
            // Takes the direction from the point and needs no further draw: x = 101 turns one
            // notch up, x = 100 one notch down. Rotation divided by delta gives one notch either
            // way.
            event.m_wheelRotation = point.x % 2 ? 120 : -120;
            event.m_wheelDelta = 120;
        }
        window_->ProcessWindowEvent(event);
    }

private:
    wxWeakRef<wxWindow> window_;
    bool leftDown_ = false;
};

// Adds seven mouse gestures and a key for one surface, all with the same points and modifiers.
// Their weights add up to 18.3, so a click is drawn in about 22% of the cases in which the surface
// is used.
void AddGestures(wxWindow& window, Choices& choices, std::vector<Target>& targets) {
    const std::string name = NameOf(window);
    const wxPoint from = ChoosePoint(window, choices), to = ChoosePoint(window, choices);
    // No modifier in 70% of the cases, Control and Shift in 15% each.
    const int modifiers = choices.Chance(0.7) ? 0 : choices.Chance(0.5) ? wxMOD_CONTROL : wxMOD_SHIFT;
    const std::string place = " at " + std::to_string(from.x) + "," + std::to_string(from.y);
    const auto add = [&](const std::string& gesture, double weight,
                         std::vector<std::pair<wxEventType, wxPoint>> events) {
        // The events are captured by value, since the function runs after this one has returned.
        targets.push_back({name + " " + gesture, weight, [&window, events, modifiers] {
                               // The button of a drag that was left unfinished comes up before the next press.
                               if (wxWindow* holder = wxWindow::GetCapture())
                                   Mouse(*holder).Send(wxEVT_LEFT_UP, events.front().second);
                               Mouse mouse(window);
                               for (const auto& [type, point] : events) mouse.Send(type, point, modifiers);
                           }});
    };
    add("click" + place, 4, {{wxEVT_MOTION, from}, {wxEVT_LEFT_DOWN, from}, {wxEVT_LEFT_UP, from}});
    // In wx the second press of a double click arrives as a double click event in place of a
    // second down.
    add("double click" + place, 2,
        {{wxEVT_MOTION, from},
         {wxEVT_LEFT_DOWN, from},
         {wxEVT_LEFT_UP, from},
         {wxEVT_LEFT_DCLICK, from},
         {wxEVT_LEFT_UP, from}});
    add("right click" + place, 3,
        {{wxEVT_MOTION, from}, {wxEVT_RIGHT_DOWN, from}, {wxEVT_RIGHT_UP, from}, {wxEVT_CONTEXT_MENU, from}});
    // The stop halfway makes the drag arrive as two moves, so that code which begins dragging at
    // the first still sees another.
    add("drag" + place, 4,
        {{wxEVT_MOTION, from},
         {wxEVT_LEFT_DOWN, from},
         {wxEVT_MOTION, (from + to) / 2},
         {wxEVT_MOTION, to},
         {wxEVT_LEFT_UP, to}});
    // Has no release, so a window that captured the mouse keeps it until the next gesture lets go.
    // The small weight keeps this rare.
    add("unfinished drag" + place, 0.3, {{wxEVT_MOTION, from}, {wxEVT_LEFT_DOWN, from}, {wxEVT_MOTION, to}});
    add("wheel" + place, 1, {{wxEVT_MOTION, from}, {wxEVT_MOUSEWHEEL, from}});
    add("move" + place, 1, {{wxEVT_MOTION, from}, {wxEVT_MOTION, to}, {wxEVT_LEAVE_WINDOW, to}});

    const int key = choices.Any(kKeys);
    targets.push_back({name + " key " + std::to_string(key), 3, [&window, key, modifiers] {
                           const wxWeakRef<wxWindow> alive(&window);
                           window.SetFocus();
                           SendKey(window, key, modifiers);
                           // The key press may have closed the window, in which case there is
                           // nothing left to release the key in.
                           if (alive) {
                               wxKeyEvent up(wxEVT_KEY_UP);
                               up.SetEventObject(&window);
                               up.m_keyCode = key;
                               window.ProcessWindowEvent(up);
                           }
                       }});
}

/// Gives all targets from `first` on that weight together.
void Share(std::vector<Target>& targets, std::size_t first, double weight) {
    // Weights 1, 1 and 2 that are to share 2 have the sum 4 and become 0.5, 0.5 and 1. If there
    // are no targets from `first` on, the second loop does not run either, so nothing is divided
    // by the zero sum.
    double sum = 0;
    for (std::size_t i = first; i < targets.size(); ++i) sum += targets[i].weight;
    for (std::size_t i = first; i < targets.size(); ++i) targets[i].weight *= weight / sum;
}

// Called by GTK for each child of a menu. An item with a submenu is replaced by the leaves below
// it, and separators and insensitive items are passed over.
void CollectLeaves(GtkWidget* widget, gpointer leaves) {
    if (!GTK_IS_MENU_ITEM(widget) || GTK_IS_SEPARATOR_MENU_ITEM(widget) || !gtk_widget_is_sensitive(widget)) return;
    if (GtkWidget* inner = gtk_menu_item_get_submenu(GTK_MENU_ITEM(widget)))
        gtk_container_foreach(GTK_CONTAINER(inner), CollectLeaves, leaves);
    else
        static_cast<std::vector<GtkWidget*>*>(leaves)->push_back(widget);
}

}  // namespace

// Names serve both for drawing and for the story. A button with the default name and the label OK
// gives: wxButton button 'OK'. Text fields go without their label.
std::string NameOf(const wxWindow& window) {
    std::string name = FromWx(window.GetClassInfo()->GetClassName());
    const std::string own = FromWx(window.GetName());
    if (own != name) name += " " + own;
    const std::string label = FromWx(window.GetLabel());
    if (!label.empty() && !dynamic_cast<const wxTextCtrl*>(&window)) name += " '" + label + "'";
    return name;
}

std::vector<wxWindow*> FindWindowsWithInput() {
    std::vector<wxWindow*> found;
    for (wxWindow* window : wxTopLevelWindows) {
        // A window without input may still own a popup that has it, so the popups are looked at in
        // either case.
        if (HasInput(*window)) found.push_back(window);
        std::vector<wxWindow*> popups;
        CollectPopups(*window, popups);
        for (wxWindow* popup : popups)
            if (HasInput(*popup)) found.push_back(popup);
    }
    return found;
}

std::vector<wxWindow*> FindSurfaces(wxWindow& window) {
    std::vector<wxWindow*> children;
    CollectChildren(window, children);
    std::erase_if(children, [](const wxWindow* child) {
        // Surfaces under 4 pixels either way are dropped, which also keeps the area used as a
        // weight above zero and leaves ChoosePoint a range to draw from.
        return !child->IsEnabled() || IsPlain(*child) || child->GetClientSize().x < 4 || child->GetClientSize().y < 4;
    });
    return children;
}

std::vector<Target> FindTargets(wxWindow& window, Choices& choices) {
    std::vector<Target> targets;
    if (auto* frame = dynamic_cast<wxFrame*>(&window)) {
        AddMenuBar(*frame, targets);
        // The groups get 2 for menus, 2 for tools, 3 for controls and 5 for gestures. In a frame
        // that has all four, menus come up in 2 of 12 cases, however many items they hold; an
        // absent group leaves its share to the others.
        Share(targets, 0, 2);
    }
    const std::size_t firstTool = targets.size();
    const std::vector<wxWindow*> children = FindSurfaces(window);
    for (wxWindow* child : children) AddTools(*child, targets);
    Share(targets, firstTool, 2);

    const std::size_t firstControl = targets.size();
    std::vector<wxWindow*> surfaces;
    // A wxToolBar is left out of the gestures because AddTools covers it. A wxAuiToolBar stays in
    // and gets both.
    for (wxWindow* child : children)
        if (!AddControl(*child, choices, targets) && !dynamic_cast<wxToolBar*>(child)) surfaces.push_back(child);
    Share(targets, firstControl, 3);

    const std::size_t firstGesture = targets.size();
    for (wxWindow* surface : surfaces) {
        const std::size_t first = targets.size();
        AddGestures(*surface, choices, targets);
        // Within the gestures each surface first weighs as much as its area, and the last call
        // scales them together. Surfaces of 600 by 400 and 200 by 400 end up with 3.75 and 1.25 of
        // the 5.
        Share(targets, first, surface->GetSize().x * surface->GetSize().y);
    }
    Share(targets, firstGesture, 5);
    return targets;
}

// Prefers points where something is to be hit, as a point drawn blindly would mostly meet empty
// space.
wxPoint ChoosePoint(wxWindow& window, Choices& choices) {
    std::vector<wxPoint> points;
    if (auto* canvas = dynamic_cast<uiCanvas*>(&window)) {
        // Layers count from 1. Each object offers the middle of its bounding box and one corner,
        // converted to device coordinates.
        for (int i = 1; i <= canvas->getNumLayers(); ++i)
            for (const UICObject* object : canvas->getLayer(i).getObjects()) {
                const RectT<double> box = object->getBoundingRect();
                points.push_back(canvas->ToDev((box.left + box.right) / 2, (box.top + box.bottom) / 2));
                points.push_back(canvas->ToDev(box.left, box.top));
            }
    } else if (dynamic_cast<wxPropEditor*>(&window)) {
        // Tries a point every 20 pixels down the grid, close to the left edge in 30% of the cases
        // and otherwise at 200.
        for (int y = 8; y < window.GetClientSize().y; y += 20) points.emplace_back(choices.Chance(0.3) ? 5 : 200, y);
    } else if (auto* tree = dynamic_cast<wxTreeCtrl*>(&window)) {
        for (wxTreeItemId item = tree->GetFirstVisibleItem(); item.IsOk(); item = tree->GetNextVisible(item)) {
            wxRect rect;
            if (tree->GetBoundingRect(item, rect, true)) points.push_back(rect.GetTopLeft() + wxPoint(5, 5));
        }
    }
    const wxRect area(window.GetClientSize());
    // Objects may be scrolled or zoomed out of view, and a user could not click there.
    std::erase_if(points, [&](const wxPoint& point) { return !area.Contains(point); });
    if (!points.empty() && choices.Chance(0.7)) return choices.Any(points);
    // Braces fix the order of evaluation, so x is drawn before y and a seed gives the same point
    // each time.
    return {choices.IndexOf(area.width), choices.IndexOf(area.height)};
}

std::string ChooseText(Choices& choices) {
    return choices.Any(kTexts);
}

// True means that the step is used up. False leaves it to the caller, also when the grab belongs
// to a window of the program.
bool AnswerToolkit(Choices& choices) {
    GtkWidget* grab = gtk_grab_get_current();
    if (!grab) return false;
    if (GTK_IS_MENU_SHELL(grab)) {
        std::vector<GtkWidget*> leaves;
        gtk_container_foreach(GTK_CONTAINER(grab), CollectLeaves, &leaves);
        if (leaves.empty() || choices.Chance(0.1)) {
            gtk_menu_shell_cancel(GTK_MENU_SHELL(grab));
        } else {
            GtkWidget* item = choices.Any(leaves);
            // Closing the menu may destroy it together with its items, so the chosen one is kept
            // alive until it has been activated.
            g_object_ref(item);
            // The menu is closed first, because activating may open a dialog and not return before
            // that is closed.
            gtk_menu_shell_deactivate(GTK_MENU_SHELL(grab));
            gtk_widget_activate(item);
            g_object_unref(item);
        }
        return true;
    }
    GtkWidget* top = gtk_widget_get_toplevel(grab);
    // A grab inside one of the program's own windows is no matter for the toolkit; such windows
    // are worked through their targets.
    for (const wxWindow* window : wxTopLevelWindows)
        if (window->GetHandle() == top) return false;
    if (!GTK_IS_DIALOG(top)) return false;
    // A dialog that GTK opened itself has no wx window in which targets could be found, so it is
    // cancelled.
    gtk_dialog_response(GTK_DIALOG(top), GTK_RESPONSE_CANCEL);
    return true;
}
