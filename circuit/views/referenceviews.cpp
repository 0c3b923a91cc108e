/*
 * Shows references to sub-circuits and building blocks. A device reference has two ways to be
 * drawn, and the editor frame decides between them: with one, Draw paints a closed box, and
 * without one, DrawLayerAt paints the objects of the sub-circuit layer by layer. A block reference
 * is a box with a picture, or with its name when there is no picture and the name fits. The name
 * and the picture both need the watch, which measures the text and supplies the scaled bitmap.
 */
#include "circuit/views/referenceviews.h"

#include <wx/dc.h>
#include <wx/menu.h>

#include <algorithm>

#include "circuit/blocks/vqbb.h"
#include "circuit/blocks/vqbbref.h"
#include "circuit/blocks/vqdeviceref.h"
#include "circuit/document/vqdevice.h"
#include "circuit/elements/vqport.h"
#include "circuit/sheets/referencesheets.h"
#include "circuit/views/circuitwatch.h"
#include "circuit/views/symbolpainter.h"
#include "common/geometry/rectangles.h"
#include "editor/frame/editorcommands.h"
#include "editor/views/uiobjectfactory.h"
#include "ui/canvas/drawoptions.h"
#include "ui/toolkit/wxtext.h"

VQ_IMPLEMENT_VIEW(VqDeviceRef, uiVqSection)
VQ_IMPLEMENT_VIEW(VqBBRef, uiVqElement)

namespace {

void AddShowItem(wxMenu& menu) {
    menu.Append(kCmdShowClicked, "&Show Sub-Device");
}

/// A canvas has one layer for the background, and then two for each object layer.
int ObjectLayerOf(int canvasLayer) {
    // Layers 2 and 3 give 1, layers 4 and 5 give 2.
    return (canvasLayer - 2) / 2 + 1;
}

}  // namespace

// uiVqDeviceRef

void uiVqDeviceRef::Draw(uiDrawOptions& options) {
    if (GetEditorFrame()) uiVqSection::Draw(options);
}

// The objects get views only while they are drawn, so there are none to keep in step with the sub-circuit.
void uiVqDeviceRef::DrawLayerAt(uiDrawOptions& options, int layer, const KTPlacement& placement) {
    const VqDevice* circuit = static_cast<VqDeviceRef&>(GetElement()).GetSubDevice();
    // Returning before PushMatrix keeps the matrix stack balanced. Draw covers the case with a
    // frame, so the box and the objects do not appear together.
    if (GetEditorFrame() || !circuit) return;

    const auto [z, x] = placement.GetPlanePosition();
    options.getMatrixStack().PushMatrix(placement.angle, z, x);
    for (const auto& object : circuit->GetObjects()) {
        const bool isReference = dynamic_cast<VqDeviceRef*>(object.get());
        // A nested reference passes whatever its own layer, since its objects may lie on any. It
        // gets the canvas layer below and filters its own objects by it.
        if (!isReference && object->GetObjectLayerIndex() != ObjectLayerOf(layer)) continue;
        const std::unique_ptr<uiAppObject> view = uiObjectFactory::Get().CreateView(*object, nullptr);
        if (view && isReference)
            view->DrawLayer(options, layer);
        else if (view)
            view->Draw(options);
    }
    options.getMatrixStack().PopMatrix();
}

bool uiVqDeviceRef::Contains(const PointT<double>& point) const {
    // The point is taken into the element's own coordinates first, because the symbol's rectangle
    // is given there.
    return ktIsPointInRect(GetSymbolRect(), GetElement().GetPlacement().ToObj(point)) || uiVqSection::Contains(point);
}

bool uiVqDeviceRef::ContainsInLayerAt(const PointT<double>& point, int) const {
    return GetElement().ContainsPoint(point);
}

