/*
 * Builds property sheets whose rows edit an object directly. The constructors add the rows of the
 * object itself; Execute then collects adders from the views of its children and lets them add
 * theirs before the sheet is shown. The same adders are kept in adders_, because ApplyRows needs
 * them again for values that the rows do not write themselves.
 */
#include "editor/sheets/ktobjectsheets.h"

#include "common/text/ascii.h"
#include "editor/placed/ktappplacedobject.h"
#include "editor/views/uiappobject.h"
#include "editor/views/uiobjectfactory.h"
#include "ui/toolkit/wxtext.h"

namespace {

// Children count from 1. One without a view, or whose view offers no adder, is passed over, and
// the order of the children becomes the order of their rows.
std::vector<std::unique_ptr<ktPropertyAdder>> GetAddersOfChildren(ktAppObject& object) {
    std::vector<std::unique_ptr<ktPropertyAdder>> adders;
    for (int i = 1; i <= object.GetNumChildren(); ++i) {
        ktAppObject& child = *object.GetChild(i);
        const auto view = uiObjectFactory::Get().CreateView(child, nullptr);
        if (auto adder = view ? view->CreatePropertyAdder(child) : nullptr) adders.push_back(std::move(adder));
    }
    return adders;
}

}  // namespace

// Capitalize would also take the capitals out of "E-A" and "Mach-Zehnder".
wxString ktGetSheetTitle(const ktAppObject& object) {
    std::string title = object.GetTypeName();
    // Testing i == 0 first keeps title[i - 1] inside the string. Letters are only ever raised:
    // "power splitter" becomes "Power Splitter".
    for (std::size_t i = 0; i < title.size(); ++i)
        if (i == 0 || title[i - 1] == ' ' || title[i - 1] == '-') title[i] = ToAsciiUpper(title[i]);
    return ToWx(title + " Properties");
}

ktAppObjectPropEditor::ktAppObjectPropEditor(wxWindow* parent, const wxPoint& position, ktAppObject& object)
    : ktPropertyEditor(parent, ktGetSheetTitle(object), position), object_(object) {}

bool ktAppObjectPropEditor::Execute(bool readOnly) {
    adders_ = GetAddersOfChildren(object_);
    // Adding them here and not in the constructor puts these rows below those of the derived
    // sheets, whose constructors have finished by now.
    for (const auto& adder : adders_) adder->AddProperties(*this);
    return ktPropertyEditor::Execute(readOnly);
}

void ktAppObjectPropEditor::ApplyRows() {
    for (const auto& adder : adders_) adder->ApplyProperties();
}

ktNameSpace* ktAppObjectPropEditor::GetObjectNameSpace() const {
    return object_.GetNameSpace();
}

KTString ktAppObjectPropEditor::OfThis(const char* text) const {
    return ktFormat("%s of the %s", text, object_.GetTypeName());
}

ktAppPlacedObjectPropEditor::ktAppPlacedObjectPropEditor(wxWindow* parent, const wxPoint& position,
                                                         ktAppPlacedObject& object)
    : ktAppObjectPropEditor(parent, position, object) {
    // A reference, since the rows must write into the object's own placement and not into a local
    // copy.
    KTPlacement& placement = object.placement_;
    AddSubheader("Position");
    AddParameter("PositionZ", OfThis("z-position"), placement.z, ktMicronsString);
    AddParameter("PositionX", OfThis("x-position"), placement.x, ktMicronsString);
    if (object.Is3D()) AddParameter("PositionY", OfThis("y-position"), placement.y, ktMicronsString);
    AddParameter("Angle", OfThis("angle") + " in the zx-plane", placement.angle, "degrees");

    const int numAxes = object.GetNumArrayAxes();
    for (int axis = 1; axis <= numAxes; ++axis) {
        // Axes are numbered from 1 for the user but stored from 0. Binding by reference lets the
        // rows reach the stored count and spacing.
        auto& [count, spacing] = object.axes_.at(axis - 1);
        // A single axis needs no number in its heading, yet its rows are still called
        // "Axis1NumObjects" and "Axis1Spacing".
        AddSubheader(numAxes == 1 ? wxString("Array Axis") : wxString::Format("Array Axis %d", axis));
        AddParameter(ktFormat("Axis%dNumObjects", axis), ktFormat("number of objects along array axis %d", axis),
                     count);
        AddParameter(ktFormat("Axis%dSpacing", axis),
                     ktFormat("spacing of objects along array axis %d or zero to snap to dimensions of object", axis),
                     spacing, ktMicronsString);
    }
}
