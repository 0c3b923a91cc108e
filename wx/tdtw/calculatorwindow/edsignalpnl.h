#pragma once

#include "common/text/ktstring.h"
#include "ui/dialogs/ddialog.h"

class TDsignal;
class TDsignalElt;

/// Edits the elements of one signal in place. A field whose text is left as it is changes nothing.
class EdSignalPnl : public DPanel {
public:
    EdSignalPnl(wxWindow* parent, TDsignal& signal);

    void GetData() override;
    void SetData() override;
    bool CheckEntries() override;
    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;

private:
    /// Null at the end marker.
    TDsignalElt* CurrentElement() const;
    KTString GetEntry(const KTString& control) const;

    void SelectElement(int position);
    void InsertElement();
    void DeleteElement();
    void PlotSignal();

    TDsignal& signal_;
    int& plotPoints_;
    int position_ = 1;  ///< from 1; behind the last element stands the end marker
    int typeToInsert_ = 0;
    double riseTime_ = 0;
    double width_ = 0;
};
