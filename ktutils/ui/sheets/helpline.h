#pragma once

#include <wx/window.h>

/// The strip below a property grid that explains the selected row or names a wrong entry.
class ktHelpLine : public wxWindow {
public:
    explicit ktHelpLine(wxWindow* parent);

    void SetText(const wxString& text, bool isComplaint);
    const wxString& GetText() const { return text_; }

    /// Keeps room for this text from now on, so that the grid does not change its size from row to row.
    void ReserveRoomFor(const wxString& text);
    void ReleaseRoom() { longestText_.clear(); }
    /// 0 when there is nothing to show and no room is kept.
    int GetHeightFor(int width) const;

    bool AcceptsFocus() const override { return false; }

private:
    wxArrayString Wrap(const wxString& text, int width) const;
    void OnPaint(wxPaintEvent& event);

    wxString text_;
    wxString longestText_;
    bool isComplaint_ = false;
};
