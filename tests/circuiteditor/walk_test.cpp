/*
 * Draws a laser in the program's windows through real mouse and keyboard input, runs it, and
 * compares its readings with those of a laser built by script. Each step acts through `user` and
 * then waits for a condition that shows the program has caught up; windows and the circuit are
 * read inside user.Look or user.Await. The steps share `editor`, which the first of them sets, and
 * they must run in the order of the test, because the objects are addressed by the order in which
 * they were drawn.
 */
#include <wx/aui/auibar.h>
#include <wx/filedlg.h>
#include <wx/listbox.h>
#include <wx/notebook.h>

#include "circuit/document/vqdevicenode.h"
#include "circuit/elements/vqcontact.h"
#include "circuit/elements/vqelement.h"
#include "circuit/elements/vqport.h"
#include "common/process/ktrun.h"
#include "editorfixture.h"
#include "support/realuser.h"
#include "ui/charts/windows/vzframe.h"
#include "ui/dialogs/ddialog.h"
#include "ui/mainwindow/kttreeview.h"
#include "ui/projects/ktproject.h"
#include "ui/projects/nodeclipboard.h"
#include "ui/sheets/listeditordialog.h"
#include "wx/tdtw/calculator/tdcalculator.h"
#include "wx/tdtw/calculatorwindow/tdframe.h"

namespace {

// The objects of the laser, in the order in which they are drawn
enum LaserPart : int { kSection = 1, kLeftFacet, kRightFacet, kLeftLink, kRightLink, kDrive, kMonitor };

/// An engineer at the program's windows, with mouse and keyboard alone.
class LaserWalk : public CircuitEditor {
protected:
    // Windows and controls

    wxTopLevelWindow* ActiveWindow() {
        // Null while no window of the program is active, which the waits take as not there yet.
        for (wxWindow* each : wxTopLevelWindows)
            if (auto* window = dynamic_cast<wxTopLevelWindow*>(each); window && window->IsShown() && window->IsActive())
                return window;
        return nullptr;
    }

    /// Does what brings up another window, and waits until that has the keyboard.
    template <class Window>
    Window& Bring(const std::string& what, const std::function<void()>& action) {
        // The window active before is remembered because the new one may be of the same type:
        // CurrentFlowModel opens a ktPropertyEditor from a ktPropertyEditor, and the type alone
        // would match the old sheet at once.
        const wxTopLevelWindow* before = user.Look([&] { return ActiveWindow(); });
        action();
        Window& window = *user.Await(
            what, [&] { return ActiveWindow() == before ? nullptr : dynamic_cast<Window*>(ActiveWindow()); });
        // Places to click are computed from the window's position, so it must have stopped moving
        // first.
        user.AwaitRest([&] { return window.GetScreenRect(); });
        return window;
    }

    void CloseBackTo(wxTopLevelWindow& parent, const std::string& keys = "alt+F4") {
        user.Press(keys);
        // The parent must be enabled as well as active, since a modal dialog disables the windows
        // behind it and they take no input until it is gone.
        user.Await("the window before", [&] { return ActiveWindow() == &parent && parent.IsEnabled(); });
    }

    void Click(wxWindow& window, const DControlRef& control) {
        user.Click(*user.Await("control " + control.name, [&] { return FindChild(&window, control); }));
    }

    void Fill(wxWindow& window, const char* field, const std::string& text) {
        // The control can exist before it can be used, so the wait goes on until it is shown and
        // enabled.
        auto& control = *user.Await(field, [&] {
            wxWindow* found = FindChild(&window, field);
            return found && found->IsShownOnScreen() && found->IsEnabled() ? found : nullptr;
        });
        user.Click(control);
        // Selects the old text so that the typed one replaces it.
        user.Press("ctrl+a");
        user.Type(text);
        // Without this wait the next key or click could arrive while the text is half typed.
        user.Await(text, [&] { return dynamic_cast<wxTextEntry&>(control).GetValue() == ToWx(text); });
    }

    // Sheets

