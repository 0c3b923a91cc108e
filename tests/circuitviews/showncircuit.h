#pragma once

#include <gmock/gmock.h>
#include <wx/dcmemory.h>
#include <wx/image.h>

#include "circuit/blocks/vqbbdatabase.h"
#include "circuit/blocks/vqdevicelabels.h"
#include "circuit/document/vqdevice.h"
#include "circuit/elements/vqcontact.h"
#include "circuit/elements/vqelement.h"
#include "circuit/elements/vqport.h"
#include "circuit/frame/vqeditorframe.h"
#include "editor/options/circuitsettings.h"
#include "support/runningprogram.h"
#include "support/scriptedcircuit.h"
#include "support/userinput.h"

using testing::ElementsAre;
using testing::HasSubstr;
using Point = PointT<double>;

/// The circuit `d` in its editor window.
class ShownCircuit : public testing::Test, public CircuitIn<RunningProgram> {
protected:
    ~ShownCircuit() override {
        Do("app.closeall()");
        VqBBDatabase::RemoveLibraries();
        CircuitSettings.bbLibDirPath = libraryFolder_;
    }

    VqDevice& Circuit() { return *frame.GetCircuit(); }
    uiCanvas& Canvas() { return *frame.GetCanvas(); }
    UICObject& ViewOf(int object) { return *Circuit().GetObjectAt(object)->GetView(); }

    /// No statement labels the terminals of a plain circuit.
    void Label(VqTerminal* terminal, const char* text = "") {
        Circuit().GetLabelsList().AddLabel(*terminal, text, VqDeviceLabel::kLeft);
    }
    VqElement& Element(int object) { return *Circuit().GetElementAt(object); }

    /// A block in the open library `lib`: a gain section of the length "Len", from 50 to 500, with all three terminals
    /// labelled. Statements know it as `b`, its circuit as `m`.
    void DrawBlock() {
        CircuitSettings.bbLibDirPath = folder.Path().string();
        Do("app.addsubnode(VqBBLibProject,Lib); Ref& lib = app.findnode(Lib); lib.addsubnode(VqBB,Amplifier);"
           "Ref& b = lib.subnodes[1]; Ref& v = b.bbvariables; v.addbbvariable(Len,2); v.setbbvariabledefault(Len,100);"
           "v.setbbvariablemin(Len,50); v.setbbvariablemax(Len,500);"
           "b.addsubnode(VqBBDevice,Inside); Ref& m = b.subnodes[1].vqbbdevice; Ref& labels = m.labelslist;"
           "Ref& s = m.addgainwgsection(1,4,0); s.length=Len;"
           "labels.setportlabel(1,1); labels.setportlabel(1,2); labels.setcontactlabel(1,1)");
    }
    /// Makes that block 1 of the circuit.
    void UseLibrary() {
        Do("lib.savetofile(parts.bbl); lib.close()");
        VqBBDatabase::LoadLibraries();
        Do("d.addbblibrary(parts.bbl)");
    }

    /// With the same scale on both axes.
    void LookAt(const Point& centre, double pixelsPerUnit) {
        const DevRect pixels = Canvas().getRectTransform().GetDevRect();
        const double z = std::abs(pixels.width) / pixelsPerUnit / 2, x = std::abs(pixels.height) / pixelsPerUnit / 2;
        Canvas().setUsrRect({centre.x - z, centre.y + x, centre.x + z, centre.y - x});
        Canvas().RefreshNow(true);
    }

    MessageBoxes boxes;
    VqEditorFrame& frame = OpenWindow<VqEditorFrame>("c");

private:
    KTString libraryFolder_ = CircuitSettings.bbLibDirPath;
};
