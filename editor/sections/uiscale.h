#pragma once

#include <wx/window.h>

class ktEditorFrame;

/// Shows which grey stands for which value: the minimum is white, the maximum black.
class uiScale : public wxWindow {
public:
    uiScale(const wxString& title, wxWindow* parent, const wxPoint& position, const wxSize& size, long style = 0);

    void SetRange(double minimum, double maximum);
    /// Black throughout while the maximum does not exceed the minimum.
    virtual wxColour GetColour(double value) const;

private:
    void OnPaint(wxPaintEvent&);

    wxString title_;
    double minimum_ = 0, maximum_ = 1;
};

/// Puts the scale of the refractive index in the place of the status bar while the window shows the structure overlay
/// and no field over it, and else takes it away.
void ktUpdateStructureScale(ktEditorFrame& frame);
