#pragma once

#include <gmock/gmock.h>

#include "editor/frame/kteditorframe.h"
#include "editor/objects/ktclipboard.h"
#include "support/canvasuser.h"
#include "support/runningprogram.h"
#include "support/scriptedcircuit.h"
#include "support/userinput.h"
#include "ui/canvas/uilayer.h"

/// As a menu item, a button or a key sends it.
inline void Choose(wxFrame& frame, int id) {
    wxCommandEvent command(wxEVT_MENU, id);
    frame.ProcessWindowEvent(command);
}

inline bool IsEnabled(wxFrame& frame, int id) {
    wxUpdateUIEvent query(id);
    query.SetEventObject(&frame);
    frame.ProcessWindowEvent(query);
    return query.GetEnabled();
}

inline std::string RecordOf(const ktEditorFrame& frame) {
    FBuff record;
    frame.GetDevice()->WriteBlock(record);
    return std::string(record.Text());
}

/// The objects whose views the canvas draws, in that order, by their indices in the document.
inline std::vector<int> ShownObjects(const ktEditorFrame& frame, bool selectedOnly = false) {
    std::vector<int> indices;
    for (int i = frame.GetFirstObjectCanvasLayer(); i <= frame.GetCanvas()->getNumLayers(); ++i)
        for (const UICObject* view : frame.GetCanvas()->getLayer(i).getObjects())
            if (!selectedOnly || view->IsSelected())
                indices.push_back(frame.GetDevice()->GetObjectIndex(static_cast<ktAppObject*>(view->getPrjObject())));
    return indices;
}

inline void Select(ktEditorFrame& frame, const std::vector<int>& indices) {
    frame.GetCanvas()->UnselectAll();
    for (uiLayer* layer : frame.GetCanvas()->getLayers())
        for (UICObject* view : layer->getObjects())
            if (std::ranges::count(indices,
                                   frame.GetDevice()->GetObjectIndex(static_cast<ktAppObject*>(view->getPrjObject()))))
                view->Select();
    frame.GetCanvas()->OnUnorderedSelectionChanged();
}

/// A circuit of 40 by 24 units, whose window is opened when the test has filled it.
class CircuitWindow : public testing::Test, public CircuitIn<RunningProgram> {
protected:
    CircuitWindow() {
        ktGetClipboard().Clear();
        Do("d.setdimensions(0,40,0,24)");
    }

    ktEditorFrame& Frame() {
        if (!frame_) frame_ = &OpenWindow<ktEditorFrame>("p.findnode(C)");
        return *frame_;
    }
    uiCanvas& Canvas() { return *Frame().GetCanvas(); }
    ktDevice& Circuit() { return *Frame().GetDevice(); }
    ktPlanPoint PositionOf(int index) { return Circuit().GetObjectAt(index)->GetPosition(); }

    /// 1 and 2 are sections, 3 links them, 4 feeds the first and 5 watches the second.
    void AddChain() {
        Do("d.addwgsection(1,8,12); d.addwgsection(1,20,12); d.addlink(1,1,2,2,1);"
           "d.addoptosource(1,1,1); d.addmonitor(1,2,2)");
    }

    MessageBoxes boxes;

private:
    wxWeakRef<ktEditorFrame> frame_;
};
