#pragma once

#include "wx/wglib/frames/wgframes.h"

class SwgCanvas;

/// The window of a slab node.
class SlabWGFrame : public wgNodeFrame {
public:
    SlabWGFrame(ktNodeView* view, wxWindow* parent);

    void OnMenuCommand(int id) override;
    void OnRefreshView() override;

protected:
    void PrintFn(int xSize, int ySize, int xOffset, int yOffset, int colourMode, bool eject, bool stack) override;
    void ExportFn(const KTString& fileName, int format, int colourMode, int width, int height, bool toFile) override;

private:
    SwgCanvas* canvas_;
};
