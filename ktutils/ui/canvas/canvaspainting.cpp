// The objects are drawn into a picture, and only where it is invalid. A paint copies the picture and draws the marks
// over it, so a rubber band costs the same whatever lies beneath.

#include <cairo.h>
#include <wx/dcclient.h>
#include <wx/dcmemory.h>
#include <wx/graphics.h>

#include <cmath>
#include <span>

#include "common/geometry/rectangles.h"
#include "ui/canvas/classdata.h"
#include "ui/canvas/drawoptions.h"
#include "ui/canvas/objecteditor.h"
#include "ui/canvas/uicanvas.h"
#include "ui/canvas/uilayer.h"
#include "ui/drawing/marks.h"
#include "ui/drawing/pixelpainter.h"

namespace {

/// Pixels by which pens and handles may overhang an invalidate rectangle.
constexpr int kOverhang = 6;
/// Pixels around a repainted part within which objects are drawn.
constexpr int kReach = kOverhang + 2;
/// The picture is this much larger than needed, so that not every resize needs a new one.
constexpr int kSparePixels = 50;
/// With more objects in view, speed counts for more than smooth outlines.
constexpr int kMostSmoothObjects = 2000;
/// More selection marks are not drawn again for every step of a drag.
constexpr std::size_t kMostLiveMarks = 32;
/// More objects go without their marks while they are dragged: these would take longer than the objects.
constexpr int kMostMovingMarks = 1000;

void Fill(wxDC& dc, const wxRect& rect, const wxBrush& brush) {
    dc.SetPen(*wxTRANSPARENT_PEN);
    dc.SetBrush(brush);
    dc.DrawRectangle(rect);
}

wxBitmap NewBitmap(const wxSize& size, double scaleFactor) {
    constexpr int kOpaqueDepth = 24;
    wxBitmap bitmap;
    bitmap.CreateWithDIPSize(size, scaleFactor, kOpaqueDepth);
    return bitmap;
}

/// The parts that a paint event brings onto the screen. The window's update region is only the rectangle around them.
wxRegion GetPaintedRegion(const wxPaintDC& dc) {
    cairo_rectangle_list_t* parts =
        cairo_copy_clip_rectangle_list(static_cast<cairo_t*>(dc.GetGraphicsContext()->GetNativeContext()));
    wxRegion region;
    for (const auto& [x, y, width, height] : std::span(parts->rectangles, parts->num_rectangles))
        region.Union(wxRound(x), wxRound(y), wxRound(width), wxRound(height));
    cairo_rectangle_list_destroy(parts);
    return region;
}

/// Calls `visit` for the objects at these indices; one of them may remove others meanwhile.
void VisitObjects(const uiLayer& layer, const std::vector<int>& indices, const auto& visit) {
    for (const int index : indices)
        if (index <= layer.getNumObjects()) visit(*layer.getObject(index));
}

}  // namespace

// What is invalid

void uiCanvas::Invalidate() {
    allDirty = true;
    dirtyRect = transform.ToUsrValidated(DevRect(GetClientRect()));
    for (uiLayer* layer : layers) layer->DoubtAllObjects();
}

void uiCanvas::AddDirtyRect(const RectT<double>& rect) {
    RectT<double> added = ktGetNormalRect(rect);
    if (!(added.Width() > 0 || added.Height() > 0)) return;
    for (uiLayer* layer : layers) layer->DoubtObjectsIn(added);

    // The rectangle of a horizontal or vertical line has no area, but its line has.
    if (added.Width() == 0 || added.Height() == 0)
        ktGrowRect(added, transform.ToUsrDistanceX(1), transform.ToUsrDistanceY(1));
    ktAccumulateRect(dirtyRect, added);
}

void uiCanvas::InvalidateRect(const RectT<double>& rect) {
    AddDirtyRect(rect);
}

void uiCanvas::InvalidateGrownRect(const RectT<double>& rect, int dx, int dy) {
    RectT<double> grown = ktGetNormalRect(rect);
    ktGrowRect(grown, transform.ToUsrDistanceX(dx), transform.ToUsrDistanceY(dy));
    AddDirtyRect(grown);
}

void uiCanvas::InvalidateDevRect(const wxRect& rect) {
    AddDirtyRect(transform.ToUsrValidated(DevRect(rect)));
}

bool uiCanvas::HasDirtyRegions() {
    return allDirty || dirtyRect != RectT<double>();
}

