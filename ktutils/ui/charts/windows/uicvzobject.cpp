/*
 * Draws charts into rectangles of a drawing canvas by scaling and shifting a chart's own units
 * onto the rectangle and letting the chart paint itself. Both object classes go through DrawChart,
 * which turns down a widget that sits on a chart canvas. It then puts the mapping either on the
 * toolkit context or, for an accurate chart, on the widget's own drawing state.
 */
#include "ui/charts/windows/uicvzobject.h"

#include "common/errors/kterror.h"
#include "common/text/ktstring.h"
#include "ui/canvas/drawoptions.h"
#include "ui/canvas/uicanvas.h"
#include "ui/charts/windows/vzoverlay.h"

KT_IMPLEMENT_CLASS(UICVZObject, UICRectangle)
KT_IMPLEMENT_CLASS(UICVZMultiObject, UICRectangle)

namespace {

/// Moves the origin of a toolkit context or of a widget's drawing state to `corner`, and scales it further.
void Nest(auto& mapping, wxPoint origin, const PointT<double>& corner, const PointT<double>& scale) {
    // One kind of mapping returns its scale through references, the other through pointers; the
    // test picks the matching call at compile time.
    PointT<double> outer;
    if constexpr (requires { mapping.GetUserScale(outer.x, outer.y); })
        mapping.GetUserScale(outer.x, outer.y);
    else
        mapping.GetUserScale(&outer.x, &outer.y);
    // The corner is in units of the outer mapping, so it is scaled before the old origin is added.
    // With outer scale 2, origin 10, corner 50 and scale 0.5, the new scale is 1 and the new
    // origin 110.
    mapping.SetUserScale(outer.x * scale.x, outer.y * scale.y);
    mapping.SetDeviceOrigin(vzPlotraneW::ToUnit(outer.x * corner.x + origin.x),
                            vzPlotraneW::ToUnit(outer.y * corner.y + origin.y));
}

// The drawing state outlives this painting, so its scale and origin must be put back. Otherwise
// the next drawing would nest in this one: a scale of 0.5 would become 0.25.
void PaintAccurately(vzPlotraneW& widget, wxDC& dc, const PointT<double>& corner, const PointT<double>& scale) {
    vzDC& state = widget.DrawingState();
    PointT<double> ownScale;
    wxPoint ownOrigin;
    state.GetUserScale(ownScale.x, ownScale.y);
    state.GetDeviceOrigin(ownOrigin.x, ownOrigin.y);

    Nest(state, ownOrigin, corner, scale);
    widget.DoPaint(&dc);
    state.SetUserScale(ownScale.x, ownScale.y);
    state.SetDeviceOrigin(ownOrigin.x, ownOrigin.y);
}

/// False when the widget belongs to a chart canvas.
bool DrawChart(vzPlotraneW& widget, const RectT<double>& rect, uiDrawOptions& options, const char* className) {
    if (widget.getCanvas()) {
        CodeError(ktFormat("Code Error in %s::Draw - the widget must not be inserted ANYWHERE else before being "
                           "inserted into the UICVZObject",
                           className),
                  __FILE__, __LINE__);
        return false;
    }
    const PointT<double> corner = options.getRectTransform().ToDevAccurate(rect.left, rect.top);
    const PointT<double> opposite = options.getRectTransform().ToDevAccurate(rect.right, rect.bottom);
    const PointT<double> scale((opposite.x - corner.x) / widget.UnitWidth(),
                               (opposite.y - corner.y) / widget.UnitHeight());
    // A scale of zero, infinity or not-a-number has nothing to show. That is no error, so the
    // result is true and a multi-object goes on to its next chart.
    if (!std::isnormal(scale.x) || !std::isnormal(scale.y)) return true;

    widget.SetMessageParent(options.getCanvas().GetParent());
    wxDC& dc = *options.getDC();
    if (widget.DrawingState().IsAccurate()) {
        PaintAccurately(widget, dc, corner, scale);
    } else {
        const vzMappingKeeper keeper(dc);
        Nest(dc, dc.GetDeviceOrigin(), corner, scale);
        widget.DoPaint(&dc);
    }
    return true;
}

}  // namespace

void UICVZObject::Draw(uiDrawOptions& options) {
    DrawChart(widget_, rect, options, "UICVZObject");
}

// The argument is already a copy, so assigning an element to itself works and the old chart goes
// only once the new one exists.
UICVZElement& UICVZElement::operator=(UICVZElement other) {
    widget = std::move(other.widget);
    rect = other.rect;
    return *this;
}

// Stops at the first widget that DrawChart turns down; the elements after it are not drawn.
void UICVZMultiObject::Draw(uiDrawOptions& options) {
    for (const UICVZElement& element : elements_)
        if (!DrawChart(*element.widget, element.rect, options, "UICVZMultiObject")) return;
}

// A null widget is dropped here because Draw and SetAccurate use the pointer without a check.
void UICVZMultiObject::AddElement(std::unique_ptr<vzPlotraneW> widget, const RectT<double>& place) {
    if (widget) elements_.emplace_back(std::move(widget), place);
}

void UICVZMultiObject::SetAccurate(bool accurate) {
    for (const UICVZElement& element : elements_) element.widget->DrawingState().SetAccurate(accurate);
}
