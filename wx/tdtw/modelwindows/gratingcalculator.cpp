/*
 * Computes the couplings of the selected grating profile in a named rectangular waveguide and
 * shows them one layer at a time. A command first reads the fields, then acts, then refills the
 * page from the node and from layers_. Results live only in layers_, which is emptied when the
 * waveguide's name changes, when a calculation starts and when the frame drops them; an empty list
 * is shown as a default CouplingLayer.
 */
#include "wx/tdtw/modelwindows/gratingcalculator.h"

#include "common/numbers/constants.h"
#include "common/process/ktrun.h"
#include "ui/mainwindow/projectcommands.h"
#include "ui/projects/ktproject.h"
#include "wx/tdtw/gratings/gratingdefnode.h"
#include "wx/tdtw/models/modeselection.h"
#include "wx/tdtw/models/waveguidelookup.h"
#include "wx/tdtw/modelwindows/gratingframe.h"
#include "wx/wglib/guides/rwguide.h"
#include "wx/wglib/modes/wgevlist.h"

GratingCalcPanel::GratingCalcPanel(wxWindow* parent, GratingDefFrame& frame)
    : DPanel(parent, "IDP_GRATCALCPANEL"), frame_(frame) {
    DConnect(rwgName_, "IDC_RWGNAME");
    DConnect(polar_, "IDC_CXMODE");
    // The couplings are those of the first mode.
    SetDlgItemInt("IDC_MODEIDX", 1);
    FindChild("IDC_PREVMODE")->Disable();
    FindChild("IDC_NEXTMODE")->Disable();
}

// The name is compared with the one held before the read, so only a real change drops the results,
// goes to the node and marks the project as changed. Without a node nothing is stored.
void GratingCalcPanel::GetData() {
    const KTString shown = rwgName_;
    DPanel::GetData();
    GratingDefNode* node = frame_.GetNode();
    if (!node || rwgName_ == shown) return;
    layers_.clear();
    node->rwgName = rwgName_;
    SetRootProjectDirty(node, true);
}

void GratingCalcPanel::SetData() {
    const GratingDefNode* node = frame_.GetNode();
    if (!node) return;
    if (std::exchange(shownProfile_, frame_.GetSelectedProfile()) != shownProfile_) layers_.clear();
    rwgName_ = node->rwgName;
    DPanel::SetData();

    const int count = static_cast<int>(layers_.size());
    // Keeps the number within the layers, so OnCommand may step past either end: with three layers
    // 4 becomes 3 and 0 becomes 1. Without layers it is 0, and the next refill that has layers
    // raises it to 1 again.
    shownLayer_ = std::min(std::max(shownLayer_, 1), count);
    SetDlgItemText("IDC_GRATINGNAME",
                   shownProfile_ ? ktFormat("%s:%d", node->getName().Chars(), shownProfile_) : KTString(""));
    SetDlgItemInt("IDC_NGRAT", count);
    SetDlgItemInt("IDC_GRATIDX", shownLayer_);
    SetDlgItemText("IDC_FIRSTPART", polar_ ? "magnitude" : "real");
    SetDlgItemText("IDC_SECONDPART", polar_ ? "phase (deg)" : "imaginary");
    ShowLayer(count > 0 ? layers_[shownLayer_ - 1] : CouplingLayer());
}

void GratingCalcPanel::ShowLayer(const CouplingLayer& layer) {
    const auto show = [this](const std::string& field, double value) {
        SetDlgItemText(field, ktFormat("%.7g", value));
    };
    const auto showComplex = [&](const std::string& field, std::complex<double> value) {
        // The angle of a vanishing value is only rounding noise, so it is shown as 0. A value of
        // 2i reads as 2 and 90 in polar form, and as 0 and 2 otherwise.
        constexpr double kNoPhaseBelow = 1e-60;
        const double phase = std::abs(value) > kNoPhaseBelow ? std::arg(value) * 180 / physics::kPi : 0;
        show(field + "1", polar_ ? std::abs(value) : value.real());
        show(field + "2", polar_ ? phase : value.imag());
    };
    show("IDC_LAYERBOTTOM", layer.bottom);
    show("IDC_LAYERTOP", layer.top);
    show("IDC_GPERIOD", layer.parms.gPeriod);
    show("IDC_GAINVOLFRAC", layers_.empty() ? 0 : layer.parms.gainVolFrac);
    show("IDC_BRAGGLAMBDA", layer.braggWavelength);
    showComplex("IDC_REALKAPPA", layer.parms.Kappas().realKappa);
    showComplex("IDC_GAINKAPPA", layer.parms.Kappas().gainKappa);
    showComplex("IDC_LOSSKAPPA", layer.parms.Kappas().lossKappa);
}

void GratingCalcPanel::OnCommand(wxWindow&, const wxString& name, wxCommandEvent& event) {
    // Typing alone does nothing; the text is read at the next command that gets through. Commands
    // are dropped while a calculation runs, so layers_ is not changed under it.
    if (event.GetEventType() == wxEVT_TEXT || running || !frame_.GetNode()) return;
    GetData();
    if (name == "IDC_SHOWWG") ShowWaveguide();
    if (name == "IDC_CALCULATE") Calculate();
    if (name == "IDC_PREVGRAT") --shownLayer_;
    if (name == "IDC_NEXTGRAT") ++shownLayer_;
    {
        // The inner block ends the life of this object before error.display(), which is there to
        // report what the command itself left in error.
        const ErrorSetAside failure;
        SetData();
    }
    error.display();
}

void GratingCalcPanel::ShowWaveguide() {
    const RWGuide* guide = FindRWGuideObject(frame_.GetNode(), rwgName_);
    if (!guide) return error.set("Couldn't find \"%s\"", rwgName_.Chars());
    ktNodeViewManager::getNodeViewManager()->ShowView(guide->getOwnerNode(), true);
}

void GratingCalcPanel::Calculate() {
    GratingDefNode& node = *frame_.GetNode();
    // If open edits cannot be committed, the calculation does not start and the results shown so
    // far stay.
    if (!CommitOpenEdits(node.getRootProject())) return;
    const int number = frame_.GetSelectedProfile();
    // Emptied before the checks, so that none of the early returns below leaves the results of an
    // older run on the page.
    layers_.clear();
    RWGuide* guide = FindRWGuideObject(&node, rwgName_);
    if (!guide) return error.set("Couldn't find \"%s\"", rwgName_.Chars());
    if (number == 0) return error.set("Please select a grating profile");

    // Lives to the end of the method, so the returns below end the signal too.
    const RunSignal calculation;
    if (!UpdateWaveguideCalcObjects(*guide)) return;
    // getActiveEV(1) below needs at least one active eigenvalue.
    if (guide->evlist->CountActiveEV() == 0) return error.set("Didn't find an eigenvalue in \"%s\"", rwgName_.Chars());
    // Without a name space the functions are copied as numbers, so the results do not depend on the node's life.
    if (!CalcGratingCoupling(*guide, *guide->evlist->getActiveEV(1), *node.gratingSet.GetProfile(number),
                             {node.getName(), number}, layers_, nullptr))
        layers_.clear();
    else if (layers_.empty())
        error.set("No layer of \"%s\" names the grating profile \"%s:%d\"", rwgName_.Chars(), node.getName().Chars(),
                  number);
    shownLayer_ = 1;
}
