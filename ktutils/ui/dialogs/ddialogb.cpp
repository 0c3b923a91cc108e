/*
 * Carries values between bound variables and the controls of one window. SetupWindow looks up and
 * prepares the bound controls, then fills them through SetData. CloseWindow with kDialogOk lets
 * CheckEntries refuse a wrong entry before GetData reads the controls back and DismissWindow takes
 * the window away. Two pieces of state link these steps: a binding's refusedBy keeps a wrong entry
 * on screen across SetData, and settingControls_ tells the program's own writes from the user's
 * typing.
 */
#include "ui/dialogs/ddialogb.h"

#include <wx/app.h>
#include <wx/checkbox.h>
#include <wx/msgdlg.h>
#include <wx/scopeguard.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

#include <deque>
#include <ranges>

#include "common/errors/kterror.h"
#include "common/objects/ktevents.h"
#include "common/text/numbertext.h"
#include "ui/dialogs/controls.h"
#include "ui/dialogs/ddparm.h"
#include "ui/toolkit/theme.h"
#include "ui/toolkit/wxtext.h"

namespace {

struct StandardButton {
    const char* name;
    int id;
    DDialogResult result;
};

constexpr StandardButton kStandardButtons[] = {{"IDOK", wxID_OK, kDialogOk},
                                               {"IDCANCEL", wxID_CANCEL, kDialogCancel},
                                               {"IDYES", wxID_YES, kDialogYes},
                                               {"IDNO", wxID_NO, kDialogNo}};

wxWindow& RequireChild(wxWindow* parent, const DControlRef& control) {
    if (wxWindow* found = FindChild(parent, control)) return *found;
    DDFatal("Window " + (control.name.empty() ? "with ID " + std::to_string(control.id) : control.name) + " not found");
}

bool IsReadOnlyField(const wxWindow& control) {
    const auto* field = dynamic_cast<const wxTextCtrl*>(&control);
    return field && !field->IsEditable();
}

/// The user cannot be asked to mend what is hidden or disabled.
bool IsWithinReach(const wxWindow* control, const wxWindow* owner) {
    // Asks each window for its own enabled state, because IsEnabled would also count a disabled
    // owner. The owner itself is not tested and has to be an ancestor of the control.
    for (; control != owner; control = control->GetParent())
        if (!CanBeShown(*control) || !control->IsThisEnabled()) return false;
    return true;
}

/// Puts the label that stands before the field in front of the text.
wxString WithFieldName(const wxWindow& field, const std::string& text) {
    // The label is the sibling just before the field in the layout. "&Width: " loses its mnemonic,
    // trailing blank and colon, so the message becomes "Width: " and the text.
    const auto* label = dynamic_cast<const wxStaticText*>(field.GetPrevSibling());
    wxString name = label ? label->GetLabelText().Trim() : wxString();
    name.EndsWith(":", &name);
    return name.empty() ? ToWx(text) : name + ": " + ToWx(text);
}

}  // namespace

wxWindow* FindChild(wxWindow* parent, const DControlRef& control) {
    // The id counts only when the name is empty, so an empty name with id 0 denotes no control.
    if (!parent || (control.name.empty() && control.id == 0)) return nullptr;

    const wxString name = ToWx(control.name);
    // The queue makes the search breadth-first: children of the window come before those of a box
    // inside it.
    for (std::deque containers{parent}; !containers.empty(); containers.pop_front()) {
        for (wxWindow* child : containers.front()->GetChildren()) {
            if (child->IsTopLevel()) continue;
            if (name.empty() ? child->GetId() == control.id : child->GetName() == name) return child;
            // A nested panel can itself be found, but its controls belong to its own bindings and
            // may repeat names used here.
            if (!dynamic_cast<DDialogB*>(child)) containers.push_back(child);
        }
    }
    return nullptr;
}

// Defined here, where DDparm is a complete type, as the unique_ptrs in bindings_ need for
// deletion.
DDialogB::DDialogB() = default;
DDialogB::~DDialogB() = default;

void DDialogB::AddDDparm(std::unique_ptr<DDparm> binding) {
    bindings_.push_back(std::move(binding));
}

