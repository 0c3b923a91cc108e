/*
 * Lets the user edit copies of a device's properties and expresses the differences as script
 * statements. The constructors fill the members that the rows edit, ApplyRows refuses impossible
 * extents, and GetChangeScript compares the members with the device, which must therefore outlive
 * the sheet. A derived sheet contributes its own statements through GetFurtherStatements.
 */
#include "editor/sheets/ktdevicesheet.h"

#include "common/commands/statement.h"
#include "common/errors/kterror.h"
#include "common/text/ascii.h"
#include "editor/document/ktdevice.h"
#include "editor/objects/diffscript.h"
#include "editor/sheets/ktobjectsheets.h"
#include "editor/sheets/projectfiles.h"

namespace {

// Each value picks a pair in extents_: the minimum is at 2 * axis and the maximum at 2 * axis + 1,
// so kVertical has 2 and 3.
enum Axis { kHorizontal, kVertical };

}  // namespace

ktDevicePropEditorBase::ktDevicePropEditorBase(wxWindow* parent, const wxPoint& position, ktDevice& device,
                                               const Wording& wording)
    : ktPropertyEditor(parent, ktGetSheetTitle(device), position), device_(device), name_(device.GetName()) {
    if (device.IsSubDevice()) AddProp("Name", "name of the device", name_, "");

    AddSubheader("Geometry");
    const bool locked = device.mJoinReferenceCount > 0;
    const char* why = locked ? " (cannot be changed because a reference to this device is involved in a join)" : "";
    // Follows the order of extents_: for i = 2, i / 2 gives the vertical axis and i % 2 the
    // minimum, which makes the row "XMin" when that axis is called 'x'.
    for (std::size_t i = 0; i < extents_.size(); ++i) {
        const char axis = i / 2 == kHorizontal ? wording.horizontal : wording.vertical;
        const bool isMinimum = i % 2 == 0;
        extents_[i] = *device.GetDimensions()[i];
        AddProp(
            ktFormat("%c%s", ToAsciiUpper(axis), isMinimum ? "Min" : "Max"),
            ktFormat("%s %c-coordinate for the %s%s", isMinimum ? "minimum" : "maximum", axis, wording.subject, why),
            extents_[i], wording.units, device.GetNameSpace(), locked);
    }
}

bool ktDevicePropEditorBase::IsAxisChanged(int axis) const {
    const auto present = device_.GetDimensions();
    return extents_[2 * axis] != *present[2 * axis] || extents_[2 * axis + 1] != *present[2 * axis + 1];
}

void ktDevicePropEditorBase::ApplyRows() {
    // Only an axis that was edited is checked, so extents that were already there never block
    // another change. The negated comparison refuses equal ends, such as 5 and 5, and also a NaN.
    const auto isRefused = [this](int axis) {
        return IsAxisChanged(axis) && !(extents_[2 * axis].GetValue() < extents_[2 * axis + 1].GetValue());
    };
    const bool zRefused = isRefused(kHorizontal), xRefused = isRefused(kVertical);
    if (!zRefused && !xRefused) return;
    // ktRunSheet tests error in its close check and does not accept the script while it is set.
    error.set(
        "Your changes to the dimensions of the device in the %s could not be made\n"
        "because they would have left the size of the device zero or negative.\n",
        !xRefused   ? "z-direction"
        : !zRefused ? "x-direction"
                    : "z- and x-directions");
}

KTString ktDevicePropEditorBase::GetChangeScript() const {
    const KTString path = device_.GetPath();
    KTString script = "";
    if (name_ != device_.GetName()) script += ktScriptLine(Assign(path, "name", name_));
    // One changed extent sends all four, because setdimensions takes them together, in the order
    // zmin, zmax, xmin, xmax.
    if (IsAxisChanged(kHorizontal) || IsAxisChanged(kVertical))
        script += ktScriptLine(Call(path, "setdimensions", extents_[0], extents_[1], extents_[2], extents_[3]));
    return ktInChangeBracket(path, script + GetFurtherStatements());
}

ktDevicePropEditor::ktDevicePropEditor(wxWindow* parent, const wxPoint& position, ktDevice& device)
    : ktDevicePropEditorBase(parent, position, device, {'z', 'x', "device", ktMicronsString}),
      temperature_(device.GetTemperature()),
      database_(device.GetMaterialsDatabaseName()) {
    // A sub-device has no rows for these two. The members keep the values read from the device, so
    // they give rise to no statements.
    if (device.IsSubDevice()) return;
    AddSubheader("Temperature");
    AddProp("Temperature", "temperature throughout the device", temperature_, ktDegreesCString, "%.8g");
    AddSubheader("Materials");
    AddFileProp("MaterialsDatabase", "materials database (.mat) file for the device and all sub-devices", database_,
                "Materials database files (*.mat)|*.mat", "*.mat", ktGetProjectFileFlags(device));
}

bool ktDevicePropEditor::Execute(bool readOnly) {
    // The database row stores its path relative to the project's folder once there is a project
    // file. The scope is a named local so that it lasts until the sheet has closed.
    const WorkingFolderScope inProjectFolder(sPathOnly(GetDevice().GetProjectFileName()));
    return ktDevicePropEditorBase::Execute(readOnly);
}

KTString ktDevicePropEditor::GetFurtherStatements() const {
    const ktDevice& device = GetDevice();
    KTString script = "";
    if (temperature_ != device.GetTemperature())
        script += ktScriptLine(Assign(device.GetPath(), "temperature", temperature_));
    if (database_ != device.GetMaterialsDatabaseName())
        script += ktScriptLine(Call(device.GetPath(), "setmaterialsdatabase", database_));
    return script;
}
