/*
 * Lets the user walk through the project tree in a dialog and turns the folder shown plus the name
 * in the text field into a path. Fill is the one place where the folder changes: it sets
 * lookUnder_, then rebuilds the list, the choice of levels and the name from it. Entering a line
 * goes down through Fill, while the up line and the choice of levels go through ClimbTo, which
 * keeps to the limit topLevel_.
 */
#include "ui/nodes/ktnodeselector.h"

#include <wx/choice.h>
#include <wx/listbox.h>
#include <wx/msgdlg.h>
#include <wx/textctrl.h>

#include <algorithm>
#include <cstdlib>

#include "common/errors/kterror.h"
#include "ui/mainwindow/useractions.h"
#include "ui/projects/ktprojman.h"
#include "ui/toolkit/layouts.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/wxtext.h"

namespace {

constexpr char kLayout[] = "IDD_NODESELECTOR";
constexpr char kUp[] = "../";

/// From the top down to the node itself; a node's place in it is its depth.
std::vector<ktProjectNode*> WayDownTo(const ktProjectNode& node) {
    // For a node B in project A the result is root, A, B, with indexes 0, 1 and 2.
    std::vector<ktProjectNode*> way{const_cast<ktProjectNode*>(&node)};
    while (way.back()->getParent()) way.push_back(way.back()->getParent());
    std::ranges::reverse(way);
    return way;
}

/// What stands before the name of a child of `folder` in a path from `base`.
KTString WayBetween(const ktProjectNode& base, const ktProjectNode& folder) {
    const auto start = WayDownTo(base);
    const auto target = WayDownTo(folder);
    // The ways part at the first differing node: each node left in `start` costs one step up, each
    // left in `target` adds a name. From root/A/B to root/A/C/D this gives "../C/D/"; from a
    // folder to itself it gives an empty text.
    auto [up, down] = std::ranges::mismatch(start, target);
    KTString way = KT_Replicate(kUp, static_cast<int>(start.end() - up));
    for (; down != target.end(); ++down) way += (*down)->getName() + '/';
    return way;
}

}  // namespace

KTString ktNodeSelector(const KTString& title, ktProjectNode* lookUnder, const KTString& initialName,
                        const ktClassInfo* filter, int topLevel, ktProjectNode* relativeTo) {
    ktNodeDialog dialog(TopWindow(), title, lookUnder, initialName, filter, topLevel);
    return dialog.ShowModal() == wxID_OK ? dialog.GetPath(relativeTo) : "";
}

ktNodeDialog::ktNodeDialog(wxWindow* parent, const KTString& title, ktProjectNode* lookUnder,
                           const KTString& initialName, const ktClassInfo* filter, int topLevel,
                           const wxPoint& position)
    : filter_(filter), topLevel_(std::max(topLevel, 0)) {
    if (!ktCreateFromLayout(*this, parent, kLayout)) {
        wxMessageBox(kLayout, "Resource not found:");
        std::exit(EXIT_FAILURE);
    }
    SetTitle(ToWx(title));
    // The layout has to supply these three controls under these ids, because the lines below use
    // them at once.
    list_ = dynamic_cast<wxListBox*>(FindWindow(kIdList));
    name_ = dynamic_cast<wxTextCtrl*>(FindWindow(kIdName));
    levels_ = dynamic_cast<wxChoice*>(FindWindow(kIdLevels));

    list_->Bind(wxEVT_LISTBOX, &ktNodeDialog::OnSelect, this);
    list_->Bind(wxEVT_LISTBOX_DCLICK, &ktNodeDialog::OnDClick, this);
    list_->Bind(wxEVT_CHAR_HOOK, &ktNodeDialog::OnListKey, this);
    levels_->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { ClimbTo(topLevel_ + levels_->GetSelection()); });

    // Fill with no preselected node empties the name, so initialName must be set after it.
    Fill(lookUnder ? *lookUnder : *ktProjectManager::getProjectManager(), nullptr);
    name_->ChangeValue(ToWx(initialName));
    name_->SetFocus();
    ktPlaceDialog(*this, position);
}

KTString ktNodeDialog::GetPath(const ktProjectNode* relativeTo) const {
    const KTString name = Trimmed(FromWx(name_->GetValue()));
    // The name goes in as typed, apart from the trimming; no check is made that such a node
    // exists.
    return (relativeTo ? WayBetween(*relativeTo, *lookUnder_) : getAbsolutePathName(lookUnder_) + '/') + name;
}

bool ktNodeDialog::Matches(const ktProjectNode& node) const {
    return !filter_ || node.IsKindOf(filter_);
}

