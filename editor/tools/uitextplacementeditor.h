#pragma once

#include "editor/tools/uiplacementeditor.h"

/// Asks for a text, and adds it to the current mask layer where the user has clicked.
class uiTextPlacementEditor : public uiPlacementEditor {
    KT_DECLARE_CLASS(uiTextPlacementEditor)
public:
    using uiPlacementEditor::uiPlacementEditor;

    void OnEditeeSet() override { SetCursor(GetNamedCursor("IDC_text")); }
    bool OnLeftDown(wxMouseEvent& event, PointT<double>& point) override;
};
