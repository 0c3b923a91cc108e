// How a canvas hands mouse, keys and menu commands to editors and objects.

#include "canvasfixture.h"
#include "common/process/ktrun.h"

namespace {

/// Notes the handlers that are called.
class Recorder : public UICObjectEditor {
public:
    bool OnMoving(wxMouseEvent&, Point&) override { return Note("move"); }
    bool OnEntering(wxMouseEvent&, Point&) override { return Note("enter"); }
    bool OnLeaving(wxMouseEvent&, Point&) override { return Note("leave"); }
    // The position is stored before Note runs, since `meanwhile` may do anything, even destroy the
    // window that sent the event.
    bool OnLeftDown(wxMouseEvent&, Point& p) override { return pressedAt = p, Note("left down"); }
    bool OnLeftUp(wxMouseEvent&, Point&) override { return Note("left up"); }
    bool OnRightDown(wxMouseEvent&, Point&) override { return Note("right down"); }
    bool OnRightUp(wxMouseEvent&, Point&) override { return Note("right up"); }
    bool OnKeyEvent(wxKeyEvent&) override { return Note("char"); }
    bool OnKeyDownEvent(wxKeyEvent&) override { return Note("key down"); }
    bool OnKeyUpEvent(wxKeyEvent&) override { return Note("key up"); }

    std::string Calls() { return std::exchange(calls_, {}); }

    bool consumes = false;
    Point pressedAt;
    std::function<void()> meanwhile;

private:
    bool Note(const char* name) {
        // Names are joined without a separator, so a handler called twice gives "movemove" and
        // fails the comparison as well.
        calls_ += name;
        // Runs while the canvas is still inside its event handling. The recorder belongs to the
        // test and not to the window, so `consumes` can be read even after the window is gone.
        if (meanwhile) meanwhile();
        return consumes;
    }

    std::string calls_;
};

class InputTest : public CanvasFixture {
protected:
    void SetUp() override {
        CanvasFixture::SetUp();
        Layer().setLayerEditor(&editor);
    }
    wxMenu* RightClick(const wxPoint& position) {
        Mouse(wxEVT_RIGHT_DOWN, position);
        // Taking the menu out resets it to null, so that a click which opens none is not mistaken
        // for the one before. This reads the canvas after the event; a test that closes the window
        // must call Mouse directly.
        return std::exchange(canvas->lastMenu, nullptr);
    }

