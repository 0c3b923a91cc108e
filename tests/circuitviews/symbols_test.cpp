// What the views draw, where they are hit, and how they follow their objects.

#include <set>

#include "circuit/blocks/vqdeviceref.h"
#include "circuit/views/symbolpainter.h"
#include "editor/views/uiappobject.h"
#include "editor/views/uiobjectfactory.h"
#include "showncircuit.h"
#include "support/windows.h"
#include "ui/canvas/drawoptions.h"
#include "ui/canvas/uilayer.h"

namespace {

// Painted spells out the same three numbers, so both must change together. A view that paints in
// exactly this colour counts there as not having painted.
const wxColour kGround(255, 0, 255);

class CircuitSymbols : public ShownCircuit {
protected:
    // At 80 pixels per unit a step of 0.05 is 4 pixels. The points probed below are chosen for
    // this scale unless the test calls LookAt again.
    CircuitSymbols() { LookAt({4, 0}, 80); }

    /// What the function alone draws, on a ground of the size of the canvas.
    wxImage Drawn(const std::function<void(uiDrawOptions&)>& draw) {
        // The bitmap is as large as the canvas because the drawing uses the canvas's transform: a
        // position from ToDev is then also the pixel position in the image.
        wxBitmap bitmap(Canvas().GetClientSize(), 24);
        {
            // The inner block ends the device context before the conversion, since a bitmap should
            // not be read while it is still selected into one.
            wxMemoryDC dc(bitmap);
            dc.SetBackground(kGround);
            dc.Clear();
            dc.SetFont(Canvas().GetFont());
            ktMatrixStack stack;
            uiDrawOptions options(Canvas().getRectTransform(), nullptr, &dc, Canvas(), Canvas().getZoomRect(), stack);
            draw(options);
        }
        return bitmap.ConvertToImage();
    }
    wxImage Drawn(UICObject& view) {
        return Drawn([&](uiDrawOptions& options) { view.Draw(options); });
    }

    // ToDev uses the transform of this moment, so an image has to be probed before the next
    // LookAt, and the point must lie in the visible part.
    wxColour ColourAt(const wxImage& image, const Point& point) {
        const auto [x, y] = Canvas().ToDev(point.x, point.y);
        return {image.GetRed(x, y), image.GetGreen(x, y), image.GetBlue(x, y)};
    }

    /// Round all pixels that were painted.
    static wxRect Painted(const wxImage& image) {
        wxRect painted;
        const unsigned char* rgb = image.GetData();
        // The data run row by row with three bytes per pixel, so one pointer keeps step with x and
        // y. Union with an empty rectangle gives the other one, and if nothing was painted the
        // result stays empty.
        for (int y = 0, width = image.GetWidth(); y < image.GetHeight(); ++y)
            for (int x = 0; x < width; ++x, rgb += 3)
                if (rgb[0] != 255 || rgb[1] != 0 || rgb[2] != 255) painted.Union(wxRect(x, y, 1, 1));
        return painted;
    }

    static std::string Bytes(const wxImage& image) {
        // The length is passed explicitly because pixel data may contain zero bytes, at which a
        // plain C string would end.
        return {reinterpret_cast<const char*>(image.GetData()), std::size_t(3 * image.GetWidth() * image.GetHeight())};
    }

