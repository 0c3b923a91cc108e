#pragma once

#include <wx/dialog.h>

#include "common/containers/list.h"
#include "common/text/ktstring.h"
#include "ui/toolkit/modalloop.h"

class PropertyEditorPnl;

/// Edits a list of values in place, one row each, with buttons to add and delete. It exists for KTString.
/// The caller owns the dialog.
template <class T>
class ktParamListEditor : public wxDialog {
public:
    enum ButtonId : int { kIdNew = 1001, kIdDelete = 1002 };

    /// The rows are labelled, and explained in the help line, by the prefixes and their number.
    ktParamListEditor(wxWindow* parent, const wxString& title, const wxPoint& position, List<T>* list,
                      const T& defaultValue, const KTString& labelPrefix, const KTString& namePrefix,
                      const KTString& units);

    /// Runs the dialog; true when the list was changed. Every way of closing keeps the edits.
    bool EditList();

    PropertyEditorPnl& GetPanel() const { return *panel_; }

private:
    void FillRows();
    void LayOut();
    bool ReadPanel();
    void OnNew(wxCommandEvent& event);
    void OnDelete(wxCommandEvent& event);
    void OnClose(wxCloseEvent& event);

    wxPoint position_;
    PropertyEditorPnl* panel_;
    List<T>& list_;
    T defaultValue_;
    KTString labelPrefix_;
    KTString namePrefix_;
    KTString units_;
    bool modified_ = false;
    ktModalLoop loop_;
};

extern template class ktParamListEditor<KTString>;
