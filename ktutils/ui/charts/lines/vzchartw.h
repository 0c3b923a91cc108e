#pragma once

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <complex>
#include <deque>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "ui/charts/engine/vzplotrane.h"
#include "ui/charts/lines/vzchartaxis.h"

class vzCanvas;
class vzChartTBar;

/// The commands of a line chart, besides those of every chart.
enum vzLineCommandId : int {
    kvzCmEditChart = 11012,
    kvzCmEditDataset = 11013,
    kvzCmChartToFile = 11014,
    kvzCmChartToClipboard = 11015,
    kvzCmDataToClipboard = 11016,
    kvzCmHideDataset = 11018,
    kvzCmToolPointer = 11038,
    kvzCmToolZoom = 11039,
    kvzCmToolPeak = 11040,
    kvzCmToolDistance = 11041,
    kvzCmToolCrosshair = 11042,
    kvzCmPreviousSet = 11043,
    kvzCmNextSet = 11044,
};

/// Curves over one range of indices: y data sets against one of two x data sets. Data sets count from 1. Complex ones
/// are drawn as amplitude above and phase below.
class vzChartW : public vzPlotraneW {
public:
    static constexpr int kMaxXSets = 2;
    static constexpr int kMaxYSets = 128;
    static constexpr int kMaxComplexSets = 2;

    vzChartW(int first, int last);
    vzChartW(const vzChartW&) = delete;
    vzChartW& operator=(const vzChartW&) = delete;

    // Data. Each call adds a copy of values[first] to values[last]; one beyond the limits is ignored, as is complex
    // data behind two other data sets. For `registered` see vzChartApp; it is mostly 0.

    void SetXData(const float* values, const char* title, int registered = 0);
    void SetXData(const double* values, const char* title, int registered = 0);
    void SetYData(const float* values, const char* title, int registered = 0);
    void SetYData(const double* values, const char* title, int registered = 0);
    void SetYData(const std::complex<double>* values, const char* title, int registered = 0);
    /// Drops all data sets. The index range, title and notes stay.
    void Unalloc();
    /// Drops the chart's own axis records; data sets that used one start again with the defaults.
    void AXUnalloc();
    vzChartAxis* NewChartAxis(int n);
    void SetRegisteredAxes(std::span<vzChartAxis> records) { registered_ = records; }

    int FirstIndex() const { return first_; }
    int LastIndex() const { return last_; }
    int XSetCount() const { return static_cast<int>(xSets_.size()); }
    int YSetCount() const { return static_cast<int>(ySets_.size()); }
    bool HasData() const { return !ySets_.empty(); }
    /// The data set must exist. Plot or Redraw shows what was changed.
    vzChartAxis& XAxis(int k) { return *xSets_.at(k - 1).axis; }
    vzChartAxis& YAxis(int k) { return *ySets_.at(k - 1).axis; }
    /// These count from 0. A complex data set gives its moduli.
    std::span<const double> XValues(int k) const { return xSets_.at(k - 1).values; }
    std::span<const double> YValues(int k) const { return ySets_.at(k - 1).values; }
    bool IsComplex(int k) const { return ySets_.at(k - 1).isComplex; }

    // Settings.

    using vzPlotraneW::SetGraphTitle;
    void SetGraphTitle(const char* title) { title_ = title ? title : ""; }
    const char* GetGraphTitle() const { return title_.c_str(); }
    void SetNotes(std::string notes) { notes_ = std::move(notes); }
    const std::string& GetNotes() const { return notes_; }
    /// A format that is not one floating-point conversion gives the default. Only the default is widened where a
    /// number needs more digits to read back equal.
    void SetExportFormat(const char* format);
    const char* GetExportFormat() const { return exportFormat_.c_str(); }
    /// The x data set that the curves are drawn against.
    int CurrentXSet() const;
    void SetCurrentXSet(int k) { currentX_ = k; }
    bool HasOneYScale() const { return oneYScale_; }
    void SetOneYScale(bool one) { oneYScale_ = one; }
    /// Which is 0 for x, else y.
    void ShowAxis(int which, int on) { (which == 0 ? showXAxis_ : showYAxis_) = on != 0; }
    /// The y data set whose record gives data set k its scale.
    int ScaleOf(int k) const;

    // Drawing.

    /// Records the chart, over whatever is recorded already.
    void Plot();
    /// Plots it in place of what is recorded, annotations included.
    void Redraw();
    void DoPaint(wxDC* dc) override;

