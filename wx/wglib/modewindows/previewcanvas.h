#pragma once

#include <functional>

#include "ui/charts/windows/vzcanvas.h"

class WGuide;
class wgVMProfile;

/// The colour map of the current mode in the mode list, with a menu for its colours.
class PreviewCanvas : public vzCanvas {
public:
    enum MenuId : int { kIdExport = 1, kIdEditScheme = 2, kIdFirstScheme = 3 };

    /// `redraw` is called after the user has changed the colours or the size.
    PreviewCanvas(wxWindow* parent, std::function<void()> redraw);

    /// The code is a field code. A failure is in `error`, and hides the canvas.
    void ShowProfile(const wgVMProfile& profile, int code, const WGuide* guide);

private:
    void PopUpMenu(const wxMouseEvent& event);
    void OnChartMenu(int id);

    std::function<void()> redraw_;
    vzPlotraneW* chart_;  // owned by the canvas
    int code_;
};
