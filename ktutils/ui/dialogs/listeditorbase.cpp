/*
 * Drives an editor for a list of records, of which one at a time is copied into a selection that
 * the owner's controls and the type panels show. A list command first stores the edits, then
 * changes the records through the On... methods, and finally refreshes the list, the visible
 * panels and the owner's controls. current_ ties these steps together: it counts records from 1,
 * while the rows of the list control count from 0.
 */
#include "ui/dialogs/listeditorbase.h"

#include <wx/choice.h>
#include <wx/listbox.h>
#include <wx/radiobox.h>
#include <wx/sizer.h>
#include <wx/stattext.h>

#include <algorithm>

#include "common/errors/kterror.h"
#include "ui/dialogs/controls.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/wxtext.h"

namespace {

constexpr char kNewTypeChoice[] = "IDC_NEWTYPE";
constexpr char kTypeText[] = "IDC_TYPESTRING";

/// Puts an empty sizer where the placeholder is. It keeps its room while all that it will hold is hidden.
wxSizer* ReplaceWithStack(wxWindow& placeholder) {
    auto* stack = new wxBoxSizer(wxVERTICAL);
    wxSizerItem* item = placeholder.GetContainingSizer()->GetItem(&placeholder);
    // The stack takes over the placeholder's own sizer item, and with it the place, proportion and
    // border.
    item->AssignSizer(stack);
    item->SetFlag(item->GetFlag() | wxRESERVE_SPACE_EVEN_IF_HIDDEN);
    return stack;
}

}  // namespace

ListEditorBase::ListEditorBase(DWindowB& owner, int flags)
    : owner_(owner), flags_(flags), list_(owner.FindChild("IDC_DATALIST")) {
    // The control is looked up at construction, so the owner's layout must have been created by
    // then.
    if (!list_) DDFatal("fatal error in ListEditorPanel. IDC_DATALIST Resource not found.");
    if (!dynamic_cast<wxListBox*>(list_) && !dynamic_cast<wxRadioBox*>(list_) && !dynamic_cast<wxChoice*>(list_))
        DDFatal("fatal error in ListEditorPanel. IDC_DATALIST is of incompatible type.");
}

void ListEditorBase::OnGetSelectionType(KTString&) {
    // An editor with connected type names has to override this; without types the name stays
    // empty.
    if (!typeNames_.empty()) DDFatal("ListEditorBase fatal error 101");
}

void ListEditorBase::OnGetSelectionString(KTString& text) {
    KTString type;
    OnGetSelectionType(type);
    // Record 3 of type "Box" reads "3 - item = Box", and without a type "3 - item".
    text = type.Empty() ? ktFormat("%d - item", current_) : ktFormat("%d - item = %s", current_, type.Chars());
}

void ListEditorBase::DConnectType(DPanel* panel, const char* placeholder, const char* type) {
    typeInfos_.push_back({type, panel, panel, placeholder});
}

void ListEditorBase::DConnectType(wxControl* control, const char* type) {
    typeInfos_.push_back({type, control, nullptr, {}});
}

void ListEditorBase::SetupTypes() {
    clipboardFull_ = false;
    newType_ = 0;
    currentType_ = "";
    if (typeInfos_.empty()) return;

    // Keeps each name once, in the order of connection, because newType_ is an index into this
    // list. The test also keeps a repeated setup from adding the names again.
    for (const TypeInfo& info : typeInfos_)
        if (!info.type.Empty() && std::ranges::count(typeNames_, info.type.Str()) == 0)
            typeNames_.push_back(info.type.Str());

    for (const TypeInfo& info : typeInfos_) {
        info.window->Hide();
        if (!info.panel) continue;
        info.panel->SetupWindow();
        if (error) return;
        PlacePanel(*info.panel, owner_.FindChild(info.placeholder.Str()));
    }

    // The labels are passed by value, so the names must be complete by now. The flag prevents a
    // second binding when the setup runs again.
    if (owner_.FindChild(kNewTypeChoice) && !std::exchange(newTypeIsBound_, true))
        owner_.DConnect(newType_, kNewTypeChoice, typeNames_);
    if (wxWindow* text = owner_.FindChild(kTypeText); text && !dynamic_cast<wxStaticText*>(text))
        CodeError("ListEditor error 100", __FILE__, __LINE__);
}

