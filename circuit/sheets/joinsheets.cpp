/*
 * Lays out the sheets of joins: general joins, facets, power splitters and power couplers. Apart
 * from the general join, each sheet repeats one group of rows for TE and one for TM, driven by a
 * small table that supplies the name suffix and picks the matching coefficients. Rules open the
 * rows that count for the current flags and close the others; a ticked "general" leaves the
 * scattering matrices as the open coefficients. The facet's complex numbers take a detour through
 * copies, which GetData compares and writes back.
 */
#include "circuit/sheets/joinsheets.h"

#include "circuit/joins/vqfacet.h"
#include "circuit/joins/vqpowercoupler.h"
#include "circuit/joins/vqpowersplitter.h"
#include "circuit/popups/smatrixeditor.h"
#include "circuit/sheets/countrow.h"

namespace {

using Row = wxPropEditorRow;

constexpr char kMatrixTitle[] = "General Scattering Matrix";

/// The two groups of rows of a join.
struct Polarisation {
    // Selects both the matrix that the pop-up edits and, in Of, the coefficients that the rows are
    // bound to, so that the two cannot differ.
    VqSMatEditor::Matrix matrix;
    const char* suffix;

    // The suffix makes the row names distinct: "insLoss" becomes "insLossTE" in one group and
    // "insLossTM" in the other.
    KTString Name(const char* stem) const { return KTString(stem) + suffix; }
    KTString Heading() const { return KTString(suffix) + " properties"; }
    // Returns a reference into the join, so rows made from it edit the join's own values. Any
    // matrix other than kTE gives the TM values.
    auto& Of(auto& join) const { return matrix == VqSMatEditor::kTE ? join.te : join.tm; }
};

constexpr Polarisation kPolarisations[] = {{VqSMatEditor::kTE, "TE"}, {VqSMatEditor::kTM, "TM"}};

Row* AddFlag(ktPropertyEditor& sheet, const VqJoin& join, const char* name, const char* adjective, bool& flag) {
    return sheet.AddProp(name, ktFormat("true if the %s is %s", join.GetTypeName(), adjective), flag);
}

// The row holds the join as a plain VqElement, and the pop-up is told by the polarisation which of
// the matrices to edit.
Row* AddMatrix(ktPropertyEditor& sheet, VqJoinMma& join, const Polarisation& polarisation) {
    return sheet.AddProp(polarisation.Name("genSMat"), polarisation.Name("general scattering matrix - "),
                         static_cast<VqElement*>(&join),
                         std::make_unique<VqSMatEditor>(&sheet, polarisation.matrix, kMatrixTitle));
}

}  // namespace

VqGeneralJoinPropEditor::VqGeneralJoinPropEditor(wxWindow* parent, const wxPoint& position, VqGeneralJoin& join)
    : VqJoinPropEditor(parent, position, join) {
    // Uses the row that also checks the range, since the ports are rebuilt from these numbers as
    // soon as an edit ends.
    const auto addCount = [this](const char* name, const char* help, ktParameter<int>& count) {
        return AddProp(std::make_unique<VqTerminalCountRow>(name, OfThis(help), count, GetObjectNameSpace()));
    };
    const Row* left = addCount("numLHSPorts", "number of LHS ports", join.numlhsports);
    const Row* right = addCount("numRHSPorts", "number of RHS ports", join.numrhsports);
    AddPopUp<VqSMatEditor>("genSMat", "general scattering matrix", join, VqSMatEditor::kOnly, kMatrixTitle);

    // Both rows must be compared by pointer, as edits of every other row in the sheet arrive here
    // too. The join is captured by reference and must outlive the sheet.
    Bind(wxEVT_PROPEDITOR_END_EDIT, [=, &join](wxPropEditorEvent& event) {
        event.Skip();
        if (event.GetRow() != left && event.GetRow() != right) return;
        // Rebuilds the ports if the numbers differ from those the join has now. With 2 and 2
        // ports, an edit that ends at 2 again leaves the ports alone, while a change to 3 on one
        // side rebuilds them.
        if (VqPortCounts{join.numlhsports, join.numrhsports} != join.GetPortCounts()) join.RefreshPorts();
        error.display();
    });
}

