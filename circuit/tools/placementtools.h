#pragma once

// The tools that put something at a point of the circuit. Each click runs one statement, and the tool stays in use.

#include <functional>

#include "editor/tools/uiplacementeditor.h"

class VqDevice;
class VqEditorFrame;

/// What all tools of a circuit's window share.
class uiVqPlacementEditor : public uiPlacementEditor {
public:
    explicit uiVqPlacementEditor(VqEditorFrame& frame);

    /// Only presses in the drawing area reach Place.
    bool OnLeftDown(wxMouseEvent& event, PointT<double>& point) final;

protected:
    /// False when the press is of no use. Its statement may delete the tool.
    virtual bool Place(const wxPoint& pixel, PointT<double> point) = 0;
    VqDevice& GetCircuit() const;
    int GetObjectLayer() const;
    /// A call on the circuit, without its path.
    void Run(const KTString& call) const;
};

/// Adds an element exactly where the user clicks.
class uiVqElementPlacementEditor : public uiVqPlacementEditor {
public:
    /// Both are literals; the circuit's command is "add" and the type word.
    uiVqElementPlacementEditor(VqEditorFrame& frame, const char* typeWord, const char* cursorName);

    void OnEditeeSet() override { SetCursor(GetNamedCursor(cursorName_)); }

private:
    bool Place(const wxPoint& pixel, PointT<double> point) override;

    const char* typeWord_;
    const char* cursorName_;
};

/// Adds a reference to a building block, on the snap grid.
class uiVqBBRefPlacementEditor : public uiVqPlacementEditor {
public:
    /// The function gives the block's number among those of the circuit's libraries.
    uiVqBBRefPlacementEditor(VqEditorFrame& frame, std::function<int()> chosenBlock);

private:
    bool Place(const wxPoint& pixel, PointT<double> point) override;

    std::function<int()> chosenBlock_;
};
