#pragma once

#include <wx/event.h>

#include <array>
#include <optional>

#include "editor/tools/uishapeeditor.h"

/// The canvas's selection tool: clicks and rubber bands select; several views are moved and resized as one group, with
/// one step in the history. A single view goes to the layer's object editor where it has one.
class uiSelectionEditor : public uiShapeEditorBase {
    KT_DECLARE_CLASS(uiSelectionEditor)
public:
    uiSelectionEditor();
    ~uiSelectionEditor() override;

    void Draw(uiDrawOptions& options) override;
    bool OnMoving(wxMouseEvent& event, PointT<double>& point) override;
    bool OnLeftDown(wxMouseEvent& event, PointT<double>& point) override;
    bool OnLeftUp(wxMouseEvent& event, PointT<double>& point) override;
    bool OnKeyEvent(wxKeyEvent& event) override;
    bool OnKeyUpEvent(wxKeyEvent& event) override;
    bool IsEditeeHit(const PointT<double>& point) override;
    void OnEditeeSet() override { RebuildFromSelection(); }
    void OnEditeeUnset() override;
    void OnEditeeUpdated() override { RebuildFromSelection(); }

    /// The selection or a selected object has changed. Takes no time: the tool looks again when it is next asked.
    virtual void RebuildFromSelection();

protected:
    std::vector<UICObject*> GetEditees() const override;
    UICObject* GetSoleEditee() const override;
    PointT<double> GetEditeePosition() const override;
    RectT<double> GetEditeeBoundingRect() const override;
    RectT<double> GetEditeeResizeRect() const override;
    RectT<double> GetEditeeInvalidateRect() const override;
    bool CanMoveEditee() const override;
    bool CanResizeEditee() const override;
    void OnDragCancelled() override;

private:
    struct Selection;
    struct Hit {
        wxWeakRef<UICObject> object;
        int layer = -1;
    };
    /// A press with Ctrl on the selection: a drag without snapping if the pointer moves, else a click.
    struct PendingClick {
        wxMouseEvent event;
        PointT<double> point;
        Hit hit;
    };

    const Selection& GetSelection() const;
    RectT<double> UniteRects(const std::function<RectT<double>(const UICObject&)>& rectOf) const;
    UICObjectEditor* GetActiveEditor() const;
    UICObjectEditor* GetReceiver() const;
    Hit FindAt(const PointT<double>& point, bool beneathLastHit) const;
    bool PressHandle(wxMouseEvent& event, PointT<double>& point);
    void PressEditee(wxMouseEvent& event, PointT<double>& point);
    bool Click(wxMouseEvent& event, PointT<double>& point, const Hit& hit);
    void SelectAlone(UICObject& object, const PointT<double>& point);
    void AddToSelection(UICObject& object, const PointT<double>& point);
    void RemoveFromSelection(UICObject& object, const PointT<double>& point);
    void OnSelectionMade();
    void StartRubberBand(const wxPoint& pixel, bool keepSelection);
    void FinishRubberBand();
    void ShowObjectNumber();

    mutable std::unique_ptr<Selection> selection_;  ///< null while it is stale
    bool objectNumberDue_ = false;
    Hit lastHit_;
    std::optional<PendingClick> pendingClick_;
    std::optional<std::array<wxPoint, 2>> rubberBand_;  ///< the press and the pointer
};

/// A selection tool that tells its owner whenever the selection, or a selected object, has changed.
class uiExclusiveSelectionEditor : public uiSelectionEditor {
public:
    explicit uiExclusiveSelectionEditor(bool& changed) : changed_(changed) {}

    void RebuildFromSelection() override {
        changed_ = true;
        uiSelectionEditor::RebuildFromSelection();
    }

private:
    bool& changed_;
};