    void ClickValue(wxWindow& sheet, const std::string& row) {
        // The value column begins where the name column ends, so a point 20 pixels past that
        // width, at half the height of the row, lies in the value cell.
        user.Click(user.Look([&] {
            const PropertyEditorPnl& panel = *FindInside<PropertyEditorPnl>(sheet);
            int nameWidth = 0;
            panel.GetGrid().GetColumnWidths(&nameWidth, nullptr, nullptr);
            const wxRect rect = panel.GetGrid().GetRowRect(RowNamed(panel, row));
            return panel.GetGrid().ClientToScreen(wxPoint(nameWidth + 20, RealUser::CentreOf(rect).y));
        }));
        user.Await("the cell of " + row, [&] { return FindInside<wxPropEditor>(sheet)->IsEditing(); });
    }

    void Enter(wxWindow& sheet, const std::string& row, const std::string& text) {
        ClickValue(sheet, row);
        user.Press("ctrl+a");
        user.Type(text);
        user.Press("Return");
        // The value is compared as text, so it has to be given the way the row prints it: "300",
        // not "300.0". The row is looked up afresh at each try.
        user.Await(text, [&] {
            return RowNamed(*FindInside<PropertyEditorPnl>(sheet), row)->GetValue()->MakeString() == text;
        });
    }

    template <class Window>
    Window& OpenRow(wxWindow& sheet, const std::string& row) {
        ClickValue(sheet, row);
        // ClickValue has left the cell in editing, and there the space key opens the row's own
        // editor.
        return Bring<Window>("the editor of " + row, [&] { user.Press("space"); });
    }

    // The tree and the canvas

    wxPoint InTree(const ktProjectNode& node) {
        return user.Look([&] {
            const ktTreeViewManager& tree = *ktTreeViewManager::getTreeViewManager();
            wxRect label;
            // With the last argument true the rectangle covers just the label, without the rest of
            // the line.
            tree.getProjectTreeCtrl()->GetBoundingRect(tree.FindTNViewForObject(&node)->getTreeItem(), label, true);
            return tree.getProjectTreeCtrl()->ClientToScreen(RealUser::CentreOf(label));
        });
    }

    // Turns a place in the circuit into a point on the screen: circuit to canvas pixels with
    // ToDev, then canvas to screen. It is worked out at each call, so a changed view or a moved
    // object is taken into account.
    wxPoint OnCanvas(const std::function<ktPlanPoint(const VqDevice&)>& place) {
        return user.Look([&] {
            const auto [z, x] = place(*editor->GetCircuit());
            return editor->GetCanvas()->ClientToScreen(editor->GetCanvas()->ToDev(z, x));
        });
    }
    wxPoint At(double z, double x) {
        return OnCanvas([=](const VqDevice&) { return ktPlanPoint(z, x); });
    }
    wxPoint Port(int element, int port) {
        return OnCanvas(
            [=](const VqDevice& laser) { return laser.GetElementAt(element)->GetPort(port)->GetPosition(); });
    }
    // Half a symbol height is added to x to hit the contact's symbol. That fits an element that is
    // not turned, whose contacts face towards greater x.
    wxPoint Contact(int element) {
        return OnCanvas([=](const VqDevice& laser) {
            const auto [z, x] = laser.GetElementAt(element)->GetContact(1)->GetPosition();
            return ktPlanPoint(z, x + VqContactBase::kSymbolHeight / 2);
        });
    }
    wxPoint Symbol(int object) {
        return OnCanvas(
            [=](const VqDevice& laser) { return laser.GetObjectAt(object)->GetPlacedBoundingRect().getCentre(); });
    }

