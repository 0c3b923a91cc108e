#pragma once

#include <wx/bitmap.h>
#include <wx/brush.h>
#include <wx/dc.h>
#include <wx/window.h>

#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "common/containers/list.h"
#include "common/containers/points.h"
#include "common/geometry/recttransform.h"
#include "common/geometry/transforms.h"
#include "ui/canvas/uicobject.h"

class ktClassInfo;
class KTString;
class ktUIScrollBar;
class KtVideoCapture;
class UICObjectEditor;
class uiDrawOptions;
class uiLayer;
class uiOrderedSelectionEditor;
class uiScrollHandEditor;
class uiZoomEditor;
class wxBitmapButton;
class wxMenu;

/// The owner of a canvas that has tool buttons of its own: it is asked to switch, and calls SetTool itself.
class uiCanvasListener {
public:
    virtual ~uiCanvasListener() = default;

    virtual void OnSwitchToNormalTool() = 0;
    virtual void OnSwitchToScrollTool() = 0;
    virtual void OnSwitchToZoomTool() = 0;
};

/// The drawing window of every graphical editor: layers of objects in user coordinates (y upwards), framed by rulers
/// and scroll bars. The objects are drawn into a picture that is kept; selection marks and the editors' outlines are
/// painted over it whenever the window is painted. Layers and objects count from 1.
class uiCanvas : public wxWindow {
public:
    enum Tool : int { kNormalTool = 0, kScrollTool = 1, kZoomTool = 2 };
    enum RulerPosition : int { kRulerLeft = 0, kRulerRight = 1, kRulerTop = 2, kRulerBottom = 3 };

    /// The identifiers that a canvas reserves, with all those up to kLastMenuId.
    enum Id : int {
        kHScrollBarId = 1001,
        kVScrollBarId = 1002,
        kSelectId = 7899,
        kZoomToolId,
        kZoomFitId,
        kZoomPreviousId,
        kZoomInId,
        kZoomOutId,
        kZoomOneToOneId,
        kZoomAspectRatioId,
        kScrollId,
        kPropertiesId,
        kLastMenuId = 7999,
        kZoomMenuId = 10000,
        kToolButtonId = 10001,
    };

    /// For the searches: every layer, and whatever flags a layer has.
    static constexpr int kAllLayers = 0xffff;
    static constexpr int kAnyLayerFlags = 255;

    /// One step of the menu and of the zoom tool, for zoomFactor.
    static constexpr double kZoomInFactor = 0.5;
    static constexpr double kZoomOutFactor = 2;

    uiCanvas(wxWindow* parent, const wxPoint& pos, const wxSize& size, long style, bool withToolButton);
    ~uiCanvas() override;

    // Layers. The canvas owns them. An index outside the list ends the program, except in RemoveLayer.

    /// Both answer the new layer's index, and make it the active layer when there is none.
    int AddLayer(int flags);
    int AddLayer(std::unique_ptr<uiLayer> layer);
    void InsertLayer(int flags, int pos);
    void InsertLayer(std::unique_ptr<uiLayer> layer, int pos);
    void RemoveLayer(int index);
    void RemoveLayer(uiLayer* layer);
    void MoveLayer(int from, int to);
    /// Adds a visible layer in colour, makes the first layer active and selects the normal tool.
    void CreateDefaultLayers();
    /// Removes all layers.
    void ClearObjects();

    uiLayer& getLayer(int index) const { return *layers[index]; }
    List<uiLayer*>& getLayers() { return layers; }
    int getNumLayers() const { return layers.size(); }
    bool IsLayerVisible(int index) const;
    /// Hiding also unselects the layer's objects.
    void SetLayerVisible(int index, bool visible);
    /// The active layer's editor gets the mouse and the keys. Select the tool again afterwards.
    void setActiveLayer(int index) { activeLayer = layers[index]; }
    void setActiveLayer(uiLayer* layer) { activeLayer = layer; }
    uiLayer* getActiveLayer() const { return activeLayer; }
    /// -1 when there is none.
    int getActiveLayerIndex() const { return IndexInList(layers, activeLayer); }
    /// Null when no layer holds the object.
    uiLayer* getObjectLayer(const UICObject* object) const;

    // Objects. Removing deletes an object that was added as owned; detaching never does.

