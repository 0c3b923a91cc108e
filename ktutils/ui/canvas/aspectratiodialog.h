#pragma once

#include <wx/dialog.h>

class wxTextCtrl;

/// Asks for an aspect ratio as two numbers.
class ktZoomToAspectRatioDialog : public wxDialog {
public:
    static constexpr double kInvalidRatio = -1;

    explicit ktZoomToAspectRatioDialog(wxWindow* parent, const wxPoint& position = wxDefaultPosition);

    /// Tells the user about a wrong entry, gives it the focus and answers false.
    bool Validate() override;
    /// The first number divided by the second; kInvalidRatio unless both are numbers above 0.
    double GetAspectRatio() const;

private:
    wxTextCtrl* first_;
    wxTextCtrl* second_;
};
