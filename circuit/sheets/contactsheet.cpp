/*
 * Lays out the sheet of a contact: its outline, its electric connections, a travelling wave
 * electrode model and its instruments. The kind of section under the contact decides whether the
 * outline appears. The terminator's rows are made among the connections but depend on a tick box
 * that is made later, so they are handed from one step to the next. Rules then open or close rows
 * according to what the tick box and the choice of model show at that moment.
 */
#include "circuit/sheets/contactsheet.h"

#include "circuit/elements/vqcontact.h"
#include "circuit/popups/instrumenteditors.h"
#include "circuit/popups/wireconnections.h"
#include "circuit/sections/vqwgsection.h"

namespace {

// A contact whose element is null or is not a VqWGSection lies on no kind of section, so the
// answer is false.
bool LiesOn(const VqContact& contact, SectionKind kind) {
    const auto* section = dynamic_cast<const VqWGSection*>(contact.GetElement());
    return section && section->GetSectionKind() == kind;
}

}  // namespace

VqContactPropEditor::VqContactPropEditor(wxWindow* parent, const wxPoint& position, VqContact& contact)
    : VqObjectPropEditor(parent, position, contact) {
    AddNameRow("contactName");
    // A contact on a simple modulator gets no rows for depth, widths and offsets.
    if (!LiesOn(contact, kSimpleModulatorSection)) AddOutline(contact);
    // The inner call runs first, as its result is an argument of the outer one. The connections
    // therefore stand above the electrode model, and the terminator's rows exist before a rule is
    // made for them.
    AddElectrodeModel(contact, AddConnections(contact));
    AddInstruments(contact);
}

void VqContactPropEditor::AddOutline(VqContact& contact) {
    AddParameter("depth", "depth from top", contact.depth, ktMicronsString);
    AddParameter("width1", "LHS width", contact.width1, ktMicronsString);
    AddParameter("width2", "RHS width", contact.width2, ktMicronsString);
    AddParameter("offset1", "LHS offset, offset=0 at wg centre", contact.offset1, ktMicronsString);
    AddParameter("offset2", "RHS offset, offset=0 at wg centre", contact.offset2, ktMicronsString);
}

ktRowRules::Rows VqContactPropEditor::AddConnections(VqContact& contact) {
    AddSubheader("Connections");
    AddParameter("drivePosn", "position of electric drive along contact - 0=lhs 1=rhs", contact.driveposn);
    AddParameter("driveR", "impedance of electric drive", contact.driver, "ohm");
    Row* place =
        AddParameter("termPosn", "position of terminator resistor along contact - 0=lhs 1=rhs", contact.termposn);
    Row* resistance = AddParameter("termR", "impedance of terminator", contact.termr, "ohm");
    AddPopUp<VqContactWireConPropEditor>("wires", "edit contact's wire connections", contact);
    // Just these two rows are handed on; the drive's position and impedance and the wires stay
    // outside the rules.
    return {place, resistance};
}

void VqContactPropEditor::AddElectrodeModel(VqContact& contact, ktRowRules::Rows terminator) {
    AddSubheader("Travelling wave electrode model");
    const Row* enable = AddProp("twemEnable", "enable travelling wave electrode model", contact.twmenable,
                                LiesOn(contact, kEAModulatorSection));
    Row* model = AddProp("twemModel", "select parameters used to define contact (electrode) characteristics",
                         contact.twmodel, "from neff & Z;from L & C", nullptr);
    Row* index = AddParameter("neff", "effective index of travelling wave mode", contact.neff);
    Row* impedance = AddParameter("Z", "microwave impedance of contact", contact.z, "ohm");
    Row* inductance = AddParameter("L", "inductance per unit length of contact", contact.l, "H/m");
    Row* capacitance = AddParameter("C", "capacitance per unit length of contact", contact.c, "F/m");
    Row* resistance = AddParameter("R", "resistance per unit length of contact", contact.r, "ohm/m");

    // Reads the row and not the contact, so that the rules follow a choice as soon as the row
    // shows it. The row pointers are captured by value because the rules outlive this method.
    const auto byIndex = [=] { return ktGetChoice(model) == VqContact::kFromIndexAndImpedance; };
    // With the model enabled and "from L & C" chosen, the rows for the model, R, the terminator, L
    // and C are open, and neff and Z are closed. With the box unticked, all of them are closed.
    rules_.EditableWhen({model, resistance}, [=] { return ktIsTicked(enable); });
    rules_.EditableWhen(std::move(terminator), [=] { return ktIsTicked(enable); });
    rules_.EditableWhen({index, impedance}, [=] { return ktIsTicked(enable) && byIndex(); });
    rules_.EditableWhen({inductance, capacitance}, [=] { return ktIsTicked(enable) && !byIndex(); });
}

void VqContactPropEditor::AddInstruments(VqContact& contact) {
    // Each instrument goes to its pop-up together with the flag that enables it.
    const auto add = [this](const char* name, const char* quantity, Instrument& instrument, bool& enabled) {
        AddPopUp<VqInstEnableEditor>(name, ktFormat("properties of %s instrument", quantity), instrument, enabled,
                                     quantity);
    };
    AddSubheader("Instruments");
    add("voltInstrument", "contact voltage", contact.voltinst, contact.enablevoltinst);
    add("currInstrument", "contact current", contact.currinst, contact.enablecurrinst);
    add("juncCurrInstrument", "contact junction current", contact.junciinst, contact.enablejunciinst);
}
