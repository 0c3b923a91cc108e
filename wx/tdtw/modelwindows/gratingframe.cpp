/*
 * Shows a grating set in a window with two pages, the profile list with its plots and the coupling
 * calculator, and opens the sheets that edit the set. The main page owns the selection and the
 * calculator asks the frame for it, so a refresh fills the list before the calculator. Edits
 * change the node's set and are made known by AnnounceChange, while OnRefreshView redraws both
 * pages from the node. Editing, refreshing and an ordinary close are held back while running is
 * set.
 */
#include "wx/tdtw/modelwindows/gratingframe.h"

#include <wx/listbox.h>
#include <wx/menu.h>
#include <wx/msgdlg.h>
#include <wx/notebook.h>

#include "common/process/ktrun.h"
#include "ui/dialogs/controls.h"
#include "ui/mainwindow/useractions.h"
#include "ui/toolkit/layouts.h"
#include "ui/toolkit/windowowner.h"
#include "ui/toolkit/wxtext.h"
#include "wx/tdtw/gratings/gratingdefnode.h"
#include "wx/tdtw/modelwindows/gratingcalculator.h"
#include "wx/tdtw/modelwindows/gratingplots.h"
#include "wx/tdtw/modelwindows/gratingsheets.h"

KT_IMPLEMENT_CLASS(GratingDefNodeView, ktNodeView)

wxFrame* GratingDefNodeView::CreateFrame(wxWindow* parent) {
    return new GratingDefFrame(this, parent);
}

/// The list of profiles beside their plots.
class GratingDefPanel : public DPanel {
public:
    GratingDefPanel(wxWindow* parent, GratingDefFrame& frame) : DPanel(parent, "IDP_GRATDEFPANEL"), frame_(frame) {
        DConnect(plotKind_, "IDC_PLOTCHOICE");
        DConnect(numPoints_, "IDC_PLOTPOINTS");
    }

    // wxListBox gives -1 for no selection, which becomes 0; the first entry becomes profile 1.
    int GetSelectedProfile() const { return list_.GetSelection() + 1; }

    void ShowSet(GratingSet& set) {
        constexpr const char* kShapes[] = {"SINE", "TRAPEZ", "USERDEF", "??"};
        wxArrayString lines;
        for (const GratingDef& profile : set.profiles)
            lines.Add(wxString::Format("%zu:%s", lines.size() + 1, kShapes[profile.type & 3]));
        // Read before Set, which replaces the entries and their selection. With none selected the
        // first entry is taken; if the fifth was selected and three remain, the third is.
        const int selection = std::max(list_.GetSelection(), 0);
        list_.Set(lines);
        if (!lines.empty()) list_.SetSelection(std::min<int>(selection, lines.size() - 1));
        charts_.Show(GratingCharts(set, plotKind_, numPoints_));
    }

    void OnCommand(wxWindow&, const wxString& name, wxCommandEvent& event) override {
        GratingDefNode* node = frame_.GetNode();
        if (running || !node) return;
        if (name == "IDC_EDIT") {
            frame_.EditSet();
        } else if (name == "IDC_GRATLIST") {
            // A double click edits the profile; other events of the list only bring the calculator
            // up to date.
            event.GetEventType() == wxEVT_LISTBOX_DCLICK ? frame_.EditSelectedProfile() : frame_.OnProfileSelected();
        } else if (name == "IDC_CHARTPLOT") {
            if (GratingDef* profile = node->gratingSet.GetProfile(GetSelectedProfile())) ShowProfileChart(*profile);
        } else {
            // Commands of the other controls end here, so a new plot kind or number of points is
            // read before the redraw.
            GetData();
            ShowSet(node->gratingSet);
        }
        error.display();
    }

private:
    GratingDefFrame& frame_;
    // These initialisers run after the base class is built, which is when FindChild can be called.
    wxListBox& list_ = DDTrapClass<wxListBox>(*FindChild("IDC_GRATLIST"));
    ChartPane charts_{*FindChild("IDC_CANVASDUMMY")};
    int plotKind_ = kGratingProfiles;
    int numPoints_ = 100;
};