void uiCanvas::Refresh(bool eraseBackground, const wxRect* rect) {
    if (rect)
        InvalidateDevRect(*rect);
    else
        Invalidate();
    wxWindow::Refresh(eraseBackground, rect);
}

void uiCanvas::RepaintPixels(const wxRect& pixels) {
    if (!pixels.IsEmpty()) wxWindow::Refresh(false, &pixels);
}

bool uiCanvas::EnablePaint(bool enable) {
    if (enable && !paintEnabled) RepaintPixels(GetClientRect());
    return paintEnabled = enable;
}

// The picture

void uiCanvas::RefreshNow(bool all, wxDC* dc) {
    if (drawingObjects) return;
    if (all) Invalidate();
    if (dc) return DrawObjects(*dc, areaRect, true);
    if (!IsShown()) return;

    RepaintPixels(UpdatePicture());
    AddVideoFrame();
    Update();
}

/// Draws what is invalid and answers the pixels that have changed.
wxRect uiCanvas::UpdatePicture() {
    if (areaRect.IsEmpty()) return {};
    const bool showsThisView = PreparePicture();
    if (!showsThisView) uiCanvas::DrawRulers(nullptr);

    wxRect pixels;
    if (allDirty || !showsThisView)
        pixels = areaRect;
    else if (uiCanvas::HasDirtyRegions())
        pixels = wxRect(transform.ToDevValidated(dirtyRect)).Inflate(kOverhang).Intersect(areaRect);

    if (!pixels.IsEmpty()) {
        // A part is drawn as the rest was, or it would stand out.
        if (pixels == areaRect) picture.smooth = CountObjectsInView() <= kMostSmoothObjects;
        wxMemoryDC dc(picture.bitmap);
        DrawObjects(dc, pixels, picture.smooth);
        picture.paintedSinceDrawn = false;
        markedPicture = {};
    }
    allDirty = false;
    dirtyRect = {};
    return pixels;
}

/// Makes the picture fit the window and the view; false when what it holds is of no use for them.
bool uiCanvas::PreparePicture() {
    const wxSize needed(areaRect.x + areaRect.width, areaRect.y + areaRect.height);
    const bool bitmapServes = picture.bitmap.IsOk() && picture.bitmap.GetScaleFactor() == GetDPIScaleFactor() &&
                              wxRect(picture.bitmap.GetLogicalSize()).Contains(areaRect);
    if (!bitmapServes) picture.bitmap = NewBitmap(needed + wxSize(kSparePixels, kSparePixels), GetDPIScaleFactor());

    const bool sameView = std::exchange(picture.view, transform.GetUsrRect()) == transform.GetUsrRect();
    const bool samePixels = std::exchange(picture.viewPixels, transform.GetDevRect()) == transform.GetDevRect();
    const bool sameArea = std::exchange(picture.area, areaRect) == areaRect;
    return bitmapServes && sameView && samePixels && sameArea;
}

RectT<double> uiCanvas::UserRectAround(wxRect pixels, int margin) const {
    return transform.ToUsrValidated(DevRect(pixels.Inflate(margin)));
}

int uiCanvas::CountObjectsInView() const {
    std::size_t count = 0;
    for (uiLayer* layer : layers)
        if (layer->IsVisible()) count += layer->FindObjectsMeeting(UserRectAround(areaRect, 0)).size();
    return static_cast<int>(count);
}

void uiCanvas::DrawObjects(wxDC& dc, const wxRect& pixels, bool smooth) {
    drawingObjects = true;
    const wxDCClipper clip(dc, pixels);
    dc.SetBackground(backgroundBrush);
    dc.SetFont(GetFont());
    dc.SetTextForeground(*wxBLACK);
    const wxBrush& ground =
        backgroundClassData && backgroundClassData->brush.IsOk() ? backgroundClassData->brush : *wxWHITE_BRUSH;
    if (ground.GetStyle() != wxBRUSHSTYLE_SOLID) Fill(dc, wxRect(pixels).Inflate(1), *wxWHITE_BRUSH);
    Fill(dc, wxRect(pixels).Inflate(1), ground);
    dc.SetBrush(*wxBLACK_BRUSH);
    dc.SetPen(*wxBLACK_PEN);

    const RectT<double> repaintRect = UserRectAround(pixels, 0);
    uiDrawOptions options(transform, nullptr, &dc, *this, repaintRect, matrixStack);
    OnBeforePaint(options);
    for (int i = 1; i <= layers.size(); ++i)
        if (IsLayerVisible(i)) DrawLayer(dc, i, repaintRect, UserRectAround(pixels, kReach), smooth);
    ktSetSmoothOutlines(dc, true);
    OnAfterPaint(options);
    drawingObjects = false;
}

