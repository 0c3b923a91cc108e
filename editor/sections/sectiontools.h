#pragma once

#include "editor/tools/uiplacementeditor.h"

class uiCanvas;
class wxMenu;

/// Adds a section through the whole document with a click.
class uiWholeSectionPlacementEditor : public uiPlacementEditor {
public:
    enum class Kind { kSide, kEnd };

    uiWholeSectionPlacementEditor(ktEditorFrame& frame, Kind kind);
    bool OnLeftDown(wxMouseEvent& event, PointT<double>& point) override;

private:
    Kind kind_;
};

/// Adds a generic section with a drag. Its cut runs from the release to the press.
class uiGenericSectionPlacementEditor : public uiShapePlacementEditor {
public:
    explicit uiGenericSectionPlacementEditor(ktEditorFrame& frame);

protected:
    std::unique_ptr<ktAppPlacedObject> CreatePreview() override;
    void UpdatePreview(const PointT<double>& point, bool ctrl) override;
    bool IsPreviewDegenerate() const override;
    KTString GetAddCommand() const override;
};

/// All that the window of a plan needs for sections: their views and menus, and the tools that place them.
class ktSectionTools {
public:
    explicit ktSectionTools(ktEditorFrame& frame);

    /// The items of the tools; each of their ids is one for Activate.
    static void BuildMenu(wxMenu& menu);
    void Activate(int id);

    /// The views share their menus with those of all other windows.
    static void RegisterViews(ktEditorFrame& frame);
    static void AssociateEditor(uiCanvas& canvas, UICObjectEditor* shapeEditor);

private:
    ktEditorFrame& frame_;
    uiWholeSectionPlacementEditor side_, end_;
    uiGenericSectionPlacementEditor generic_;
};
