/*
 * Lays out the sheets of circuit sections, from straight guides, modulators and tapers to
 * couplers, crossings and interferometers. Most constructors assemble their sheet from a helper
 * that offers shared groups of rows and remembers the two rows on which its rules depend: how the
 * cross-section is defined and which polarisation is chosen. Those two must be added before the
 * groups whose rules read them. Tables of member pointers let the same code make the rows for TE
 * and for TM. Derived sheets start with the rows of their base and append their own.
 */
#include "circuit/sheets/sectionsheets.h"

#include "circuit/passives/vqdirecoupler.h"
#include "circuit/passives/vqfirsection.h"
#include "circuit/passives/vqmzi.h"
#include "circuit/passives/vqwgcross.h"
#include "circuit/passives/vqyjunction.h"
#include "circuit/popups/instrumenteditors.h"
#include "circuit/popups/modeleditors.h"
#include "circuit/popups/modellisteditors.h"
#include "circuit/popups/smatrixeditor.h"
#include "circuit/sections/vqdispwgsection.h"
#include "circuit/sections/vqmodulators.h"
#include "circuit/sheets/countrow.h"

namespace {

/// The two groups of rows that describe modes.
struct Polarisation {
    const char* suffix;
    // The opposite choice is stored so that one comparison also covers "Both": the TE rows close
    // for kTMModes and stay open for the other two choices.
    VqModePolarisation other;  ///< the choice with which its rows do not count
    // Pointers to members, so the table can be constant and be applied to whatever section a sheet
    // is given.
    ktParameter<int> VqWGSection::*count;
    ktParameter<double> VqEffectiveValues::*index, VqEffectiveValues::*groupIndex, VqEffectiveValues::*loss;

    bool IsTE() const { return other == kTMModes; }
    /// The pattern has a "%s" for "TE" or "TM".
    KTString Text(KTString pattern) const {
        // Changes the copy passed by value, and replaces "%s" wherever it stands: "num%sModes"
        // becomes "numTEModes" in the TE group.
        pattern.GSub("%s", suffix);
        return pattern;
    }
};

/// A number that may be left blank.
class OptionalRow : public KTPropParamDouble {
public:
    using KTPropParamDouble::KTPropParamDouble;

    // A text of nothing but spaces counts as blank and is accepted. Anything else has to pass the
    // usual check for a number.
    wxString CheckEntry(const wxPropCellValue& value) const override {
        return value.GetString().Strip(wxString::both).empty() ? wxString() : KTPropParamDouble::CheckEntry(value);
    }
};

using Values = VqEffectiveValues;
constexpr Polarisation kPolarisations[] = {
    {"TE", kTMModes, &VqWGSection::nummodeste, &Values::effindexte, &Values::effgroupindexte, &Values::efflosste},
    {"TM", kTEModes, &VqWGSection::nummodestm, &Values::effindextm, &Values::effgroupindextm, &Values::efflosstm},
};

}  // namespace

/// The groups of rows that the sheets of several sections have.
class VqSectionRows {
public:
    using Row = wxPropEditorRow;
    using Condition = std::function<bool()>;

    // Keeps a reference to the sheet, but the rules it makes hold copies of row pointers and never
    // the helper itself. It may therefore be a local or a temporary that ends with the
    // constructor.
    explicit VqSectionRows(VqSectionPropEditor& sheet) : sheet_(sheet) {}

    /// Whether the modes come from a waveguide, and else their polarisation.
    void AddDefinition(VqWGSection& section) {
        definition_ = sheet_.AddProp("crossSectionDef", "defines how the cross-section is defined", section.wgdef,
                                     "waveguide;effIndex", nullptr);
        AddPolarisation(section);
        // Has to follow both additions above, since it needs the polarisation's row and
        // ByWaveguide copies definition_ when it is called. The polarisation is closed while a
        // waveguide defines the cross-section.
        sheet_.rules_.EditableWhen({polarisation_}, std::not_fn(ByWaveguide()));
    }

