#pragma once

#include <wx/event.h>
#include <wx/weakref.h>

#include "common/containers/points.h"
#include "common/objects/ktobject.h"

class RectTransform;
class UICObject;
class uiCanvas;
class uiDrawOptions;
class uiLayer;
class wxKeyEvent;
class wxMouseEvent;
class wxPoint;

/// The base of every mouse and key tool of a canvas layer. A handler returns true when it has consumed the event;
/// its point is the event's position in user coordinates.
/// Editors, layers and objects may die in any order: what refers to a dead one becomes null.
class UICObjectEditor : public KTObject, public wxTrackable {
    KT_DECLARE_CLASS(UICObjectEditor)
public:
    /// Draws the editor's temporary graphics as they are now, on top of the finished picture; called once for each
    /// pen of a mark (ktDrawMark). After changing them, ask for this with the canvas's DrawTempObjects(nullptr, true).
    virtual void Draw(uiDrawOptions& /*options*/) {}
    virtual RectT<double> getBoundingRect() const { return {}; }
    virtual RectT<double> getInvalidateRect() const { return getBoundingRect(); }

    /// Notifies nobody.
    virtual void setEditee(UICObject* object);
    virtual UICObject* getEditee() const;
    virtual void setLayer(uiLayer* newLayer);
    virtual uiLayer* getLayer() const;
    /// Only while the editor is installed on a layer of a canvas.
    virtual uiCanvas& getCanvas() const;
    virtual RectTransform& getRectTransform() const;

    /// For tools to call; the canvas never does.
    virtual bool OnStartDrag(wxMouseEvent&, PointT<double>&) { return false; }
    virtual bool OnMoving(wxMouseEvent&, PointT<double>&) { return false; }
    virtual bool OnEntering(wxMouseEvent&, PointT<double>&) { return false; }
    virtual bool OnLeaving(wxMouseEvent&, PointT<double>&) { return false; }
    virtual bool OnLeftDown(wxMouseEvent&, PointT<double>&) { return false; }
    virtual bool OnLeftDoubleClick(wxMouseEvent& event, PointT<double>& point) { return OnLeftDown(event, point); }
    virtual bool OnLeftUp(wxMouseEvent&, PointT<double>&) { return false; }
    virtual bool OnRightDown(wxMouseEvent&, PointT<double>&) { return false; }
    virtual bool OnRightUp(wxMouseEvent&, PointT<double>&) { return false; }
    /// A typed character.
    virtual bool OnKeyEvent(wxKeyEvent&) { return false; }
    virtual bool OnKeyDownEvent(wxKeyEvent&) { return false; }
    virtual bool OnKeyUpEvent(wxKeyEvent&) { return false; }

    virtual bool IsEditeeHit(const PointT<double>& point);
    virtual bool IsEditeeHandleHit(const wxPoint&) { return false; }
    virtual bool IsEditeeHandleEnabled(const wxPoint& point) { return IsEditeeHandleHit(point); }
    virtual void OnEditeeSet() {}
    virtual void OnEditeeUnset();
    virtual void OnEditeeUpdated() {}

    /// No button release will come, because the mouse was taken away or another tool was chosen: give up the drag,
    /// if there is one.
    virtual void OnCaptureLost() {}

protected:
    /// Neither is owned; either may be null.
    wxWeakRef<UICObject> editee;
    wxWeakRef<uiLayer> layer;
};
