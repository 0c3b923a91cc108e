#include <wx/brush.h>
#include <wx/pen.h>

#include "editor/layers/ktlayer.h"
#include "ui/drawing/shading.h"

namespace {

wxColour ToWx(const ktLayerColour& colour) {
    return wxColour(std::max(colour.red, 0), colour.green, colour.blue);
}

}  // namespace

wxPen ktLayer::GetPen() const {
    return wxPen(ToWx(colour_));
}

wxBrush ktLayer::GetBrush() const {
    return ktMakeShadingBrush(ToWx(colour_), static_cast<ktShading>(shading_));
}