    /// `toTheRight` reaches the arrow beside it.
    void ClickButton(int id, int toTheRight = 0) {
        // The offset counts items of the bar, not pixels; the neighbour's own id then gives its
        // rectangle.
        user.Click(user.Look([&] {
            const wxAuiToolBar& bar = *editor->GetEditorToolBar();
            return bar.ClientToScreen(
                RealUser::CentreOf(bar.GetToolRect(bar.FindToolByIndex(bar.GetToolIndex(id) + toTheRight)->GetId())));
        }));
    }
    void TakeTool(int button) {
        ClickButton(button);
        // A click on the canvas before the tool has changed would still go to the former tool.
        user.Await("the tool", [&] { return editor->GetCurrentTool() == button; });
    }
    // Opens the palette with the arrow beside the button and picks an item from it. Afterwards the
    // current tool is the button, not the item, so the last wait compares with `button`.
    void TakeFromPalette(int button, int tool) {
        ClickButton(button, 1);
        wxWindow& item = *user.Await("the palette", [&] {
            wxWindow* found = wxWindow::FindWindowById(tool, editor->GetEditorToolBar());
            return found && found->IsShownOnScreen() ? found : nullptr;
        });
        user.AwaitRest([&] { return item.GetScreenRect(); });
        user.Click(item);
        user.Await("the palette's end", [&] { return !item.IsShownOnScreen() && editor->GetCurrentTool() == button; });
    }

    void AwaitObjects(int count) {
        user.Await(std::to_string(count) + " objects", [&] { return editor->GetCircuit()->GetNumObjects() == count; });
    }

    /// By the letters that the items of its menu underline.
    void ChooseFromMenuOf(int object, const std::string& keys) {
        // Returns as soon as the keys are pressed; each caller waits for the effect it expects.
        user.RightClick(Symbol(object));
        user.Await("the menu", uiCanvas::IsInRightClickMenu);
        user.Press(keys);
    }
    ktPropertyEditor& OpenSheet(int object) {
        return Bring<ktPropertyEditor>("the sheet", [&] { ChooseFromMenuOf(object, "p"); });
    }

    // The walk

    void OpenWithGuideOnClipboard(const ktProjectNode& circuit, const ktProjectNode& guide) {
        // The guide is copied before the editor opens, because DescribeTheSection pastes it as a
        // reference from the clipboard. The wait compares addresses, so a copy of some other node
        // does not pass.
        user.Click(InTree(guide));
        user.Press("ctrl+c");
        user.Await("the copy", [&] { return ktGetPrjNodeRefFromClipboard() == &guide; });
        user.Click(InTree(circuit));
        editor = &Bring<VqEditorFrame>("the editor", [&] { user.Press("Return"); });
    }

    void DrawTheLaser() {
        TakeTool(kVqIdDrivenSectionButton);
        user.Click(At(8, 0));
        TakeTool(kVqIdJoinButton);
        user.Click(At(5.5, 0));
        user.Click(At(10.5, 0));
        // The number of the last part drawn is also the count of objects so far: kRightFacet is 3.
        AwaitObjects(kRightFacet);

        TakeTool(kVqIdConnectorButton);
        // The clicks work in pairs, each pair making one link: left facet to section, then section
        // to right facet. All four places are computed before the first click.
        for (const wxPoint& port : {Port(kLeftFacet, 2), Port(kSection, 1), Port(kSection, 2), Port(kRightFacet, 1)})
            user.Click(port);
        AwaitObjects(kRightLink);
        TakeFromPalette(kVqIdAttachmentButton, kVqIdCurrDrive);
        user.Click(Contact(kSection));
        TakeFromPalette(kVqIdAttachmentButton, kVqIdMonitor);
        user.Click(Port(kRightFacet, 2));
        AwaitObjects(kMonitor);
        // Leaves the attachment tool, so that later clicks on symbols select them.
        user.Press("Escape");
        user.Await("the Select tool", [&] { return editor->GetCurrentTool() == kCmdSelectTool; });
    }

