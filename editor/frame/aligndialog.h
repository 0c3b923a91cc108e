/*
 * Turns the ticks in two groups of check boxes into one alignment for each axis, which the caller
 * reads after the dialog has ended with OK.
 */
#pragma once

#include "editor/frame/kteditorframe.h"
#include "ui/dialogs/ddialog.h"

/// Asks for at most one horizontal and one vertical alignment.
class ktAlignDialog : public DDialog {
public:
    using Alignment = ktEditorFrame::Alignment;

    ktAlignDialog(wxWindow* parent, const wxPoint& position);

    Alignment GetHorizontalAlignment() const { return horizontal_; }
    Alignment GetVerticalAlignment() const { return vertical_; }

private:
    void OnCheckBox(wxCommandEvent& event);

    Alignment horizontal_ = Alignment::kKeep;
    Alignment vertical_ = Alignment::kKeep;
};
