// The menus and the sheets of the sections. Their symbols are in sectionsymbols.cpp.

#include "circuit/views/sectionviews.h"

#include <wx/menu.h>

#include "circuit/elements/vqcontact.h"
#include "circuit/elements/vqwire.h"
#include "circuit/frame/vqcommandids.h"
#include "circuit/passives/vqdirecoupler.h"
#include "circuit/passives/vqfirsection.h"
#include "circuit/passives/vqmzi.h"
#include "circuit/passives/vqwgcross.h"
#include "circuit/passives/vqyjunction.h"
#include "circuit/sections/vqdispwgsection.h"
#include "circuit/sections/vqmodulators.h"
#include "circuit/sheets/contactsheet.h"
#include "circuit/sheets/sectionsheets.h"
#include "circuit/views/editchecks.h"
#include "circuit/views/sheetcopies.h"
#include "editor/history/ktcommandmanager.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(uiVqSection, uiVqElement)
VQ_IMPLEMENT_VIEW(VqWGSection, uiVqSection)
VQ_IMPLEMENT_VIEW(VqDispWGSection, uiVqWGSection)
VQ_IMPLEMENT_VIEW(VqGainWGSection, uiVqWGSection)
VQ_IMPLEMENT_VIEW(VqEAModulator, uiVqGainWGSection)
VQ_IMPLEMENT_VIEW(VqSimpleModulator, uiVqWGSection)
VQ_IMPLEMENT_VIEW(VqTaperSection, uiVqWGSection)
VQ_IMPLEMENT_VIEW(VqGainTaperSection, uiVqTaperSection)
VQ_IMPLEMENT_VIEW(VqTaperEAModulator, uiVqGainTaperSection)
VQ_IMPLEMENT_VIEW(VqYJunction, uiVqSection)
VQ_IMPLEMENT_VIEW(VqDireCoupler, uiVqSection)
VQ_IMPLEMENT_VIEW(VqWGCross, uiVqSection)
VQ_IMPLEMENT_VIEW(VqFIRSection, uiVqSection)
VQ_IMPLEMENT_VIEW(VqMZI, uiVqSection)

namespace {

// Shared by the sections with one waveguide and the crossing, which is not a uiVqWGSection.
void AddSingleWaveguideItems(wxMenu& menu) {
    menu.Append(kVqIdPasteWGRef, "P&aste WG Reference");
    menu.Append(kVqIdEditWG, "&Edit WG");
    menu.Append(kVqIdRivexOptions, "R&IVEX options");
}

struct Profile {
    VqCommandId id;
    const char* label;
};
constexpr Profile kActiveLayerData{kVqIdActiveLayerData, "&Active layer data"};
constexpr Profile kModePower{kVqIdModePower, "&Mode power"};
constexpr Profile kModeData{kVqIdModeData, "&Mode data"};
constexpr Profile kContactData{kVqIdContactData, "&Contact data"};

void AddProfileMenu(wxMenu& menu, std::initializer_list<Profile> profiles) {
    // The menu it is appended to takes ownership and deletes it.
    auto* subMenu = new wxMenu;
    for (const auto& [id, label] : profiles) subMenu->Append(id, label);
    menu.Append(kVqIdZProfileMenu, "&Z-profile", subMenu);
}

/// False when they were equal.
template <class Model>
bool TakeOver(VqWGSection& section, Model& model, const Model& edited) {
    // Equal models are left before a ktChange exists, so an untouched sheet causes no change here.
    // Otherwise the ktChange is made before the model is overwritten and lives until the function
    // returns.
    if (model.EqualsTo(edited)) return false;
    const ktChange change(section);
    model = edited;
    return true;
}

}  // namespace

VqWGSection& uiVqWGSection::GetWGSection() const {
    return static_cast<VqWGSection&>(GetElement());
}

int uiVqWGSection::GetContactIndexAt(const PointT<double>& point) const {
    // The contact is looked up in the section's own coordinates, so the placement is undone first.
    const auto [u, v] = GetElement().GetPlacement().ToObj(point);
    return GetElement().GetContactIndexAt(u, v);
}

// Menus

void uiVqSection::AddContextMenuItems(wxMenu& menu) {
    AddZStepItem(menu, &static_cast<VqSection&>(GetElement()));
}

KTString uiVqWGSection::GetMenuTitle() const {
    // Contacts count from 1, so an index above 0 means that the click hit one.
    return GetContactIndexAt(msRightClickPosition) > 0 ? "Contact" : uiVqSection::GetMenuTitle();
}

void uiVqWGSection::AddContextMenuItems(wxMenu& menu) {
    // A contact of an active section offers only its own data. On a contact of a passive section
    // the Z-step entry is left out but the rest stays. Away from contacts everything is offered.
    // Derived classes change the two groups at the end through their hooks, not this order.
    const bool onContact = GetContactIndexAt(msRightClickPosition) > 0;
    if (onContact && GetElement().IsActive()) return AddProfileMenu(menu, {kContactData});
    if (!onContact) uiVqSection::AddContextMenuItems(menu);
    AddWaveguideItems(menu);
    AddResultItems(menu);
}

