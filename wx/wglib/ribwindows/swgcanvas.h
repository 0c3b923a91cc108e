#pragma once

#include "wx/wglib/ribwindows/wglistcanvas.h"

class RWGuide;
class wgSlabWG;

/// The items of the menus that edit a slab.
enum wgSlabCommandId : int {
    kWgIdEditSlab = 31,
    kWgIdInsertLayer = 46,
    kWgIdCopyLayers = 47,
    kWgIdPasteLayers = 48,
    kWgIdDeleteLayers = 49,
    kWgIdCutLayers = 50,
};

/// The layers of a slab as a column: the slab of a slab node or, in the window of a rib, that of one slice.
class SwgCanvas : public wgListCanvas {
public:
    /// Of the right-click menu of a layer that names a grating.
    static constexpr int kGratingPropertiesId = 1002;

    explicit SwgCanvas(wgNodeFrame& frame);

    /// In the window of a rib; 0 shows nothing.
    void ShowSlice(int slice);
    /// Null while none is shown.
    wgSlabWG* GetSlab() const;
    void RebuildLayers();

    /// False for an id that is no wgSlabCommandId.
    bool DoCommand(int id);
    /// Opens the slab's dialog at a layer (from 1, the bottom), or with 0 at the top.
    void EditSlab(int layer);

    using wgListCanvas::OnEditProperties;
    void OnEditProperties(wxPoint& point, uiObjRef& object) override;

protected:
    KTString GetListPath() const override;
    int CountClipboardItems() const override;
    bool IsListEmpty() const override;

private:
    /// Null in the window of a slab node.
    RWGuide* GetRib() const;
    void ShowGratingOf(int layer);

    int slice_ = 0;
};
