#pragma once

#include <gmock/gmock.h>

#include "editor/history/ktcommandmanager.h"
#include "editor/placed/ktsection.h"
#include "editor/sections/ktsectioneditorframe.h"
#include "structure/frame/fseditorframe.h"
#include "support/canvasuser.h"
#include "support/runningprogram.h"
#include "support/userinput.h"
#include "ui/canvas/uilayer.h"

/// A structure `c.device` of three physical layers, 1, 2 and 1 um thick. Its mask layer grows the middle one under its
/// objects; object layer 2 holds bodies.
class CutStructure : public testing::Test, public RunningProgram {
protected:
    using Point = PointT<double>;
    using Rect = RectT<double>;

    CutStructure() {
        Do("p.addsubnode(FsDevice,S); Ref& c = p.findnode(S)");
        for (const char* edit : {"setdimensions(-10,10,-5,5)", "physicallayers.addlayer()", "physicallayers.addlayer()",
                                 "physicallayers.layers[2].thickness=2", "physicallayers.layers[2].rix=3.5",
                                 "objectlayers.layers[1].settoplayer(2)", "objectlayers.layers[1].setbottomlayer(2)",
                                 "objectlayers.layers[1].inverse=1", "objectlayers.add3dobjectlayer()"})
            Edit(edit);
    }

    void Edit(const std::string& call) { Do("c.device." + call); }
    /// As a step of the history.
    void EditInWindow(const std::string& call) {
        Plan().GetCommandManager()->Execute(Device().GetPath() + "." + call.c_str(), true);
    }
    ktDevice& Device() { return At<ktDevice>("c.device"); }
    template <class T = ktAppPlacedObject>
    T& Last() {
        return dynamic_cast<T&>(*Device().GetObjects().back());
    }

    FsEditorFrame& Plan() {
        if (!plan_) plan_ = &OpenWindow<FsEditorFrame>("c");
        return *plan_;
    }
    /// Adds a section and opens its window.
    ktSectionEditorFrame& OpenSection(const std::string& call) {
        Plan();
        EditInWindow(call);
        Plan().ShowViewFrame(Last());
        auto& frame = dynamic_cast<ktSectionEditorFrame&>(*Plan().GetDependentFrames().back());
        EXPECT_TRUE(ShowAndActivate(frame));
        return frame;
    }
    static void Choose(wxWindow& frame, int id) {
        wxCommandEvent command(wxEVT_MENU, id);
        frame.ProcessWindowEvent(command);
    }
    /// The document object that a click there would select, if any.
    static const KTObject* HitAt(const ktEditorFrame& frame, const Point& point) {
        uiObjRef found;
        frame.GetCanvas()->FindObject(found, point, uiCanvas::kAllLayers, uiLayer::kVisible);
        return found.object ? found.object->getPrjObject() : nullptr;
    }
    /// What the window shows there, once it has caught up.
    static wxColour ColourAt(uiCanvas& canvas, const Point& point) {
        wxTheApp->Yield();
        canvas.RefreshNow();
        const wxImage picture = PictureOf(canvas);
        const auto [x, y] = canvas.ToDev(point.x, point.y);
        return {picture.GetRed(x, y), picture.GetGreen(x, y), picture.GetBlue(x, y)};
    }

    MessageBoxes boxes;

private:
    FsEditorFrame* plan_ = nullptr;
};

MATCHER_P(IsRect, rect, "") {
    *result_listener << "is (" << arg.left << ", " << arg.top << ", " << arg.right << ", " << arg.bottom << ")";
    return std::max({std::abs(arg.left - rect.left), std::abs(arg.top - rect.top), std::abs(arg.right - rect.right),
                     std::abs(arg.bottom - rect.bottom)}) < 1e-6;
}