    // As a member of the derived class it is destroyed before the canvas that has it installed,
    // and relies on a dying editor being taken out of its layer.
    Recorder editor;
};

TEST_F(InputTest, EachMouseEventReachesItsHandler) {
    const std::pair<wxEventType, const char*> cases[] = {
        {wxEVT_MOTION, "move"},           {wxEVT_ENTER_WINDOW, "enter"},
        {wxEVT_LEAVE_WINDOW, "leave"},    {wxEVT_LEFT_DOWN, "left down"},
        {wxEVT_LEFT_UP, "left up"},       {wxEVT_LEFT_DCLICK, "left down"},
        {wxEVT_RIGHT_DOWN, "right down"}, {wxEVT_RIGHT_DCLICK, "right down"},
        {wxEVT_RIGHT_UP, "right up"},     {wxEVT_MIDDLE_UP, ""},
    };
    // A double click arrives as another press, and the middle button reaches no handler at all.
    for (const auto& [type, handler] : cases) {
        Mouse(type, At(30, 70));
        EXPECT_EQ(editor.Calls(), handler);
    }
    // The position went through whole pixels, each about 0.2 units in size, so it cannot come back
    // exactly.
    EXPECT_TRUE(DPointsAreEqual(editor.pressedAt, {30, 70}, 0.3));
}

TEST_F(InputTest, KeysThatTheEditorLeavesArePassedOn) {
    const std::pair<wxEventType, const char*> cases[] = {
        {wxEVT_CHAR, "char"}, {wxEVT_KEY_DOWN, "key down"}, {wxEVT_KEY_UP, "key up"}};
    for (const auto& [type, handler] : cases) {
        for (const bool consumes : {false, true}) {
            editor.consumes = consumes;
            // The canvas reports a key as handled just when the editor consumed it; otherwise the
            // event remains open to others.
            EXPECT_EQ(Key('A', false, type), consumes);
            EXPECT_EQ(editor.Calls(), handler);
        }
    }
}

TEST_F(InputTest, NothingGetsThroughWhileACalculationRuns) {
    // This flag is global, so it must be cleared again or later tests would find their input
    // blocked.
    running = true;
    ClickAt(At(30, 70));
    // The key counts as handled although the editor does not see it: the canvas swallows it rather
    // than passing it on.
    EXPECT_TRUE(Key('A'));
    running = false;
    EXPECT_EQ(editor.Calls(), "");
}

TEST_F(InputTest, ANestedEventIsDroppedEvenAfterOneOfAnotherCanvas) {
    // Declared after the fixture's frame was made and destroyed at the end of the test, so this
    // child leaves its parent before the frame goes.
    const auto other = std::make_unique<TestCanvas>(frame.get());
    editor.meanwhile = [&] {
        wxMouseEvent elsewhere(wxEVT_MOTION);
        // A complete event on the other canvas comes between the outer one and the nested one. Its
        // end must not make the first canvas forget that it is still busy, or "left up" would be
        // noted too.
        other->ProcessWindowEvent(elsewhere);
        Mouse(wxEVT_LEFT_UP, At(1, 1));
    };
    Mouse(wxEVT_MOTION, At(1, 1));
    EXPECT_EQ(editor.Calls(), "move");
}

TEST_F(InputTest, ARightClickOpensTheMenuOfWhatLiesOnTop) {
    UICClassData background;
    Add({10, 50, 50, 10});
    // Covers the upper right part of the first box and has no class data, hence no menu. (20, 20)
    // hits the first box alone, (40, 40) both and (80, 80) neither.
    Add({30, 50, 50, 30})->setUIClassData(nullptr);
    EXPECT_EQ(RightClick(At(20, 20)), &boxData.getMenu());
    EXPECT_FALSE(RightClick(At(80, 80)));

    canvas->setBackgroundUICClass(background);
    EXPECT_EQ(RightClick(At(80, 80)), &background.getMenu());
    // The topmost object decides: without a menu of its own it hides that of the box beneath and
    // that of the background.
    EXPECT_FALSE(RightClick(At(40, 40))) << "an object without a menu";
    canvas->SetLayerVisible(1, false);
    EXPECT_EQ(RightClick(At(20, 20)), &background.getMenu());

    editor.consumes = true;
    EXPECT_FALSE(RightClick(At(80, 80)));
    editor.consumes = false;
    // The button stays down for the next call, and a right click during a left press opens no
    // menu.
    Mouse(wxEVT_LEFT_DOWN, At(80, 80));
    EXPECT_FALSE(RightClick(At(80, 80)));
}

TEST_F(InputTest, PropertiesReachesTheClickedObjectUnlessItIsGone) {
    Box* box = Add({10, 50, 50, 10});
    canvas->whileMenuIsOpen = [&] {
        EXPECT_TRUE(uiCanvas::IsInRightClickMenu());
        EXPECT_EQ(uiCanvas::GetLastRightClickObject(), box);
        canvas->Choose(uiCanvas::kPropertiesId);
        EXPECT_EQ(box->timesEdited, 1);

        // Deletes the box while its menu is open. The command that follows must find no target,
        // and the edit count had to be checked before this.
        canvas->RemoveObject(box);
        EXPECT_FALSE(uiCanvas::GetLastRightClickObject());
        canvas->Choose(uiCanvas::kPropertiesId);
    };
    EXPECT_TRUE(RightClick(At(20, 20)));
    EXPECT_FALSE(uiCanvas::IsInRightClickMenu());
}

TEST_F(InputTest, AHandlerMayCloseTheWindow) {
    Add({10, 50, 50, 10});
    // Resetting the pointer deletes frame, canvas and layers at once, in the middle of the
    // handler, and not later from the event loop.
    editor.meanwhile = [&] { frame.reset(); };
    Mouse(wxEVT_RIGHT_DOWN, At(20, 20));
    EXPECT_FALSE(editor.getLayer());
}

TEST_F(InputTest, AMenuCommandMayCloseTheWindow) {
    Add({10, 50, 50, 10});
    canvas->whileMenuIsOpen = [&] { frame.reset(); };
    // RightClick cannot be used here, as it would read `lastMenu` from a canvas that no longer
    // exists.
    Mouse(wxEVT_RIGHT_DOWN, At(20, 20));
    EXPECT_FALSE(uiCanvas::IsInRightClickMenu() || uiCanvas::GetLastRightClickObject());
}

TEST_F(InputTest, TheMenuAsksTheListenerForAToolAndTheButtonDoesNot) {
    struct Listener : uiCanvasListener {
        void OnSwitchToNormalTool() override { asked += 'n'; }
        void OnSwitchToScrollTool() override { asked += 's'; }
        void OnSwitchToZoomTool() override { asked += 'z'; }
        std::string asked;
    } listener;
    canvas->setListener(&listener);
    for (const int id : {uiCanvas::kScrollId, uiCanvas::kSelectId, uiCanvas::kZoomToolId}) canvas->Choose(id);
    // A menu command just passes the wish on to the listener, which does nothing here, so the tool
    // has not changed.
    EXPECT_EQ(canvas->getCurrentTool(), uiCanvas::kNormalTool);

    for (const int next : {uiCanvas::kScrollTool, uiCanvas::kZoomTool, uiCanvas::kNormalTool}) {
        wxCommandEvent click(wxEVT_BUTTON, uiCanvas::kToolButtonId);
        canvas->ProcessWindowEvent(click);
        EXPECT_EQ(canvas->getCurrentTool(), next);
    }
    // The letters come from the three menu commands in their order; the three button clicks, which
    // did switch the tool, added none.
    EXPECT_EQ(listener.asked, "snz");
}

TEST_F(InputTest, RepeatedHitTestsCycleThroughAStack) {
    canvas->AddLayer(uiLayer::kDefaultFlags);
    UICObject* bottom = Add({10, 50, 50, 10});
    UICObject* middle = Add({10, 50, 50, 10});
    UICObject* top = Add({10, 50, 50, 10}, 2);
    uiObjRef found;
    // The upper layer comes first, then the later object of the lower layer, and after the last
    // one the search starts again at the top.
    for (const UICObject* expected : {top, middle, bottom, top}) {
        // A copy is needed because the call writes to `found` while the previous hit tells it
        // where to continue.
        const uiObjRef last = found;
        canvas->FindObject(found, {20, 20}, uiCanvas::kAllLayers, uiCanvas::kAnyLayerFlags, false, last.object,
                           last.hitLayer);
        EXPECT_EQ(found.object, expected);
    }
}

TEST_F(InputTest, AnObjectIsHitInTheOtherLayerWhereItAppears) {
    struct Shadowed : Box {
        using Box::Box;
        bool ContainsInLayer(const Point& p, int layer) const override { return layer == 1 && Contains(p); }
    } object({10, 50, 50, 10});
    // The object is lent, not given, because it lives on the stack. It belongs to layer 2 but
    // answers for layer 1 alone, so a search confined to layer 2 misses it.
    canvas->AddObject(&object, canvas->AddLayer(uiLayer::kDefaultFlags | uiLayer::kAppearsInOthers), false);
    uiObjRef found;
    ASSERT_TRUE(canvas->FindObject(found, {20, 20}));
    EXPECT_EQ(found.layer, 2);
    EXPECT_EQ(found.hitLayer, 1);
    EXPECT_FALSE(canvas->FindObject(found, {20, 20}, 2));
}

TEST_F(InputTest, DeletingSparesChildrenTheQuestionAndSurvivesSideEffects) {
    struct Member : UICRectangle {
        explicit Member(std::function<void()> removal) : removal(std::move(removal)) { Select(); }
        UICObject* getParentUi() const override { return parent; }
        void OnRemove(uiCanvas&) override { removal(); }
        std::function<void()> removal;
        UICObject* parent = nullptr;
    };
    std::string asked;
    Box* attached = Add({0, 1, 1, 0});
    attached->Select();
    // Removing the parent also deletes `attached`, another selected object, while DeleteSelection
    // is still at work on the selection.
    Member parent([&] { asked += "parent", canvas->RemoveObject(attached); });
    Member child([&] { asked += "child"; });
    // The child's parent is selected as well, so the parent alone is asked and "child" must not
    // appear.
    child.parent = &parent;
    for (Member* member : {&parent, &child}) canvas->AddObject(member, 1, false);
    canvas->DeleteSelection();
    EXPECT_EQ(asked, "parent");
}

TEST_F(InputTest, TheWheelZoomsAboutThePointer) {
    const wxPoint pointer = At(30, 70);
    // Taken back from the whole pixel, so that rounding (30, 70) to a pixel does not count as
    // drift.
    const Point spot = canvas->ToUsr(pointer);
    wxMouseEvent wheel(wxEVT_MOUSEWHEEL);
    wheel.SetPosition(pointer);
    wheel.m_wheelDelta = wheel.m_wheelRotation = 120;
    for (int notch = 0; notch < 500; ++notch) canvas->ProcessWindowEvent(wheel);
    EXPECT_LT(canvas->getZoomRect().Width(), 1e-3);
    // After 500 notches the view is less than a hundred-thousandth as wide as at first, yet the
    // spot may be off by two pixels at most.
    EXPECT_LE(ktGetDistance(At(spot.x, spot.y), pointer), 2);
}

}  // namespace
