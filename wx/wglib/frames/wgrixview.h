#pragma once

#include <wx/frame.h>

#include "ui/charts/maps/vzarraycfg.h"
#include "wx/wglib/frames/rixpreview.h"

class vzArrayW;
class vzCanvas;
class wxPanel;
class wxStaticText;

/// What a waveguide's window remembers of its index preview.
struct wgRixPreviewSettings {
    wgRixPreviewSettings() { chart.SetPlotType(kvzPlotColourMap); }

    wgRixWindow window;
    vzArrayCfg chart;
};

/// Asks where and what to sample. False, and no change, when cancelled.
bool wgEditRixWindow(wxWindow* parent, wgRixWindow& window, const WGuide& guide);

/// A colour map of a guide's index or loss, which floats on the guide's window.
class wgRIXView : public wxFrame {
public:
    /// The settings must outlive it.
    wgRIXView(wxFrame* owner, wgRixPreviewSettings& settings);

    using wxFrame::Update;
    /// Why a guide cannot be sampled is shown in place of the chart; `error` stays as it is.
    void Update(const WGuide& guide);

private:
    void Plot(wgRixPicture& picture);

    wgRixPreviewSettings& settings_;
    vzArrayW* chart_;  ///< owned by the canvas; without data while a message stands in its place
    vzCanvas* canvas_;
    wxPanel* messagePanel_;
    wxStaticText* message_;
};
