#pragma once

#include "wx/wglib/ribwindows/wglistcanvas.h"

class RWGuideFrame;

/// The slices of a rib side by side, with their layers and their etched tops.
class RwgCanvas : public wgListCanvas {
public:
    /// Of a slice's right-click menu.
    enum MenuId : int { kCopySlabId = 1000, kPasteSlabId, kPasteSlabRefId, kEditSlabId };

    explicit RwgCanvas(RWGuideFrame& frame);

    void RebuildSlices();

    using wgListCanvas::OnEditProperties;
    void OnEditProperties(wxPoint& point, uiObjRef& object) override;
    void OnMouseEvent(wxMouseEvent& event, PointT<double>& userPoint) override;
    void OnMoveObjListCursors(int anchor, int cursor) override;
    /// Also underlines the frame's current slice.
    void DrawTempObjects(wxDC* dc, bool withSelections) override;

protected:
    KTString GetListPath() const override;
    int CountClipboardItems() const override;
    bool IsListEmpty() const override;
    void OnItemsEdited(int position) override;

private:
    /// 0 beside the guide.
    int SliceAt(double x) const;
    void OnSlabCommand(int id, int slice);

    RWGuideFrame& ribFrame_;
    bool isInPress_ = false;
};
