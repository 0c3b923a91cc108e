/*
 * Builds the sheet of an electrical source, with its own boundary rows in place of those of the
 * base class. Type and layer of both boundaries are edited in boundaries_, not in the specs:
 * AddRows loads them from the specs, and ApplyRows writes them back. ApplyRows therefore relies on
 * AddRows having run before. The signal rows are bound directly to the source, and the chosen type
 * of signal decides which of them can be edited.
 */
#include "structure/instrumentsheets/ktelectricalsourcesheet.h"

#include "editor/document/ktdevice.h"
#include "editor/layers/ktmateriallayers.h"
#include "editor/layersheets/heightrows.h"
#include "structure/instruments/ktelectricalsource.h"
#include "structure/instrumentsheets/codedchoices.h"

namespace {

// Label and type are matched by position, so this list and kBoundaryTypes must change together.
constexpr const char* kBoundaryLabels = "Top of device;Bottom of device;Top of layer;Bottom of layer";
constexpr int kBoundaryTypes[] = {ktYSpec::kTopOfDevice, ktYSpec::kBottomOfDevice, ktYSpec::kTopOfLayer,
                                  ktYSpec::kBottomOfLayer};

// Tests a range, so it depends on the numeric order of the enumerators: a type that lies between
// these two counts as using a layer as well.
bool UsesLayer(int type) {
    return type >= ktYSpec::kTopOfLayer && type <= ktYSpec::kBottomOfLayer;
}

}  // namespace

// The upper boundary comes first, and AddRows relies on that. Type and layer stay 0 until the rows
// are added.
ktElectricalSourcePropEditor::ktElectricalSourcePropEditor(wxWindow* parent, const wxPoint& position,
                                                           ktElectricalSource& source)
    : ktInstrumentPropEditor(parent, position, source),
      boundaries_{{{&source.GetUpperSpec()}, {&source.GetLowerSpec()}}} {}

void ktElectricalSourcePropEditor::ApplyRows() {
    // The base class goes first, so that the types and layers set below have the last word.
    ktInstrumentPropEditor::ApplyRows();
    for (const auto& [spec, type, layer] : boundaries_) {
        spec->SetSpecType(type);
        // For the other types the layer is just a filler from AddBoundaryRows and must not reach
        // the spec.
        if (UsesLayer(type)) spec->SetLayer(layer);
    }
}

void ktElectricalSourcePropEditor::AddRows() {
    // No angle row is offered. The AddRows of the base class is not called, as it would add the
    // usual boundary rows too.
    AddFootprintRows(false);
    AddSubheader("Top Boundary");
    AddBoundaryRows(boundaries_[0], "YMax");
    AddSubheader("Bottom Boundary");
    AddBoundaryRows(boundaries_[1], "YMin");
    AddSignalRows();
}

// The boundary must be an element of boundaries_, because the rows and the rule keep referring to
// it after this call.
void ktElectricalSourcePropEditor::AddBoundaryRows(Boundary& boundary, const KTString& name) {
    const ktPhysicalLayerList& stack = *boundary.spec->GetDevice()->GetPhysicalLayerList();
    std::vector<KTString> labels;
    std::vector<int> layers;
    // Lists the highest layer number first, with layers translating a label back to its number: of
    // three layers, the first label stands for 3.
    for (int i = stack.GetNumLayers(); i >= 1; --i) {
        labels.push_back(stack.GetLayer(i)->GetDescription());
        layers.push_back(i);
    }
    boundary.type = boundary.spec->GetSpecType();
    // A type that uses no layer gets the highest number, so that the layer row still starts on an
    // existing entry.
    boundary.layer = UsesLayer(boundary.type) ? boundary.spec->GetLayerIndex() : stack.GetNumLayers();

    const ktHeightRows::Form texts = ktHeightRows::OfYPosition(name, boundary.spec->GetDescription());
    const Row* type = AddProp(texts.type.name, texts.type.help, boundary.type, kBoundaryLabels, kBoundaryTypes);
    Row* layer = AddProp(texts.layer.name, texts.layer.help, boundary.layer, labels, layers.data());
    rules_.EditableWhen({layer}, [type, &boundary] {
        const int choice = ktGetChoice(type);  // behind the labels for a type that a script has set
        // Choice 2 is the top of a layer and makes the layer editable. Choice 4 lies behind the
        // four labels, so the stored type decides.
        return UsesLayer(choice < std::ssize(kBoundaryTypes) ? kBoundaryTypes[choice] : boundary.type);
    });
}

void ktElectricalSourcePropEditor::AddSignalRows() {
    using Source = ktElectricalSource;
    auto& source = GetEdited<Source>();
    const auto add = [this](const char* name, const KTString& what, ktParameter<double>& parameter, const char* units) {
        return AddParameter(name, what + " of the time evolving signal", parameter, units);
    };
    AddSubheader("Time Domain");
    const Row* signal = AddChoice("TimeEvolvingSignal", "type of the time evolving signal", source.signalSpec,
                                  "Constant;Modulated Ramp;Generic Function");
    Row* start = add("StartBias", "start bias", source.startBias, "mA");
    // Braces are evaluated from left to right, which puts the rows on the sheet in the order
    // written.
    const ktRowRules::Rows ramp = {add("EndBias", "end bias", source.endBias, "mA"),
                                   add("ModulationAmplitude", "modulation amplitude", source.modulationAmplitude, "mA"),
                                   add("ModulationPeriod", "modulation period", source.modulationPeriod, "fs"),
                                   add("DurationPeriod", "duration period", source.durationPeriod, "fs")};
    Row* function =
        AddProp("GenericFunction", "generic time evolving function of t (fs)", source.genericFunction, "mA");

    // The comparison takes in two labels, Constant with code 1 and Modulated Ramp with code 2, as
    // both need a start bias.
    rules_.EditableWhen({start}, [signal] { return ktGetChosenCode(signal) <= Source::kModulatedRamp; });
    rules_.EditableWhen(ramp, [signal] { return ktGetChosenCode(signal) == Source::kModulatedRamp; });
    rules_.EditableWhen({function}, [signal] { return ktGetChosenCode(signal) == Source::kGenericFunction; });
}