    /// Between widget units and the values of y data set k as last plotted; (0, 0) when there is no such set.
    PointT<double> ToChartUserPt(PointT<int> p, int k) const;
    PointT<int> ToChartWicPt(PointT<double> v, int k) const;
    /// Gives the axes the limits of a rectangle in units.
    void ZoomIn(const PointT<int>& corner, const PointT<int>& opposite);
    /// Back to the limits from before the first zoom.
    void ZoomOut();

    // Selection; 0 stands for no data set.

    /// The real data set whose curve passes closely above or below the point.
    int LocateDataset(const PointT<int>& p) const;
    void SelectDataset(int k);
    int SelectedDataset() const { return selected_; }
    /// The one that a command acts on: the only one, the one under the pop-up menu, or the selected one.
    int getDatasetIdx() const;
    void RefreshSelHandles();
    void DrawSelHandles(wxDC* dc) const;
    using vzPlotraneW::OnLeftDown;
    void OnLeftDown(const PointT<int>& p) override;

    // Files. Failures go to vzError.

    /// The chart file, or only its rows of numbers.
    std::string ExportText(bool wholeChart) const;
    /// To the clipboard when the path is null.
    void ExportData(const char* path, bool wholeChart);
    /// A file that cannot be read whole leaves the chart as it was. It does not plot.
    void ImportFile(const char* path);

    // Commands.

    void CreateMenus() override;
    bool DoCommand(int id) override;
    /// These two give 0 after OK, else the dialog's result.
    int CmEdAxes();
    int CmEdDataset(int k);
    int CmHideDataset(int k);
    void CmExport(bool toFile, bool wholeChart);
    void CmToolPointer();
    void CmToolZoom();
    void CmToolCrosshair();
    void CmToolDistance();
    void CmToolPeak();
    void CmToolPrevSet();
    void CmToolNextSet();

    /// Where the selection and the measurements are shown; null outside a vzChart.
    vzChartTBar* GetChartBar() const { return bar_; }

protected:
    vzChartTBar* bar_ = nullptr;

private:
    friend class vzChartPlotter;
    static constexpr char kDefaultExportFormat[] = "%-12.6g";

    /// An axis as it was drawn.
    struct DrawnScale {
        vzScale scale;
        bool logarithmic = false;

        /// For a finite value; far outside the axis the result is only very large.
        double ToUnits(double value) const {
            constexpr double kFar = 1e9;
            const double linear = logarithmic ? std::log10(std::max(std::abs(value), DBL_MIN)) : value;
            return std::clamp(scale.ToUnits(linear), -kFar, kFar);
        }
        /// 0 before the first Plot.
        double ToValue(double units) const;
    };
    struct DataSet {
        std::string title;
        vzChartAxis* axis = nullptr;
        std::vector<double> values;
        bool givenAsFloats = false;
        bool isComplex = false;
        std::vector<std::complex<double>> complexValues;
        DrawnScale drawn;
    };
    struct Limits {
        std::string min, max;
    };

    template <class Number>
    std::vector<Number> CopyRange(const auto* values) const;
    /// Null when there are too many.
    DataSet* AddSet(vzAxis axis, const char* title, int registered, std::vector<double> values);
    DataSet* AddComplexSet(const char* title, int registered, std::vector<std::complex<double>> values);
    vzChartAxis* NewAxisFor(int k, const std::string& title);
    bool IsYSet(int k) const { return k >= 1 && k <= YSetCount(); }
    bool IsSelectable(int k) const;
    /// Calls visit(from, to), in units and from left to right, for each piece of the curve.
    void ForEachSegment(int k, auto visit) const;
    vzCanvas* ChartCanvas() const;
    template <class Tool>
    void UseTool();
    void UpdateReadout();

    int first_, last_;
    std::vector<DataSet> xSets_, ySets_;
    std::deque<vzChartAxis> ownAxes_;
    std::span<vzChartAxis> registered_;
    std::string title_, notes_, exportFormat_;
    int currentX_ = 1;
    bool oneYScale_ = false;
    bool showXAxis_ = true, showYAxis_ = true;

    DrawnScale drawnX_;
    int selected_ = 0;
    std::vector<PointT<int>> handles_;
    std::map<vzChartAxis*, Limits> beforeZoom_;
};

/// vzChartW under its older names.
class vzchartW : public vzChartW {
public:
    using vzChartW::vzChartW;

    void xdata(const float* values, const char* title, int registered) { SetXData(values, title, registered); }
    void ydata(const float* values, const char* title, int registered) { SetYData(values, title, registered); }
    void ydata(const std::complex<double>* values, const char* title, int registered) {
        SetYData(values, title, registered);
    }
    void title(const char* text) { SetGraphTitle(text); }
    void plot() { Plot(); }
};
