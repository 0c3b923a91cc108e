/*
 * Builds the sheet on which the parameters of a beam are edited, and the pop-up that opens it from
 * a row of another sheet. The constructor adds the rows in three groups, bound to the beam itself,
 * so no copy is made here. The kind of polarisation is not part of the beam: it is worked out from
 * the two angles when the sheet opens and kept in the sheet. From then on a newly chosen kind
 * writes its angles back to the beam, and rules decide which rows can be edited.
 */
#include "structure/instrumentsheets/ktbeamsheet.h"

#include "common/numbers/ktnumeric.h"
#include "editor/layersheets/boundcells.h"
#include "structure/instruments/ktbeamyparameters.h"
#include "structure/instrumentsheets/codedchoices.h"
#include "ui/toolkit/wxtext.h"

namespace {

/// In the order of the labels.
enum PolarisationKind : int { kLinearEz, kLinearHz, kCircular, kGeneral };

// In degrees, like the two rows for the polarisation angles.
struct Angles {
    double theta, phi;
};
// Indexed by PolarisationKind, so the order must be that of the enumerators. kGeneral has no
// entry, because it stands for all other angles.
constexpr Angles kAnglesOfKind[] = {{0, 0}, {90, 0}, {45, 90}};

/// Circular in either sense.
int GetPolarisationKind(const ktBeamYParameters& beam) {
    // The sign of phi is dropped, so 45 with -90 is as circular as 45 with 90. Theta is compared
    // with its sign.
    const auto fits = [&](const Angles& angles) {
        return DoublesAreEqual(beam.polarisationTheta, angles.theta) &&
               DoublesAreEqual(std::abs(beam.polarisationPhi.GetValue()), angles.phi);
    };
    // The position found is the kind. If no entry fits, as for theta 30 and phi 0, the search ends
    // at position 3, which is kGeneral; a new kind with fixed angles therefore has to go before
    // kGeneral in the enum and get an entry in the table.
    return static_cast<int>(std::ranges::find_if(kAnglesOfKind, fits) - kAnglesOfKind);
}

}  // namespace

ktBeamYParametersPropEditor::ktBeamYParametersPropEditor(wxWindow* parent, const wxPoint& position,
                                                         ktBeamYParameters& beam)
    : ktPropertyEditor(parent, "Beam Parameters", position), beam_(beam), polarisationKind_(GetPolarisationKind(beam)) {
    // The order of these calls is the order of the groups on the sheet.
    AddProfileRows();
    AddGeometryRows();
    AddPolarisationRows();
}

wxPropEditorRow* ktBeamYParametersPropEditor::AddParameter(const char* name, const char* help,
                                                           ktParameter<double>& parameter, const char* units) {
    // The name space of the beam goes along, so that an expression in the cell can be resolved
    // there.
    return AddProp(name, help, parameter, units, beam_.GetNameSpace());
}

void ktBeamYParametersPropEditor::AddProfileRows() {
    const auto addHalfWidth = [this](const char* name, char axis, ktParameter<double>& parameter) {
        return AddParameter(
            name,
            ktFormat("Gaussian half-width in the %c-direction (ignored if IntensityProfile is not Gaussian)", axis),
            parameter, ktMicronsString);
    };
    AddSubheader("Intensity Profile");
    const Row* profile = AddProp("IntensityProfile", "intensity profile in reference plane", beam_.intensityProfile,
                                 "Uniform;Gaussian", ktCodesFromOne.data());
    // The rows are made inside the braces, which C++ evaluates from left to right, so z comes
    // before x. The choice counts from 0 and the code from 1: Gaussian is choice 1 and code 2.
    rules_.EditableWhen({addHalfWidth("GaussianHalfWidthZ", 'z', beam_.gaussianHalfWidthZ),
                         addHalfWidth("GaussianHalfWidthX", 'x', beam_.gaussianHalfWidthX)},
                        [profile] { return ktGetChosenCode(profile) == ktBeamYParameters::kGaussian; });
    AddSubheader("Phase Front");
    AddProp("PhaseFront", "phase front", beam_.phaseFront, "Collimated;Spherical;Cylindrical", ktCodesFromOne.data());
}

