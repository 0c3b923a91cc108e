/*
 * Draws a wrapped text under a separating line, in the colour for complaints or the normal one.
 * GetHeightFor and OnPaint both break the text with Wrap, so their line counts agree when they get
 * the same width. SetText only repaints; fitting the window to GetHeightFor is left to the owner.
 */
#include "ui/sheets/helpline.h"

#include <wx/dcclient.h>
#include <wx/textwrapper.h>

#include <algorithm>

#include "ui/grid/gridcolours.h"

namespace {

const wxSize kPadding(6, 6);

/// A text that needs more gets them only while it is shown.
constexpr std::size_t kMostReservedLines = 3;
// Must not fall below kMostReservedLines, as std::clamp needs ordered bounds.
constexpr std::size_t kMostLines = 6;

class LineCollector : public wxTextWrapper {
public:
    wxArrayString lines;

private:
    void OnOutputLine(const wxString& line) override { lines.Add(line); }
};

}  // namespace

ktHelpLine::ktHelpLine(wxWindow* parent)
    : wxWindow(parent, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxFULL_REPAINT_ON_RESIZE) {
    Bind(wxEVT_PAINT, &ktHelpLine::OnPaint, this);
}

void ktHelpLine::SetText(const wxString& text, bool isComplaint) {
    text_ = text;
    isComplaint_ = isComplaint;
    Refresh();
}

void ktHelpLine::ReserveRoomFor(const wxString& text) {
    if (text.length() > longestText_.length()) longestText_ = text;
}

int ktHelpLine::GetHeightFor(int width) const {
    // With a reserved text of 5 lines, a text of 1 line gets 3, one of 4 gets 4 and one of 8 gets
    // 6.
    const std::size_t reserved = std::min(Wrap(longestText_, width).size(), kMostReservedLines);
    const int lines = static_cast<int>(std::clamp(Wrap(text_, width).size(), reserved, kMostLines));
    return lines == 0 ? 0 : lines * GetCharHeight() + 2 * kPadding.y;
}

wxArrayString ktHelpLine::Wrap(const wxString& text, int width) const {
    LineCollector collector;
    // The width stays at least 1, since wxTextWrapper takes a negative one as a request not to
    // wrap.
    if (!text.empty()) collector.Wrap(const_cast<ktHelpLine*>(this), text, std::max(width - 2 * kPadding.x, 1));
    return collector.lines;
}

void ktHelpLine::OnPaint(wxPaintEvent&) {
    wxPaintDC dc(this);
    const ktGridColours colours;
    const int width = GetClientSize().x;
    dc.SetPen(colours.line);
    dc.DrawLine(0, 0, width, 0);

    dc.SetTextForeground(isComplaint_ ? colours.wrongText : colours.text);
    int y = kPadding.y;
    for (const wxString& line : Wrap(text_, width)) {
        dc.DrawText(line, kPadding.x, y);
        y += GetCharHeight();
    }
}
