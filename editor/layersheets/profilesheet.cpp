#include "editor/layersheets/profilesheet.h"

#include "editor/layers/ktmasklayer.h"

ktMaskLayerProfilePropEditor::ktMaskLayerProfilePropEditor(wxWindow* parent, const wxPoint& position,
                                                           ktMaskLayer& layer)
    : ktPropertyEditor(parent, "Mask Layer Profile Properties", position) {
    constexpr int kValueWidth = 200;
    constexpr int kProfiles[] = {ktMaskLayer::kParallel, ktMaskLayer::kTapered, ktMaskLayer::kRounded,
                                 ktMaskLayer::kGeneric};
    const auto addAngle = [&](const char* name, const char* help, ktParameter<double>& angle) {
        return AddProp(name, help, angle, "degrees", layer.GetNameSpace());
    };
    SetValueColumnWidth(kValueWidth);

    Row* profile = AddProp("Profile", "parallel, tapered, rounded or generic profile in 3D calculations", layer.profile,
                           "Parallel;Tapered;Rounded;Generic", kProfiles);
    Row* taper =
        addAngle("ProfileTaperAngle",
                 "angle of taper in 3D calculations in degrees from vertical (ignored if Profile is not Tapered)",
                 layer.taperAngle);
    Row* radius =
        AddProp("ProfileRoundRadius", "radius of rounding in 3D calculations (ignored if Profile is not Rounded)",
                layer.roundRadius, ktMicronsString, layer.GetNameSpace());
    Row* function = AddProp("ProfileGenericFunction",
                            "horizontal displacement of walls as a function of depth for etch operations or height for "
                            "grow operations in 3D calculations (ignored if Profile is not Generic)",
                            layer.genericFunction, "");
    Row* anisotropic = AddProp("ProfileAnisotropic",
                               "true for anisotropic profile or false for isotropic profile in 3D calculations "
                               "(ignored if Profile is Parallel)",
                               layer.anisotropic);
    Row* direction = addAngle("ProfileAnisotropicDirection",
                              "direction of application of tapered or generic profile in 3D calculations in degrees "
                              "anti-clockwise from z-axis (ignored if Profile is Parallel or ProfileAnisotropic is "
                              "false)",
                              layer.anisotropicDirection);
    addAngle("ProfileTiltAngle", "angle of tilt in 3D calculations in degrees from vertical", layer.tiltAngle);
    addAngle("ProfileTiltDirection", "direction of tilt in 3D calculations in degrees anti-clockwise from z-axis",
             layer.tiltDirection);

    const auto is = [profile](ktMaskLayer::Profile kind) { return ktGetChoice(profile) + 1 == kind; };
    rules_.EditableWhen({taper}, [=] { return is(ktMaskLayer::kTapered); });
    rules_.EditableWhen({radius}, [=] { return is(ktMaskLayer::kRounded); });
    rules_.EditableWhen({function}, [=] { return is(ktMaskLayer::kGeneric); });
    rules_.EditableWhen({anisotropic}, [=] { return !is(ktMaskLayer::kParallel); });
    rules_.EditableWhen({direction}, [=] { return !is(ktMaskLayer::kParallel) && ktIsTicked(anisotropic); });
}

bool ktMaskLayerProfilePopUpEditor::Execute(bool readOnly) {
    return ktMaskLayerProfilePropEditor(getParent(), GetEditorPosn(), GetLayer()).Execute(readOnly);
}

wxString ktMaskLayerProfilePopUpEditor::GetValueString() {
    const ktMaskLayer& layer = GetLayer();
    wxString features;
    for (const auto& [has, name] : {std::pair(layer.profile == ktMaskLayer::kTapered, "Tapered"),
                                    {layer.profile == ktMaskLayer::kRounded, "Rounded"},
                                    {layer.profile == ktMaskLayer::kGeneric, "Generic"},
                                    {layer.anisotropic, "Anisotropic"},
                                    {layer.tiltAngle.GetValue() != 0, "Tilted"}})
        if (has) features << (features.empty() ? "" : ", ") << name;
    return features.empty() ? "Vertical" : features;
}