bool ktNodeDialog::LeadsOn(const ktProjectNode& node) const {
    // Searches the whole subtree, but not the node itself, and stops at the first match. Without a
    // filter it's true for a node that has children.
    return std::ranges::any_of(node.getNodes(), [this](auto* child) { return Matches(*child) || LeadsOn(*child); });
}

void ktNodeDialog::Fill(ktProjectNode& lookUnder, const ktProjectNode* preselected) {
    // Must come first: FillList and FillLevels both read lookUnder_.
    lookUnder_ = &lookUnder;
    FillList(preselected);
    FillLevels();
    name_->ChangeValue(preselected && Matches(*preselected) ? ToWx(preselected->getName()) : wxString());
}

void ktNodeDialog::FillList(const ktProjectNode* preselected) {
    list_->Clear();
    names_.clear();
    // Adds to both lists together, because the handlers use a line's number as index into names_.
    // A list box that sorts its lines would break this.
    const auto add = [this](const KTString& name, const KTString& line) {
        names_.push_back(name);
        return list_->Append(ToWx(line));
    };
    // At depth topLevel_ there is no way up, so no line for it.
    if (topLevel_ < lookUnder_->getDepth()) add(kUp, kUp);

    for (const ktProjectNode* child : lookUnder_->getNodes()) {
        const bool matches = Matches(*child);
        const bool leadsOn = LeadsOn(*child);
        if (!matches && !leadsOn) continue;
        const KTString& name = child->getName();
        // A match shows as "name", or "name [...]" when more lies below it; a node that is only on
        // the way to a match shows as "[name] [...]".
        const int line = add(name, (matches ? name : '[' + name + ']') + (leadsOn ? " [...]" : ""));
        if (child == preselected) list_->SetSelection(line);
    }
}

void ktNodeDialog::FillLevels() {
    levels_->Clear();
    const std::vector<ktProjectNode*> way = WayDownTo(*lookUnder_);
    for (int depth = topLevel_; depth < std::ssize(way); ++depth) {
        const bool isRoot = way[depth] == ktProjectManager::getProjectManager();
        const KTString indent = KT_Replicate("  ", depth - topLevel_);
        // Each new line takes the selection from the one before, so the last, the present folder,
        // ends up selected.
        levels_->SetSelection(levels_->Append(ToWx(indent + (isRoot ? "<ROOT>" : way[depth]->getName().Chars()))));
    }
}

void ktNodeDialog::ClimbTo(int depth) {
    const std::vector<ktProjectNode*> way = WayDownTo(*lookUnder_);
    // The second condition rules out the present folder and depths below it, and makes way[depth +
    // 1] valid. That node is the branch the user came from: climbing from root/A/B to depth 0
    // shows the root with A selected.
    if (depth >= topLevel_ && depth + 1 < std::ssize(way)) Fill(*way[depth], way[depth + 1]);
}

void ktNodeDialog::OnSelect(wxCommandEvent&) {
    const int line = list_->GetSelection();
    if (line == wxNOT_FOUND || names_[line] == kUp) return;
    const ktProjectNode* child = lookUnder_->FindNode(names_[line]);
    if (!child) return CodeError("ktNodeDialog::OnSelect", __FILE__, __LINE__);
    // A node that doesn't match leaves the name alone, so clicking a folder keeps what was typed.
    if (Matches(*child)) name_->ChangeValue(ToWx(child->getName()));
}

void ktNodeDialog::OnDClick(wxCommandEvent&) {
    EnterSelected();
}

/// False when the selected line leads nowhere.
bool ktNodeDialog::EnterSelected() {
    const int line = list_->GetSelection();
    if (line == wxNOT_FOUND) return false;
    if (names_[line] == kUp) {
        ClimbTo(lookUnder_->getDepth() - 1);
        return true;
    }
    ktProjectNode* child = lookUnder_->FindNode(names_[line]);
    if (!child) CodeError("ktNodeDialog::OnDClick", __FILE__, __LINE__);
    // A node without children can't be entered; for Enter, OnListKey then lets the key go on to
    // its usual handling.
    if (!child || child->getNodes().empty()) return false;
    Fill(*child, nullptr);
    return true;
}

/// The toolkit would take Enter for a double click and for OK at once.
void ktNodeDialog::OnListKey(wxKeyEvent& event) {
    const bool isEnter = event.GetKeyCode() == WXK_RETURN || event.GetKeyCode() == WXK_NUMPAD_ENTER;
    // EnterSelected runs only for Enter; the key is held back only when the dialog has moved to
    // another folder or tried to climb.
    event.Skip(!isEnter || !EnterSelected());
}