/// First what the objects of other layers show in this one, then its own.
void uiCanvas::DrawLayer(wxDC& dc, int index, const RectT<double>& repaintRect, const RectT<double>& reach,
                         bool smooth) {
    uiLayer& layer = getLayer(index);
    dc.SetLogicalFunction(wxCOPY);
    ktSetSmoothOutlines(dc, smooth);

    for (uiLayer* other : layers) {
        const bool showsHere =
            (layer.getFlags() & uiLayer::kShowsOthers) || (other->getFlags() & uiLayer::kAppearsInOthers);
        if (other == &layer || !showsHere) continue;
        uiDrawOptions options(transform, other, &dc, *this, repaintRect, matrixStack);
        VisitObjects(*other, other->FindObjectsMeeting(reach),
                     [&](UICObject& object) { object.DrawLayer(options, index); });
    }

    uiDrawOptions options(transform, &layer, &dc, *this, repaintRect, matrixStack);
    VisitObjects(layer, layer.FindObjectsMeeting(reach), [&](UICObject& object) { object.Draw(options); });
}

// The marks

void uiCanvas::DrawTempObjects(wxDC* dc, bool withSelections) {
    if (!dc) return RepaintPixels(areaRect);
    if (withSelections) DrawSelectionMarks(*dc);
    if (!activeLayer) return;

    const RectT<double> repaintRect = UserRectAround(areaRect, 0);
    uiDrawOptions options(transform, activeLayer, dc, *this, repaintRect, matrixStack);
    if (UICObjectEditor* editor = LayerEditor()) ktDrawMark(*dc, [&] { editor->Draw(options); });
    if (UICObjectEditor* editor = ObjectEditor(); editor && activeLayer->getActiveObject())
        ktDrawMark(*dc, [&] { editor->Draw(options); });
}

void uiCanvas::DrawSelectionMarks(wxDC& dc) {
    wxRect pixels;
    if (!dc.GetClippingBox(pixels)) pixels = areaRect;
    const RectT<double> repaintRect = UserRectAround(pixels, uiLayer::kHitReach);

    ktSetSmoothOutlines(dc, picture.smooth);
    for (uiLayer* layer : layers) {
        uiDrawOptions options(transform, layer, &dc, *this, repaintRect, matrixStack);
        const std::vector<int> selected = layer->FindPartSelectedMeeting(repaintRect);
        if (selected.empty()) continue;
        // As one mark, since a change of the pen costs more than an outline.
        const auto drawMarkOf = [&](UICObject& object) { ktDrawMark(dc, [&] { object.DrawSelection(options); }); };
        ktDrawMark(dc, [&] { VisitObjects(*layer, selected, drawMarkOf); });
    }
    ktSetSmoothOutlines(dc, true);
}

/// True when the marked picture is up to date and worth using.
bool uiCanvas::UpdateMarkedPicture() {
    std::vector<std::vector<int>> selection;
    std::size_t count = 0;
    if (dragging && picture.paintedSinceDrawn) {
        for (uiLayer* layer : layers) {
            selection.push_back(layer->FindPartSelectedMeeting(UserRectAround(areaRect, uiLayer::kHitReach)));
            count += selection.back().size();
        }
    }
    if (count <= kMostLiveMarks) {
        markedPicture = {};
        return false;
    }

    if (selection != markedPicture.objects) {
        markedPicture = {NewBitmap(picture.bitmap.GetLogicalSize(), GetDPIScaleFactor()), std::move(selection)};
        wxMemoryDC dc(markedPicture.bitmap);
        dc.DrawBitmap(picture.bitmap, 0, 0);
        SetClippingRegion(dc);
        DrawSelectionMarks(dc);
    }
    return true;
}

std::unique_ptr<uiDrawOptions> uiCanvas::CreateTempObjDrawingOptions() {
    if (!scratchDC) {
        wxBitmap pixel(1, 1);
        scratchDC = std::make_unique<wxMemoryDC>(pixel);
    }
    return std::make_unique<uiDrawOptions>(transform, nullptr, scratchDC.get(), *this, dirtyRect, matrixStack);
}