    void AddObject(UICObject* object, int layer, bool owned);
    void RemoveObject(int index, int layer);
    void RemoveObject(UICObject* object, int layer);
    void RemoveObject(UICObject* object);
    void DetachObject(int index, int layer);
    void DetachObject(UICObject* object, int layer);
    void DetachObject(UICObject* object);
    void DettachObject(UICObject* object, int layer);
    /// For the layers: the object is about to leave the canvas, so nothing may point at it any more.
    void ForgetObject(const UICObject* object);

    // Selection

    void UnselectAll();
    /// The first object gets the focus. The marks show at the next refresh.
    void setSelectionList(const List<UICObject*>& objects);
    /// These empty the lists first. `objectLayers` gets the layer of each object.
    void getSelectionList(List<UICObject*>& objects, List<uiLayer*>* objectLayers = nullptr) const;
    void GetPartSelectionList(List<UICObject*>& objects, List<uiLayer*>* objectLayers = nullptr) const;
    void getSelectionList(List<uiObjRef>& references) const;
    int GetNumSelectedObjects() const;
    int GetNumPartSelectedObjects() const;
    UICObject* getSelectionFocus() const { return selectionFocus; }
    void setSelectionFocus(UICObject* object) { selectionFocus = object; }
    /// Asks the selected objects to remove themselves, or their selected parts.
    void DeleteSelection();
    void OnUnorderedSelectionChanged();
    void OnOrderedSelectionChanged() {}

    // Hit tests. Only layers that have all of `flags` are searched.

    /// Finds the topmost object at the point or, given `after` and the layer it was hit in, the next one beneath it;
    /// after the lowest comes the topmost again.
    bool FindObject(uiObjRef& found, const PointT<double>& point, int layer = kAllLayers, int flags = kAnyLayerFlags,
                    bool selectedOnly = false, const UICObject* after = nullptr, int afterLayer = -1) const;
    /// Appends the objects whose bounding rectangles meet `rect`, or lie inside it; the top layer first.
    void FindObjectsInRect(List<UICObject*>& out, const RectT<double>& rect, bool enclosedOnly, int layer = kAllLayers,
                           int flags = kAnyLayerFlags) const;
    /// Whether the client point lies in the drawing area.
    bool IsPointOnCanvas(const wxPoint& point) const { return areaRect.Contains(point); }

    // Editors and tools

    /// The editor for objects of exactly this class; not owned.
    void AssociateEditor(UICObjectEditor* editor, const ktClassInfo* objectClass);
    UICObjectEditor* GetAssociatedEditor(const UICObject* object) const;
    /// The normal tool's editor on unordered layers. It is installed by the next SetTool.
    void setSelectionEditor(std::unique_ptr<UICObjectEditor> editor);
    UICObjectEditor* getSelectionEditor() const { return selectionEditor.get(); }
    uiOrderedSelectionEditor* getOrderedSelectionEditor() const { return orderedSelectionEditor.get(); }
    uiScrollHandEditor* getScrollHandEditor() const { return scrollHandEditor.get(); }
    uiZoomEditor* getZoomEditor() const { return zoomEditor.get(); }
    /// The editor stays the caller's.
    void RegisterEditorInstance(UICObjectEditor* editor) { registeredEditors.push_back(editor); }
    void setListener(uiCanvasListener* newListener) { listener = newListener; }

    /// Installs the Tool's editor on the active layer.
    void SetTool(int tool);
    int getCurrentTool() const { return currentTool; }
    void SetNormalTool() { SetTool(kNormalTool); }
    void SetSelectTool() { SetNormalTool(); }
    void SetScrollTool() { SetTool(kScrollTool); }
    void SetZoomTool() { SetTool(kZoomTool); }
    /// These go through the listener when there is one.
    void SwitchToNormalTool();
    void SwitchToSelectTool() { SwitchToNormalTool(); }
    void SwitchToScrollTool();
    void SwitchToZoomTool();
    /// Shows the current tool's cursor again.
    void ResetMouseCursor();

    // Right-click menus. What is told of the last click holds while a command of its menu runs.

