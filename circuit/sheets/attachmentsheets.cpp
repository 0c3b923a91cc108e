/*
 * Lays out the rows through which links, wires, optical sources, electric drives and monitors are
 * edited. Each constructor hands its object to the base class and then adds rows bound to that
 * object's own parameters, while signals and instruments get rows that open a pop-up. The current
 * and voltage drives share the rows of the general drive. The monitor's sheet alone also reacts to
 * edits: a change in its list of instruments can change another of its rows.
 */
#include "circuit/sheets/attachmentsheets.h"

#include "circuit/elements/vqelecdrive.h"
#include "circuit/elements/vqlink.h"
#include "circuit/elements/vqmonitor.h"
#include "circuit/elements/vqoptosource.h"
#include "circuit/elements/vqwire.h"
#include "circuit/popups/instrumenteditors.h"
#include "circuit/popups/signaleditors.h"
#include "ui/grid/propertygrid.h"
#include "ui/sheets/properties.h"
#include "wx/tdtw/instruments/portinstruments.h"

namespace {

// Asks each entry for its dynamic type, so a class derived from SMSRInstrument counts too. An
// empty list gives false, and so does a null entry, since a dynamic_cast of null is null.
bool NeedsSpectrum(const VqMonitor& monitor) {
    return std::ranges::any_of(monitor.instrumentlist, [](const auto& instrument) {
        return dynamic_cast<const SMSRInstrument*>(instrument.get()) != nullptr;
    });
}

}  // namespace

VqLinkPropEditor::VqLinkPropEditor(wxWindow* parent, const wxPoint& position, VqLink& link)
    : VqObjectPropEditor(parent, position, link) {}

VqWirePropEditor::VqWirePropEditor(wxWindow* parent, const wxPoint& position, VqWire& wire)
    : VqObjectPropEditor(parent, position, wire) {
    AddNameRow("wireName");
    AddParameter("wireR", "resistance of the wire", wire.wireR, "ohm");
    AddSubheader("Connection Properties");
    AddParameter("wireConn1Posn", "position of wire connection on first contact", wire.wireconn1posn);
    AddParameter("wireConn2Posn", "position of wire connection on second contact", wire.wireconn2posn);
}

VqOptoSourcePropEditor::VqOptoSourcePropEditor(wxWindow* parent, const wxPoint& position, VqOptoSource& source)
    : VqObjectPropEditor(parent, position, source) {
    AddNameRow("optoSourceName");
    AddPopUp<VqOptoSigPropEditor>("signal", "properties of optical signal", source.optosig);
    AddPopUp<VqInstEnableEditor>("powerInstrument", "properties of optical power instrument", source.powerinst,
                                 source.enableoptopinst, "optical power");
    AddPopUp<VqInstEnableEditor>("wavelengthInstrument", "properties of optical wavelength instrument",
                                 source.lambdainst, source.enableoptolinst, "optical wavelength");
    AddProp("modePol", "", source.modepol, "TE-like;TM-like", nullptr);
    AddParameter("modeIndex", "index of the mode, counting from 1", source.modeindex);
}

VqElecDrivePropEditor::VqElecDrivePropEditor(wxWindow* parent, const wxPoint& position, VqElecDrive& drive)
    : VqObjectPropEditor(parent, position, drive) {
    AddNameRow("driveName", "name of the drive node");
    AddPopUp<VqElecSigPropEditor>("signal", "signal properties of the electric drive", drive.elecsig);
    AddPopUp<VqInstEnableEditor>("currInstrument", "properties of drive current instrument", drive.currinst,
                                 drive.enablecurrinst, "current", "electric drive ");
    AddPopUp<VqInstEnableEditor>("voltInstrument", "properties of drive voltage instrument", drive.voltinst,
                                 drive.enablevoltinst, "voltage", "electric drive ");
}

// Adds no rows of its own: the name, the signal and the two instruments come from the base
// constructor.
VqCurrDrivePropEditor::VqCurrDrivePropEditor(wxWindow* parent, const wxPoint& position, VqCurrDrive& drive)
    : VqElecDrivePropEditor(parent, position, drive) {}

VqVoltDrivePropEditor::VqVoltDrivePropEditor(wxWindow* parent, const wxPoint& position, VqVoltDrive& drive)
    : VqElecDrivePropEditor(parent, position, drive) {}

VqMonitorPropEditor::VqMonitorPropEditor(wxWindow* parent, const wxPoint& position, VqMonitor& monitor)
    : VqObjectPropEditor(parent, position, monitor) {
    AddNameRow("monitorName");
    // The row is kept because the handler below recognises its events by comparing row pointers.
    const Row* instruments = AddPopUp<VqMonitorInstPropEditor>("instruments", OfThis("edit instrument list"), monitor);
    // The property behind the row is looked up once here; the handler asks it whether the list was
    // really changed.
    const KTProperty* list = GetPanel().GetProperty(GetPanel().GetRowIndex(instruments));
    Row* spectrum =
        AddProp("enableSpecMeas", "enable spectrum measurement", monitor.enablespecmeas, "Off;Out;In", nullptr);

    // The handler runs long after this constructor has returned, so it copies the row pointers and
    // refers to the monitor itself, which must live as long as the sheet.
    Bind(wxEVT_PROPEDITOR_CHANGED, [=, this, &monitor](wxPropEditorEvent& event) {
        event.Skip();
        if (event.GetRow() != instruments || !list->getChanged()) return;
        // Acts just when the choice is still "Off". If the user has already chosen "Out" or "In",
        // that choice stays, and removing the instrument later does not switch the measurement off
        // again.
        if (!NeedsSpectrum(monitor) || ktGetChoice(spectrum) != VqMonitor::kNoSpectrum) return;
        // Changes a copy of the cell's value and sets it through the grid. Writing to
        // monitor.enablespecmeas instead would leave the row, which is what the test above reads,
        // at its old choice. The enumerator serves as an index into "Off;Out;In", so the two must
        // keep the same order.
        wxPropCellValue cell = *spectrum->GetValue();
        cell.SetIndex(VqMonitor::kOfLeavingLight);
        GetPanel().GetGrid().SetRowValue(spectrum, cell);
    });
}
