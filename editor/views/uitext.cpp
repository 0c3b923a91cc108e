#include "editor/views/uitext.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "common/geometry/rectangles.h"
#include "common/geometry/vectors.h"
#include "common/numbers/ktnumeric.h"
#include "editor/frame/kteditorframe.h"
#include "editor/layers/ktmasklayer.h"
#include "editor/placed/kttext.h"
#include "editor/views/viewlayers.h"
#include "ui/canvas/drawoptions.h"

KT_IMPLEMENT_CLASS(uiText, uiAppPlacedObject)

namespace {

using Point = PointT<double>;

/// The width of a pen that can stand for the strokes; nothing when they have to be filled as areas.
std::optional<int> PenWidthFor(double lineWidth, const RectTransform& transform, const ktObjectLayer& layer) {
    constexpr double kHairline = 1.5, kWidestPen = 8, kMostStretch = 1.5;
    constexpr int kSolidShading = 1;
    const auto [thin, thick] = std::minmax({transform.ToDevDistanceX(lineWidth), transform.ToDevDistanceY(lineWidth)});
    if (thick < kHairline) return 1;
    const double diagonal = std::hypot(thin, thick);
    if (diagonal < kWidestPen && thick < kMostStretch * thin && layer.GetShading() == kSolidShading)
        return static_cast<int>(std::lround(diagonal));
    return std::nullopt;
}

void DrawThinStrokes(uiDrawOptions& options, const ktText::Strokes& strokes) {
    for (const std::vector<Point>& stroke : strokes) {
        List<Point> curve;
        for (const Point& point : stroke) curve.append(point);
        options.UCS_DrawCurve(curve);
    }
}

/// The segment, widened to both sides and rounded at its ends.
List<Point> CapsuleAround(const Point& from, const Point& to, double halfWidth) {
    constexpr int kStepsPerEnd = 12;
    List<Point> outline;
    double side = ktGetAngleRadians(from, to) + std::numbers::pi / 2;
    for (const Point& end : {from, to}) {
        for (int step = 0; step <= kStepsPerEnd; ++step)
            outline.append(
                ktGetPointAlong(end, ktPolarToCartesian(halfWidth, side + step * std::numbers::pi / kStepsPerEnd), 1));
        side += std::numbers::pi;
    }
    return outline;
}

void DrawThickStrokes(uiDrawOptions& options, const ktText::Strokes& strokes, double halfWidth) {
    RectT<double> area = ktGetNormalRect(options.getRepaintRect());
    ktGrowRect(area, halfWidth);
    for (const std::vector<Point>& stroke : strokes)
        for (std::size_t i = 1; i < stroke.size(); ++i)
            if (ktIsLineInRect(area, options.ToAbs(stroke[i - 1]), options.ToAbs(stroke[i])))
                options.UCS_DrawPolygon(CapsuleAround(stroke[i - 1], stroke[i], halfWidth));
}

}  // namespace

// uiText

ktText& uiText::GetText() const {
    return static_cast<ktText&>(GetPlacedObject());
}

void uiText::setPrjObject(KTObject* object) {
    uiAppPlacedObject::setPrjObject(object);
    shownLayer_ = object ? GetText().GetObjectLayer() : nullptr;
}

void uiText::Draw(uiDrawOptions& options) {
    const ktText& text = GetText();
    const ktObjectLayer* layer = text.GetObjectLayer();
    const double lineWidth = std::abs(text.lineWidth.GetValue());
    if (GetSection() || !layer || DoubleIsZero(lineWidth)) return;

    wxDC& dc = *options.getDC();
    options.getMatrixStack().PushMatrix(getAngle(), getPosition().x, getPosition().y);
    if (const std::optional<int> width = PenWidthFor(lineWidth, options.getRectTransform(), *layer)) {
        dc.SetPen(wxPen(layer->GetPen().GetColour(), *width));
        DrawThinStrokes(options, text.GetStrokes());
    } else {
        dc.SetPen(*wxTRANSPARENT_PEN);
        dc.SetBrush(layer->GetBrush());
        DrawThickStrokes(options, text.GetStrokes(), lineWidth / 2);
    }
    options.getMatrixStack().PopMatrix();
}

bool uiText::Contains(const Point& point) const {
    return !GetSection() && GetText().ContainsPoint(point);
}

bool uiText::ContainsInLayer(const Point& point, int layer) const {
    return GetEditorFrame() && layer == GetEditorFrame()->GetCanvasLayerForObject(GetText()) && Contains(point);
}

RectT<double> uiText::getLocalInvalidateRect() const {
    RectT<double> rect = uiAppPlacedObject::getLocalInvalidateRect();
    ktGrowRect(rect, std::abs(GetText().lineWidth.GetValue()) / 2);
    return rect;
}

void uiText::OnEvent(ktEvent& event, int datum) {
    if (event.id == KTEVT_CHANGED && GetCanvas() && GetEditorFrame() && !getParentUi()) FollowObjectLayer();
    uiAppPlacedObject::OnEvent(event, datum);
}

void uiText::FollowObjectLayer() {
    const ktObjectLayer* layer = GetText().GetObjectLayer();
    if (std::exchange(shownLayer_, layer) != layer) uiMoveToItsCanvasLayer(*this);
}

std::unique_ptr<ktPropertyEditor> uiText::CreatePropertyEditor(wxWindow* parent, const wxPoint& position,
                                                               ktAppObject& copy) {
    return std::make_unique<uiTextPropEditor>(parent, position, static_cast<ktText&>(copy));
}

// uiTextPropEditor

uiTextPropEditor::uiTextPropEditor(wxWindow* parent, const wxPoint& position, ktText& text)
    : ktAppPlacedObjectPropEditor(parent, position, text), text_(text), layer_(text.GetObjectLayerIndex()) {
    AddSubheader("Text");
    AddProp("Text", "text", text.text, "");
    AddParameter("Height", "height of the text in the object-coordinates x-direction", text.height, ktMicronsString);
    AddParameter("AspectRatio", "aspect ratio of the characters", text.aspectRatio);
    AddParameter("LineWidth", "width of the lines of the characters", text.lineWidth, ktMicronsString);
    AddProp("Font", "simplex, serif, sans serif or triplex font", text.font, "Simplex;Serif;Sans Serif;Triplex",
            nullptr);

    std::vector<KTString> names;
    const ktDevice& document = *text.GetDevice();
    for (int i = document.GetObjectLayerList()->GetNumLayers(); i >= 1; --i) {
        if (!dynamic_cast<const ktMaskLayer*>(document.GetObjectLayer(i))) continue;
        names.push_back(document.GetObjectLayer(i)->GetName());
        maskLayers_.push_back(i);
    }
    AddSubheader("Layer");
    AddProp("ObjectLayer", "object layer", layer_, names, maskLayers_.data());
    SetValueColumnWidth(FromDIP(200));
}

void uiTextPropEditor::ApplyRows() {
    ktAppPlacedObjectPropEditor::ApplyRows();
    text_.SetObjectLayerIndex(layer_);
}