    static void AddCommonMenus(wxMenu& menu, bool withAspect);
    /// "Properties", then the common entries.
    static void AddCommonObjMenus(wxMenu& menu, bool withAspect);
    static bool IsInRightClickMenu() { return msInRightClickMenu; }
    static UICObject* GetLastRightClickObject() { return mspLastRightClickObject; }
    /// On the screen.
    static wxPoint GetLastRightClickPosition() { return msLastRightClickPosition; }
    static PointT<double> GetLastRightClickPositionUsr() { return msLastRightClickPositionUsr; }
    wxPoint getPopupPoint() const { return popupPoint; }
    wxPoint getPopupPointScreen() const { return ClientToScreen(popupPoint); }
    PointT<double> getPopupPointUsr() const { return ToUsr(popupPoint); }
    /// Pops the object's menu up at a client point, as a right click does.
    void ShowObjectMenu(const uiObjRef& object, wxMenu& menu, const wxPoint& point);

    // The view. Either axis may be reversed, and stays so. Only what is named "Zoom...", zoomFactor and
    // setContainerRect repaint.

    /// The extent within which the view moves.
    const RectT<double>& getUsrRect() const { return usrRect; }
    const RectT<double>& getContainerRect() const { return containerRect; }
    const RectT<double>& getZoomRect() const { return zoomRect; }
    const RectT<double>& getVisibleRect() const { return zoomRect; }
    /// Makes the rectangle the extent, the content and the view.
    void setUsrRect(const RectT<double>& rect);
    /// The margins, fractions of the content's size on each side, give the fitted view and the extent.
    void SetContainerRect(const RectT<double>& content, double fitMargin, double limitMargin);
    void setContainerRect(const RectT<double>& content, double fitMargin, double limitMargin);
    /// The view is moved into the extent, or cut to it. One without an area is ignored.
    void setZoomRect(RectT<double> view);
    /// Centres the view on the point. A factor below 1 zooms in.
    void zoomFactor(double factor, const PointT<double>& centre);
    void ZoomIn();
    void ZoomOut();
    void ZoomToFit();
    void ZoomPrevious();
    void ZoomOneToOne();
    /// Asks the user for the ratio.
    void ZoomToAspectRatio();

    /// Zooming leaves such an axis at its full extent.
    void setNoXScale(bool on) { noXScale = on; }
    bool getNoXScale() const { return noXScale; }
    void setNoYScale(bool on) { noYScale = on; }
    bool getNoYScale() const { return noYScale; }
    /// The view with such an axis, if there is one, at its full extent.
    RectT<double> WithUnscaledAxis(RectT<double> view) const;
    /// Resizing the window then keeps the scale, not the view.
    void setFixedScale(bool on) { fixedScale = on; }
    bool getFixedScale() const { return fixedScale; }
    /// For drawings that must not be stretched: from now on each view is widened until both axes have the same scale,
    /// or the ratio that the user zooms to later.
    void KeepProportions();

    RectTransform& getRectTransform() { return transform; }
    const RectTransform& getRectTransform() const { return transform; }
    PointT<double> ToUsr(const wxPoint& point) const { return transform.ToUsr(point); }
    wxPoint ToDev(double x, double y) const { return transform.ToDev(x, y); }
    /// The drawing area in client pixels.
    const wxRect& getAreaRect() const { return areaRect; }

    // Snapping. Nothing moves while it is off, nor along an axis whose spacing is not above 0.

    void setSnapObjects(bool on) { snapObjects = on; }
    bool getSnapObjects() const { return snapObjects; }
    void setSnapSpacingX(double spacing) { snapSpacingX = spacing; }
    double getSnapSpacingX() const { return snapSpacingX; }
    void setSnapSpacingY(double spacing) { snapSpacingY = spacing; }
    double getSnapSpacingY() const { return snapSpacingY; }
    void SnapX(double& x) const;
    void SnapY(double& y) const;
    void Snap(PointT<double>& point) const;
    /// With `keepSize` the rectangle moves by the shorter of its two edges' ways on each axis.
    void Snap(RectT<double>& rect, bool keepSize) const;
    /// Down to a multiple of spacing * factor.
    void SnapLeftwards(double& x, double factor) const;
    void SnapDownwards(double& y, double factor) const;
    /// Up to the next multiple, also from one.
    void SnapRightwards(double& x, double factor) const;
    void SnapUpwards(double& y, double factor) const;

