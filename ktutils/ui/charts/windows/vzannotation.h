#pragma once

#include <string>

#include "common/containers/points.h"

class vzPlotraneW;
class wxDC;
class wxWindow;

/// A line, an arrow or a text that the user is adding to a chart. Points are in the widget's units.
struct vzAnnotation {
    enum class Kind { kLine, kArrow, kText };

    Kind kind = Kind::kLine;
    std::string text{};
    PointT<int> anchor{};
    PointT<int> end{};  ///< The tip of an arrow; where a text begins.

    void DrawRubberBand(wxDC& dc, const vzPlotraneW& widget) const;
    /// In the widget's pen and text style, as what its next undo takes away.
    void Record(vzPlotraneW& widget) const;
};

/// The dialog for the pen, font and text size of the widget's later annotations.
void vzEditDrawOptions(wxWindow* parent, vzPlotraneW& widget);

/// Edits a text in a buffer of `size` bytes. 0, with the text unchanged, when the user cancels or enters nothing.
int vzInputBox(wxWindow* parent, const char* caption, const char* message, char* text, int size);