void ktBeamYParametersPropEditor::AddGeometryRows() {
    const auto addOffset = [this](const char* name, char axis, ktParameter<double>& parameter) {
        AddParameter(name,
                     ktFormat("position of the beam pivot point relative to the excitor in the %c-direction", axis),
                     parameter, ktMicronsString);
    };
    AddSubheader("Beam Pivot Point");
    AddProp("PivotZAlign", "z-position on the excitor relative to which PivotZOffset is defined", beam_.pivotZAlign,
            "Centre;Minimum Z;Maximum Z", ktCodesFromOne.data());
    addOffset("PivotZOffset", 'z', beam_.pivotZOffset);
    AddProp("PivotXAlign", "x-position on the excitor relative to which PivotXOffset is defined", beam_.pivotXAlign,
            "Centre;Minimum X;Maximum X", ktCodesFromOne.data());
    addOffset("PivotXOffset", 'x', beam_.pivotXOffset);
    addOffset("PivotYOffset", 'y', beam_.pivotYOffset);

    AddSubheader("Beam Direction");
    AddParameter("TiltZ", "tilt of the beam axis about the z-axis", beam_.tiltZ, "degrees");
    AddParameter("TiltX", "tilt of the beam axis about the x-axis", beam_.tiltX, "degrees");

    AddSubheader("Beam Reference Plane");
    AddParameter("RefPlanePivotDistance",
                 "distance between the beam pivot point and the point of intersection of the beam axis and the beam "
                 "reference plane",
                 beam_.refPlanePivotDistance, ktMicronsString);
    AddParameter("RefPlaneRotation",
                 "rotation of the beam reference plane about the beam axis with respect to the horizontal",
                 beam_.refPlaneRotation, "degrees");
}

void ktBeamYParametersPropEditor::AddPolarisationRows() {
    AddSubheader("Polarisation");
    // Without a table of codes the row holds the position of its label, from 0 on. That is what
    // lets polarisationKind_ serve as an index into kAnglesOfKind, so the labels must keep the
    // order of the enum.
    const Row* kind =
        AddProp("Polarisation", "polarisation", polarisationKind_, "Linear Ez;Linear Hz;Circular;General", nullptr);
    Row* theta =
        AddParameter("PolarisationTheta",
                     "inclination of the electric field with respect to the z-direction in the beam reference plane",
                     beam_.polarisationTheta, "degrees");
    Row* phi = AddParameter("PolarisationPhi",
                            "phase delay of the x-component of the electric field with respect to the z-component in "
                            "the beam reference plane",
                            beam_.polarisationPhi, "degrees");
    rules_.EditableWhen({theta, phi}, [kind] { return ktGetChoice(kind) == kGeneral; });

    // The handler hears changes of other rows too; for those the kind is still the stored one, and
    // it returns early. The row pointers are captured by value because the locals are gone when it
    // runs.
    Bind(wxEVT_PROPEDITOR_CHANGED, [=, this](wxPropEditorEvent& event) {
        event.Skip();
        // Choosing the same again must not turn a circular polarisation round, or drop an expression.
        if (ktGetChoice(kind) == polarisationKind_) return;
        // Brings polarisationKind_ up to date first, since the lines below read the new kind from
        // it.
        ktStoreCell(*this, kind);
        // A general polarisation starts from the angles that are there. It also has no entry in
        // the table, so the lookup below must not be reached.
        if (polarisationKind_ == kGeneral) return;
        beam_.polarisationTheta = kAnglesOfKind[polarisationKind_].theta;
        beam_.polarisationPhi = kAnglesOfKind[polarisationKind_].phi;
        // The angles were set behind the backs of their cells, which have to be renewed to show
        // them.
        ktRenewCell(*this, theta);
        ktRenewCell(*this, phi);
    });
}

// The row must hold a ktBeamYParameters, as the cast does not check it. The sheet is a temporary
// that lives until its Execute has returned.
bool ktBeamYParametersPopUpEditor::Execute(bool readOnly) {
    return ktBeamYParametersPropEditor(getParent(), GetEditorPosn(), *static_cast<ktBeamYParameters*>(getProp()))
        .Execute(readOnly);
}

wxString ktBeamYParametersPopUpEditor::GetValueString() {
    return ToWx(static_cast<const ktBeamYParameters*>(getProp())->GetSummary());
}
