#include "wx/wglib/guides/wguide.h"
#include "wx/wglib/panels/wgpanels.h"

namespace {

struct WallKind {
    const char* label;
    int type;
};

/// In the order of the choices.
constexpr WallKind kKinds[] = {{"Electric wall", wgBCpars::kMetal},
                               {"Magnetic wall", wgBCpars::kMagWall},
                               {"Periodic wall", wgBCpars::kPeriodic},
                               {"Impedance", wgBCpars::kImpedance},
                               {"Transparent", wgBCpars::kTransparent}};

struct Side {
    wgBCpars wgBoxedGuide::*wall;
    const char* choice;
    const char* impedance;
    const char* pml;
};

constexpr int kLeft = 0, kBottom = 2, kSideCount = 4;
constexpr Side kSides[kSideCount] = {{&wgBoxedGuide::lhsbc, "IDC_LHSBC", "IDC_LHSIMPEDANCE", "IDC_LHSPMLPAR"},
                                     {&wgBoxedGuide::rhsbc, "IDC_RHSBC", "IDC_RHSIMPEDANCE", "IDC_RHSPMLPAR"},
                                     {&wgBoxedGuide::botbc, "IDC_BOTBC", "IDC_BOTIMPEDANCE", "IDC_BOTPMLPAR"},
                                     {&wgBoxedGuide::topbc, "IDC_TOPBC", "IDC_TOPIMPEDANCE", "IDC_TOPPMLPAR"}};

const Side& OppositeOf(int side) {
    return kSides[side ^ 1];
}

/// The first for a type that has no label.
int PositionOf(int type) {
    const WallKind* kind = std::ranges::find(kKinds, type, &WallKind::type);
    return kind == std::end(kKinds) ? 0 : static_cast<int>(kind - kKinds);
}

}  // namespace

wgWallsPanel::wgWallsPanel(wxWindow* parent, wgBoxedGuide& guide, ktNameSpace* nameSpace)
    : WGPanel(parent, "IDP_WGWALLS", nameSpace), guide_(guide) {
    std::vector<std::string> labels;
    for (const WallKind& kind : kKinds) labels.emplace_back(kind.label);

    for (int side = 0; side < kSideCount; ++side) {
        wgBCpars& wall = guide.*kSides[side].wall;
        choices_[side] = PositionOf(wall.type);
        DConnect(choices_[side], kSides[side].choice, labels);
        DConnect(wall.par, kSides[side].impedance);
        DConnect(wall.pml, kSides[side].pml);
    }
    SetupWindow();  // so that the panel knows its size when it is placed
}

void wgWallsPanel::SetData() {
    WGPanel::SetData();
    UpdateBCPairControls(kLeft);
    UpdateBCPairControls(kBottom);
}

void wgWallsPanel::GetData() {
    WGPanel::GetData();
    for (int side = 0; side < kSideCount; ++side) (guide_.*kSides[side].wall).type = kKinds[choices_[side]].type;
}

void wgWallsPanel::OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) {
    for (int side = 0; side < kSideCount; ++side)
        if (name == kSides[side].choice) return UpdateBCPairControls(side);
    WGPanel::OnCommand(control, name, event);
}

void wgWallsPanel::UpdateBCPairControls(int changedSide) {
    const auto chosenType = [this](const Side& side) { return kKinds[GetRadioButtonSel(side.choice)].type; };
    const Side& changed = kSides[changedSide];
    const Side& opposite = OppositeOf(changedSide);
    if (chosenType(changed) == wgBCpars::kPeriodic || chosenType(opposite) == wgBCpars::kPeriodic)
        CheckRadioButton(opposite.choice, GetRadioButtonSel(changed.choice));

    for (const Side* side : {&changed, &opposite}) {
        const int type = chosenType(*side);
        FindChild(side->impedance)->Enable(type == wgBCpars::kImpedance);
        FindChild(side->pml)->Enable(type != wgBCpars::kPeriodic && type != wgBCpars::kTransparent);
    }
}