VqFacetPropEditor::VqFacetPropEditor(wxWindow* parent, const wxPoint& position, VqFacet& facet)
    : VqJoinPropEditor(parent, position, facet) {
    const Row* general = AddFlag(*this, facet, "isGeneral", "general", facet.isgeneral);
    Row* type = AddProp("type", "", facet.type, "Lossless;Lossy;Defined;Natural reflection", nullptr);
    // False for every type while "general" is ticked, so the rules below need not test that flag
    // again. Captured by value, since the rules are evaluated after the constructor has ended.
    const auto is = [=](VqFacet::Type wanted) { return !ktIsTicked(general) && ktGetChoice(type) == wanted; };
    rules_.EditableWhen({type}, [=] { return !ktIsTicked(general); });

    auto next = coefficients_.begin();
    const auto addComplex = [&](const char* name, const char* help, ktParameter<std::complex<double>>& parameter) {
        // Each call takes the next element of coefficients_: three for each of two polarisations
        // fill the six places exactly. Another complex row needs a larger array. The row edits
        // `shown`, which is a member and so stays in place after the constructor.
        Coefficient& coefficient = *next++ = {&parameter, parameter.GetValue(), parameter.GetValue()};
        return AddProp(name, help, coefficient.shown, "", "%.8g", KTPropComplex::kRealImaginary);
    };
    // Take the type "Lossy" with "general" unticked: the reflection coefficient and the insertion
    // loss are open. "Lossless" closes the loss, "Defined" opens the three complex rows instead,
    // and "Natural reflection" opens none of these.
    for (const Polarisation& each : kPolarisations) {
        VqFacet::Coefficients& values = each.Of(facet);
        AddSubheader(each.Heading());
        rules_.EditableWhen({AddFraction(each.Name("reflCoeff"), "power reflection coefficient", values.reflcoeff,
                                         "Reflection Coefficient")},
                            [=] { return is(VqFacet::kLossless) || is(VqFacet::kLossy); });
        rules_.EditableWhen({AddFraction(each.Name("insLoss"), "insertion loss", values.insloss, "Insertion Loss")},
                            [=] { return is(VqFacet::kLossy); });
        // The elements of a braced list are evaluated from left to right, which fixes the order of
        // the rows and of the places in coefficients_.
        rules_.EditableWhen({addComplex(each.Name("tLR"), "transmission to right", values.tlr),
                             addComplex(each.Name("rLL"), "reflection to left", values.rll),
                             addComplex(each.Name("rRR"), "reflection to right", values.rrr)},
                            [=] { return is(VqFacet::kDefined); });
        rules_.EditableWhen({AddMatrix(*this, facet, each)}, [=] { return ktIsTicked(general); });
    }
}

// The base call comes first, because it brings the edited numbers into `shown`.
void VqFacetPropEditor::GetData() {
    VqJoinPropEditor::GetData();
    // Assigning a number would replace an expression by its value, so a coefficient is written
    // just when its number differs from the initial one.
    for (const auto& [parameter, initial, shown] : coefficients_)
        if (shown != initial) *parameter = shown;
}

