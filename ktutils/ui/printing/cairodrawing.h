#pragma once

#include <cairo.h>

#include <memory>

#include "ui/printing/drawcallback.h"

struct ktCairoSurfaceRelease {
    void operator()(cairo_surface_t* surface) const { cairo_surface_destroy(surface); }
};
using ktCairoSurface = std::unique_ptr<cairo_surface_t, ktCairoSurfaceRelease>;

/// Runs the callback with a device context that draws on the surface, one device unit to one of the surface's.
void ktDrawOnSurface(cairo_surface_t& surface, const SizeT<int>& size, ktDrawCallback callback, void* data,
                     RectT<int> rect, bool monochrome);
