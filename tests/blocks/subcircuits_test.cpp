/*
 * Builds a circuit that holds a sub-circuit and a reference to it, then checks that the reference
 * stays with its own circuit through reopening, undo and paste. The constructor does the building.
 * Circuit() and Reference() look their objects up at each call, so no pointer is kept across a
 * reopening.
 */
#include "blocks.h"
#include "circuit/blocks/vqdeviceref.h"
#include "circuit/document/vqdevice.h"
#include "editor/nodes/kteditornode.h"

namespace {

/// No statement adds a sub-circuit or a reference to one; they come from files.
class SubCircuits : public Blocks {
protected:
    SubCircuits() {
        Do("p.addsubnode(VqDevice,C); Ref& c = p.subnodes[1]");
        VqDevice* shown = Circuit().AddSubDevice(std::make_unique<VqDevice>());
        Do("c.vqdevice.subvqdevices[1].addfacet(1,1,0); c.vqdevice.subvqdevices[1].addfacet(1,4,0)");
        auto reference = std::make_unique<VqDeviceRef>();
        reference->SetObjectLayer(Circuit().GetObjectLayer(1));
        reference->SetSubDevice(shown);
        Circuit().AddObject(std::move(reference));
        Do("c.vqdevice.objects[1].setaxis1numobjects(3)");
    }

    VqDevice& Circuit() { return At<VqDevice>("c.vqdevice"); }
    VqDeviceRef& Reference(int i) { return dynamic_cast<VqDeviceRef&>(*Circuit().GetObjectAt(i)); }
};

TEST_F(SubCircuits, AReferenceFollowsItsOwnSubCircuitThroughFilesAndUndo) {
    const std::string saved = Saved();
    Open();
    Do("Ref& c = p.subnodes[1]");
    ktCommandManager& history = At<ktEditorNode>("c").GetCommandManager();
    // Run through the node's own command manager, so that Undo() below can take it back. Moving
    // the facet from 4 to 6 lengthens the sub-circuit from 3.5 to 5.5, and the three-fold
    // reference to 16.5.
    history.Execute(Circuit().GetPath() + ".subvqdevices[1].objects[2].setposition(6,0)");
    EXPECT_EQ(Reference(1).GetSizeZ(), 5.5);
    EXPECT_EQ(Circuit().GetObjectsBoundingRect().Width(), 3 * 5.5);

    history.Undo();
    // Compares addresses: a reference left on another sub-circuit object would fail even if its
    // size were right.
    EXPECT_EQ(Reference(1).GetSubDevice(), &At<VqDevice>("c.vqdevice.subvqdevices[1]"));
    EXPECT_EQ(Reference(1).GetSizeZ(), 3.5);
    EXPECT_EQ(Saved(), saved);

    // There is one sub-circuit, so index 2 points past the end and opening must fail.
    folder.Write("p.prj", Replaced(saved, "1 // subvqdeviceindex", "2 // subvqdeviceindex"));
    EXPECT_NE(FailureOf("app.closeall(); app.openproject(p.prj)"), "");
    EXPECT_THAT(TakeWarnings(), HasSubstr("Invalid sub-device index: 2   in device reference parameters: "));
}

TEST_F(SubCircuits, AReferenceIsPastedOnlyIntoItsOwnCircuitWhileThatIsUnchanged) {
    // Reading a name inside the referenced circuit between copy and paste must not count as a
    // change to it.
    Do("c.vqdevice.copyobjects(1); c.vqdevice.objects[1].vqdevice.objects[1].name; c.vqdevice.paste(0,2)");
    Do("p.addsubnode(VqDevice,D)");
    EXPECT_EQ(Reference(2).GetSubDevice(), Reference(1).GetSubDevice());
    EXPECT_EQ(Reference(2).GetObjectLayerIndex(), 1);

    KTString reason;
    EXPECT_FALSE(At<VqDevice>("p.subnodes[2].vqdevice").CanPasteObject(*ktGetClipboard().GetObject(1), reason));
    EXPECT_EQ(reason, "it was copied from a different device");
    // This changes the sub-circuit after the copy, so even the circuit of origin now refuses the
    // clipboard.
    Do("c.vqdevice.subvqdevices[1].removeobject(1)");
    EXPECT_FALSE(Circuit().CanPasteObject(*ktGetClipboard().GetObject(1), reason));
    EXPECT_EQ(reason, "the device to which it refers has been changed or deleted");
}

}  // namespace
