/*
 * Gives canvas tests a real window and the means to play its user. The fixture shows a frame with
 * one canvas, tests put counting rectangles into its layers, and clicks, drags and keys are built
 * as events and handed straight to the canvas, so the handlers have run when a helper returns.
 * Pop-up menus go to a callback that runs inside the right-click handling, where a test can choose
 * commands or even close the window.
 */
#pragma once

#include <gtest/gtest.h>
#include <wx/frame.h>

#include <functional>
#include <memory>
#include <ostream>

#include "common/numbers/ktnumeric.h"
#include "support/windows.h"
#include "ui/canvas/classdata.h"
#include "ui/canvas/objecteditor.h"
#include "ui/canvas/uicanvas.h"
#include "ui/canvas/uicrectangle.h"
#include "ui/canvas/uilayer.h"

using Point = PointT<double>;
using Rect = RectT<double>;

inline testing::AssertionResult IsNear(const Rect& actual, const Rect& expected, double tolerance = 1e-9) {
    if (DRectsAreEqual(actual, expected, tolerance)) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "it is " << actual.left << ", " << actual.top << ", " << actual.right << ", "
                                       << actual.bottom;
}

/// A rectangle that counts what it is asked.
class Box : public UICRectangle {
public:
    explicit Box(const Rect& rect, UICClassData* data = nullptr) : UICRectangle(data, rect) {}

    // The comma counts the question before the base class answers; the counter is mutable because
    // the methods that count are const.
    bool Contains(const Point& p) const override { return ++questions, UICRectangle::Contains(p); }
    Rect getInvalidateRect() const override { return ++questions, rect; }
    bool IsPartSelected() const override { return ++questions, IsSelected() || partSelected; }
    void UnselectParts() override { partSelected = false; }
    void OnAdd(uiCanvas&) override { ++timesAdded; }
    // DeleteSelection leaves the removal to the object. A box that the canvas owns is deleted by
    // this call, so nothing may touch its members afterwards.
    void OnRemove(uiCanvas& canvas) override { canvas.RemoveObject(this); }
    void OnEditProperties() override { ++timesEdited; }
    void GenerateMoveCommand(const Point& start) override { movedFrom = start; }

    using UICRectangle::canSelect;
    using UICRectangle::rect;
    bool partSelected = false;
    mutable int questions = 0;
    int timesAdded = 0;
    int timesEdited = 0;
    Point movedFrom{-1, -1};
};

/// A canvas whose pop-up menus are not shown: `whileMenuIsOpen` plays the user.
class TestCanvas : public uiCanvas {
public:
    explicit TestCanvas(wxWindow* parent) : uiCanvas(parent, wxDefaultPosition, wxDefaultSize, 0, true) {}

    void Choose(int id) {
        wxCommandEvent event(wxEVT_MENU, id);
        ProcessWindowEvent(event);
    }
    void OnMoveObjListCursors(int, int) override { ++cursorMoves; }

    std::function<void()> whileMenuIsOpen;
    wxMenu* lastMenu = nullptr;
    int cursorMoves = 0;

protected:
    bool DoPopupMenu(wxMenu* menu, int, int) override {
        lastMenu = menu;
        // The callback may close the window and so destroy this canvas together with
        // `whileMenuIsOpen`. The copy keeps the running function alive, and no member is used
        // after it returns.
        if (const auto user = whileMenuIsOpen) user();
        return true;
    }
};

/// A shown canvas of one layer, whose extent and view run from 0 to 100 on both axes.
class CanvasFixture : public testing::Test {
protected:
    void SetUp() override {
        canvas->EnableScrollBars(true, true);
        frame->SetClientSize(560, 460);
        ASSERT_TRUE(ShowAndActivate(*frame));
        // Left 0, top 100, right 100, bottom 0: y grows upwards, against the direction of the
        // pixels.
        canvas->setUsrRect({0, 100, 100, 0});
        canvas->CreateDefaultLayers();
    }

    uiLayer& Layer(int index = 1) const { return canvas->getLayer(index); }
    Box* Add(const Rect& rect, int layer = 1) {
        auto* box = new Box(rect, &boxData);
        // The last argument hands ownership to the layer, so the returned pointer dangles once the
        // box is removed or its layer cleared.
        canvas->AddObject(box, layer, true);
        return box;
    }
    UICObject* ObjectAt(const Point& p) const {
        uiObjRef found;
        canvas->FindObject(found, p);
        return found.object;
    }

    wxPoint At(double x, double y) const { return canvas->ToDev(x, y); }
    void Mouse(wxEventType type, const wxPoint& position, bool shift = false) {
        // The button is remembered between calls, so that motion or a right click between press
        // and release reports it as held.
        if (type == wxEVT_LEFT_DOWN || type == wxEVT_LEFT_UP) leftIsDown_ = type == wxEVT_LEFT_DOWN;
        wxMouseEvent event(type);
        event.SetEventObject(canvas);
        event.SetPosition(position);
        event.SetLeftDown(leftIsDown_);
        event.SetShiftDown(shift);
        canvas->ProcessWindowEvent(event);
    }
    void ClickAt(const wxPoint& position, bool shift = false) {
        Mouse(wxEVT_LEFT_DOWN, position, shift);
        Mouse(wxEVT_LEFT_UP, position, shift);
    }
    void DragWithoutRelease(const wxPoint& from, const wxPoint& to) {
        Mouse(wxEVT_LEFT_DOWN, from);
        // One stop halfway makes the drag more than a single jump: from (10, 10) to (30, 50) it
        // passes (20, 30).
        Mouse(wxEVT_MOTION, (from + to) / 2);
        Mouse(wxEVT_MOTION, to);
    }
    void Drag(const wxPoint& from, const wxPoint& to) {
        DragWithoutRelease(from, to);
        Mouse(wxEVT_LEFT_UP, to);
    }
    /// Whether the canvas kept the key to itself.
    bool Key(int code, bool shift = false, wxEventType type = wxEVT_CHAR) {
        wxKeyEvent event(type);
        event.m_keyCode = code;
        event.SetShiftDown(shift);
        return canvas->ProcessWindowEvent(event);
    }

    // Declared before the frame and therefore destroyed after it: the boxes that the canvas still
    // holds point to this data.
    UICClassData boxData;
    std::unique_ptr<wxFrame> frame = std::make_unique<wxFrame>(nullptr, wxID_ANY, "Canvas");
    // The frame owns the canvas as its child window and deletes it, hence the plain pointer. The
    // initializer needs the frame, which must stay declared above.
    TestCanvas* canvas = new TestCanvas(frame.get());

private:
    bool leftIsDown_ = false;
};