void uiVqWGSection::AddWaveguideItems(wxMenu& menu) {
    AddSingleWaveguideItems(menu);
}

void uiVqWGSection::AddResultItems(wxMenu& menu) {
    // The state of the cross-section and the active layer data are offered for active sections
    // alone.
    if (!GetElement().IsActive()) return AddProfileMenu(menu, {kModePower, kModeData});
    menu.Append(kVqIdXSectionState, "&View X-Section state");
    AddProfileMenu(menu, {kActiveLayerData, kModePower, kModeData});
}

void uiVqDispWGSection::AddResultItems(wxMenu& menu) {
    // This replaces the results of the base class, whether the section is active or not.
    menu.Append(kVqIdInspectFilters, "&Inspect dispersion filter");
}

void uiVqTaperSection::AddWaveguideItems(wxMenu& menu) {
    // A taper has a waveguide at each end, so these entries stand in for the single set of the
    // base class.
    menu.Append(kVqIdPasteLhsWGRef, "P&aste Lhs WG Reference");
    menu.Append(kVqIdPasteRhsWGRef, "P&aste Rhs WG Reference");
    menu.Append(kVqIdEditLhsWG, "&Edit Lhs WG");
    menu.Append(kVqIdEditRhsWG, "&Edit Rhs WG");
    menu.Append(kVqIdEditWGAtZ, "&Edit WG at ...");
}

void uiVqWGCross::AddContextMenuItems(wxMenu& menu) {
    uiVqSection::AddContextMenuItems(menu);
    AddSingleWaveguideItems(menu);
    AddProfileMenu(menu, {kModeData});
}

void uiVqFIRSection::AddContextMenuItems(wxMenu& menu) {
    // The base class is not called, so there is no Z-step entry here.
    menu.Append(kVqIdPasteSMatrix, "P&aste S Matrix");
    menu.Append(kVqIdInspectFilters, "&Inspect filters");
}

// Sheets

void uiVqWGSection::OnEditPropertiesAtPosition(const PointT<double>& point) {
    // A label lying over a contact wins: the base class then handles the point, as it does where
    // there is no contact.
    if (const int contact = GetContactIndexAt(point); contact > 0 && !FindLabelAt(point))
        OnEditContactProperties(contact);
    else
        uiVqSection::OnEditPropertiesAtPosition(point);
}

void uiVqWGSection::OnEditContactProperties(int index) {
    // The cast also gives null when GetContact finds nothing, so both cases end in the error
    // below.
    auto* contact = dynamic_cast<VqContact*>(GetElement().GetContact(index));
    if (!contact)
        return CodeError("uiVqWGSection::OnEditContactProperties - Invalid contact index", __FILE__, __LINE__);

    // The first function builds the sheet on copies, and the second turns the differences into
    // statements. Both must name the same objects, or an edit to one of them would yield no
    // statement.
    EditThroughCopies(
        [&](wxWindow* parent, const wxPoint& position, VqSheetCopies& copies) {
            // The results of these calls are dropped, as they serve to put the section and the
            // wires among the copies before the sheet opens. Copying a wire also copies the
            // elements at its ends.
            copies.Of(GetElement());
            for (VqWire* wire : contact->GetWires()) copies.Of(*wire);
            return std::make_unique<VqContactPropEditor>(parent, position, copies.Of(*contact));
        },
        [&](VqSheetCopies& copies) {
            // The contact's statements come before those of its wires. Each part is empty when its
            // object is unchanged, so a sheet without edits gives an empty script.
            KTString script = copies.GetChangeScript(*contact);
            for (VqWire* wire : contact->GetWires()) script += copies.GetChangeScript(*wire);
            return script;
        });
}

KTString uiVqWGSection::FindRefusal(const ktAppObject& copy) const {
    // The cast relies on the copy having the class of the section it was made from.
    return VqCheckContactCount(GetWGSection(), static_cast<const VqWGSection&>(copy));
}

// No statement reaches into the models of the modulators.
void uiVqWGSection::OnCopyAccepted(ktAppObject& edited) {
    auto& copy = static_cast<VqWGSection&>(edited);
    VqWGSection& section = GetWGSection();
    bool changed = false;
    // The section decides which model is compared, and the copy's is used without a test. This
    // holds because a copy has the same class and so the same kind of model.
    if (EAModelA* absorption = section.GetEAModel())
        changed = TakeOver(section, *absorption, *copy.GetEAModel());
    else if (auto* simple = dynamic_cast<VqSimpleModulator*>(&section))
        changed = TakeOver(section, simple->smmodel, static_cast<VqSimpleModulator&>(copy).smmodel);
    // The models were assigned directly, so the change has to be recorded by hand, and only when
    // something differed. Without a command manager the new model still stays.
    if (changed && GetCommandManager()) GetCommandManager()->RecordChange();
}