    // Rulers and scroll bars. Positions, bands and the border take effect at the next layout.

    /// Lays the window out at once.
    void ReserveRulerSpace(bool horizontalOn, bool verticalOn);
    /// Only false has an effect: it gives up the bands.
    void ShowRulers(bool show);
    /// A ruler needs its space reserved.
    void EnableRulers(bool horizontalOn, bool verticalOn);
    void EnableRulerCursors(bool horizontalOn, bool verticalOn);
    /// Two RulerPosition values.
    void setRulerPosition(int horizontalPosition, int verticalPosition);
    void setRulerLabels(const wxString& horizontalUnit, const wxString& verticalUnit);
    /// Until this is called the rulers follow the theme.
    void setRulerColour(const wxColour& colour) { rulerColour = colour; }
    bool IsPointInRulers(const wxPoint& point) const;
    void EnableScrollBars(bool horizontalOn, bool verticalOn);
    /// Only false has an effect: it gives up the bands.
    void ShowScrollBars(bool show);
    /// Pixels between the edge of the drawing area and the view.
    void setBorderWidth(int pixels) { borderWidth = pixels; }
    /// Makes the scroll bars show the view.
    void SetScrollBars();

    // Painting

    /// The picture is drawn anew at the next paint. To repaint only the marks, use DrawTempObjects.
    void Refresh(bool eraseBackground = true, const wxRect* rect = nullptr) override;
    /// Answers the value set.
    bool EnablePaint(bool enable);
    /// The canvas always paints from its picture, without flicker, whatever these two are given.
    void setDoubleBuffered(bool on) { doubleBuffered = on; }
    bool getDoubleBuffered() const { return doubleBuffered; }
    void setFlickerFree(bool) {}
    /// The background brush of the device context that the objects get.
    void setBackgroundColour(const wxColour& colour) { backgroundBrush = wxBrush(colour); }
    /// Its brush is the ground of the drawing area, its menu the background menu. Not owned.
    void setBackgroundUICClass(UICClassData& data) { backgroundClassData = &data; }
    /// Options for callers that draw marks outside a paint. What they draw is dropped, and the marks are repainted
    /// when the options are given back.
    std::unique_ptr<uiDrawOptions> CreateTempObjDrawingOptions();
    void DeleteTempObjDrawingOptions(std::unique_ptr<uiDrawOptions> options);
    /// Clips to the drawing area with a small margin, and selects the pen and the brush.
    void SetupSelDC(wxDC& dc, const wxPen& pen, const wxBrush& brush) const;
    /// Clips to the drawing area.
    void SetClippingRegion(wxDC& dc) const;

    // Drawing in user coordinates

    void UC_DrawLine(wxDC& dc, double x1, double y1, double x2, double y2) const;
    void UC_DrawRectangle(wxDC& dc, double x, double y, double width, double height) const;
    void UC_DrawPolygon(wxDC& dc, int n, const PointT<double> points[], int fillStyle) const;
    void UC_DrawLines(wxDC& dc, int n, const PointT<double> points[], double dx, double dy) const;
    void UC_DrawText(wxDC& dc, const wxString& text, double x, double y) const;

    // Print, export and video. The forms with arguments are those of DoPrint and DoExport; failures are in `error`.

    void CmUICPrint();
    void CmUICPrint(int xSize, int ySize, int xOffset, int yOffset, int colourMode, bool eject, bool verticalStack);
    void CmUICExport();
    void CmUICExport(const char* fileName, int format, int colourMode, int width, int height, bool toFile);
    void CmUICPrintSetup() {}
    /// From now on every refresh appends a frame. See KtVideoCapture::Initialise.
    bool StartVideoCapture(const KTString& fileName, int frameRate, int codecChoice);
    void StopVideoCapture();
    bool isVideoCaptureOn() const;

    // What derived canvases override

