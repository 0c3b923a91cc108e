#pragma once

#include <memory>
#include <optional>

#include "ui/canvas/classdata.h"
#include "ui/canvas/uicanvas.h"
#include "wx/tdtw/analysis/oscopeanalyser.h"

/// The screen of the oscilloscope.
class ScopePlotPanel : public uiCanvas {
public:
    explicit ScopePlotPanel(wxWindow* parent);

    /// Shows a histogram, or without one the trace or the eye, over this range.
    void Replot(const OScopeAnalyser& analysis, std::optional<PulseQuantity> histogram, const RectT<double>& range);
    void Clear();

private:
    void OnMenu(wxCommandEvent& event);

    UICClassData background_;
};
