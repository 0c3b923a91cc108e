#pragma once

#include <string>

#include "ui/charts/engine/vzplotrane.h"
#include "ui/charts/maps/griddata.h"

/// The commands of array and vector charts, besides those of every chart.
enum vzMapCommandId : int {
    kvzCmEditAxes = 11012,
    kvzCmExportData = 11014,
    kvzCmEditViewpoint = 11030,
    kvzCmVectorOptions = 11031,
    kvzCmDisplayOptions = 11032,
    kvzCmPlotSection = 11033,
    kvzCmHorizontalComponent = 11034,
    kvzCmVerticalComponent = 11035,
};

/// Makes sure that the chart library is set up before the engine part of a widget is constructed.
struct vzLibraryUser {
    vzLibraryUser();
};

/// In an open graph, before its axes: narrows the plot of an area of this width and height, so that circles look round
/// on the canvas as large as it is now, on paper and in pictures. A slender area fills the plot.
void vzKeepProportions(vzPlotraneW& chart, double width, double height);

/// What array and vector charts have in common: a grid with its coordinates, titles and a file. Set the data first,
/// then the coordinates, which must be monotonic. Failures go to vzError.
class vzGridChart : private vzLibraryUser, public vzPlotraneW {
public:
    vzGridChart(const vzGridChart&) = delete;
    vzGridChart& operator=(const vzGridChart&) = delete;

    /// Copy the coordinates over the index range of the data.
    void SetXData(const float* x, const char* title);
    void SetYData(const float* y, const char* title);
    /// Evenly spaced.
    void SetXData(float first, float last, const char* title);
    void SetYData(float first, float last, const char* title);
    const vzGridAxis& XData() const { return x_; }
    const vzGridAxis& YData() const { return y_; }
    virtual bool HasData() const = 0;

    using vzPlotraneW::SetGraphTitle;
    void SetGraphTitle(const char* title) { title_ = title ? title : ""; }
    const char* GetGraphTitle() const { return title_.c_str(); }

    /// A format that does not convert the right number of reals gives the default. Only the default is widened where
    /// a number needs more digits to read back equal.
    void SetExportFormat(const char* format);
    const char* GetExportFormat() const { return exportFormat_.c_str(); }
    /// Replaces the file whole or not at all.
    virtual void ExportData(const char* path) = 0;
    void CmExportData();

protected:
    struct Kind {
        const char* className;
        const char* defaultFormat;
        int numbersInFormat;
    };
    /// The pen of the axes and the two backgrounds, for a scope.
    class LookScope {
    public:
        LookScope(vzPlotraneW& widget, int axisColour, vzColour widgetColour, vzColour graphColour);
        LookScope(const LookScope&) = delete;
        ~LookScope();

    private:
        vzPlotraneW& widget_;
        std::array<int, 3> pens_;
        vzColour widgetColour_, graphColour_;
    };

    explicit vzGridChart(const Kind& kind) : gridKind_(kind), exportFormat_(kind.defaultFormat) {}

    virtual void OnCoordinatesSet(int /*axis*/) {}
    bool HasDefaultFormat() const { return exportFormat_ == gridKind_.defaultFormat; }
    /// Forgets the coordinates, index ranges and texts.
    void ClearGrid();
    /// Reports each of the coordinates and the data that is missing.
    bool CheckGrid() const;
    bool HasCells() const { return x_.Count() > 1 && y_.Count() > 1; }
    /// Says in the open graph why it shows less than the grid, if it does.
    void RemarkOnGaps(std::size_t notFinite, bool inTopColour);

    void AppendExportMenu(const char* dataLabel, const char* imageLabel);

    vzGridAxis x_, y_;
    std::string title_;

private:
    void RequireData(bool present, const char* operation) const;

    Kind gridKind_;
    std::string exportFormat_;
};
