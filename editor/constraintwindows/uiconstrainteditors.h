#pragma once

#include <wx/gdicmn.h>

#include <optional>
#include <vector>

#include "editor/tools/uiplacementeditor.h"

class ktConstraint;
class uiAppPlacedObject;
class uiConstraintBase;

/// Drags a marker of the selected constraint to another alignment point of its object.
class uiConstraintEditor : public uiEditorTool {
    KT_DECLARE_CLASS(uiConstraintEditor)
public:
    void Draw(uiDrawOptions& options) override;
    RectT<double> getBoundingRect() const override;
    bool OnStartDrag(wxMouseEvent& event, PointT<double>& point) override { return OnLeftDown(event, point); }
    bool OnLeftDown(wxMouseEvent& event, PointT<double>& point) override;
    bool OnMoving(wxMouseEvent& event, PointT<double>& point) override;
    bool OnLeftUp(wxMouseEvent& event, PointT<double>& point) override;

protected:
    void OnDragCancelled() override;

private:
    uiConstraintBase* GetView() const;
    std::optional<int> FindMarker(const PointT<double>& point) const;

    int marker_ = 0;
    wxPoint pressPixel_;
    bool moved_ = false;
};

/// Lets the user click on objects, one after the other, and then adds a constraint on them.
class uiConstraintPlacementEditor : public uiPlacementEditor {
    KT_DECLARE_CLASS(uiConstraintPlacementEditor)
public:
    explicit uiConstraintPlacementEditor(ktEditorFrame& frame);
    ~uiConstraintPlacementEditor() override;

    /// Gives the kind and the options of the constraint to add. Set it before the tool gets the mouse.
    void SetPrototype(std::unique_ptr<ktConstraint> prototype);

    void Draw(uiDrawOptions& options) override;
    bool OnLeftDown(wxMouseEvent& event, PointT<double>& point) override;
    bool OnLeftUp(wxMouseEvent&, PointT<double>&) override { return true; }
    bool OnMoving(wxMouseEvent& event, PointT<double>& point) override;
    void OnEditeeSet() override;
    void OnEditeeUnset() override;

private:
    struct Pick {
        wxWeakRef<uiAppPlacedObject> view;
        /// The object's alignment point that was nearest to the click.
        int alignment;
    };

    bool IsStacking() const;
    /// Null when the object can be picked.
    const char* GetObjection(const UICObject& clicked) const;
    KTString GetAddCommand() const;
    void PlaceConstraint();

    std::unique_ptr<ktConstraint> prototype_;
    std::vector<Pick> picks_;
};
