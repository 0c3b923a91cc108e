// The application's factories for the parts of the main frame.

#include <wx/frame.h>
#include <wx/gauge.h>
#include <wx/listbox.h>
#include <wx/statusbr.h>

#include "ui/application/ktapp.h"
#include "ui/mainwindow/dockingpane.h"
#include "ui/mainwindow/ktlogowindow.h"
#include "ui/mainwindow/ktnotebook.h"
#include "ui/mainwindow/kttreeview.h"
#include "ui/scripting/ktcmdinput.h"
#include "ui/toolkit/pictures.h"

namespace {

constexpr int kPaneMargin = 7;
constexpr int kGaugeRange = 100;
constexpr int kGaugeHeight = 6;

/// `usualSide` stands in for a stored side that is none.
wxNewSashLayoutWindow* CreatePane(wxFrame* frame, wxWindow* middle, wxWindowID id, const ktWindowLayout::Pane& stored,
                                  wxLayoutAlignment usualSide) {
    // A pane that stays hidden is never laid out, and must still have this size to store when the frame closes.
    const wxSize size(stored.width, stored.height);
    auto* pane =
        new wxNewSashLayoutWindow(frame, id, wxDefaultPosition, size, wxBORDER_NONE | wxCLIP_CHILDREN | wxSW_3D);
    pane->SetClientWindow(middle);
    pane->SetDefaultSize(size);
    pane->SetExtraBorderSize(kPaneMargin);
    const bool isSide = stored.align >= wxLAYOUT_TOP && stored.align <= wxLAYOUT_BOTTOM;
    pane->ChangeEdgePosition(isSide ? static_cast<wxLayoutAlignment>(stored.align) : usualSide);
    pane->Show(stored.shown);
    return pane;
}

/// The line under the mouse, if the list is too narrow for it.
wxString TipAt(const wxListBox& list, const wxPoint& point) {
    const int row = list.HitTest(point);
    const wxString line = row == wxNOT_FOUND ? wxString() : list.GetString(row);
    return list.GetTextExtent(line).x + kPaneMargin > list.GetClientSize().x ? line : wxString();
}

wxListBox* CreateLineList(wxWindow* parent, wxWindowID id) {
    auto* list = new wxListBox(parent, id, wxDefaultPosition, wxDefaultSize, 0, nullptr,
                               wxLB_SINGLE | wxLB_HSCROLL | wxBORDER_NONE);
    list->Bind(wxEVT_MOTION, [list](wxMouseEvent& event) {
        event.Skip();
        if (const wxString tip = TipAt(*list, event.GetPosition()); tip != list->GetToolTipText())
            list->SetToolTip(tip);
    });
    return list;
}

}  // namespace

bool ktApp::CreateWindows(wxFrame* frame) {
    windows_.mainFrame = frame;
    wxWindow* middle = CreateMainWindow(frame);
    windows_.mainWindow = middle;
    windows_.projectPane = CreatePane(frame, middle, kIdProjectPane, windowLayout.projectWindow, wxLAYOUT_LEFT);
    windows_.cmdlinePane = CreatePane(frame, middle, kIdCommandPane, windowLayout.cmdlineWindow, wxLAYOUT_BOTTOM);
    CreateProjectPages(windows_.projectPane);
    CreateCommandInput(windows_.cmdlinePane);
    windows_.projectPane->SendSizeEvent();
    windows_.cmdlinePane->SendSizeEvent();

    if (wxStatusBar* statusBar = frame->GetStatusBar()) {
        windows_.gauge = new wxGauge(statusBar, wxID_ANY, kGaugeRange, wxDefaultPosition, wxDefaultSize,
                                     wxGA_HORIZONTAL | wxGA_SMOOTH);
        windows_.gauge->Hide();
    }
    return true;
}

void ktApp::CreateProjectPages(wxWindow* pane) {
    wxNotebook* notebook = CreateNotebook(pane);
    windows_.notebook = notebook;
    if (!notebook) return;

    windows_.treeCtrl = CreateTreeCtrl(notebook);
    if (ktTreeViewManager* manager = getTreeViewManager(); manager && windows_.treeCtrl) {
        manager->setProjectTreeCtrl(windows_.treeCtrl);
        windows_.treeCtrl->SetImageList(manager->getImageList());
    }
    CreateListBoxes(notebook);

    const auto addPage = [&](wxWindow* page, const char* title, const char* iconName, const char* picture) {
        AddIcon(iconName, ktGetIcon(picture, ktCoreDLLInstanceHandle));
        if (page) notebook->AddPage(page, title, false, FindIconIndex(iconName));
    };
    addPage(windows_.treeCtrl, "Project", "project", "tree");
    addPage(windows_.messagesList, "Messages", "info", "info");
    addPage(windows_.warningsList, "Warnings", "error", "error");
}

void ktApp::CreateCommandInput(wxWindow* pane) {
    auto* input = new KtCommandInputCtrl(pane, wxID_ANY);
    input->setPromptText(">>>");
    input->setInputProcessor(std::make_unique<KtCommandInputProcessor>(getCommandObj()));
    windows_.commandInput = input;
}

wxWindow* ktApp::CreateMainWindow(wxFrame* frame) {
    return new ktLogoWindow(getMainLogoBitmap(), frame, wxID_ANY);
}

wxNotebook* ktApp::CreateNotebook(wxWindow* parent) {
    auto* notebook = new ktNotebook(parent, kIdNotebook);
    notebook->SetImageList(getSmallIconList());
    return notebook;
}

ktTreeCtrl* ktApp::CreateTreeCtrl(wxWindow* parent) {
    constexpr long kLookOfDesktop = wxTR_NO_LINES | wxTR_FULL_ROW_HIGHLIGHT | wxBORDER_NONE;
    return new ktTreeCtrl(parent, kIdProjectTree, wxDefaultPosition, wxDefaultSize,
                          wxTR_HAS_BUTTONS | wxTR_LINES_AT_ROOT | kLookOfDesktop);
}

bool ktApp::CreateListBoxes(wxWindow* parent) {
    windows_.messagesList = CreateLineList(parent, kIdMessagesList);
    windows_.warningsList = CreateLineList(parent, kIdWarningsList);
    return true;
}

void ktApp::PlaceGauge() {
    wxGauge* gauge = getProgressGauge();
    const auto* statusBar = gauge ? dynamic_cast<wxStatusBar*>(gauge->GetParent()) : nullptr;
    if (wxRect field; statusBar && statusBar->GetFieldRect(0, field))
        gauge->SetSize(wxRect(wxSize(field.width - 2 * kPaneMargin, kGaugeHeight)).CentreIn(field));
}

bool ktApp::TileBitmap(const wxRect& rect, wxDC& dc, const wxBitmap& bitmap) {
    return ktLogoWindow::TileBitmap(rect, dc, bitmap);
}
