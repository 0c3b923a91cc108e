/*
 * Sets up a compact scroll bar; whenever it gets the focus, its handler hands it to the parent.
 */
#include "ui/canvas/scrollbar.h"

#include "ui/toolkit/theme.h"

ktUIScrollBar::ktUIScrollBar(wxWindow* parent, wxWindowID id, const wxPoint& pos, const wxSize& size, long style)
    : wxScrollBar(parent, id, pos, size, style) {
    ktUseCompactStyle(*this);
    SetCursor(*wxSTANDARD_CURSOR);
    Bind(wxEVT_SET_FOCUS, [parent](wxFocusEvent&) { parent->SetFocus(); });
}