    void AddPolarisation(VqSection& section) {
        polarisation_ = sheet_.AddProp("modePol", "", section.modepol, "TE-like;TM-like;Both", nullptr);
    }

    /// False in a sheet without a definition.
    Condition ByWaveguide() const {
        // The row is copied now and its choice is read at each evaluation. Called before
        // AddDefinition, this would capture null and stay false for good.
        return [row = definition_] { return row && ktGetChoice(row) == VqWGSection::kByWaveguide; };
    }

    /// Whether the section may carry modes of that polarisation.
    Condition Admits(const Polarisation& modes) const {
        // With a waveguide both polarisations are admitted, whatever the closed polarisation row
        // shows. Otherwise the choice decides: "TM-like" shuts out the TE rows, and "Both" shuts
        // out neither. The polarisation's row must exist before this is called, because it is read
        // without a test for null.
        return [byWaveguide = ByWaveguide(), row = polarisation_, other = modes.other] {
            return byWaveguide() || ktGetChoice(row) != other;
        };
    }

    void AddLength(ktParameter<double>& length) {
        sheet_.AddParameter("length", sheet_.OfThis("physical length"), length, ktMicronsString);
    }

    Row* AddSubstrate(VqWGSection& section) {
        return sheet_.AddParameter("Tsub", "substrate temperature", section.tsub, "Celsius");
    }

    void AddHeading(const Polarisation& modes) { sheet_.AddSubheader(modes.Text("%s properties")); }

    // Puts the heading of the polarisation above its count, so a caller that uses this must not
    // add the heading itself.
    void AddCount(VqWGSection& section, const Polarisation& modes) {
        AddHeading(modes);
        Row* row =
            sheet_.AddParameter(modes.Text("num%sModes"), modes.Text("number of %s-like modes"), section.*modes.count);
        // In a sheet without a definition there is no rule, and the count stays open. Applying
        // ByWaveguide there would close it forever.
        if (definition_) sheet_.rules_.EditableWhen({row}, ByWaveguide());
    }

    void AddCounts(VqWGSection& section) {
        for (const Polarisation& modes : kPolarisations) AddCount(section, modes);
    }

    void AddIndices(VqEffectiveValues& values, const Polarisation& modes,
                    const char* lossHelp = "effective absorbtion of %s-like mode") {
        // Applies the suffix to both name and help, and follows the member pointer to the
        // parameter that the row edits.
        const auto add = [&](const char* name, const char* help, auto member, const char* units) {
            return sheet_.AddParameter(modes.Text(name), modes.Text(help), values.*member, units);
        };
        // Indices and losses are open just when numbers define the modes and the polarisation is
        // admitted. The test of byWaveguide is needed besides admits, which is true for a
        // waveguide. With "effIndex" and "TE-like", the three TE rows are open and the three TM
        // rows are closed.
        sheet_.rules_.EditableWhen(
            {add("effIndex%s", "effective phase index of %s-like mode", modes.index, ""),
             add("effGroupIndex%s", "effective group index of %s-like mode", modes.groupIndex, ""),
             add("effLoss%s", lossHelp, modes.loss, "1/cm")},
            [byWaveguide = ByWaveguide(), admits = Admits(modes)] { return !byWaveguide() && admits(); });
    }

    /// Of a section that is always given by numbers.
    void AddEffectiveModes(VqSection& section, VqEffectiveValues& values) {
        // No definition is added, so ByWaveguide is false and the polarisation alone decides which
        // rows are open. There are no rows for numbers of modes either, hence the headings made
        // here.
        AddPolarisation(section);
        for (const Polarisation& modes : kPolarisations) {
            AddHeading(modes);
            AddIndices(values, modes);
        }
    }

    /// All rows of a passive guide; answers that of the substrate's temperature.
    Row* AddPassiveGuide(VqWGSection& section) {
        // Comes first because the counts and indices below take their rules from the definition
        // and the polarisation.
        AddDefinition(section);
        AddLength(section.length);
        Row* substrate = AddSubstrate(section);
        for (const Polarisation& modes : kPolarisations) {
            AddCount(section, modes);
            AddIndices(section, modes);
        }
        AddGrating(section);
        return substrate;
    }