void DDialogB::DConnect(Callback callback, const char* name, void* data) {
    callbacks_.push_back({name, std::move(callback), data});
}

void DDialogB::ForEachBinding(const std::function<void(DDparm&, wxWindow&)>& visit) const {
    // The binding added first is visited last, so where two bindings write to the same control,
    // the older one has the last word.
    for (const auto& binding : bindings_ | std::views::reverse)
        if (wxWindow* control = FindChild(binding->control)) visit(*binding, *control);
}

void DDialogB::SetupWindow() {
    dirty_ = false;
    closeCode_ = kDialogCancel;
    // A callback whose control is missing stops the setup before any binding is touched.
    for (const NamedCallback& callback : callbacks_) RequireChild(window_, callback.name);
    for (const auto& binding : bindings_ | std::views::reverse) {
        wxWindow& control = RequireChild(window_, binding->control);
        // Forgets a wrong entry from an earlier run; otherwise SetData would skip the field and
        // leave the old text standing.
        Mark(*binding, control, false);
        binding->Setup(control);
        if (const wxColour colour = FieldColour(*binding, control); colour.IsOk()) control.SetBackgroundColour(colour);
    }
    SetData();
}

void DDialogB::SetData() {
    // Puts back the former value, not simply false, so a nested call does not end the outer one's
    // protection.
    wxON_BLOCK_EXIT_SET(settingControls_, settingControls_);
    settingControls_ = true;
    ForEachBinding([this](DDparm& binding, wxWindow& control) {
        // If the variable shows "5" and the user typed "abc", refusedBy is "5" and "abc" stays.
        // Once the variable shows "7", the texts differ and the field is overwritten and unmarked.
        if (binding.refusedBy == binding.Text()) return;
        binding.Set(control);
        Mark(binding, control, false);
    });
    if (window_ && window_->GetSizer()) window_->Layout();
}

void DDialogB::GetData() {
    int changes = 0;
    ForEachBinding([&](DDparm& binding, wxWindow& control) {
        const std::string fault = binding.FindFault(control);
        Mark(binding, control, !fault.empty());
        // A wrong entry counts as a change although Get is not called for it, so the window
        // becomes dirty while the variable keeps its value.
        if (!fault.empty() || binding.Get(control)) ++changes;
        if (!fault.empty() && binding.TakesExpression() && !error && IsWithinReach(&control, window_))
            error.set("%s", FromWx(WithFieldName(control, fault)).c_str());
    });

    // Only now: a listener may call SetData, which would wipe the controls that have not been read yet.
    for (; changes > 0; --changes) setDirty(true);
}

void DDialogB::CleanupWindow() {
    // With any other code the controls are not read, so the variables keep what they held.
    if (closeCode_ == kDialogOk) GetData();
}

void DDialogB::CloseWindow(int code) {
    if (code == kDialogOk && !CheckEntries()) return;
    // Has to be set before CleanupWindow, which decides by it whether to read the controls.
    closeCode_ = code;
    CleanupWindow();
    DismissWindow();
}

void DDialogB::DismissWindow() {
    // Not at once: this is usually called while one of the window's controls sends an event.
    window_->Hide();
    wxTheApp->ScheduleForDestruction(window_);
}

DDparm* DDialogB::FindWrongEntry() const {
    // Goes in the order of binding, unlike the transfers, so the user is led to the earliest bound
    // wrong field first.
    for (const auto& binding : bindings_) {
        const wxWindow* control = FindChild(binding->control);
        if (control && IsWithinReach(control, window_) && !binding->FindFault(*control).empty()) return binding.get();
    }
    return nullptr;
}

bool DDialogB::CheckEntries() {
    DDparm* binding = FindWrongEntry();
    if (!binding) return true;

    wxWindow& control = *FindChild(binding->control);
    Mark(*binding, control, true);
    return RefuseEntry(control, WithFieldName(control, binding->FindFault(control)));
}

wxColour DDialogB::FieldColour(const DDparm& binding, const wxWindow& control) const {
    // Grey takes precedence: a read-only field that holds an expression does not get the
    // expression colour.
    if (greyReadOnly_ && IsReadOnlyField(control)) return ktReadOnlyFieldColour();
    if (binding.TakesExpression() && dynamic_cast<const wxTextEntry*>(&control)) return ktExpressionFieldColour();
    return {};
}

