#pragma once

#include <wx/tracker.h>

#include <vector>

#include "common/containers/points.h"
#include "common/objects/ktobject.h"

class UICClassData;
class uiCanvas;
class uiDrawOptions;
class uiLayer;
class wxMenu;

/// The base of everything that is drawn, hit, selected and edited on a canvas. Points and rectangles are in user
/// coordinates, angles in degrees. An object that is deleted leaves its layer; a wxWeakRef to it becomes null.
class UICObject : public KTObject, public wxTrackable {
    KT_DECLARE_CLASS(UICObject)
public:
    explicit UICObject(UICClassData* classData = nullptr) : classData(classData) {}
    /// A copy lies in no layer.
    UICObject(const UICObject& other);
    UICObject& operator=(const UICObject& other);
    ~UICObject() override;

    // Drawing

    virtual void Draw(uiDrawOptions& options) = 0;
    /// Draws what the object shows in another layer.
    virtual void DrawLayer(uiDrawOptions& /*options*/, int /*layerIndex*/) {}
    /// Draws the selection marks, on top of the finished picture. Called once for each pen of a mark (ktDrawMark).
    virtual void DrawSelection(uiDrawOptions& /*options*/) {}

    // Geometry

    /// Asked only for points within uiLayer::kHitReach pixels of getInvalidateRect().
    virtual bool Contains(const PointT<double>& point) const = 0;
    virtual bool ContainsInLayer(const PointT<double>& /*point*/, int /*layerIndex*/) const { return false; }
    virtual RectT<double> getObjBoundingRect() const { return getBoundingRect(); }
    virtual RectT<double> getBoundingRect() const = 0;
    /// Holds all that the object draws. The layer remembers it: see ReportChange.
    virtual RectT<double> getInvalidateRect() const { return getBoundingRect(); }
    virtual double getBoundingCircle() const = 0;

    // Dragging. A tool calls OnStart..., then Move, Resize or Rotate for each step, then OnFinish... and at last
    // Generate...Command with the geometry from the start, which applies the difference to the project object.

    virtual bool CanMove() const { return true; }
    virtual bool CanResize() const { return false; }
    virtual bool CanRotate() const { return false; }
    virtual PointT<double> getPosition() const { return {}; }
    virtual PointT<double> getRotationCentre() const { return {}; }
    virtual double getAngle() const { return 0; }
    virtual void Move(const PointT<double>& /*position*/) {}
    virtual void Resize(double /*width*/, double /*height*/, const PointT<double>& /*origin*/) {}
    virtual void Resize(const RectT<double>& /*rect*/) {}
    virtual void Rotate(double /*angle*/) {}
    virtual void GenerateMoveCommand(const PointT<double>& /*startPosition*/) {}
    virtual void GenerateResizeCommand(double /*width*/, double /*height*/, const PointT<double>& /*origin*/) {}
    virtual void GenerateResizeCommand(const RectT<double>& /*startRect*/) {}
    virtual void GenerateRotateCommand(double /*startAngle*/) {}
    virtual void OnStartMove() {}
    virtual void OnFinishMove() {}
    virtual void OnStartResize() {}
    virtual void OnFinishResize() {}
    virtual void OnStartRotate() {}
    virtual void OnFinishRotate() {}

    // Rubber bands and ordered layers

    virtual bool ContainedBy(const RectT<double>& /*band*/) const { return false; }
    virtual bool IsOutsideOf(const RectT<double>& /*band*/) const { return true; }
    /// Puts the object on top of the other, or to its right.
    virtual void MoveBeyond(UICObject& other, bool vertical, uiCanvas& canvas);

    // Menus and editing

    /// Not the caller's; null shows no menu.
    virtual wxMenu* GetRightClickMenu(const PointT<double>& /*point*/) { return getMenu(); }
    virtual void OnEditProperties() {}
    virtual void OnEditPropertiesAtPosition(const PointT<double>& /*point*/) { OnEditProperties(); }
    virtual void OnEditSelectedPartsProperties() { OnEditProperties(); }
    virtual void OnStartEdit() {}
    virtual void OnFinishEdit() {}

    // Relations; none of them is owned, each may be null

    virtual KTObject* getPrjObject() const { return prjObject; }
    virtual void setPrjObject(KTObject* object) { prjObject = object; }
    virtual UICObject* getParentUi() const { return nullptr; }
    virtual UICClassData* getUIClassData() const { return classData; }
    virtual void setUIClassData(UICClassData* data) { classData = data; }

    virtual void OnAdd(uiCanvas& /*canvas*/) {}
    /// The user deletes the object: it must see to its own removal.
    virtual void OnRemove(uiCanvas& /*canvas*/) {}
    /// These bracket a change of several objects. The tool applies no more of it once *abandon is set.
    virtual void RaiseStartPropertyChanges(bool* /*abandon*/) {}
    virtual void RaiseFinishPropertyChanges() {}
    virtual KTString getName() const;

    // Selection. The flag stands for the whole object; parts are the derived class's business.

    virtual void SelectParts() {}
    virtual void SelectPartsInRect(const RectT<double>& /*band*/) {}
    virtual void SelectAtPosition(const PointT<double>& /*point*/) { Select(); }
    virtual void UnselectParts() {}
    virtual void UnselectAtPosition(const PointT<double>& /*point*/) { Unselect(); }
    /// Whether anything of the object is selected. The layer remembers it: see ReportChange.
    virtual bool IsPartSelected() const { return selected_; }
    virtual bool IsSelectedAtPosition(const PointT<double>& /*point*/) const { return selected_; }
    virtual void RemoveSelectedParts() {}

    /// These repaint nothing and leave the parts alone.
    void Select() { setSelected(true); }
    void Unselect() { setSelected(false); }
    void setSelected(bool selected);
    bool IsSelected() const { return selected_; }
    bool getSelected() const { return selected_; }

    /// Tells the layer that getInvalidateRect() or IsPartSelected() may now answer differently; repaints nothing.
    /// Invalidating the place where the object was has the same effect.
    void ReportChange();

    bool CanSelect() const { return canSelect; }
    bool CanMultiSelect() const { return canMultiSelect; }
    bool CanCopy() const { return canCopy; }
    /// Whether its layer deletes the object on removal.
    bool IsOwned() const { return owned_; }
    /// The menu of the class data; null without class data.
    wxMenu* getMenu() const;
    int getShowResizeHandleFlags() const { return resizeHandleFlags_; }
    void setShowResizeHandleFlags(int flags) { resizeHandleFlags_ = flags; }

protected:
    UICClassData* classData = nullptr;
    KTObject* prjObject = nullptr;
    bool canSelect = true;
    bool canMultiSelect = true;
    bool canCopy = true;

private:
    friend uiLayer;

    bool selected_ = false;
    bool owned_ = false;
    int resizeHandleFlags_ = 3;
    /// The layers that hold the object: one, as a rule.
    std::vector<uiLayer*> layers_;
};

/// An object found on a canvas. Indices count from 1.
struct uiObjRef {
    uiObjRef() = default;
    uiObjRef(UICObject* object, int index, int layer) : object(object), index(index), layer(layer), hitLayer(layer) {}

    UICObject* object = nullptr;
    int index = 0;
    int layer = 0;
    /// Differs from `layer` when the object was hit where it appears in another layer.
    int hitLayer = 0;
};