RectT<double> uiVqDeviceRef::getLocalInvalidateRect() const {
    // The view may show the closed box or the objects within, so the area to repaint spans both
    // rectangles.
    RectT<double> rect = ktGetNormalRect(GetElement().GetBoundingRect());
    ktAccumulateRectBasic(rect, GetSymbolRect());
    return rect;
}

RectT<double> uiVqDeviceRef::getInvalidateRect() const {
    // The copies of an array lie outside the element's own rectangle and would otherwise keep
    // their old pixels.
    return GetElement().WithArrayCopies(uiVqSection::getInvalidateRect());
}

void uiVqDeviceRef::AddContextMenuItems(wxMenu& menu) {
    AddShowItem(menu);
    uiVqSection::AddContextMenuItems(menu);
}

// uiVqBBRef

void uiVqBBRef::Draw(uiDrawOptions& options) {
    uiVqElement::Draw(options);
    // DrawName uses the watch without asking again, so this test has to come first.
    if (GetEditorFrame() && GetWatch()) DrawName(options);
}

/// Of a block without a picture, if there is room between its ports.
void uiVqBBRef::DrawName(uiDrawOptions& options) const {
    const VqBB* block = static_cast<const VqBBRef&>(GetElement()).GetBB();
    if (!block || block->GetObjectPicture().GetBitmap()) return;
    const RectT<double> box = ktGetPlacedRect(GetSymbolRect(), GetElement().GetPlacement());
    // The name is centred, so this keeps three hit radii free at either end for the ports.
    const double room = NewPainter(options).ToPixels(box.Width() - 6 * VqPort::kHitRadius);
    if (GetWatch()->GetTextSize(block->getName()).x > room) return;
    options.getDC()->SetTextForeground(VqColours::kWhite);
    options.UCS_DrawText(ToWx(block->getName()), box.getCentre(), true);
}

void uiVqBBRef::DrawSymbol(VqSymbolPainter& painter) {
    const auto& reference = static_cast<const VqBBRef&>(GetElement());
    painter.DrawBox(kBody, VqColours::kSection);
    if (const wxBitmap* picture = reference.GetBB() ? reference.GetBB()->GetObjectPicture().GetBitmap() : nullptr)
        DrawPicture(painter, *picture);
    if (painter.ShowsDetailOf(reference.GetSymbolWidth()) && IsZStepSection(reference.GetSingleSection()))
        DrawZStepMarker(painter);
}

// It is shrunk to the inside of the box, and never enlarged.
void uiVqBBRef::DrawPicture(VqSymbolPainter& painter, const wxBitmap& picture) const {
    // Two pixels of the room go to the outline. In a room of 60 pixels a picture 100 wide shrinks
    // to 58, while one 40 wide stays as it is. Width and height are fitted apart, so the
    // proportions may change.
    const auto fit = [&](int own, double room) {
        constexpr double kOutlines = 2;
        return static_cast<int>(std::min<double>(own, painter.ToPixels(room) - kOutlines));
    };
    const wxSize size(fit(picture.GetWidth(), GetElement().GetSymbolLength()),
                      fit(picture.GetHeight(), GetElement().GetSymbolWidth()));
    // In a box of two pixels or less the size comes out as zero or negative, and no picture is
    // asked for.
    if (size.x > 0 && size.y > 0 && GetWatch()) painter.DrawBitmap(GetWatch()->GetPicture(picture, size, getAngle()));
}

void uiVqBBRef::AddContextMenuItems(wxMenu& menu) {
    AddShowItem(menu);
    AddZStepItem(menu, static_cast<VqBBRef&>(GetElement()).GetSingleSection());
}

void uiVqBBRef::OnEdited() {
    auto& reference = static_cast<VqBBRef&>(GetElement());
    KTString complaints = "";
    // The edit stands either way: values out of range are only reported, not put back.
    if (reference.GetVariables().CheckRanges(complaints)) return;
    wlprintf("Building block reference \"%s\" has BB variables out of range:\n%s", reference.GetName().Chars(),
             complaints.Chars());
}