GratingDefFrame::GratingDefFrame(ktNodeView* view, wxWindow* parent)
    : ktNodeFrame(view, parent, wxID_ANY, {}, wxDefaultPosition, wxDefaultSize, ktFrameStyle(parent)) {
    SetMenuBar(ktCreateMenuBar("IDM_GRATINGFRAME").release());
    auto* pages = new wxNotebook(this, wxID_ANY);
    pages->AddPage(mainPage_ = new GratingDefPanel(pages, *this), "Main");
    pages->AddPage(calculatorPage_ = new GratingCalcPanel(pages, *this), "Calculator");
    // Set up only once both pages exist, because the calculator's SetData reads the selection from
    // the main page through the frame.
    mainPage_->SetupWindow();
    calculatorPage_->SetupWindow();
    SetMinClientSize(pages->GetBestSize());
    // A size that OnClose left in the view takes precedence over the best size of the pages.
    if (view->getFrameSize() == wxDefaultSize) SetClientSize(pages->GetBestSize());
    setNeedRefresh(true);

    for (const int id : {kIdShowMain, kIdShowInfo, kIdEditGratings, kIdEditAsText})
        Bind(wxEVT_MENU, &GratingDefFrame::OnMenuCommand, this, id);
    const auto restDuringCalculation = [](wxUpdateUIEvent& event) { event.Enable(!running); };
    Bind(wxEVT_UPDATE_UI, restDuringCalculation, kIdEditGratings, kIdEditAsText);
    // Bound to the notebook's own id, this disables both pages at once during a calculation.
    pages->Bind(wxEVT_UPDATE_UI, restDuringCalculation, pages->GetId());
    Bind(wxEVT_CLOSE_WINDOW, &GratingDefFrame::OnClose, this);
}

GratingDefNode* GratingDefFrame::GetNode() const {
    return dynamic_cast<GratingDefNode*>(getProjectNode());
}

int GratingDefFrame::GetSelectedProfile() const {
    return mainPage_->GetSelectedProfile();
}

void GratingDefFrame::OnRefreshView() {
    GratingDefNode* node = GetNode();
    if (!node) return;
    // The request is put back for later, since a refresh now would clear layers_ while the
    // calculation may be filling it.
    if (running) return setNeedRefresh(true);
    // A name just typed is stored first, since SetData fills the field from the node.
    calculatorPage_->GetData();
    calculatorPage_->DropResults();
    mainPage_->ShowSet(node->gratingSet);
    calculatorPage_->SetData();
    // No box: a script that builds a set passes through states that cannot be drawn.
    if (error) wlprintf("%s: %s\n", node->getName().Chars(), KTString(Trimmed(error.chars(true))).Chars());
}

bool GratingDefFrame::CommitEdit() {
    // The waveguide's name is the one edit that can be pending in this window, and it is stored
    // unchecked, so the answer is always true.
    calculatorPage_->GetData();
    return true;
}

void GratingDefFrame::OnProfileSelected() {
    calculatorPage_->GetData();
    calculatorPage_->SetData();
}

void GratingDefFrame::EditSet() {
    // The node must exist; the panel and the menu handler both check that before they call.
    GratingSet& set = GetNode()->gratingSet;
    if (EditGratingSet(*this, set)) set.AnnounceChange();
}

void GratingDefFrame::EditSelectedProfile() {
    GratingSet& set = GetNode()->gratingSet;
    GratingDef* profile = set.GetProfile(GetSelectedProfile());
    if (!profile || !EditGratingProfile(*this, *profile)) return;
    // Keeps an error left by the sheet apart from the work that AnnounceChange sets off.
    const ErrorSetAside unreadableUserFile;
    set.AnnounceChange();
}

void GratingDefFrame::OnMenuCommand(wxCommandEvent& event) {
    if (!GetNode()) return;
    switch (event.GetId()) {
        case kIdShowMain: return TopWindow()->Raise();
        case kIdShowInfo: return ShowInfo();
        // Tested here as well, since the update handler only greys the menu entries.
        case kIdEditGratings: return running ? void() : EditSet();
        case kIdEditAsText: return running ? void() : OnCommand(event);
    }
}

void GratingDefFrame::ShowInfo() {
    const GratingDefNode& node = *GetNode();
    const KTString text =
        ktFormat("%s %s\n\nA layer of a rectangular waveguide takes profile n by the text \"%s:n\".",
                 node.getTypeName().Chars(), getAbsolutePathName(&node).Chars(), node.getName().Chars());
    wxMessageBox(ToWx(text), GetTitle(), wxOK | wxICON_INFORMATION, this);
}

void GratingDefFrame::OnClose(wxCloseEvent& event) {
    if (running && event.CanVeto()) {  // the calculation may be this window's
        Hide();
        return event.Veto();
    }
    ktNodeView* view = getNodeView();
    // A close that cannot be vetoed skips the commit and goes straight on to the dismissal.
    if (event.CanVeto()) CommitEdit();
    if (view) {
        view->setFramePosition(GetPosition());
        view->setFrameSize(GetSize());
    }
    // From here on GetNode gives null and handlers that still arrive do nothing. The view stays in
    // a local variable because ktDismissFrame needs it.
    setNodeView(nullptr);
    ktDismissFrame(*this, view);
}