    /// These four only note what the next refresh has to draw.
    virtual void Invalidate();
    virtual void InvalidateRect(const RectT<double>& rect);
    /// Grown by so many pixels on each side.
    virtual void InvalidateGrownRect(const RectT<double>& rect, int dx, int dy);
    virtual void InvalidateDevRect(const wxRect& rect);
    virtual bool HasDirtyRegions();
    /// Draws what is invalid, or all, and shows it at once; nothing while the window is hidden. Given a device
    /// context, it draws the whole area on that in place of the window, without marks. Either way only objects whose
    /// invalidate rectangle meets the area are asked to draw.
    virtual void RefreshNow(bool all = false, wxDC* dc = nullptr);
    /// Draws the selection marks and the active layer's editors: twice, with the two pens of ktDrawMark.
    /// Without a device context it only asks for the marks to be repainted.
    virtual void DrawTempObjects(wxDC* dc, bool withSelections);
    /// Without a device context it only asks for the rulers to be repainted.
    virtual void DrawRulers(wxDC* dc);
    /// Before and after the objects are drawn. The options have no layer.
    virtual void OnBeforePaint(uiDrawOptions&) {}
    virtual void OnAfterPaint(uiDrawOptions&) {}
    virtual void DoPaint(wxDC&) {}
    /// Draws the drawing area, or the whole window with its rulers, scaled into `target`; without marks. For print
    /// and export: the window's own paints do not come here.
    virtual void DoPaint(wxDC* dc, RectT<int> target, bool colour, bool wholeWindow, bool noDoubleBuffer);
    /// Not owned by the caller; may be null.
    virtual wxMenu* GetBackgroundRightClickMenu(const PointT<double>& point);
    /// "Properties" was chosen at a client point: on the background, or on an object.
    virtual void OnEditProperties(wxPoint&) {}
    virtual void OnEditProperties(wxPoint& point, uiObjRef& object);
    /// An ordered layer's selection cursors have moved.
    virtual void OnMoveObjListCursors(int /*first*/, int /*last*/) {}
    virtual void OnKey(wxKeyEvent& event);
    virtual void OnKeyDown(wxKeyEvent& event);
    virtual void OnKeyUp(wxKeyEvent& event);
    virtual void OnMouseEvent(wxMouseEvent& event, PointT<double>& userPoint);

    static inline bool msInRightClickMenu = false;
    static inline UICObject* mspLastRightClickObject = nullptr;
    static inline wxPoint msLastRightClickPosition;
    static inline PointT<double> msLastRightClickPositionUsr;

protected:
    /// Divides a client area of this size among rulers, scroll bars and the drawing area.
    void SetClientSize(const wxSize& size);
    /// The marks in the rulers that follow the mouse.
    void DrawCursors(wxDC& dc);

    void OnPaint(wxPaintEvent& event);
    void OnSize(wxSizeEvent& event);
    void OnScroll(wxScrollEvent& event);
    void OnMouseEventBase(wxMouseEvent& event);
    void OnMouseCaptureLost(wxMouseCaptureLostEvent& event);
    void OnMenuCommand(wxCommandEvent& event);
    void OnToolButtonClick(wxCommandEvent& event);

    RectT<double> usrRect{0, 0, 1, 1};
    RectT<double> fitRect;
    RectT<double> containerRect;
    RectT<double> zoomRect;
    RectT<double> previousZoomRect;
    wxRect areaRect;
    wxPoint popupPoint;
    int currentTool = kNormalTool;
    bool noXScale = false;
    bool noYScale = false;
    UICClassData* backgroundClassData = nullptr;
    RectTransform transform;
    ktMatrixStack matrixStack;
    uiLayer* activeLayer = nullptr;
    List<uiLayer*> layers;  ///< bottom first; owned
    RectT<double> dirtyRect;
    bool snapObjects = false;
    double snapSpacingX = 1;
    double snapSpacingY = 1;
    UICObject* selectionFocus = nullptr;
    uiCanvasListener* listener = nullptr;
    uiObjRef lastRightClick;
    bool fixedScale = false;

private:
    static constexpr int kHRulerHeight = 22;
    static constexpr int kVRulerWidth = 21;
    static constexpr int kScrollBarThickness = 12;

    /// A ruler, and the band of the scroll bar that runs the same way.
    struct Axis {
        int rulerPosition;
        int rulerThickness;
        int scrollBarThickness;
        bool rulerOn = true;
        bool cursorOn = true;
        bool scrollBarOn = false;
        wxString unit{};
        wxRect rulerBand{};
        ktUIScrollBar* scrollBar = nullptr;
        int lastScrollPos = 0;
    };

