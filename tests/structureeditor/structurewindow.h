#pragma once

#include <gmock/gmock.h>

#include "editor/views/uiappplacedobject.h"
#include "structure/frame/fseditorframe.h"
#include "support/canvasuser.h"
#include "support/runningprogram.h"
#include "support/userinput.h"

/// On a mask in layer 1, or as bodies in layer 2.
inline constexpr const char* kOneOfEachShape[] = {
    "addrectangle(1,0,0,0,5,3)",
    "addrighttriangle(1,0,0,0,5,3)",
    "addellipse(1,0,0,0,5,3)",
    "addpolygon(1,0,0,0, 0,0, 5,0, 2,1, 4,4, -1,3)",
    "addlinearpath(1,0,0,0,5,1,1,2,10,-20)",
    "addsinusoidalpath(1,0,0,0,5,3,1,2,0,0)",
    "addparabolicpath(1,0,0,0,5,-2,2,1,0,0)",
    "addarc(1,0,0,0,-2,250,1.5)",
    "addcuboid(2,0,0,0,0,5,3,1)",
    "addcylinder(2,0,0,0,0,5,3,1)",
    "addrightprism(2,0,0,0,0,5,3,1,1)",
    "addpyramid(2,0,0,0,0,5,3,1,1)",
    "addellipsoid(2,0,0,0,0,5,3,1)",
    "addtruncatedellipsoidzx(2,0,0,0,0,6,4,1,1)",
    "addtruncatedellipsoidy(2,0,0,0,0,6,4,2,1,0.6)",
};

/// A structure `c.device` in its window, at 20 pixels to the um. Object layer 1 is a mask, layer 2 holds bodies.
class StructureWindow : public testing::Test, public RunningProgram {
protected:
    using Point = PointT<double>;
    static constexpr double kPixel = 0.05;

    StructureWindow() : frame(OpenStructure()), user(Canvas()) { user.ShowFrom({-10, -8}, 1 / kPixel); }

    uiCanvas& Canvas() const { return *frame.GetCanvas(); }
    ktDevice& Device() const { return *frame.GetDevice(); }
    ktAppPlacedObject& Last() const { return *Device().GetObjects().back(); }
    static uiAppPlacedObject& ViewOf(const ktAppPlacedObject& object) {
        return dynamic_cast<uiAppPlacedObject&>(*object.GetView());
    }

    /// A command of the document.
    void Edit(const std::string& call) { Do("c.device." + call); }
    /// Makes the object the only one.
    uiAppPlacedObject& AddAlone(const std::string& call) {
        while (Device().GetNumObjects() > 0) Edit("removeobject(1)");
        Edit(call);
        return ViewOf(Last());
    }
    double ValueOfFirst(const std::string& member) { return Number("c.device.objects[1]." + member); }
    std::string Record() const {
        FBuff text;
        Device().WriteBlock(text);
        return std::string(text.Text());
    }
    void Choose(int id) const {
        wxCommandEvent command(wxEVT_MENU, id);
        frame.ProcessWindowEvent(command);
    }

    MessageBoxes boxes;
    FsEditorFrame& frame;
    CanvasUser user;

private:
    FsEditorFrame& OpenStructure() {
        Do("p.addsubnode(FsDevice,S); Ref& c = p.findnode(S); c.device.setdimensions(-100,100,-100,100);"
           "c.device.objectlayers.add3dobjectlayer()");
        return OpenWindow<FsEditorFrame>("c");
    }
};

MATCHER_P2(IsNear, point, tolerance, "") {
    *result_listener << "is (" << arg.x << ", " << arg.y << "), not (" << point.x << ", " << point.y << ")";
    return std::hypot(arg.x - point.x, arg.y - point.y) <= tolerance;
}