void uiCanvas::DeleteTempObjDrawingOptions(std::unique_ptr<uiDrawOptions>) {
    DrawTempObjects(nullptr, true);
}

void uiCanvas::SetupSelDC(wxDC& dc, const wxPen& pen, const wxBrush& brush) const {
    dc.SetClippingRegion(areaRect.Inflate(2, 2));
    dc.SetPen(pen);
    dc.SetBrush(brush);
}

void uiCanvas::SetClippingRegion(wxDC& dc) const {
    dc.SetClippingRegion(areaRect);
}

// The window

void uiCanvas::OnPaint(wxPaintEvent&) {
    wxPaintDC dc(this);
    const wxRegion& exposed = GetUpdateRegion();

    if (paintEnabled && !drawingObjects) {
        if (const wxRect changed = UpdatePicture(); !changed.IsEmpty()) {
            if (GetPaintedRegion(dc).Contains(changed) != wxInRegion) RepaintPixels(changed);
            AddVideoFrame();
        }
    }
    wxRegion outsideArea = exposed;
    if (!areaRect.IsEmpty()) outsideArea.Subtract(areaRect);
    if (!outsideArea.IsEmpty()) PaintFrame(dc);
    if (exposed.Contains(areaRect) != wxOutRegion) PaintArea(dc);
    picture.paintedSinceDrawn = true;
}

/// Everything around the drawing area.
void uiCanvas::PaintFrame(wxDC& dc) {
    wxRegion frame(GetClientRect());
    if (!areaRect.IsEmpty()) frame.Subtract(areaRect);
    for (wxRegionIterator part(frame); part; ++part) Fill(dc, part.GetRect(), wxBrush(FrameColour()));
    DrawRulers(&dc);
    DrawCursors(dc);
}

/// While painting is off, no object or editor is asked for anything.
void uiCanvas::PaintArea(wxDC& dc) {
    if (areaRect.IsEmpty()) return;
    const wxDCClipper clip(dc, areaRect);
    if (!picture.bitmap.IsOk()) return Fill(dc, areaRect, wxBrush(FrameColour()));

    const bool live = paintEnabled && !drawingObjects;
    const bool marked = live && UpdateMarkedPicture();
    dc.DrawBitmap(marked ? markedPicture.bitmap : picture.bitmap, 0, 0);
    const bool crowdMoves = live && dragging && HasCapture() && !picture.paintedSinceDrawn &&
                            GetNumPartSelectedObjects() > kMostMovingMarks;
    if (live) DrawTempObjects(&dc, !marked && !crowdMoves);
}

// Drawing in user coordinates

void uiCanvas::UC_DrawLine(wxDC& dc, double x1, double y1, double x2, double y2) const {
    ktPixelPainter(dc, areaRect).DrawLine(transform.ToDevAccurate(x1, y1), transform.ToDevAccurate(x2, y2));
}

void uiCanvas::UC_DrawRectangle(wxDC& dc, double x, double y, double width, double height) const {
    ktPixelPainter(dc, areaRect)
        .DrawRectangle(transform.ToDevAccurate(x, y), transform.ToDevAccurate(x + width, y + height));
}

void uiCanvas::UC_DrawPolygon(wxDC& dc, int n, const PointT<double> points[], int fillStyle) const {
    if (n < 2) return;
    std::vector<PointT<double>> exact;
    for (const auto& point : std::span(points, n)) exact.push_back(transform.ToDevAccurate(point));
    if (fillStyle != wxWINDING_RULE) return ktPixelPainter(dc, areaRect).DrawPolygon(exact);

    std::vector<wxPoint> pixels;
    for (const auto& point : std::span(points, n)) pixels.push_back(transform.ToDev(point));
    dc.DrawPolygon(n, pixels.data(), 0, 0, wxWINDING_RULE);
}

void uiCanvas::UC_DrawLines(wxDC& dc, int n, const PointT<double> points[], double dx, double dy) const {
    std::vector<PointT<double>> exact;
    for (int i = 0; i < n; ++i) exact.push_back(transform.ToDevAccurate(points[i].x + dx, points[i].y + dy));
    ktPixelPainter(dc, areaRect).DrawPolyline(exact);
}

void uiCanvas::UC_DrawText(wxDC& dc, const wxString& text, double x, double y) const {
    dc.DrawText(text, ToDev(x, y));
}