    void DescribeTheSection() {
        ChooseFromMenuOf(kSection, "a");  // Paste WG Reference
        // The next call waits for an open menu, and this one, still open, would satisfy that wait
        // at once.
        user.Await("the menu's end", [] { return !uiCanvas::IsInRightClickMenu(); });
        ChooseFromMenuOf(kSection, "z Return");  // Set as zStepRefSection
        user.Await("the z-step", [&] { return editor->GetCalculator()->FindZStepRefSection(false); });

        ktPropertyEditor& sheet = OpenSheet(kSection);
        Enter(sheet, "length", "300");
        Enter(sheet, "ncellW", "4");
        // Each window opens over the one before, so they are closed from the innermost outwards,
        // each naming the window that must come back.
        auto& currentFlow = OpenRow<ktPropertyEditor>(sheet, "CurrentFlowModel");
        auto& connections = OpenRow<ktHomoListDialogBase>(currentFlow, "alConnections");
        // The list needs an item before there is a resistivity row to fill.
        Click(connections, ktHomoListEditorBase::kNewId);
        Enter(connections, "resistivity", "3000");
        CloseBackTo(currentFlow);
        CloseBackTo(sheet);
        CloseBackTo(*editor);
    }

    void DescribeFacet(int facet) {
        ktPropertyEditor& sheet = OpenSheet(facet);
        Fill(OpenRow<DDialog>(sheet, "reflCoeffTE"), "IDC_VAL", "0.3");
        CloseBackTo(sheet, "Return");
        CloseBackTo(*editor);
    }

    void DescribeTheDrive() {
        ktPropertyEditor& sheet = OpenSheet(kDrive);
        auto& dialog = OpenRow<DDialog>(sheet, "signal");
        wxWindow& page = *user.Look([&] { return FindInside<DPanel>(dialog); });
        Click(page, "IDC_SIGINS");
        // These three numbers repeat tw=10, f1=80 and f2=60 of the scripted laser; the readings
        // agree only if they do.
        Fill(page, "IDC_TDTW", "10");
        Fill(page, "IDC_TDPARM1", "80");
        Fill(page, "IDC_TDPARM2", "60");
        CloseBackTo(sheet, "Return");
        CloseBackTo(*editor);
    }

    void DescribeTheMonitor() {
        ktPropertyEditor& sheet = OpenSheet(kMonitor);
        auto& dialog = OpenRow<DDialog>(sheet, "instruments");
        user.Press("Home");  // Facet Power
        // Home moves to the first kind, and adding before the selection has changed could insert
        // another kind.
        user.Await("the kind", [&] { return FindInside<wxChoice>(dialog)->GetSelection() == 0; });
        Click(dialog, "IDB_VQ_ADD_INST");
        user.Await("the instrument", [&] { return !FindInside<wxListBox>(dialog)->IsEmpty(); });
        CloseBackTo(sheet);
        CloseBackTo(*editor);
    }

    wxWindow& TurnTo(wxNotebook& book, const wxString& title) {
        user.Click(user.Look([&] {
            // Tabs are not windows of their own, so the place is searched: the point moves right
            // pixel by pixel until the hit test names the tab with this title, and the click goes
            // 4 pixels further in, off the edge. If no tab has the title, the search ends at the
            // book's width and the wait for the page fails.
            wxPoint point(0, book.GetCharHeight() + 4);
            const auto isOnTab = [&](int tab) { return tab != wxNOT_FOUND && book.GetPageText(tab) == title; };
            while (point.x < book.GetSize().x && !isOnTab(book.HitTest(point))) ++point.x;
            return book.ClientToScreen(point + wxPoint(4, 0));
        }));
        user.Await("the page", [&] { return book.GetPageText(book.GetSelection()) == title; });
        return *user.Look([&] { return book.GetCurrentPage(); });
    }

    void RunTheCalculator() {
        auto& calculator = Bring<TDFrame>("the calculator", [&] { ClickButton(kVqIdCalculator); });
        wxNotebook& book = *user.Look([&] { return FindInside<wxNotebook>(calculator); });
        // The readings are compared for exact equality, so the seed cannot be left to chance.
        Fill(TurnTo(book, "Control"), "IDC_RANDSEED", "1");
        wxWindow& runPage = TurnTo(book, "Main");
        // The same duration as t.totaltime in the script.
        Fill(runPage, "IDC_TTOT", "1.5");
        Click(runPage, "IDC_START");
        user.Await("the end of the run", [&] {
            // A message box ends the wait at once and its text becomes the failure, instead of a
            // timeout that says nothing.
            if (!boxes.texts.empty()) throw std::runtime_error(boxes.texts.front());
            return !running && editor->GetCalculator()->runData.status == RunStatus::finished;
        });
        user.Look([&] { KeepScreenshot(calculator, "walk_calculator"); });
        CloseBackTo(*editor);
    }

