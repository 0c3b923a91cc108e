#include "editor/options/kteditoroptions.h"

#include <wx/confbase.h>

#include "common/numbers/ktnumeric.h"
#include "common/text/numbertext.h"
#include "ui/charts/engine/vztypes.h"
#include "ui/drawing/colourdata.h"
#include "ui/toolkit/wxtext.h"

ktEditorOptions EditorOptions;
const int KTEVT_FIELD_SCHEME_CHANGED = ktEventIDServer::GetEventID();

namespace {

constexpr const char* kOutlineKeys[] = {"editorOptions/structureOutlineRed", "editorOptions/structureOutlineGreen",
                                        "editorOptions/structureOutlineBlue"};

/// All but the colour. `visit` gets the key, the field, and the test that a stored value must pass.
void ForEachOption(ktEditorOptions& options, auto visit) {
    const auto option = [&](const wxString& key, auto& field) {
        visit("editorOptions/" + key, field, [](auto value) { return std::isfinite(value); });
    };
    const auto scheme = [&](const wxString& key, int& field) {
        visit("editorOptions/" + key, field, [](int index) { return index >= 0 && index < kvzMapSchemeCount; });
    };
    const auto directions = [&](const wxString& group, auto& record) {
        visit(group + "/direction", record.direction, record.IsValid);
        visit(group + "/refdirection", record.refdirection, record.IsValid);
    };
    option("sectionViewShowMaterials", options.sectionViewShowMaterials);
    option("rixWhiteLevel", options.rixWhiteLevel);
    option("rixBlackLevel", options.rixBlackLevel);
    option("alphaWhiteLevel", options.alphaWhiteLevel);
    option("alphaBlackLevel", options.alphaBlackLevel);
    option("permeabilityWhiteLevel", options.permeabilityWhiteLevel);
    option("permeabilityBlackLevel", options.permeabilityBlackLevel);
    option("animationFramesPerCycle", options.animationFramesPerCycle);
    scheme("fieldSchemePositive", options.fieldSchemePositive);
    scheme("fieldSchemeNegative", options.fieldSchemeNegative);
    directions("sensorFluxOptions", options.sensorFlux);
    directions("ModeSensorPowerOptions", options.modeSensorPower);
}

template <class T>
std::optional<T> ReadNumber(const wxConfigBase& config, const wxString& key) {
    std::conditional_t<std::is_same_v<T, bool>, int, T> number{};
    return ktStringToNumber(KTString(FromWx(config.Read(key))), number) ? std::optional<T>(number) : std::nullopt;
}

double Above(double whiteLevel, double blackLevel) {
    constexpr double kNarrowestScale = 1e-6;
    return std::max(blackLevel, whiteLevel + kNarrowestScale);
}

}  // namespace

void ktLoadEditorOptions(wxConfigBase& config) {
    EditorOptions = {};
    ForEachOption(EditorOptions, [&]<class T>(const wxString& key, T& field, auto isValid) {
        if (const std::optional<T> stored = ReadNumber<T>(config, key); stored && isValid(*stored)) field = *stored;
    });

    const auto red = ReadNumber<int>(config, kOutlineKeys[0]), green = ReadNumber<int>(config, kOutlineKeys[1]),
               blue = ReadNumber<int>(config, kOutlineKeys[2]);
    if (red && green && blue) EditorOptions.structureOutline.Set(*red, *green, *blue);
}

void ktSaveEditorOptions(wxConfigBase& config) {
    // As our own texts: the toolkit would keep six digits.
    ForEachOption(EditorOptions, [&](const wxString& key, auto field, auto) {
        config.Write(key, ToWx(LosslessText(static_cast<double>(field), "%.10g")));
    });

    const wxColour& outline = EditorOptions.structureOutline;
    config.Write(kOutlineKeys[0], int{outline.Red()});
    config.Write(kOutlineKeys[1], int{outline.Green()});
    config.Write(kOutlineKeys[2], int{outline.Blue()});
}

double ktGetRixWhiteLevel() {
    return EditorOptions.rixWhiteLevel;
}

double ktGetRixBlackLevel() {
    return Above(EditorOptions.rixWhiteLevel, EditorOptions.rixBlackLevel);
}

double ktGetAlphaWhiteLevel() {
    return EditorOptions.alphaWhiteLevel;
}

double ktGetAlphaBlackLevel() {
    return Above(EditorOptions.alphaWhiteLevel, EditorOptions.alphaBlackLevel);
}

double ktGetPermeabilityWhiteLevel() {
    return EditorOptions.permeabilityWhiteLevel;
}

double ktGetPermeabilityBlackLevel() {
    return Above(EditorOptions.permeabilityWhiteLevel, EditorOptions.permeabilityBlackLevel);
}

wxPen ktMakeStructureOutlinePen() {
    return wxPen(EditorOptions.structureOutline);
}

ktEventSource& ktGetEditorOptionsEvents() {
    static ktEventSource source;
    return source;
}

ktEditorOptionsDialog::ktEditorOptionsDialog(wxWindow* parent, const wxPoint& position)
    : ktPropertyEditor(parent, "Options", position, false) {
    constexpr const int* kByPosition = nullptr;
    static const ktColourData outlineDefault(ktEditorOptions().structureOutline);
    std::vector<KTString> schemes;
    for (int n = 0; n < kvzMapSchemeCount; ++n) schemes.emplace_back(vzGetMapScheme(n).name);

    AddColourProp("StructureOutlineColour", "structure outline colour on field and structure plots",
                  EditorOptions.structureOutline, &outlineDefault);
    AddSpacer();
    AddProp("FieldSchemePositive", "colour scheme used to show positive fields on field plots",
            EditorOptions.fieldSchemePositive, schemes, kByPosition);
    AddProp("FieldSchemeNegative", "colour scheme used to show negative fields on bipolar field plots",
            EditorOptions.fieldSchemeNegative, schemes, kByPosition);
}
