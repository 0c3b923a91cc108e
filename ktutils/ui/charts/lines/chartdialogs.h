#pragma once

#include <vector>

#include "ui/charts/lines/vzchartaxis.h"
#include "ui/dialogs/ddialog.h"

/// The title, notes and data sets of a line chart. It edits copies: only OK changes the chart.
class vzEdChart : public DDialog {
public:
    vzEdChart(wxWindow* parent, vzChartW* chart);

    void SetData() override;
    void GetData() override;
    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;
    /// The dialog of one axis, as vzEditChartAxis.
    int CmEdAxis(vzChartAxis* axis, int k);

private:
    int LastPageStart() const;
    void ShowPage();
    void ReadPage();
    void TurnTo(int pageStart);

    vzChartW& chart_;
    std::vector<vzChartAxis> xAxes_, yAxes_;
    int pageStart_ = 1;
};

/// The dialog of the record of y data set `index`, or with index 0 of an x axis. Gives a DDialogResult; only OK
/// changes the record.
int vzEditChartAxis(wxWindow* parent, vzChartW* chart, vzChartAxis* axis, int index);
