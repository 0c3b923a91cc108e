/*
 * Puts a scripted circuit into an editor window and lets tests act on it and compare it.
 * OpenEditor has to come first, since the accessors and the helpers work through the frame that it
 * opens. Record and CountSteps then show whether a gesture changed the circuit and how many undo
 * steps it left.
 */
#pragma once

#include <gtest/gtest.h>

#include "circuit/blocks/vqdevicelabels.h"
#include "circuit/document/vqdevice.h"
#include "circuit/frame/vqeditorframe.h"
#include "support/canvasuser.h"
#include "support/runningprogram.h"
#include "support/scriptedcircuit.h"
#include "support/userinput.h"

using Point = PointT<double>;

/// A circuit in its window, which shows the plane from (-1, -2) on at 50 pixels a unit.
class CircuitWindow : public testing::Test, public CircuitIn<RunningProgram> {
protected:
    void OpenEditor(const std::string& node = "c") {
        frame = &OpenWindow<VqEditorFrame>(node);
        CanvasUser(Canvas()).ShowFrom({-1, -2}, 50);
        // Taken last, so that tests start counting undo steps from the circuit as opened.
        History().TakeBaseCopy();
    }

    uiCanvas& Canvas() const { return *frame->GetCanvas(); }
    VqDevice& Circuit() const { return *frame->GetCircuit(); }
    ktCommandManager& History() const { return *frame->GetCommandManager(); }
    Point PositionOf(int object) const { return Circuit().GetObjectAt(object)->GetPosition(); }

    /// As a menu entry or a button does.
    void Choose(int id) const {
        wxCommandEvent command(wxEVT_MENU, id);
        frame->ProcessWindowEvent(command);
    }

    std::string Record() const {
        FBuff out;
        for (const auto& object : Circuit().GetObjects()) object->WriteBlock(out);
        Circuit().GetLabelsList().WriteBlock(out);
        return std::string(out.Text());
    }

    /// Counts them by undoing them all, and redoes them.
    int CountSteps() const {
        int steps = 0;
        for (; History().CanUndo(); ++steps) History().Undo();
        // Without this the circuit would be left as it was before the first step.
        for (int i = 0; i < steps; ++i) History().Redo();
        return steps;
    }

    std::vector<int> Selected() const {
        List<UICObject*> views;
        Canvas().getSelectionList(views);
        std::vector<int> indices;
        for (const UICObject* view : views)
            indices.push_back(Circuit().GetObjectIndex(static_cast<ktAppObject*>(view->getPrjObject())));
        return indices;
    }

    // Becomes null when the window is destroyed, which a test can wait for.
    wxWeakRef<VqEditorFrame> frame;
    MessageBoxes boxes;
};