    // Indices count from 1, which leaves 0 to mean that nothing was hit.
    int ObjectAt(const Point& point) {
        uiObjRef found;
        if (!Canvas().FindObject(found, point)) return 0;
        return Circuit().GetObjectIndex(dynamic_cast<ktAppObject*>(found.object->getPrjObject()));
    }
};

TEST_F(CircuitSymbols, NoTwoKindsOfElementLookAlikeEvenFromAfar) {
    // Otherwise the time step mark could be the only difference between two kinds and hide that
    // they look alike.
    Do("t.zstepsectionname=none");
    for (const char* kind : kElementKinds) Do(ktFormat("d.add%s(1,4,0)", kind).Str());
    Do("Ref& s = d.addwgsection(1,4,0); s.insertcouplingparms(1)");
    for (const double scale : {80, 16}) {
        LookAt({4, 0}, scale);
        // All objects lie at the same place and are drawn one at a time, so equal symbols give
        // equal bytes and the insertion fails. Each scale starts with an empty set, as only images
        // of one scale are compared.
        std::set<std::string> seen;
        for (int i = 1; i <= Circuit().GetNumObjects(); ++i)
            EXPECT_TRUE(seen.insert(Bytes(Drawn(ViewOf(i)))).second) << "object " << i << " at " << scale;
    }
}

// The turn puts the ends of the section at (4, -0.5) and (4, 0.5), 40 pixels from its centre.
// Their colours differ, so a turn in the wrong direction fails too.
TEST_F(CircuitSymbols, ATurnedSectionShowsItsFirstPortItsContactAndTheTimeStepMark) {
    Do("Ref& s = d.addgainwgsection(1,4,0); s.setangle(90)");
    const wxImage image = Drawn(ViewOf(1));
    EXPECT_EQ(ColourAt(image, {4, -0.5}), VqColours::Paper());
    EXPECT_EQ(ColourAt(image, {4, 0.5}), VqColours::Ink());
    EXPECT_EQ(ColourAt(image, {3.6, 0.3}), VqColours::kElectrical);
    EXPECT_EQ(ColourAt(image, {4, 0.25}), VqColours::kGuide);
    EXPECT_EQ(ColourAt(image, {4.31, -0.46}), VqColours::kWhite);
    Do("t.zstepsectionname=none");
    EXPECT_EQ(ColourAt(Drawn(ViewOf(1)), {4.31, -0.46}), VqColours::kSection);
}

// What lies outside that rectangle would stay on the screen when the object moves.
TEST_F(CircuitSymbols, AtEveryZoomAViewDrawsSomethingAndOnlyWhereItSaysItDoes) {
    // The left half is red and the right half stays black. The half turn of the block at (4.8, 0)
    // brings the red half to the right of its centre, where (4.9, 0) is probed at the end.
    wxImage picture(90, 60);
    picture.SetRGB(wxRect(0, 0, 45, 60), 200, 0, 0);
    picture.SaveFile(ToWx(folder.File("picture.bmp")));
    DrawBlock();
    Do("b.setobjbitmap(picture.bmp)");
    UseLibrary();
    Do("Ref& s = d.addeamodulator(1,3.5,0); s.setangle(90); Ref& r = d.addbbref(1,4.8,0,1); r.setangle(180);"
       "d.addlink(1,1,2,2,2); d.addwire(1,1,1,2,1); d.addoptosource(1,1,1); d.addmonitor(1,2,1);"
       "d.addvoltdrive(1,1,1); d.addcurrdrive(1,2,1)");
    Label(Element(1).GetPort(1));
    Label(Element(1).GetContact(1), "electrode");
    for (const double scale : {1, 6, 30, 150}) {
        LookAt({4, 0}, scale);
        for (int i = 1; i <= Circuit().GetNumObjects(); ++i) {
            const wxRect painted = Painted(Drawn(ViewOf(i)));
            const wxRect allowed = Canvas().getRectTransform().ToDevValidated(ViewOf(i).getInvalidateRect());
            // At one pixel per unit an object may be too small to leave a pixel, so only its
            // rectangle is checked there.
            EXPECT_TRUE(scale == 1 || !painted.IsEmpty()) << "object " << i << " at " << scale;
            EXPECT_TRUE(painted.IsEmpty() || allowed.Inflate(2, 2).Contains(painted))
                << "object " << i << " at " << scale;
        }
    }

    // The block is turned, and its picture with it.
    EXPECT_EQ(ColourAt(Drawn(ViewOf(2)), {4.9, 0}), wxColour(200, 0, 0));
    // An edge half a unit away now lies five million pixels from the centre, far outside the
    // canvas, yet what crosses the centre must still appear.
    LookAt({3.5, 0}, 1e7);
    EXPECT_EQ(ColourAt(Drawn(ViewOf(1)), {3.5, 0}), VqColours::kGuide);
}

TEST_F(CircuitSymbols, AreDrawnWhateverTheVariableOfTheirFormulasPassesThrough) {
    Do("p.addsubnode(ktVariablesNode,V); Ref& v = p.findnode(V); v.addvariable(w); v.setvariable(w,2)");
    for (int i = 0; i < std::ssize(kElementKinds); ++i) Do(ktFormat("d.add%s(1,%d,0)", kElementKinds[i], 2 * i).Str());
    for (const auto& object : Circuit().GetObjects()) {
        // Every double or integer parameter is offered the formula. Whether a member accepts it is
        // not checked here.
        List<KTCommandElt> members;
        object->getChildList(members);
        for (const KTCommandElt& member : members)
            if (member.IsKindOf(kTypeDoubleParameter) || member.IsKindOf(kTypeIntParameter))
                FailureOf((object->GetPath() + "." + member.getName() + "=w").Str());
    }
    const auto record = [&] {
        FBuff text;
        Circuit().WriteBlock(text);
        return std::string(text.Text());
    };
    // Taken after the formulas were assigned and while w is 2. Drawing with a zero, negative, huge
    // or undefined w must not write a corrected value back into the circuit.
    const std::string before = record();
    for (const char* value : {"0", "-2", "1e9", "1/0"}) {
        Do(ktFormat("v.setvariable(w,%s)", value).Str());
        Canvas().RefreshNow(true);
        EXPECT_EQ(record(), before) << value;
    }
}

TEST_F(CircuitSymbols, ABlockWithoutAPictureShowsItsNameWhereThereIsRoom) {
    DrawBlock();
    UseLibrary();
    Do("d.addbbref(1,4,0,1)");
    const auto showsText = [&](double scale) {
        LookAt({4, 0}, scale);
        const wxImage image = Drawn(ViewOf(1));
        const auto [x, y] = Canvas().ToDev(4, 0);
        std::set<int> shades;
        // A row of 41 pixels through the centre has a single shade if only the filled box is
        // there; letters crossing it add others.
        for (int dx = -20; dx <= 20; ++dx) shades.insert(image.GetGreen(x + dx, y));
        return shades.size() > 1;
    };
    EXPECT_TRUE(showsText(150));
    EXPECT_FALSE(showsText(40));
}

TEST_F(CircuitSymbols, AClickFindsWhatIsDrawnThere) {
    Do("d.addgainwgsection(1,2,0); d.addgainwgsection(1,5,0); d.addlink(1,1,2,2,1); d.addwire(1,1,1,2,1);"
       "d.addmonitor(1,2,2); d.addoptosource(1,1,1)");
    Label(Element(2).GetPort(2));
    // Objects count in the order of their creation: sections 1 and 2, link 3, wire 4, monitor 5,
    // source 6. The link is hit 4 pixels off its line but no longer at 8.
    const struct {
        Point click;
        int object;
    } cases[] = {{{3.5, 0.05}, 3},  {{3.5, 0.1}, 0},  {{3.5, 0.65}, 4}, {{2, 0.445}, 1},
                 {{5.85, 0.35}, 5}, {{0.9, 0.25}, 6}, {{5.7, 0}, 2},    {{6.2, 0}, 0}};
    for (const auto& [click, object] : cases) EXPECT_EQ(ObjectAt(click), object) << click.x << " " << click.y;

    // The same point missed above with the empty label, so the area that can be hit must follow
    // the text.
    Circuit().GetLabelsList().GetLabels().front()->SetText("a much longer text");
    EXPECT_EQ(ObjectAt({6.2, 0}), 2);
}

TEST_F(CircuitSymbols, AViewFollowsItsObjectToAnotherLayerAndKeepsTheOrder) {
    // Objects 1 and 3 start on layer 2 and object 2 on layer 1. After the move its view must stand
    // between the others, not at the end.
    Do("d.objectlayers.duplicatelayer(1); d.addfacet(2,2,0); d.addfacet(1,4,0); d.addfacet(2,6,0)");
    ViewOf(2).Select();
    Do("d.objects[2].setobjectlayerindex(2)");
    // This refers to the live list, so the removal below shows in its size.
    const List<UICObject*>& views = Canvas().getLayer(frame.GetCanvasLayer(2)).getObjects();
    EXPECT_THAT(std::vector(views.begin(), views.end()), ElementsAre(&ViewOf(1), &ViewOf(2), &ViewOf(3)));
    EXPECT_EQ(Canvas().GetNumSelectedObjects(), 0);
    Do("d.removeobject(2)");
    EXPECT_EQ(views.size(), 2);
}

TEST_F(CircuitSymbols, ASubCircuitIsABoxInTheEditorAndShowsItsObjectsElsewhere) {
    auto reference = std::make_unique<VqDeviceRef>();
    reference->SetObjectLayer(Circuit().GetObjectLayer(1));
    reference->SetSubDevice(Circuit().AddSubDevice(std::make_unique<VqDevice>()));
    reference->SetPosition(4, 0, 90);
    // With the reference at (4, 0) turned by 90, the join at (1.5, 0) of the sub-circuit appears
    // at (4, 1.5), the point probed on the thumbnail.
    Do("d.subvqdevices[1].addgeneraljoin(1,1.5,0)");
    Circuit().AddObject(std::move(reference));
    EXPECT_EQ(ColourAt(Drawn(ViewOf(1)), {4, 0}), VqColours::kSection);
    for (const auto& [point, isInBox] : {std::pair(Point(4, 0), true), {{4.65, 0.95}, true}, {{4.85, 0}, false}})
        EXPECT_EQ(ObjectAt(point) == 1, isInBox) << point.x << ", " << point.y;

    const auto thumbnail = uiObjectFactory::Get().CreateView(*Circuit().GetObjectAt(1), nullptr);
    const auto onLayer = [&](int layer) {
        return ColourAt(Drawn([&](uiDrawOptions& options) { thumbnail->DrawLayer(options, layer); }), {4, 1.5});
    };
    EXPECT_EQ(onLayer(2), VqColours::kJoin);
    EXPECT_EQ(onLayer(4), kGround);
}

}  // namespace