void ListEditorBase::PlacePanel(DPanel& panel, wxWindow* placeholder) {
    // A panel that already sits in a sizer was placed by an earlier setup.
    if (panel.GetContainingSizer()) return;
    panel.Fit();
    if (!placeholder) return panel.Move(0, 0);

    placeholder->Hide();
    // A sizer can only manage children of its own window, so the panel moves to the placeholder's
    // parent.
    panel.Reparent(placeholder->GetParent());
    panel.MoveAfterInTabOrder(placeholder);
    // Panels with the same placeholder share one stack; the reference stores a new one in the map.
    wxSizer*& stack = panelStacks_[placeholder];
    if (!stack && placeholder->GetContainingSizer()) stack = ReplaceWithStack(*placeholder);
    if (!stack) return panel.Move(placeholder->GetPosition());

    // Room for the largest panel, so that nothing jumps when another record is chosen.
    wxSize room = stack->GetMinSize();
    // Grows each dimension separately: room of 200 by 100 and a panel of 150 by 180 give 200 by
    // 180.
    room.IncTo(panel.GetBestSize());
    stack->SetMinSize(room);
    stack->Add(&panel, wxSizerFlags().Expand());
}

void ListEditorBase::ShowCurrentType() {
    if (auto* text = dynamic_cast<wxStaticText*>(owner_.FindChild(kTypeText))) SetControlText(*text, currentType_);

    // One window may serve several types.
    const auto isShown = [this](const wxWindow* window) {
        return std::ranges::any_of(typeInfos_,
                                   [&](const TypeInfo& info) { return info.window == window && IsInUse(info); });
    };
    for (const TypeInfo& info : typeInfos_) {
        // Testing each entry by itself would let a later one, for a type not in use, hide a shared
        // window again.
        info.window->Show(isShown(info.window));
        if (info.panel && IsInUse(info)) info.panel->SetData();
    }
    if (!typeInfos_.empty()) ktGrowToFit(*list_);
}

void ListEditorBase::SetListSelection(unsigned index) {
    current_ = static_cast<int>(index);
    UpdateListSelection();
}

void ListEditorBase::UpdateListSelection() {
    KTString type = "";
    // The record is copied first because its type is read from the selection. An error leaves
    // before the display is changed.
    if (HasCurrent()) {
        OnCopyListEltToSelection(current_);
        OnGetSelectionType(type);
        if (error) return;
    }
    // Record 3 is row 2; with current_ at 0 the row is -1, which is no selection.
    if (GetSelectedItem(*list_) != current_ - 1) SelectItem(*list_, current_ - 1);
    currentType_ = type;
    ShowCurrentType();
    // The qualified call bypasses an override in the owner's class.
    owner_.DWindowB::SetData();
}

wxString ListEditorBase::LineOfSelection() {
    KTString line;
    OnGetSelectionString(line);
    return ToWx(line);
}

void ListEditorBase::RefillListBox() {
    auto* box = dynamic_cast<wxListBox*>(list_);
    if (!box) return;

    wxArrayString lines;
    const int edited = current_;
    const int count = OnGetNumElts();
    // Uses the selection and current_ as scratch space, so edits have to be stored before the box
    // is refilled.
    for (current_ = 1; current_ <= count; ++current_) {
        OnCopyListEltToSelection(current_);
        lines.Add(LineOfSelection());
    }
    current_ = edited;
    // The blank row stands for a place after the last record: with 3 records, choosing it makes
    // current_ 4, where an insertion appends.
    if (!IsFixed()) lines.Add(wxString());

    // An unchanged list is not set again, as that would drop the highlighted row.
    if (lines != box->GetStrings()) box->Set(lines);

    // Whatever fails next, the selection must not stay a copy of the last record.
    if (HasCurrent()) OnCopyListEltToSelection(current_);
    UpdateListSelection();
}

void ListEditorBase::ShowChangedList() {
    if (dynamic_cast<wxListBox*>(list_))
        RefillListBox();
    else
        UpdateListSelection();
}