    void PlotThePower() {
        auto& readings = Bring<wxDialog>("the readings", [&] { ChooseFromMenuOf(kMonitor, "i Return"); });
        wxWindow& page = *user.Look([&] { return FindInside<DPanel>(readings); });
        auto& chart = Bring<vzFrame>("the chart", [&] { Click(page, "IDC_PLOT"); });
        user.Look([&] { KeepScreenshot(chart, "walk_chart"); });
        CloseBackTo(readings);
        CloseBackTo(*editor);
    }

    void DeleteTheSectionAndUndo() {
        user.Click(Symbol(kSection));
        user.Press("Delete");
        // The section takes its two links and the drive with it: of 7 objects the two facets and
        // the monitor stay.
        AwaitObjects(3);
        user.Press("ctrl+z");
        AwaitObjects(kMonitor);
        user.Look([&] { KeepScreenshot(*editor, "walk_editor"); });
    }

    void Save(const ktProject& project) {
        user.Press("ctrl+s");
        // Saving clears the project's dirty flag, which is taken as the sign that the file is
        // written.
        user.Await("the file", [&] { return !project.getDirty(); });
    }

    RealUser user;
    // Null until OpenWithGuideOnClipboard has run; the helpers for canvas and toolbar need it.
    VqEditorFrame* editor = nullptr;
};

TEST_F(LaserWalk, ALaserDrawnByHandGivesTheReadingsOfOneBuiltByScript) {
    AddFabryPerotLaser(4);
    // Brings the scripted laser to what the walk will draw: no current instrument, a facetP
    // instrument at the monitor, and a RAMP signal with the values typed later.
    Do("i.enablecurrinst=0; m.instrumentlist.delete(1); Ref& w = m.instrumentlist.insert(facetP,1);"
       "Ref& e = i.elecsig.insert(RAMP,1); e.tw=10; e.usef1=1; e.f1=80; e.f2=60; t.totaltime=1.5; t.run()");
    const std::vector<double> expected = Readings("w");
    // Two lasers that stay dark would agree too, which would prove little.
    ASSERT_GT(expected.back(), 5) << "it must lase [mW]";
    const auto drawnReadings = [&] {
        // Object 7 is kMonitor. The name w is bound anew at each call, since it stood for the
        // scripted instrument before and the project is opened again in between.
        Do("Ref& w = p.findnode(Drawn).vqdevice.objects[7].instrumentlist.list[1]");
        return Readings("w");
    };

    Do("p.addsubnode(VqDevice,Drawn); Ref& drawn = p.findnode(Drawn)");
    Saved();
    // Emptied so that a guide found there later comes from the walk's own ctrl+c.
    ktClearClipboard();
    const auto &circuit = RunningProgram::At<ktProjectNode>("drawn"), &guide = RunningProgram::At<ktProjectNode>("g");
    user.Perform([&] {
        OpenWithGuideOnClipboard(circuit, guide);
        DrawTheLaser();
        DescribeTheSection();
        DescribeFacet(kLeftFacet);
        DescribeFacet(kRightFacet);
        DescribeTheDrive();
        DescribeTheMonitor();
        RunTheCalculator();
        PlotThePower();
    });
    EXPECT_EQ(drawnReadings(), expected);

    user.Perform([&] {
        DeleteTheSectionAndUndo();
        Save(*circuit.getRootProject());
    });
    Open();
    // Running once more after reopening shows that the undo and the file kept what the calculation
    // needs.
    Do("p.findnode(Drawn).tdcalculator.run()");
    EXPECT_EQ(drawnReadings(), expected);
    EXPECT_THAT(boxes.texts, IsEmpty());
}

}  // namespace
