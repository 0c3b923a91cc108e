#pragma once

#include <wx/event.h>
#include <wx/weakref.h>

#include "common/text/ktstring.h"
#include "ui/dialogs/ddialog.h"

class ktPeakTracker;

/// Sets a peak tracker up, and plots and exports the lines that it finds.
class ktPeakTrackerDlg : public DDialog {
public:
    /// The tracker has its data.
    ktPeakTrackerDlg(wxWindow* parent, ktPeakTracker& tracker);

    void GetData() override;
    void SetData() override;
    bool CheckEntries() override;
    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;

private:
    /// A blank text takes that end from the data.
    struct Limits {
        KTString minimum, maximum;
    };

    void PlotLines();
    void PlotSMSR();
    void Export();

    ktPeakTracker& tracker_;
    int numPeaks_;
    Limits x_, positions_, heights_;
    bool plotLife_ = false;
    wxWeakRef<wxWindow> ownPlot_;
};