void ListEditorBase::CopySelectionToListElt() {
    if (!HasCurrent()) return;
    // The panels are read first, so that the record is stored from an up-to-date selection.
    for (const TypeInfo& info : typeInfos_)
        if (info.panel && IsInUse(info)) info.panel->GetData();
    OnCopySelectionToListElt(current_);

    auto* box = dynamic_cast<wxListBox*>(list_);
    if (box && !error && current_ <= static_cast<int>(box->GetCount())) box->SetString(current_ - 1, LineOfSelection());
}

bool ListEditorBase::CheckTypePanels() {
    // Stops at the first panel that refuses, so the user gets one message at a time.
    return std::ranges::all_of(typeInfos_, [this](const TypeInfo& info) {
        return !info.panel || !IsInUse(info) || info.panel->CheckEntries();
    });
}

bool ListEditorBase::HandleListCommand(const wxString& name, const wxCommandEvent& event) {
    if (name == "IDC_DATALIST") {
        Choose(event.GetInt() + 1);
    } else if (name == "IDC_NEW") {
        New();
    } else if (name == "IDC_DELETE") {
        Delete();
    } else if (name == "IDC_CUT") {
        // Deletes only after the copy has succeeded, so a failed copy does not cost the record.
        if (!IsFixed() && Copy()) Delete();
    } else if (name == "IDC_COPY") {
        Copy();
    } else if (name == "IDC_PASTE") {
        if (clipboardFull_) Insert([this](int index) { OnPasteElt(index); });
    } else {
        return false;
    }
    error.display();
    return true;
}

bool ListEditorBase::StoreEdits() {
    // Checks before reading, so a wrong entry holds up the command with no variable changed.
    if (!owner_.CheckEntries()) return false;
    owner_.GetData();
    return !error;
}

void ListEditorBase::Choose(int index) {
    if (OnGetNumElts() == 0) return;
    if (StoreEdits())
        SetListSelection(index);
    else
        SelectItem(*list_, current_ - 1);
}

void ListEditorBase::Insert(const std::function<void(int index)>& insertRecord) {
    if (!StoreEdits()) return;
    // Without a current record the new one goes to the end: position 4 in a list of 3.
    if (!HasCurrent()) current_ = OnGetNumElts() + 1;
    insertRecord(current_);
    error.display();
    ShowChangedList();
}

void ListEditorBase::New() {
    if (IsFixed()) return;
    Insert([this](int index) {
        // An index outside the names, such as -1 for no choice, gives an empty type.
        const bool hasType = newType_ >= 0 && newType_ < static_cast<int>(typeNames_.size());
        OnInsertNewElt(index, hasType ? typeNames_[newType_] : std::string());
    });
}

bool ListEditorBase::Copy() {
    // Stores first, so that the copy contains what has just been typed.
    if (!StoreEdits() || !HasCurrent()) return false;
    OnCopyEltToClipboard(current_);
    if (error) return false;
    clipboardFull_ = true;
    return true;
}

void ListEditorBase::Delete() {
    if (IsFixed() || !HasCurrent()) return;
    {
        // Keeps what was typed beside the record. A wrong entry is no reason to keep the record.
        const ErrorSetAside pendingError;
        owner_.DWindowB::GetData();
        error.reset();
    }
    // If the deletion is refused or fails, the list and current_ stay as they are.
    if (!OnDeleteElt(current_) || error) return;
    // A wrong entry goes with its record.
    for (const TypeInfo& info : typeInfos_)
        if (info.panel && IsInUse(info)) info.panel->SetupWindow();
    // Deleting the last of 3 records selects record 2; deleting the only one gives 0.
    current_ = std::min(current_, OnGetNumElts());
    ShowChangedList();
}

void ListEditorDlg::OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) {
    // Stores the edits before the button is passed on, so an error in storing them keeps the
    // dialog open.
    if (name == "IDOK" || control.GetId() == wxID_OK) {
        if (!CheckEntries()) return;
        GetData();
        if (error.display()) return;
    }
    ListEditorWindow::OnCommand(control, name, event);
}
