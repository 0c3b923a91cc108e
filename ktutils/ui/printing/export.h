#pragma once

// Export of anything that can draw itself, as a picture in a file or on the clipboard.

#include "ui/printing/drawcallback.h"

class KTString;
class wxWindow;

enum ktExportFormat : int {
    kExportBmp = 0,
    kExportPcx = 1,     ///< always goes to the file
    kExportVector = 2,  ///< SVG, of the drawing's own size
};

/// Of drawings that fit themselves into any rectangle.
inline constexpr SizeT<int> ktUsualVectorSize{800, 600};

/// Asks for the format, the size in pixels and the destination, and for a file also for its name; the clipboard gives
/// an empty name. Answers 1 when nothing was cancelled.
int ExportDlgFunc(wxWindow* parent, KTString& fileName, int* format, int* colourMode, int* width, int* height,
                  bool* toFile);

/// Does nothing while an error is pending, nor for an unknown format. Failures are in `error`, and leave an existing
/// file as it was. `width` and `height` are those of a bitmap.
void DoExport(ktDrawCallback callback, void* data, const char* fileName, int format, int colourMode, int width,
              int height, bool toFile, const SizeT<int>& vectorSize = ktUsualVectorSize);
