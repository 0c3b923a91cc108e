#pragma once

#include <wx/event.h>
#include <wx/weakref.h>

#include <vector>

#include "common/containers/list.h"
#include "ui/canvas/objectindex.h"
#include "ui/canvas/uicobject.h"

class RectTransform;
class UICObjectEditor;
class wxBrush;
class wxDC;
class wxPen;
class wxPoint;

/// One layer of a canvas: its objects in drawing order (positions count from 1), and the editors that work on them.
/// It deletes the objects that were inserted as owned, and never an editor.
class uiLayer : public wxTrackable {
public:
    enum Flags : int {
        kColour = 0x01,  ///< without it the objects are drawn grey
        kVisible = 0x02,
        kXOrdered = 0x04,
        kYOrdered = 0x08,
        kPlacesBeyond = 0x10,     ///< an appended object is moved beyond the last one
        kAppearsInOthers = 0x40,  ///< its objects are drawn and hit in every other layer too
        kShowsOthers = 0x80,      ///< the objects of every other layer are drawn in it too
        kDefaultFlags = kColour | kVisible,
    };
    /// How many pixels beyond its invalidate rectangle an object can be hit.
    static constexpr int kHitReach = 16;

    explicit uiLayer(int flags = kDefaultFlags) : flags_(flags) {}
    uiLayer(const uiLayer&) = delete;
    uiLayer& operator=(const uiLayer&) = delete;
    /// Touches neither the canvas nor an editor.
    virtual ~uiLayer();

    virtual void AddObject(UICObject* object, bool owned);
    virtual void InsertObject(UICObject* object, int position, bool owned);
    /// Puts an object back: without OnAdd.
    virtual void ReinsertObject(UICObject* object, int position, bool owned);
    /// Deletes the object when it is owned. False when it is not in the layer.
    virtual bool RemoveObject(UICObject* object);
    virtual void RemoveObject(int index);
    /// Never deletes: the object is the caller's again.
    virtual bool DetachObject(UICObject* object);
    virtual void DetachObject(int index);
    virtual bool DettachObject(UICObject* object) { return DetachObject(object); }

    virtual void InvalidateRect(const RectT<double>& rect);
    virtual void RefreshNow(bool all);

    /// Draws the cursor of an ordered layer; the objects are not used.
    virtual void DrawInsertCursor(wxDC& dc, UICObject*, UICObject*);
    /// The same, but only while anchor and cursor are equal.
    virtual void DrawInsertCursor(wxDC& dc);
    /// Both are positions between objects, 0 before the first. The objects between them become the selection.
    virtual void UpdateOrderedSelections(int anchor, int cursor);

    // Objects

    const List<UICObject*>& getObjects() const { return objects_; }
    int getNumObjects() const { return objects_.size(); }
    UICObject* getObject(int index) const { return objects_[index]; }
    /// In constant time.
    bool Holds(const UICObject* object) const;
    /// Removes every object, as RemoveObject does.
    void ClearObjects();

    // Finding objects without asking each. All give indices in drawing order.

    /// The objects whose invalidate rectangle meets the area.
    std::vector<int> FindObjectsMeeting(const RectT<double>& area);
    /// Those of them that have something selected.
    std::vector<int> FindPartSelectedMeeting(const RectT<double>& area);
    /// The objects worth asking whether they contain the point.
    std::vector<int> FindObjectsNear(const PointT<double>& point);
    /// For the canvas, as it is invalidated: the objects there, or all objects, may have changed. Takes no time.
    void DoubtObjectsIn(const RectT<double>& area);
    void DoubtAllObjects() { index_.DoubtAll(); }

    // Canvas and flags

    uiCanvas* getCanvas() const { return canvas_; }
    void setCanvas(uiCanvas* canvas) { canvas_ = canvas; }
    /// Only for a layer on a canvas.
    RectTransform& getRectTransform() const;
    int getFlags() const { return flags_; }
    void setFlags(int flags) { flags_ = flags; }
    bool IsVisible() const { return flags_ & kVisible; }
    /// The given one when the layer is in colour, else grey.
    const wxPen& getLayerPen(const wxPen& pen) const;
    const wxBrush& getLayerBrush(const wxBrush& brush) const;
    /// These order the layer whatever the argument is.
    void setXOrdered(bool placeBeyond) { SetOrder(kXOrdered, placeBeyond); }
    void setYOrdered(bool placeBeyond) { SetOrder(kYOrdered, placeBeyond); }
    bool IsOrdered() const { return IsXOrdered() || IsYOrdered(); }
    bool IsXOrdered() const { return flags_ & kXOrdered; }
    bool IsYOrdered() const { return flags_ & kYOrdered; }

    // Editors; each may be null

    UICObject* getActiveObject() const { return activeObject_; }
    /// Installs the editor that the canvas associates with the object's exact class, if any, as object editor.
    void setActiveObject(UICObject* object);
    UICObjectEditor* getLayerEditor() const;
    void setLayerEditor(UICObjectEditor* editor);
    UICObjectEditor* getObjectEditor() const;
    void setObjectEditor(UICObjectEditor* editor);
    /// The object is no longer the active one, nor the editee of either editor. It need not be of this layer.
    void StopEditing(const UICObject* object);

    // Selection. The lists are appended to; `layers` may be null, else it gets this layer once for each object.

    void SelectAll();
    void UnselectAll();
    int GetNumSelectedObjects();
    int GetNumPartSelectedObjects();
    void getSelectionList(List<UICObject*>& objects, List<uiLayer*>* layers);
    void GetPartSelectionList(List<UICObject*>& objects, List<uiLayer*>* layers);
    void getSelectionList(List<uiObjRef>& references, int layerIndex);

    // The cursors of an ordered layer

    void GetObjListCursors(int& anchor, int& cursor) const;
    void SetObjListCursors(int anchor, int cursor) { UpdateOrderedSelections(anchor, cursor); }
    int getCursorPosn() const { return cursor_; }
    int getInsertPosn() const { return cursor_ + 1; }
    /// Where a pixel falls among the objects, from 0 to their number; kNoClickPosn in an unordered or empty layer.
    double getSelectedObjClickPosn(const wxPoint& point) const;
    static constexpr double kNoClickPosn = -2;

private:
    friend UICObject;

    void SetOrder(Flags order, bool placeBeyond);
    /// These three call nothing virtual on the object, which may be in its destructor.
    void OnObjectDying(UICObject& object);
    void TakeOut(int index);
    void EndReferencesTo(int index);
    /// Empties the layer without a word to anyone.
    void DiscardObjects();
    /// Invalidate rectangles hold texts and margins measured in pixels, so a new scale puts all of them in doubt.
    uiObjectIndex& IndexAtPresentScale();
    std::vector<int> SelectedIndices();
    std::vector<int> PartSelectedIndices();
    void AppendTo(List<UICObject*>& objects, List<uiLayer*>* layers, const std::vector<int>& indices);

    wxWeakRef<UICObjectEditor> layerEditor_;
    wxWeakRef<UICObjectEditor> objectEditor_;
    wxWeakRef<UICObject> activeObject_;
    List<UICObject*> objects_;
    uiObjectIndex index_;
    SizeT<double> indexedPixel_;
    uiCanvas* canvas_ = nullptr;
    int flags_;
    int cursor_ = 0;
    int anchor_ = 0;
};
