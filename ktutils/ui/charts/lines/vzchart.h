#pragma once

// The windows of line charts. Like all frames they are made with new and go when they are closed.

#include "ui/charts/lines/vzchartw.h"
#include "ui/charts/windows/vzframe.h"

/// A line chart with the toolbar of the measuring tools.
class vzChart : public vzWidgetFrame<vzChartW> {
public:
    vzChart(wxWindow* parent, const char* title, int first, int last, int width = -1, int height = -1);
};

/// A line chart without a toolbar.
class vzchart : public vzWidgetFrame<vzchartW> {
public:
    vzchart(wxWindow* parent, const char* title, int first, int last, int width = -1, int height = -1)
        : vzWidgetFrame(parent, title, width, height, first, last) {}
};

/// Shows y[first] to y[last] against x in a new window above the application's top window.
vzChart* vzQuickPlot(int first, int last, const float* x, const float* y, const char* title, const char* xTitle,
                     const char* yTitle);
vzChart* vzQuickPlot(int first, int last, const double* x, const double* y, const char* title, const char* xTitle,
                     const char* yTitle);