    void AddGrating(VqWGSection& section) {
        sheet_.AddSubheader("Grating properties");
        sheet_.AddParameter("gratPhaseShift", "phase shifts all the couplingParms coefs", section.gratphaseshift,
                            "deg");
        // The pop-up gets the namespace that belongs to the section's z variable, whereas other
        // pop-ups here get the section's own.
        sheet_.AddPopUp<GratParmEditor>("CouplingParms", "grating coupling parameters", section.couplingParms,
                                        section.GetZVariable().GetNameSpace());
    }

    void AddInstruments(VqWGSection& section) {
        sheet_.AddPopUp<VqSectionInstPropEditor>("instruments", sheet_.OfThis("edit instrument list"), section);
    }

    // Takes the section and its active region apart, though the callers pass one object that is
    // both. Contacts, instruments and the namespace come from the section, the models from the
    // region.
    void AddActiveRegion(VqWGSection& section, VqActiveRegion& region) {
        sheet_.AddSubheader("Active properties");
        AddInstruments(section);
        // This row accepts a blank, which its help text gives a meaning; an ordinary number row
        // would go through the usual check.
        sheet_.AddProp(std::make_unique<OptionalRow>(
            "sponBetaNA",
            "spontaneous emission geometric coupling factor (num aperture) - leave blank for automatic calculation", "",
            false, &region.sponbetana, section.GetNameSpace()));
        // Uses the row that limits the number to what an element can have.
        sheet_.AddProp(std::make_unique<VqTerminalCountRow>("numContacts", sheet_.OfThis("number of contacts"),
                                                            section.numcontacts, section.GetNameSpace()));
        sheet_.AddParameter("ncellW", "requested number of core cells in waveguide width", region.ncellw);
        sheet_.AddPopUp<CSModelEditor>("CurrentFlowModel", "model for current flow from contacts to active layer(s)",
                                       region.csmodel);
        sheet_.AddPopUp<ThermModelEditor>("ThermalModel", "model for heat flow from core (active region) to substrate",
                                          region.thermmodel, section.GetNameSpace());
    }

    void AddElectroAbsorption(EAModelA& model) {
        sheet_.AddPopUp<EAModelEditor>("ElectroAbsorptionModel", "model for electro-absorption", model);
    }

    /// `filter` is what the help texts call it.
    void AddFilter(auto& owner, const KTString& filter) {
        // The owner may be of any type with these three members: a dispersion model in one sheet
        // and the section itself in another.
        sheet_.AddParameter("firLength", "number of coefficients in " + filter, owner.firlength);
        sheet_.AddParameter("tailWidth", "tail width of " + filter, owner.tailwidth);
        sheet_.AddProp("tailType", "tail type of " + filter, owner.tailtype, "periodic;freq window;both", nullptr);
    }

private:
    VqSectionPropEditor& sheet_;
    // Null until AddDefinition has run, and null for good in sheets that have no such row;
    // AddCount and ByWaveguide rely on that.
    Row* definition_ = nullptr;
    Row* polarisation_ = nullptr;
};

// Straight guides

VqWGSectionPropEditor::VqWGSectionPropEditor(wxWindow* parent, const wxPoint& position, VqWGSection& section)
    : VqSectionPropEditor(parent, position, section) {
    // The temporary is gone after this line, but the rules remain valid, as they hold row
    // pointers. The row that is returned is not needed here.
    VqSectionRows(*this).AddPassiveGuide(section);
}

VqDispWGSectionPropEditor::VqDispWGSectionPropEditor(wxWindow* parent, const wxPoint& position,
                                                     VqDispWGSection& section)
    : VqSectionPropEditor(parent, position, section) {
    VqSectionRows rows(*this);
    rows.AddLength(section.length);
    rows.AddSubstrate(section);
    // There is no definition in this sheet, so the numbers of modes are open at all times.
    rows.AddCounts(section);
    AddSubheader("Dispersion model properties");
    rows.AddFilter(section.dispmodel, "dispersive FIR filter");
}