VqPowerSplitterPropEditor::VqPowerSplitterPropEditor(wxWindow* parent, const wxPoint& position,
                                                     VqPowerSplitter& splitter)
    : VqJoinPropEditor(parent, position, splitter) {
    const Row* general = AddFlag(*this, splitter, "isGeneral", "general", splitter.isgeneral);
    Row* symmetric = AddFlag(*this, splitter, "isSymmetric", "symmetric", splitter.issymmetric);
    Row* lossy = AddFlag(*this, splitter, "isLossy", "lossy", splitter.islossy);
    Row* reflecting = AddFlag(*this, splitter, "isReflecting", "reflecting", splitter.isreflecting);
    // "general" closes the other three flags but does not untick them, so every rule below has to
    // test it as well.
    rules_.EditableWhen({symmetric, lossy, reflecting}, [=] { return !ktIsTicked(general); });

    for (const Polarisation& each : kPolarisations) {
        VqPowerSplitter::Coefficients& values = each.Of(splitter);
        AddSubheader(each.Heading());
        Row* coupling =
            AddFraction(each.Name("coupCoeffL1R1"), "power coupling coefficient from LHS port to upper RHS port",
                        values.couplingcoeffl1r1, "Coupling Coefficient L1 - R1");
        Row* loss = AddFraction(each.Name("insLoss"), "insertion loss", values.insloss, "Insertion Loss");
        Row* reflection = AddFraction(each.Name("reflCoeff"), "power reflection coeffcient", values.reflcoeff,
                                      "Power Reflection Coefficient");
        Row* backCoupling = AddFraction(
            each.Name("reflCoupCoeff"),
            "power reflection coupling coefficient - the portion of reflection power coupled back to its original port",
            values.reflcoupcoeff, "Power Reflection Coupling Coefficient");
        Row* matrix = AddMatrix(*this, splitter, each);

        // The coupling is open for a splitter that is neither general nor symmetric. For example,
        // with just "lossy" ticked the coupling and the loss are open, and both reflection rows
        // and the matrix are closed.
        rules_.EditableWhen({coupling}, [=] { return !ktIsTicked(general) && !ktIsTicked(symmetric); });
        rules_.EditableWhen({loss}, [=] { return !ktIsTicked(general) && ktIsTicked(lossy); });
        rules_.EditableWhen({reflection, backCoupling}, [=] { return !ktIsTicked(general) && ktIsTicked(reflecting); });
        rules_.EditableWhen({matrix}, [=] { return ktIsTicked(general); });
    }
}

// Follows the splitter's pattern without a symmetric flag, so the coupling is open whenever
// "general" is unticked.
VqPowerCouplerPropEditor::VqPowerCouplerPropEditor(wxWindow* parent, const wxPoint& position, VqPowerCoupler& coupler)
    : VqJoinPropEditor(parent, position, coupler) {
    const Row* general = AddFlag(*this, coupler, "isGeneral", "general", coupler.isgeneral);
    Row* lossy = AddFlag(*this, coupler, "isLossy", "lossy", coupler.islossy);
    Row* reflecting = AddFlag(*this, coupler, "isReflecting", "reflecting", coupler.isreflecting);
    rules_.EditableWhen({lossy, reflecting}, [=] { return !ktIsTicked(general); });

    for (const Polarisation& each : kPolarisations) {
        VqPowerCoupler::Coefficients& values = each.Of(coupler);
        AddSubheader(each.Heading());
        Row* coupling =
            AddFraction(each.Name("coupCoeffL1R2"), "power coupling coefficient from upper LHS port to lower RHS port",
                        values.coupcoeffl1r2, "Coupling Coefficient L1 - R2");
        Row* loss = AddFraction(each.Name("insLoss"), "insertion loss", values.insloss, "Insertion Loss");
        Row* reflection = AddFraction(each.Name("reflCoeff"), "power reflection coeffcient", values.reflcoeff,
                                      "Power Reflection Coefficient");
        Row* matrix = AddMatrix(*this, coupler, each);

        rules_.EditableWhen({coupling}, [=] { return !ktIsTicked(general); });
        rules_.EditableWhen({loss}, [=] { return !ktIsTicked(general) && ktIsTicked(lossy); });
        rules_.EditableWhen({reflection}, [=] { return !ktIsTicked(general) && ktIsTicked(reflecting); });
        rules_.EditableWhen({matrix}, [=] { return ktIsTicked(general); });
    }
}
