#pragma once

#include "wx/wglib/frames/wgframes.h"

class RWGuide;
class RwgCanvas;
class SwgCanvas;

/// The items of the menu that edits the slices.
enum wgSliceCommandId : int {
    kWgIdInsertSlice = 40,
    kWgIdCopySlices = 41,
    kWgIdPasteSlices = 42,
    kWgIdDeleteSlices = 43,
    kWgIdCutSlices = 44,
};

/// The window of a rectangular guide: its slices on the left, the layers of the current slice on the right.
class RWGuideFrame : public WGuideFrame {
public:
    RWGuideFrame(ktNodeView* view, wxWindow* parent);

    /// Null once the frame is closed.
    RWGuide* GetGuide() const;
    SwgCanvas& GetSlabCanvas() const { return *slabCanvas_; }

    /// From 1; 0 is none. The status line describes it.
    int GetCurrentSlice() const { return currentSlice_; }
    void SetCurrentSlice(int slice);

    /// Opens the dialog of the whole guide at a slice.
    void EditGuide(int slice);
    void EditWaveguide() override { EditGuide(currentSlice_); }
    void OnMenuCommand(int id) override;
    void OnRefreshView() override;

protected:
    void PrintFn(int xSize, int ySize, int xOffset, int yOffset, int colourMode, bool eject, bool stack) override;
    void ExportFn(const KTString& fileName, int format, int colourMode, int width, int height, bool toFile) override;

private:
    void ShowSliceStatus();

    int currentSlice_ = 0;
    RwgCanvas* ribCanvas_;
    SwgCanvas* slabCanvas_;
};