VqGainWGSectionPropEditor::VqGainWGSectionPropEditor(wxWindow* parent, const wxPoint& position,
                                                     VqGainWGSection& section)
    : VqSectionPropEditor(parent, position, section) {
    VqSectionRows rows(*this);
    rows.AddLength(section.length);
    rows.AddSubstrate(section);
    rows.AddCounts(section);
    rows.AddGrating(section);
    // The section is passed twice, once as the guide and once as the active region it also is.
    rows.AddActiveRegion(section, section);
}

VqEAModulatorPropEditor::VqEAModulatorPropEditor(wxWindow* parent, const wxPoint& position, VqEAModulator& section)
    : VqGainWGSectionPropEditor(parent, position, section) {
    // The base constructor has already laid out the gain section's rows. This new helper knows
    // none of them, which does no harm because the group added here has no rules.
    VqSectionRows(*this).AddElectroAbsorption(section.eamodel);
}

VqSimpleModulatorPropEditor::VqSimpleModulatorPropEditor(wxWindow* parent, const wxPoint& position,
                                                         VqSimpleModulator& section)
    : VqSectionPropEditor(parent, position, section) {
    VqSectionRows rows(*this);
    Row* substrate = rows.AddPassiveGuide(section);
    // Closes the substrate's temperature when numbers define the modes. A plain passive guide gets
    // no such rule, and its row stays open. The helper must be the one that added the definition,
    // or the condition would be false for good.
    rules_.EditableWhen({substrate}, rows.ByWaveguide());
    AddSubheader("Modulator specific properties");
    AddPopUp<SMModelEditor>("SimpleModulatorModel", "model for phase modulation", section.smmodel);
    AddParameter("resistance", "Ohmic resistance of modulator", section.resistance, "Ohms");
    rows.AddInstruments(section);
}

// Tapers

VqTaperSectionPropEditor::VqTaperSectionPropEditor(wxWindow* parent, const wxPoint& position, VqTaperSection& section)
    : VqSectionPropEditor(parent, position, section) {
    VqSectionRows rows(*this);
    rows.AddLength(section.length);
    AddParameter(
        "numSubSections",
        "requested number of sub-sections (max number of sub-sections automatically limited to number of z-elements)",
        section.numsubsecs);
    rows.AddSubstrate(section);
    rows.AddCounts(section);
    rows.AddGrating(section);
}

VqGainTaperSectionPropEditor::VqGainTaperSectionPropEditor(wxWindow* parent, const wxPoint& position,
                                                           VqGainTaperSection& section)
    : VqTaperSectionPropEditor(parent, position, section) {
    // Appends to the taper's rows, which the base constructor has already added.
    VqSectionRows(*this).AddActiveRegion(section, section);
}

VqTaperEAModulatorPropEditor::VqTaperEAModulatorPropEditor(wxWindow* parent, const wxPoint& position,
                                                           VqTaperEAModulator& section)
    : VqGainTaperSectionPropEditor(parent, position, section) {
    VqSectionRows(*this).AddElectroAbsorption(section.eamodel);
}

// Sections that a run knows by their transmission

VqFIRSectionPropEditor::VqFIRSectionPropEditor(wxWindow* parent, const wxPoint& position, VqFIRSection& section)
    : VqSectionPropEditor(parent, position, section) {
    VqSectionRows(*this).AddFilter(section, "the FIR filter");
    AddPopUp<VqSMatEditor>("SMatrix", "scattering matrix", section, VqSMatEditor::kOnly, "scattering matrix");
    const Row* extrapolate =
        AddProp("extrapolate", "enable extrapolation of scattering matrix", section.smatspectrum.extrapolate);

    // The text of the matrix has this flag too.
    Bind(wxEVT_PROPEDITOR_CHANGED, [this, extrapolate](wxPropEditorEvent& event) {
        event.Skip();
        // Collects the sheet's values as soon as the flag changes, instead of waiting for a later
        // call, so that the section and the matrix pop-up, which edits the same section, agree on
        // the flag.
        if (event.GetRow() == extrapolate) GetData();
    });
}

