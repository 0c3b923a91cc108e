#pragma once

#include <wx/panel.h>

#include <memory>
#include <optional>

#include "common/containers/points.h"

class ktDropDownTool;
class vzChart;
class wxChoice;
class wxStaticText;
class wxTextCtrl;

/// The bar above a line chart: it chooses the mouse tool and the data set, and shows what the tool measures.
class vzChartTBar : public wxPanel {
public:
    enum Id : int {
        kTools = 11037,
        kDatasetField = 11045,
        kFirstLabel = 11046,
        kSecondLabel = 11047,
        kFirstField = 11048,
        kSecondField = 11049,
        kWidthField = 11050,
        kWidthChoice = 11051,
        kSelectPointer = 11053,
        kSelectZoom = 11054,
        kSelectPeak = 11055,
        kSelectDistance = 11056,
        kSelectCrosshair = 11057,
    };

    explicit vzChartTBar(vzChart* window);
    ~vzChartTBar() override;

    /// 0 for none.
    void ShowDataset(int k);
    /// A field without a value is emptied.
    void ShowReadout(std::optional<PointT<double>> values, std::optional<double> width);
    /// The share of its height at which a peak's width is measured.
    double WidthFraction() const;

private:
    wxWindow* CreateTools();
    void CreateReadouts();
    void OnSelectTools(wxCommandEvent& event);
    void OnClickTool(wxCommandEvent& event);
    void OnWidthChoice(wxCommandEvent& event);
    void StartTool();

    vzChart& window_;
    int toolCommand_;
    std::unique_ptr<ktDropDownTool> tools_;
    wxTextCtrl* dataset_ = nullptr;
    wxStaticText *firstLabel_ = nullptr, *secondLabel_ = nullptr;
    wxTextCtrl *first_ = nullptr, *second_ = nullptr, *width_ = nullptr;
    wxChoice* widthChoice_ = nullptr;
};
