/*
 * Shows a line, arrow or text over a chart while the user places it, then records it in the widget
 * as ordinary pen and text calls. The rubber band leaves the widget unchanged; only Record adds to
 * its instructions. The dialogs set the pen and text style for such calls, or edit a text in the
 * caller's buffer.
 */
#include "ui/charts/windows/vzannotation.h"

#include <wx/textdlg.h>

#include <cmath>

#include "common/text/ktstring.h"
#include "common/text/utf8.h"
#include "ui/charts/engine/vzplotrane.h"
#include "ui/charts/windows/vzoverlay.h"
#include "ui/dialogs/ddialog.h"
#include "ui/toolkit/wxtext.h"

namespace {

/// The tangent of the angle between an arrow's shaft and its barbs.
constexpr double kBarbSpread = 0.7;
/// For each point of text size, as a share of the widget's height.
constexpr double kBarbLength = 0.001;
constexpr int kOfferedPens = 10;

void RecordArrowHead(vzPlotraneW& widget, const PointT<int>& tail, const PointT<int>& tip) {
    // Without a direction the hypotenuse below would be 0 and the division would fail.
    if (tail == tip) return;
    const double aspect = widget.Aspect();
    const double dx = (tail.x - tip.x) * aspect, dy = tail.y - tip.y;
    const double length = widget.DrawingState().text.size * kBarbLength * widget.UnitHeight();
    // Both barbs have this same hypotenuse, so one factor serves for both. With aspect 1 and the
    // tail 100 to the left of the tip, the barbs point along (-100, 70) and (-100, -70), about 122
    // long, and are cut to `length`. The aspect is multiplied in before and divided out after, to
    // keep the angle right when units are not square.
    const double factor = length / std::hypot(dx + kBarbSpread * dy, dy - kBarbSpread * dx);
    const auto barb = [&](double spread) {
        return PointT<int>(vzPlotraneW::ToUnit(tip.x + factor * (dx + spread * dy) / aspect),
                           vzPlotraneW::ToUnit(tip.y + factor * (dy - spread * dx)));
    };
    const PointT<int> first = barb(kBarbSpread), second = barb(-kBarbSpread);
    widget.MoveToW(first.x, first.y);
    widget.LineToW(tip.x, tip.y);
    widget.LineToW(second.x, second.y);
}

}  // namespace

void vzAnnotation::DrawRubberBand(wxDC& dc, const vzPlotraneW& widget) const {
    vzOverlay overlay(dc);
    if (kind != Kind::kText) return overlay.Line(anchor, end);

    const vzTextStyle& style = widget.DrawingState().text;
    // `end` lies on the baseline, as Record aligns the text, so the box extends upwards, towards
    // smaller y.
    overlay.Rectangle(end, {end.x + vzTextWidth(text, style), end.y - vzTextHeight(style)});
}

void vzAnnotation::Record(vzPlotraneW& widget) const {
    // The mark comes before the first call, so one undo takes the arrow's shaft and head together.
    widget.Instructions().SetUndoMark();
    if (kind == Kind::kText) {
        widget.TextAlign(kvzAlignLeft, kvzAlignBaseline);
        widget.SetTextStyle(-1, 0, 0, -1);
        widget.OutTextXY(end.x, end.y, text.c_str());
        return;
    }
    widget.MoveToW(anchor.x, anchor.y);
    widget.LineToW(end.x, end.y);
    if (kind == Kind::kArrow) RecordArrowHead(widget, anchor, end);
}

void vzEditDrawOptions(wxWindow* parent, vzPlotraneW& widget) {
    const vzDC& state = widget.DrawingState();
    // A pen outside 0 to 9 is shown as the default one. Pen 12 therefore stays selected unless the
    // user picks a pen other than the one shown.
    const int shownPen = state.currentPen >= 0 && state.currentPen < kOfferedPens ? state.currentPen : kvzDefaultPen;
    int pen = shownPen;
    int font = state.text.font % kvzFontCount;
    float size = state.text.size;

    DDialog dialog(parent, "IDD_VZOPTIONS");
    dialog.DConnect(pen, "IDC_VZPEN");
    dialog.DConnect(size, "IDC_VZSIZE");
    dialog.DConnect(font, "IDC_VZFONT");
    // The widget may have been destroyed while the dialog was open, and `state` refers into it, so
    // this check must come before any further use of either.
    if (dialog.DoExecute() != kDialogOk || !vzPlotraneW::ValidObject(&widget)) return;

    if (pen != shownPen) widget.SelectPen(pen);
    widget.SetTextStyle(font, state.text.angle, std::max(size, 0.0f), -1);
}

int vzInputBox(wxWindow* parent, const char* caption, const char* message, char* text, int size) {
    if (size < 1) return 0;
    wxTextEntryDialog dialog(parent, ToWx(Trimmed(message)), ToWx(TextView(caption)), ToWx(text));
    dialog.SetMaxLength(size - 1);
    if (dialog.ShowModal() != wxID_OK || dialog.GetValue().empty()) return 0;

    // The dialog limits characters but the buffer holds bytes, and one character can take several,
    // so the size is passed on here too.
    CopyToBuffer(text, size, FromWx(dialog.GetValue()));
    return 1;
}
