// The canvas on paper, in picture files and in videos.

#include <wx/app.h>
#include <wx/dcmemory.h>

#include "common/errors/kterror.h"
#include "common/text/ktstring.h"
#include "ui/canvas/uicanvas.h"
#include "ui/printing/export.h"
#include "ui/printing/print.h"
#include "ui/printing/videocapture.h"

namespace {

// Callback that DoPrint and DoExport receive together with `this`, so the void pointer must be a
// uiCanvas. Asking DoPaint for the whole window matches the client size that the target was fitted
// to.
void PaintCanvas(wxDC& dc, void* canvas, RectT<int>& target, bool monochrome) {
    auto& drawn = *static_cast<uiCanvas*>(canvas);
    const wxSize shown = drawn.GetClientSize();
    drawn.DoPaint(&dc, ktFitInto(target, {shown.x, shown.y}), !monochrome, true, false);
}

/// A frame is as large as the window up to the far corner of the drawing area.
wxSize VideoFrameSize(const wxRect& area) {
    // An area of 400 by 300 at (30, 20) needs a frame of 430 by 320. Frame pixels are thus window
    // pixels, and PaintFrame and PaintArea need no shift.
    return {area.x + area.width, area.y + area.height};
}

/// Nobody who repaints looks at `error`, and left there it would stop whatever comes next.
void ShowErrorLater() {
    Error failure;
    error.transferto(failure);
    // Frames are also added from within OnPaint, so the display waits for the event loop. The
    // lambda holds its own copy, because `failure` is gone by then.
    wxTheApp->CallAfter([failure] { Error(failure).display(); });
}

}  // namespace

// Maps window pixels onto the target through the origin and scale of the DC, so the drawing code
// keeps its usual coordinates. A source 400 wide at x = 30 and a target from 100 to 900 give scale
// 2 and origin 100 - 60 = 40, which puts pixel 30 at 100.
void uiCanvas::DoPaint(wxDC* dc, RectT<int> target, bool, bool wholeWindow, bool) {
    const wxRect source = wholeWindow ? GetClientRect() : areaRect;
    if (!dc || source.IsEmpty()) return;
    // A target of no length counts as one pixel, since a scale of 0 would leave nothing to draw
    // with.
    const auto atLeastOne = [](int length) { return length == 0 ? 1.0 : length; };
    const double scaleX = atLeastOne(target.right - target.left) / source.width;
    const double scaleY = atLeastOne(target.bottom - target.top) / source.height;

    const wxPoint oldOrigin = dc->GetDeviceOrigin();
    SizeT<double> oldScale;
    dc->GetUserScale(&oldScale.width, &oldScale.height);
    dc->SetDeviceOrigin(static_cast<int>(target.left - scaleX * source.x),
                        static_cast<int>(target.top - scaleY * source.y));
    dc->SetUserScale(scaleX, scaleY);

    // The flag must be set only while this drawing runs. With a DC, RefreshNow bypasses the stored
    // picture, but it also marks everything invalid, so the next paint of the window redraws the
    // picture in full.
    drawingForPaper = true;
    RefreshNow(true, dc);
    if (wholeWindow) DrawRulers(dc);
    drawingForPaper = false;

    dc->SetUserScale(oldScale.width, oldScale.height);
    dc->SetDeviceOrigin(oldOrigin.x, oldOrigin.y);
}

void uiCanvas::CmUICPrint() {
    int xSize = 0, ySize = 0, xOffset = 0, yOffset = 0, colourMode = 0;
    bool eject = false, verticalStack = false;
    if (PrintDlgFunc(GetParent(), &xSize, &ySize, &xOffset, &yOffset, &colourMode, &eject, &verticalStack) == 1)
        CmUICPrint(xSize, ySize, xOffset, yOffset, colourMode, eject, verticalStack);
}

void uiCanvas::CmUICPrint(int xSize, int ySize, int xOffset, int yOffset, int colourMode, bool eject,
                          bool verticalStack) {
    DoPrint(PaintCanvas, this, xSize, ySize, xOffset, yOffset, colourMode, eject, verticalStack);
}

void uiCanvas::CmUICExport() {
    KTString fileName;
    int format = 0, colourMode = 0, width = 0, height = 0;
    bool toFile = false;
    if (ExportDlgFunc(GetParent(), fileName, &format, &colourMode, &width, &height, &toFile) == 1)
        CmUICExport(fileName, format, colourMode, width, height, toFile);
}

void uiCanvas::CmUICExport(const char* fileName, int format, int colourMode, int width, int height, bool toFile) {
    // As on the screen: scaled, circles would be ellipses and letters stand apart.
    const wxSize shown = GetClientSize();
    DoExport(PaintCanvas, this, fileName, format, colourMode, width, height, toFile, {shown.x, shown.y});
}

bool uiCanvas::StartVideoCapture(const KTString& fileName, int frameRate, int codecChoice) {
    StopVideoCapture();
    const wxSize size = VideoFrameSize(areaRect);
    return videoCapture->Initialise(fileName, size.x, size.y, frameRate, codecChoice);
}

void uiCanvas::StopVideoCapture() {
    videoCapture->Release();
    // The next recording makes its own bitmap in AddVideoFrame.
    videoBitmap = wxNullBitmap;
}

bool uiCanvas::isVideoCaptureOn() const {
    return videoCapture->IsOpen();
}

// Composes the frame from the stored picture, frame and marks, so it has to run after
// UpdatePicture.
void uiCanvas::AddVideoFrame() {
    constexpr int kOpaqueDepth = 24;
    if (!isVideoCaptureOn() || areaRect.IsEmpty()) return;
    const wxSize size = VideoFrameSize(areaRect);
    if (!videoBitmap.IsOk() || videoBitmap.GetSize() != size) videoBitmap = wxBitmap(size, kOpaqueDepth);
    {
        // The block ends the life of the DC, which releases the bitmap before the encoder reads
        // it.
        wxMemoryDC dc(videoBitmap);
        PaintFrame(dc);
        PaintArea(dc);
    }

    const ErrorSetAside earlier;
    if (!videoCapture->AddNextFrame(videoBitmap)) ShowErrorLater();
}
