/*
 * Lets one row of a sheet open a further sheet on the material behind it, and sums that material
 * up as text for the cell. Both pop-ups pass on the spec from GetSpec by reference, so the nested
 * sheet edits that very object.
 */
#include "editor/layersheets/materialpopups.h"

#include "editor/layers/ktmaterialspec.h"
#include "editor/layersheets/ktspecsheet.h"
#include "ui/toolkit/wxtext.h"

bool ktMaterialSpecPopUp::Execute(bool readOnly) {
    // The kind is empty because it serves only the help of boundary rows, and none are added here.
    // The spec must have a device, since the pointer is dereferenced.
    ktMaterialYTopBottomSpecPropEditor sheet(getParent(), ToWx(prefix_ + "Material Properties"), GetEditorPosn(), "",
                                             *GetSpec().GetDevice(), &GetSpec());
    sheet.AddMaterialSpecRows(0, prefix_, description_);
    return sheet.Execute(readOnly);
}

wxString ktMaterialSpecPopUp::GetValueString() {
    return ToWx(GetSpec().GetDescription(false));
}

bool ktMaterialSpecAnisotropicPopUp::Execute(bool readOnly) {
    return ktMaterialSpecAnisotropicPropEditor(getParent(), GetEditorPosn(), prefix_, description_, GetSpec())
        .Execute(readOnly);
}

wxString ktMaterialSpecAnisotropicPopUp::GetValueString() {
    // The same order as the rows of the editor below.
    const auto [xx, yy, zz, xy, xz, yz] = GetSpec().GetRixTensor();
    return wxString::Format("%.8g, %.8g, %.8g, %.8g, %.8g, %.8g", xx, yy, zz, xy, xz, yz);
}

ktMaterialSpecAnisotropicPropEditor::ktMaterialSpecAnisotropicPropEditor(wxWindow* parent, const wxPoint& position,
                                                                         const KTString& prefix,
                                                                         const KTString& description,
                                                                         ktMaterialSpec& spec)
    : ktPropertyEditor(parent, ToWx(prefix + "Anisotropic Properties"), position) {
    // The first pair fixes the element type for the braced ones. In the help text the parentheses
    // matter: axes plus a literal would add two pointers.
    for (const auto& [axes, element] : {std::pair("xx", &spec.xx),
                                        {"yy", &spec.yy},
                                        {"zz", &spec.zz},
                                        {"xy", &spec.xy},
                                        {"xz", &spec.xz},
                                        {"yz", &spec.yz}})
        AddProp(prefix + "RIX" + axes, axes + ("-element of refractive index tensor " + description), *element, "",
                spec.GetNameSpace());
}
