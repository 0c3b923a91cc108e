#pragma once

#include <gtest/gtest.h>
#include <wx/uiaction.h>

#include "support/windows.h"
#include "ui/canvas/uicanvas.h"

/// A user's mouse and keys on a canvas. Points are in the canvas's coordinates, and are rounded to its pixels.
class CanvasUser {
public:
    using Point = PointT<double>;
    enum Way {
        kSent,  ///< handed to the canvas: quick, but keys do not reach the menus
        kReal,  ///< through the display, to the active window
    };

    explicit CanvasUser(uiCanvas& canvas, Way way = kSent) : canvas_(&canvas), way_(way) {
        for (const auto& type : {wxEVT_MOTION, wxEVT_LEFT_DOWN, wxEVT_LEFT_DCLICK, wxEVT_LEFT_UP})
            canvas.Bind(type, &CanvasUser::Count, this);
    }
    ~CanvasUser() {
        if (buttonDown_ && way_ == kReal) wxUIActionSimulator().MouseUp();
        for (const auto& type : {wxEVT_MOTION, wxEVT_LEFT_DOWN, wxEVT_LEFT_DCLICK, wxEVT_LEFT_UP})
            if (canvas_) canvas_->Unbind(type, &CanvasUser::Count, this);
    }
    CanvasUser(const CanvasUser&) = delete;
    CanvasUser& operator=(const CanvasUser&) = delete;

    /// Shows the plane from its lower left corner on, so that multiples of 1 / pixelsPerUnit lie exactly on pixels.
    void ShowFrom(const Point& corner, double pixelsPerUnit) {
        const RectT<double> shown = canvas_->getRectTransform().GetUsrRect();
        const Point low = canvas_->getRectTransform().ToDevAccurate(shown.left, shown.bottom);
        const Point high = canvas_->getRectTransform().ToDevAccurate(shown.right, shown.top);
        const RectT<double> view(corner.x, corner.y + (low.y - high.y) / pixelsPerUnit,
                                 corner.x + (high.x - low.x) / pixelsPerUnit, corner.y);
        // The document's extent stays, or an undo would fit the view to it again; but the view may leave it far behind.
        const RectT<double> extent = canvas_->getContainerRect();
        canvas_->setUsrRect(view);
        canvas_->SetContainerRect(extent, 0.03, 1000);
        canvas_->setZoomRect(view);
        canvas_->RefreshNow(true);
    }

    /// The modifier keys (wxMOD_...) that are down from now on.
    void Hold(int modifiers) {
        for (const auto& [modifier, key] : {std::pair(wxMOD_CONTROL, WXK_CONTROL), std::pair(wxMOD_SHIFT, WXK_SHIFT)}) {
            if (way_ == kSent || !((modifiers ^ modifiers_) & modifier)) continue;
            modifiers& modifier ? wxUIActionSimulator().KeyDown(key) : wxUIActionSimulator().KeyUp(key);
        }
        modifiers_ = modifiers;
    }

    void MoveTo(const Point& point) {
        if (canvas_) pixel_ = canvas_->ToDev(point.x, point.y);
        if (way_ == kSent) return Send(wxEVT_MOTION);
        if (!canvas_) return;
        const wxPoint onScreen = canvas_->ClientToScreen(pixel_);
        if (wxGetMousePosition() == onScreen) return;
        wxUIActionSimulator().MouseMove(onScreen);
        EXPECT_TRUE(WaitFor([&] { return !canvas_ || lastSeen_ == pixel_; })) << "the pointer did not arrive";
    }
    void Press(const Point& point) {
        MoveTo(point);
        SetButton(true);
    }
    void Release() { SetButton(false); }
    void Click(const Point& point) {
        Press(point);
        Release();
    }
    void DoubleClick(const Point& point) {
        Click(point);
        buttonDown_ = true;
        Send(wxEVT_LEFT_DCLICK);
        Release();
    }
    /// By way of the middle.
    void Drag(const Point& from, const Point& to) {
        Press(from);
        MoveTo({(from.x + to.x) / 2, (from.y + to.y) / 2});
        MoveTo(to);
        Release();
    }

    /// A key goes down, repeats, and comes up. Letters are given as capitals.
    void Type(int key, int modifiers = wxMOD_NONE, int repeats = 1) {
        if (way_ == kReal) return TypeOnDisplay(key, modifiers);
        for (int i = 0; i < repeats; ++i) KeyDown(key, modifiers);
        SendKey(wxEVT_KEY_UP, key, modifiers);
    }
    /// Without its release; never through the display.
    void KeyDown(int key, int modifiers = wxMOD_NONE) {
        if (!SendKey(wxEVT_KEY_DOWN, key, modifiers)) SendKey(wxEVT_CHAR, key, modifiers);
    }

private:
    void Count(wxMouseEvent& event) {
        lastSeen_ = event.GetPosition();
        if (event.IsButton()) ++buttonEvents_;
        event.Skip();
    }

    void SetButton(bool down) {
        buttonDown_ = down;
        if (way_ == kSent) return Send(down ? wxEVT_LEFT_DOWN : wxEVT_LEFT_UP);
        const int before = buttonEvents_;
        down ? wxUIActionSimulator().MouseDown() : wxUIActionSimulator().MouseUp();
        EXPECT_TRUE(WaitFor([&] { return !canvas_ || buttonEvents_ > before; })) << "the button did not arrive";
    }

    void SetModifiers(wxKeyboardState& event, int modifiers) const {
        event.SetControlDown(modifiers & wxMOD_CONTROL);
        event.SetShiftDown(modifiers & wxMOD_SHIFT);
        event.SetAltDown(modifiers & wxMOD_ALT);
    }

    void Send(wxEventType type) {
        if (!canvas_) return;
        wxMouseEvent event(type);
        event.SetEventObject(canvas_);
        event.SetPosition(pixel_);
        event.SetLeftDown(buttonDown_);
        SetModifiers(event, modifiers_);
        canvas_->ProcessWindowEvent(event);
    }

    bool SendKey(wxEventType type, int key, int modifiers) {
        wxKeyEvent event(type);
        event.SetEventObject(canvas_);
        event.m_keyCode = key;
        SetModifiers(event, modifiers);
        return canvas_ && canvas_->ProcessWindowEvent(event);
    }

    /// Events arrive in their order: a motion that has arrived shows that the key was handled.
    void TypeOnDisplay(int key, int modifiers) {
        wxUIActionSimulator().Char(key, modifiers);
        if (!canvas_) return;
        const wxPoint here = pixel_;
        for (const wxPoint& pixel : {here + wxPoint(1, 0), here})
            if (canvas_) MoveTo(canvas_->ToUsr(pixel));
    }

    wxWeakRef<uiCanvas> canvas_;
    Way way_;
    wxPoint pixel_{100, 100};
    wxPoint lastSeen_;
    int buttonEvents_ = 0;
    int modifiers_ = wxMOD_NONE;
    bool buttonDown_ = false;
};