VqYJunctionPropEditor::VqYJunctionPropEditor(wxWindow* parent, const wxPoint& position, VqYJunction& section)
    : VqSectionPropEditor(parent, position, section) {
    VqSectionRows rows(*this);
    AddFraction("couplingCoeff (1,1)", OfThis("coupling efficient") + " from upper RHS port to LHS port",
                section.couplingcoeff11, "Coupling Coefficient L1 - R1");
    rows.AddLength(section.length);
    // The section is also its own set of effective values, so it is passed for both parameters.
    rows.AddEffectiveModes(section, section);
}

VqDireCouplerPropEditor::VqDireCouplerPropEditor(wxWindow* parent, const wxPoint& position, VqDireCoupler& section)
    : VqSectionPropEditor(parent, position, section) {
    VqSectionRows rows(*this);
    rows.AddLength(section.length);
    // Must stand before the loop: AddIndices and Admits both read the polarisation's row.
    rows.AddPolarisation(section);
    for (const Polarisation& modes : kPolarisations) {
        rows.AddHeading(modes);
        rows.AddIndices(section, modes);
        Row* kappa = AddParameter(modes.Text("coeffKappa%s"),
                                  OfThis("coupling coefficient") + " from upper LHS port to lower RHS port",
                                  modes.IsTE() ? section.coeffkappate : section.coeffkappatm, "1/µm");
        // The coupling follows the same polarisation as the indices above it. With "TM-like"
        // chosen, "coeffKappaTE" is closed and "coeffKappaTM" is open.
        rules_.EditableWhen({kappa}, rows.Admits(modes));
    }
}

VqWGCrossPropEditor::VqWGCrossPropEditor(wxWindow* parent, const wxPoint& position, VqWGCross& section)
    : VqSectionPropEditor(parent, position, section) {
    const KTString kind = section.GetTypeName();
    VqSectionRows rows(*this);
    // A crossing may be defined by a waveguide or by numbers, so this comes before the groups that
    // depend on that choice.
    rows.AddDefinition(section);
    AddParameter("armLength", "physical length of the arms on the " + kind, section.armlength, ktMicronsString);
    for (const Polarisation& modes : kPolarisations) {
        // The completed name serves as the title too: "reflCoeff%s" gives "reflCoeffTE" for both.
        // The help text passes through the same replacement.
        const auto addFraction = [&](const char* name, const KTString& help, ktParameter<double>& fraction) {
            return AddFraction(modes.Text(name), modes.Text(help), fraction, modes.Text(name));
        };
        rows.AddCount(section, modes);
        rows.AddIndices(section, modes, "effective absorption of %s-like mode");
        // Unlike the indices, these fractions stay open for a waveguide, since Admits is then true
        // for both polarisations.
        rules_.EditableWhen({addFraction("reflCoeff%s", "%s power reflection coefficient of a " + kind + " arm",
                                         modes.IsTE() ? section.reflCoeffTE : section.reflCoeffTM),
                             addFraction("coupCoeffL1R2%s", "%s power coupling from upper LHS port to lower RHS port",
                                         modes.IsTE() ? section.coupcoeffl1r2TE : section.coupcoeffl1r2TM)},
                            rows.Admits(modes));
    }
}

VqMZIPropEditor::VqMZIPropEditor(wxWindow* parent, const wxPoint& position, VqMZI& section)
    : VqSectionPropEditor(parent, position, section) {
    // The upper arm is given by its length and the lower one by its difference from it, so editing
    // the first moves both arms.
    AddParameter("arm1Length", OfThis("physical length of the upper arm"), section.arm1length, ktMicronsString);
    AddParameter("deltaLength",
                 OfThis("length difference between the upper arm and the lower arm") +
                     "; a run rounds each arm to whole cells, so make small differences with dispersive sections",
                 section.deltalength, ktMicronsString);
    VqSectionRows(*this).AddEffectiveModes(section, section);
}
