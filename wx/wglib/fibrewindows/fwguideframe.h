#pragma once

#include "wx/wglib/frames/wgframes.h"

class FWGuide;
class vzCanvas;
class vzPlotraneW;

/// The window of a fibre: its cross-section on the left and, to the same scale, its index along a diameter.
class FWGuideFrame : public WGuideFrame {
public:
    FWGuideFrame(ktNodeView* view, wxWindow* parent);

    /// Null once the frame is closed.
    FWGuide* GetGuide() const;

    void EditWaveguide() override;
    void OnRefreshView() override;

protected:
    void PrintFn(int xSize, int ySize, int xOffset, int yOffset, int colourMode, bool eject, bool stack) override;
    void ExportFn(const KTString& fileName, int format, int colourMode, int width, int height, bool toFile) override;

private:
    void DrawPreview();

    vzCanvas* canvas_;
    // Owned by the canvas.
    vzPlotraneW* sectionChart_;
    vzPlotraneW* profileChart_;
};
