#include "ui/printing/export.h"

#include <cairo-svg.h>
#include <wx/clipbrd.h>
#include <wx/dcmemory.h>
#include <wx/imagbmp.h>
#include <wx/imagpcx.h>
#include <wx/mstream.h>

#include <span>
#include <string>

#include "common/errors/kterror.h"
#include "common/files/replacefile.h"
#include "ui/printing/cairodrawing.h"

namespace {

constexpr int kLongestSide = 32767;
constexpr long long kMostPixels = 1LL << 28;

void PutOnClipboard(std::unique_ptr<wxDataObject> data) {
    const wxClipboardLocker open;
    if (!open || !wxTheClipboard->SetData(data.release())) error.set("The picture could not be put on the clipboard.");
}

/// Thin smoothed lines are grey, and have to come out black.
void MakeBlackAndWhite(wxImage& image) {
    constexpr unsigned char kDarkestWhite = 176;
    image = image.ConvertToGreyscale();
    for (unsigned char& channel : std::span(image.GetData(), std::size_t{3} * image.GetWidth() * image.GetHeight()))
        channel = channel < kDarkestWhite ? 0 : 255;
}

/// Not valid when there is no memory for it.
wxImage DrawImage(ktDrawCallback callback, void* data, int width, int height, bool monochrome) {
    constexpr int kOpaqueDepth = 24;
    wxBitmap bitmap(width, height, kOpaqueDepth);
    {
        wxMemoryDC dc(bitmap);
        dc.SetBackground(*wxWHITE_BRUSH);
        dc.Clear();
        RectT<int> rect{0, 0, width, height};
        callback(dc, data, rect, monochrome);
    }
    wxImage image = bitmap.ConvertToImage();
    if (monochrome && image.IsOk()) {
        MakeBlackAndWhite(image);
        image.SetOption(wxIMAGE_OPTION_BMP_FORMAT, wxBMP_1BPP_BW);
    }
    return image;
}

void SaveImage(wxImage& image, wxImageHandler&& writer, const char* fileName) {
    wxMemoryOutputStream stream;
    if (!writer.SaveFile(&image, stream, /*verbose*/ false))
        return error.set("The picture could not be saved as %s.", fileName);
    const auto* bytes = static_cast<const char*>(stream.GetOutputStreamBuffer()->GetBufferStart());
    ReplaceFile(fileName, {bytes, stream.GetSize()});
}

void ExportBitmap(ktDrawCallback callback, void* data, const char* fileName, int format, bool monochrome, int width,
                  int height, bool toFile) {
    const bool possible = std::min(width, height) > 0 && std::max(width, height) <= kLongestSide &&
                          static_cast<long long>(width) * height <= kMostPixels;
    wxImage image = possible ? DrawImage(callback, data, width, height, monochrome) : wxImage();
    if (!image.IsOk()) return error.set("A picture of %d x %d pixels cannot be made.", width, height);

    if (format == kExportPcx)
        SaveImage(image, wxPCXHandler(), fileName);
    else if (toFile)
        SaveImage(image, wxBMPHandler(), fileName);
    else
        PutOnClipboard(std::make_unique<wxBitmapDataObject>(wxBitmap(image)));
}

void ExportVector(ktDrawCallback callback, void* data, const char* fileName, bool monochrome, const SizeT<int>& size,
                  bool toFile) {
    std::string svg;
    const auto append = [](void* text, const unsigned char* bytes, unsigned length) {
        static_cast<std::string*>(text)->append(reinterpret_cast<const char*>(bytes), length);
        return CAIRO_STATUS_SUCCESS;
    };
    const ktCairoSurface surface(cairo_svg_surface_create_for_stream(append, &svg, size.width, size.height));
    cairo_svg_surface_set_document_unit(surface.get(), CAIRO_SVG_UNIT_PX);
    ktDrawOnSurface(*surface, size, callback, data, {0, 0, size.width, size.height}, monochrome);
    cairo_surface_finish(surface.get());
    if (const cairo_status_t status = cairo_surface_status(surface.get()))
        return error.set("The drawing could not be made: %s.", cairo_status_to_string(status));

    if (toFile) {
        ReplaceFile(fileName, svg);
    } else {
        auto drawing = std::make_unique<wxCustomDataObject>(wxDataFormat("image/svg+xml"));
        drawing->SetData(svg.size(), svg.data());
        PutOnClipboard(std::move(drawing));
    }
}

}  // namespace

void DoExport(ktDrawCallback callback, void* data, const char* fileName, int format, int colourMode, int width,
              int height, bool toFile, const SizeT<int>& vectorSize) {
    if (error) return;
    if (!fileName) fileName = "";
    if (format == kExportBmp || format == kExportPcx)
        ExportBitmap(callback, data, fileName, format, colourMode != kColourModeColour, width, height, toFile);
    else if (format == kExportVector)
        ExportVector(callback, data, fileName, colourMode == kColourModeMonochrome, vectorSize, toFile);
}
