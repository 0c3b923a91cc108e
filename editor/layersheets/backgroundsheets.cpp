#include "editor/layersheets/backgroundsheets.h"

#include "common/commands/statement.h"
#include "editor/document/ktdevice.h"
#include "editor/objects/diffscript.h"
#include "editor/objects/ktcopymap.h"
#include "editor/sheets/rowrules.h"

ktBackgroundPropEditor::ktBackgroundPropEditor(wxWindow* parent, const wxPoint& position, ktDevice& device,
                                               int dimensions)
    : ktMaterialYTopBottomSpecPropEditor(parent, wxString::Format("%dD Background Properties", dimensions), position,
                                         "", device, &copy_),
      growAll_(device.GetGrowAll()),
      root_(device.GetRootDevice()),
      original_(dimensions == 2 ? device.GetBackground2DSpec() : device.GetBackground3DSpec()),
      copy_(dimensions == 2 ? "background2d" : "background3d") {
    copy_ = original_;
}

KTString ktBackgroundPropEditor::GetChangeScript() {
    const KTString path = root_.GetPath();
    KTString script = "";
    if (growAll_ != root_.GetGrowAll()) script += ktScriptLine(Call(path, "setgrowall", growAll_ ? 1 : 0));
    return ktInChangeBracket(path, script + original_.GetChangeScript(copy_, ktCopyMap(), false));
}

ktDeviceBackgroundPropEditor2D::ktDeviceBackgroundPropEditor2D(wxWindow* parent, const wxPoint& position,
                                                               ktDevice& device)
    : ktBackgroundPropEditor(parent, position, device, 2) {
    AddMaterialSpecRows(0, "Background2D", "for the background in 2D calculations");
}

ktDeviceBackgroundPropEditor3D::ktDeviceBackgroundPropEditor3D(wxWindow* parent, const wxPoint& position,
                                                               ktDevice& device)
    : ktBackgroundPropEditor(parent, position, device, 3) {
    growAllRow_ = AddProp("GrowAll", "grow all physical layers throughout the device in 3D calculations", growAll_);
    AddMaterialSpecRows(0, "Background3D", "for the background in 3D calculations");
    OnRowChanged(growAllRow_);
}

void ktDeviceBackgroundPropEditor3D::OnRowChanged(Row*) {
    SetMaterialSpecLocked(0, ktIsTicked(growAllRow_));
}
