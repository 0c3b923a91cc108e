/*
 * Loads the bitmap files of building blocks, and scales and turns bitmaps for drawing. Scaling and
 * turning go through a wxImage, and are skipped when the size or the angle asks for no change.
 */
#include "circuit/blocks/vqbbbitmaps.h"

#include <wx/image.h>
#include <wx/log.h>

#include "common/numbers/ktnumeric.h"
#include "ui/toolkit/pictures.h"
#include "ui/toolkit/wxtext.h"

std::shared_ptr<const wxBitmap> VqLoadBBBitmap(const KTString& file, VqBBPicture::Kind kind) {
    const wxLogNull quiet;  // the caller reports a failure
    const wxImage image(ToWx(file), wxBITMAP_TYPE_BMP);
    if (!image.IsOk()) return nullptr;

    const wxBitmap bitmap(image);
    const bool isTool = kind == VqBBPicture::Kind::kTool;
    return std::make_shared<wxBitmap>(isTool ? ScaleBitmap(bitmap, ktSmallIconSize, ktSmallIconSize) : bitmap);
}

wxBitmap ScaleBitmap(const wxBitmap& source, int width, int height) {
    // A symbol that is zoomed far out comes to no pixel at all, which the toolkit refuses.
    const wxSize size(std::max(width, 1), std::max(height, 1));
    if (source.GetSize() == size) return source;
    return wxBitmap(source.ConvertToImage().Scale(size.x, size.y, wxIMAGE_QUALITY_NEAREST));
}

wxBitmap RotateBitmap90(const wxBitmap& source, double degrees) {
    // The second + 4 and % 4 bring negative turns into 0 to 3: -90 degrees gives -1, then 3, which
    // is one turn clockwise; 450 gives 5, then 1.
    const int quarterTurns = (ktRoundDoubleToNearestInt(degrees / 90) % 4 + 4) % 4;
    if (quarterTurns == 0) return source;

    const wxImage image = source.ConvertToImage();
    return wxBitmap(quarterTurns == 2 ? image.Rotate180() : image.Rotate90(/*clockwise=*/quarterTurns == 3));
}
