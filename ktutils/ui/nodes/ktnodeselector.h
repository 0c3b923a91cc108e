#pragma once

#include <wx/dialog.h>

#include <vector>

#include "common/objects/ktobject.h"
#include "common/text/ktstring.h"

class ktProjectNode;
class wxChoice;
class wxListBox;
class wxTextCtrl;

/// Lets the user pick a node, or type a name, and returns its path: absolute, or relative to `relativeTo` when there is
/// one. Empty when cancelled. For the other arguments see ktNodeDialog.
KTString ktNodeSelector(const KTString& title, ktProjectNode* lookUnder, const KTString& initialName,
                        const ktClassInfo* filter, int topLevel, ktProjectNode* relativeTo);

/// Browses the project tree one level at a time.
class ktNodeDialog : public wxDialog {
public:
    enum ControlId : int { kIdList = 10100, kIdName = 10200, kIdLevels = 10302 };

    /// A null `lookUnder` is the project manager. With a `filter`, only nodes of that class and those that lead to one
    /// are listed. `topLevel` is the least depth to which the user may climb: 0 for the manager, 1 for a project.
    ktNodeDialog(wxWindow* parent, const KTString& title, ktProjectNode* lookUnder, const KTString& initialName,
                 const ktClassInfo* filter, int topLevel, const wxPoint& position = wxDefaultPosition);

    /// `relativeTo` may be null.
    KTString GetPath(const ktProjectNode* relativeTo) const;

    void OnSelect(wxCommandEvent& event);
    void OnDClick(wxCommandEvent& event);

private:
    bool Matches(const ktProjectNode& node) const;
    bool LeadsOn(const ktProjectNode& node) const;

    void Fill(ktProjectNode& lookUnder, const ktProjectNode* preselected);
    void FillList(const ktProjectNode* preselected);
    void FillLevels();
    void ClimbTo(int depth);
    bool EnterSelected();
    void OnListKey(wxKeyEvent& event);

    ktProjectNode* lookUnder_ = nullptr;
    const ktClassInfo* filter_;
    int topLevel_;
    std::vector<KTString> names_;  ///< one for each line of the list
    wxListBox* list_;
    wxTextCtrl* name_;
    wxChoice* levels_;
};
