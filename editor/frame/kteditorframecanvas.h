#pragma once

#include "editor/tools/uiselectioneditor.h"
#include "ui/canvas/uicanvas.h"

class ktEditorFrame;

/// The canvas of an editor window: it knows Escape, shows the pointer's position, and prints in the colours of paper.
class ktEditorFrameCanvas : public uiCanvas {
public:
    explicit ktEditorFrameCanvas(ktEditorFrame& frame);

    wxMenu* GetBackgroundRightClickMenu(const PointT<double>& point) override;
    void OnKeyDown(wxKeyEvent& event) override;
    void OnMouseEvent(wxMouseEvent& event, PointT<double>& userPoint) override;
    using uiCanvas::DoPaint;
    void DoPaint(wxDC* dc, RectT<int> target, bool colour, bool wholeWindow, bool noDoubleBuffer) override;

private:
    void OnEscape();
    void ShowPosition(const wxString& text);

    ktEditorFrame& frame_;
};

/// The selection tool of an editor window: a double click opens the window of an object that has one.
class ktEditorFrameSelectionEditor : public uiSelectionEditor {
public:
    explicit ktEditorFrameSelectionEditor(ktEditorFrame& frame) : frame_(frame) {}

    bool OnLeftDoubleClick(wxMouseEvent& event, PointT<double>& point) override;

private:
    ktEditorFrame& frame_;
};