void DDialogB::Mark(DDparm& binding, wxWindow& control, bool wrong) const {
    // An entry that is already marked keeps the text recorded at its first refusal, even if the
    // variable has changed since; SetData relies on that difference.
    if (binding.refusedBy.has_value() == wrong) return;
    binding.refusedBy = wrong ? std::optional(binding.Text()) : std::nullopt;
    // An invalid colour from FieldColour resets the control to its default background.
    control.SetBackgroundColour(wrong ? ktWrongEntryColour() : FieldColour(binding, control));
}

void DDialogB::UnmarkEntry(wxWindow& control) {
    // Compares windows rather than names, since one binding may use the name and another the id of
    // the same control.
    for (const auto& binding : bindings_)
        if (binding->refusedBy && FindChild(binding->control) == &control) Mark(*binding, control, false);
}

void DDialogB::DDCommand(wxWindow& control, wxCommandEvent& event) {
    const std::string name = FromWx(control.GetName());
    // Standard buttons are tested first, so a callback connected to "IDOK" is not reached from
    // here.
    for (const StandardButton& button : kStandardButtons)
        if (name == button.name || control.GetId() == button.id) return CloseWindow(button.result);

    // Connecting a second callback to the same name overrides the first, which stays in the list
    // but is no longer found.
    const auto newestFirst = callbacks_ | std::views::reverse;
    const auto found = std::ranges::find(newestFirst, name, &NamedCallback::name);
    if (found == newestFirst.end()) return event.Skip();
    const NamedCallback called = *found;  // it may bind further ones
    called.callback(name.c_str(), this, called.data);
}

wxWindow* DDialogB::FindChild(const DControlRef& control) const {
    return ::FindChild(window_, control);
}

bool DDialogB::GetDlgItemText(const DControlRef& control, wxString& text) const {
    const auto* entry = dynamic_cast<const wxTextEntry*>(FindChild(control));
    if (entry) text = entry->GetValue();
    return entry != nullptr;
}

bool DDialogB::SetDlgItemText(const DControlRef& control, const char* text) {
    wxON_BLOCK_EXIT_SET(settingControls_, settingControls_);
    settingControls_ = true;
    wxWindow* found = FindChild(control);
    // Greys the field again here because it may have become read-only after SetupWindow chose its
    // colour.
    if (found && greyReadOnly_ && IsReadOnlyField(*found)) found->SetBackgroundColour(ktReadOnlyFieldColour());
    return found && SetControlText(*found, TextView(text));
}

int DDialogB::GetDlgItemInt(const DControlRef& control) const {
    wxWindow* found = FindChild(control);
    return found ? atoI(FromWx(DDTrapClass<wxTextCtrl>(*found).GetValue())) : 0;
}

void DDialogB::SetDlgItemInt(const DControlRef& control, int value) {
    SetDlgItemText(control, std::to_string(value).c_str());
}

bool DDialogB::IsDlgButtonChecked(const DControlRef& control) const {
    wxWindow* found = FindChild(control);
    return found && DDTrapClass<wxCheckBox>(*found).GetValue();
}

bool DDialogB::CheckDlgButton(const DControlRef& control, int check) {
    wxWindow* found = FindChild(control);
    if (found) DDTrapClass<wxCheckBox>(*found).SetValue(check != 0);
    return found != nullptr;
}

int DDialogB::GetRadioButtonSel(const DControlRef& control) const {
    const wxWindow* found = FindChild(control);
    return found ? GetSelectedItem(*found) : wxNOT_FOUND;
}

bool DDialogB::CheckRadioButton(const DControlRef& control, int item) {
    wxWindow* found = FindChild(control);
    return found && SelectItem(*found, item);
}

void DDialogB::setDirty(bool dirty) {
    dirty_ = dirty;
    // Clearing the flag raises no event.
    if (dirty) RaisePropChanged(eventSource_.get());
}

void DDialogB::setEventSource(ktEventSource* source) {
    eventSource_.reset(source);
}