    /// The objects as last drawn, in client coordinates.
    struct Picture {
        wxBitmap bitmap;
        RectT<double> view;
        DevRect viewPixels;
        wxRect area;
        bool smooth = true;
        bool paintedSinceDrawn = false;
    };

    /// The picture with the marks of a large selection, kept while a drag changes neither.
    struct MarkedPicture {
        wxBitmap bitmap;
        std::vector<std::vector<int>> objects;  ///< for each layer
    };

    // uicanvas.cpp
    void AdoptLayer(std::unique_ptr<uiLayer> layer, int pos);
    bool LayerMatches(int index, int layer, int flags) const;
    UICObjectEditor* LayerEditor() const;
    UICObjectEditor* ObjectEditor() const;
    void StopEditingSelection(const List<UICObject*>& selection);

    // canvasinput.cpp
    void CreateToolButton();
    void TrackPointer(const wxMouseEvent& event, const PointT<double>& userPoint);
    void ShowMenuAt(const wxPoint& point);
    void NoteRightClick(const uiObjRef& object, const wxPoint& point);
    void RunMenu(wxMenu* menu);
    void OfferKey(wxKeyEvent& event, bool (UICObjectEditor::*handler)(wxKeyEvent&));

    // canvasview.cpp
    void ZoomByWheel(const wxMouseEvent& event, const PointT<double>& userPoint);
    void ZoomToRatio(double ratio);
    SizeT<double> PresentScale() const;
    void KeepFixedScale();
    void ShowAskedView();

    // canvaslayout.cpp
    void PlaceScrollBar(Axis& axis, int id, long style, const wxRect& place);
    void MoveCursors(const wxPoint& point);
    wxRect CursorRect(const Axis& axis) const;
    wxColour FrameColour() const;

    // canvaspainting.cpp
    void AddDirtyRect(const RectT<double>& rect);
    wxRect UpdatePicture();
    bool PreparePicture();
    int CountObjectsInView() const;
    RectT<double> UserRectAround(wxRect pixels, int margin) const;
    void DrawObjects(wxDC& dc, const wxRect& pixels, bool smooth);
    void DrawLayer(wxDC& dc, int index, const RectT<double>& repaintRect, const RectT<double>& reach, bool smooth);
    void DrawSelectionMarks(wxDC& dc);
    bool UpdateMarkedPicture();
    void PaintArea(wxDC& dc);
    void PaintFrame(wxDC& dc);
    void RepaintPixels(const wxRect& pixels);

    // canvasoutput.cpp
    void AddVideoFrame();

    std::unordered_map<const ktClassInfo*, UICObjectEditor*> editorTable;
    std::vector<UICObjectEditor*> registeredEditors;
    std::unique_ptr<UICObjectEditor> selectionEditor;
    std::unique_ptr<uiOrderedSelectionEditor> orderedSelectionEditor;
    std::unique_ptr<uiScrollHandEditor> scrollHandEditor;
    std::unique_ptr<uiZoomEditor> zoomEditor;
    wxBitmapButton* toolButton = nullptr;
    bool inMouseEvent = false;
    bool dragging = false;

    std::optional<SizeT<double>> recordedScale;  ///< user units per pixel, for a fixed scale
    std::optional<double> keptRatio;             ///< of a pixel's width in user units to its height
    RectT<double> askedView;                     ///< before it was widened to that ratio
    Axis horizontal{.rulerPosition = kRulerTop, .rulerThickness = 0, .scrollBarThickness = kScrollBarThickness};
    Axis vertical{.rulerPosition = kRulerLeft, .rulerThickness = 0, .scrollBarThickness = kScrollBarThickness};
    wxColour rulerColour;
    int borderWidth = 8;
    wxPoint mousePosition;

    Picture picture;
    MarkedPicture markedPicture;
    wxBrush backgroundBrush{wxColour(192, 192, 192)};
    bool allDirty = false;
    bool drawingObjects = false;
    bool drawingForPaper = false;
    bool paintEnabled = false;
    bool doubleBuffered = true;
    std::unique_ptr<wxDC> scratchDC;

    std::unique_ptr<KtVideoCapture> videoCapture;
    wxBitmap videoBitmap;

    wxDECLARE_EVENT_TABLE();
};
