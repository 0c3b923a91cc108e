#pragma once

// The toolkit's side of the pictures of building blocks.

#include <wx/bitmap.h>

#include "circuit/blocks/vqbbpicture.h"

/// For VqBBPicture::SetLoader. The picture of a tool is brought to the size of the palette's buttons.
std::shared_ptr<const wxBitmap> VqLoadBBBitmap(const KTString& file, VqBBPicture::Kind kind);

// Both keep transparency, and share the pixels of the source when there is nothing to do.

/// To exactly that size, by nearest neighbour.
wxBitmap ScaleBitmap(const wxBitmap& source, int width, int height);
/// Anticlockwise, by the nearest multiple of 90 degrees.
wxBitmap RotateBitmap90(const wxBitmap& source, double degrees);
