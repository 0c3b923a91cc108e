#include "editor/constraintwindows/constraintpanels.h"

#include <wx/sizer.h>

#include "editor/constraints/ktconstraints.h"

namespace {

constexpr const char* kNumberFormat = "%.16lg";

// The entries of a choice count from 0, alignments from 1.

class ktLockConstraintEditPanel : public ktConstraintEditPanelBase {
public:
    ktLockConstraintEditPanel(wxWindow* parent, ktLockConstraint& lock)
        : ktConstraintEditPanelBase(parent, "IDD_LOCKCONSTRAINT"),
          lock_(lock),
          point_(lock.GetLockPoint()),
          alignment_(lock.GetAlignment() - 1) {
        DConnect(point_.x, "IDC_LOCKZ", kNumberFormat);
        DConnect(point_.y, "IDC_LOCKX", kNumberFormat);
        ConnectAlignmentPoint(alignment_, "IDC_ALIGNMENT");
        SetDlgItemText("IDC_TYPE", "Lock");
    }

private:
    void Store() override {
        lock_.SetLockPoint(point_);
        lock_.SetAlignment(alignment_ + 1);
    }

    ktLockConstraint& lock_;
    ktPlanPoint point_;
    int alignment_;
};

class ktCartesianConstraintEditPanel : public ktConstraintEditPanelBase {
public:
    ktCartesianConstraintEditPanel(wxWindow* parent, ktCartesianConstraint& constraint)
        : ktConstraintEditPanelBase(parent, "IDD_CARTESIANCONSTRAINT"),
          constraint_(constraint),
          extents_(constraint.GetExtents()),
          dominant_(constraint.GetDomAlignment() - 1),
          submissive_(constraint.GetSubAlignment() - 1) {
        DConnect(extents_.x, "IDC_EXTENTH", kNumberFormat);
        DConnect(extents_.y, "IDC_EXTENTV", kNumberFormat);
        ConnectAlignmentPoint(dominant_, "IDC_DOMALIGNMENT");
        ConnectAlignmentPoint(submissive_, "IDC_SUBALIGNMENT");
        SetDlgItemText("IDC_TYPE", constraint.IsHorizontal() ? "Cartesian-Horizontal"
                                   : constraint.IsVertical() ? "Cartesian-Vertical"
                                                             : "Cartesian-Dual");
        for (const char* name : {"IDC_EXTENTH", "IDC_EXTENTHLABEL"}) FindChild(name)->Show(!constraint.IsVertical());
        for (const char* name : {"IDC_EXTENTV", "IDC_EXTENTVLABEL"}) FindChild(name)->Show(!constraint.IsHorizontal());
    }

private:
    void Store() override {
        constraint_.SetExtentH(extents_.x);
        constraint_.SetExtentV(extents_.y);
        constraint_.SetDomAlignment(dominant_ + 1);
        constraint_.SetSubAlignment(submissive_ + 1);
    }

    ktCartesianConstraint& constraint_;
    ktPlanPoint extents_;
    int dominant_, submissive_;
};

class ktStackingConstraintEditPanel : public ktConstraintEditPanelBase {
public:
    ktStackingConstraintEditPanel(wxWindow* parent, ktStackingConstraint& stack)
        : ktConstraintEditPanelBase(parent, "IDD_STACKINGCONSTRAINT"),
          stack_(stack),
          alignment_(stack.GetAlignment() - 1) {
        const bool horizontal = stack.IsHorizontal();
        DConnect(alignment_, "IDC_ALIGNMENT",
                 {"Unaligned", horizontal ? "Bottom" : "Left", "Centre", horizontal ? "Top" : "Right"});
        SetDlgItemText("IDC_TYPE", horizontal ? "Stacking-Horizontal" : "Stacking-Vertical");
    }

private:
    void Store() override { stack_.SetAlignment(alignment_ + 1); }

    ktStackingConstraint& stack_;
    int alignment_;
};

ktConstraintEditPanelBase* NewPanel(ktConstraint& constraint, wxWindow* parent) {
    if (auto* lock = dynamic_cast<ktLockConstraint*>(&constraint)) return new ktLockConstraintEditPanel(parent, *lock);
    if (auto* stack = dynamic_cast<ktStackingConstraint*>(&constraint))
        return new ktStackingConstraintEditPanel(parent, *stack);
    return new ktCartesianConstraintEditPanel(parent, dynamic_cast<ktCartesianConstraint&>(constraint));
}

}  // namespace

void ktConstraintEditPanelBase::ConnectAlignmentPoint(int& index, const char* choice) {
    DConnect(index, choice,
             {"Top-Left", "Top-Centre", "Top-Right", "Centre-Left", "Centre", "Centre-Right", "Bottom-Left",
              "Bottom-Centre", "Bottom-Right"});
}

void ktConstraintEditPanelBase::ApplyToConstraint() {
    GetData();
    Store();
}

ktConstraintEditPanelBase* CreateConstraintEditPanel(ktConstraint& constraint, wxWindow* parent) {
    ktConstraintEditPanelBase* panel = NewPanel(constraint, parent);
    wxWindow* type = panel->FindChild("IDC_TYPE");
    type->SetFont(type->GetFont().Bold());
    panel->SetupWindow();
    panel->SetMinSize(panel->GetSizer()->GetMinSize());
    return panel;
}
