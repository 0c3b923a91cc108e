#include "ui/printing/cairodrawing.h"

#include <wx/dc.h>
#include <wx/dcgraph.h>
#include <wx/dcprint.h>
#include <wx/graphics.h>

#include "ui/printing/printerdrawing.h"

namespace {

/// The toolkit's own context on a Cairo one has no size, and clips everything away when a clipping region is removed.
class SizedDC : public wxDC {
public:
    SizedDC(cairo_t* context, const wxSize& size) : wxDC(new Impl(this, context, size)) {}

private:
    class Impl : public wxGCDCImpl {
    public:
        Impl(wxDC* owner, cairo_t* context, const wxSize& size)
            : wxGCDCImpl(owner, wxGraphicsContext::CreateFromNative(context)), size_(size) {}

        void DoGetSize(int* width, int* height) const override {
            if (width) *width = size_.x;
            if (height) *height = size_.y;
        }

    private:
        wxSize size_;
    };
};

}  // namespace

void ktDrawOnSurface(cairo_surface_t& surface, const SizeT<int>& size, ktDrawCallback callback, void* data,
                     RectT<int> rect, bool monochrome) {
    const std::unique_ptr<cairo_t, decltype(&cairo_destroy)> context(cairo_create(&surface), cairo_destroy);
    SizedDC dc(context.get(), {size.width, size.height});
    dc.SetBackground(*wxWHITE_BRUSH);
    dc.SetBrush(*wxWHITE_BRUSH);
    dc.SetPen(*wxBLACK_PEN);
    dc.SetFont(*wxNORMAL_FONT);
    callback(dc, data, rect, monochrome);
}

void ktDrawOnPage(wxDC& page, const std::function<void(wxDC&)>& draw) {
    auto* context =
        dynamic_cast<wxPrinterDC*>(&page) ? static_cast<cairo_t*>(page.GetImpl()->GetCairoContext()) : nullptr;
    if (!context) return draw(page);
    SizedDC dc(context, page.GetSize());
    draw(dc);
}
