#pragma once

#include "common/text/ktstring.h"
#include "ui/dialogs/ddialog.h"
#include "wx/tdtw/signals/runmember.h"

class Instrument;
class LIFit;
class TDRunData;

/// The page that fits threshold and slope to the light-current curve of a run.
class LIFitPanel : public DPanel {
public:
    LIFitPanel(wxWindow* parent, const RunList<Instrument>& instruments, TDRunData& run);

    void GetData() override;
    void SetData() override;
    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;

private:
    void RunFit();
    void PlotFit();

    const RunList<Instrument>& instruments_;
    LIFit& fit_;
    KTString status_;
    bool plotLife_ = false;
};
