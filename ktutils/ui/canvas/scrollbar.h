#pragma once

#include <wx/scrolbar.h>

/// A slim scroll bar that leaves the keyboard to its parent.
class ktUIScrollBar : public wxScrollBar {
public:
    ktUIScrollBar(wxWindow* parent, wxWindowID id, const wxPoint& pos, const wxSize& size, long style);
};
