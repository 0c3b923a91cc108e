#pragma once

#include <wx/window.h>

/// A flat bar that is filled from the left in proportion to a value.
class KTProgressBar : public wxWindow {
public:
    explicit KTProgressBar(wxWindow* parent, int id = wxID_ANY, const wxPoint& pos = wxDefaultPosition,
                           const wxSize& size = wxDefaultSize, int style = 0);

    void SetRange(int range);
    int GetRange() const { return range_; }

    /// Repaints only when a pixel changes, so it may be called often.
    void SetValue(int value);

    void SetCompletedColour(const wxColour& colour);
    void SetUncompletedColour(const wxColour& colour);

    bool AcceptsFocus() const override { return false; }

    void OnPaint(wxPaintEvent& event);

protected:
    wxSize DoGetBestClientSize() const override { return FromDIP(wxSize(160, 12)); }

private:
    int FilledWidth() const;

    int range_ = 0;
    int value_ = 0;
    wxColour completed_;
    wxColour uncompleted_;
};
