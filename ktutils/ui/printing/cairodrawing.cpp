#include "ui/printing/cairodrawing.h"

#include <wx/dcgraph.h>
#include <wx/graphics.h>

void ktDrawOnSurface(cairo_surface_t& surface, ktDrawCallback callback, void* data, RectT<int> rect, bool monochrome) {
    const std::unique_ptr<cairo_t, decltype(&cairo_destroy)> context(cairo_create(&surface), cairo_destroy);
    wxGCDC dc(wxGraphicsContext::CreateFromNative(context.get()));
    dc.SetBackground(*wxWHITE_BRUSH);
    callback(dc, data, rect, monochrome);
}
