/*
 * Writes points, rectangles, angles and plain text to the toolkit's log, each as one line with a
 * common prefix.
 */
#include "ui/toolkit/debugdump.h"

#include <wx/log.h>

#include "common/numbers/ktnumeric.h"

void ktDumpMsg(const wxString& text) {
    wxLogMessage("DBG:: %s", text);
}

void ktDumpPoint(const wxPoint& p, const wxString& label) {
    wxLogMessage("DBG:: %s xy(%d,%d)", label, p.x, p.y);
}

void ktDumpPoint(const PointT<double>& p, const wxString& label) {
    wxLogMessage("DBG:: %s xy(%lf,%lf)", label, p.x, p.y);
}

void ktDumpRect(const wxRect& r, const wxString& label) {
    wxLogMessage("DBG:: %s at(%d,%d) size(%d,%d)", label, r.x, r.y, r.width, r.height);
}

// Gives two corners with the vertical coordinate first, whereas the wxRect overload gives x, y and
// then the size.
void ktDumpRect(const RectT<double>& r, const wxString& label) {
    wxLogMessage("DBG:: %s top-left(%lf,%lf) bottom-right(%lf,%lf)", label, r.top, r.left, r.bottom, r.right);
}

// The same angle in both units: pi gives 3.14159 and 180.0000.
void ktDumpAngle(double radians, const wxString& label) {
    wxLogMessage("DBG:: %s %.5lf - %.4lfdeg.", label, radians, ktRadiansToDegrees(radians));
}
