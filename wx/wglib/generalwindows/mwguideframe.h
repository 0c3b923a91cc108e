#pragma once

#include "wx/wglib/frames/wgframes.h"

class MwgCanvas;

/// The window of a general waveguide.
class MWGuideFrame : public WGuideFrame {
public:
    enum CommandId : int { kIdUndoLastMove = 34, kIdToggleSnap = 35, kIdSnapParameters = 36 };

    MWGuideFrame(ktNodeView* view, wxWindow* parent);

    void OnMenuCommand(int id) override;
    void OnRefreshView() override;
    void EditWaveguide() override;

protected:
    void PrintFn(int xSize, int ySize, int xOffset, int yOffset, int colourMode, bool eject, bool stack) override;
    void ExportFn(const KTString& fileName, int format, int colourMode, int width, int height, bool toFile) override;
    void OnLeaveNode() override;

private:
    void AddSnapTools();

    MwgCanvas* canvas_;
};
