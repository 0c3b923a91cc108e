/*
 * Gives canvas tests a real window to paint in and the means to look at it. SetUp() shows a frame
 * with a canvas and waits until it has been painted; a test then adds tiles, refreshes and reads
 * pixels back through Screen() or ShownAt(). Paints arrive as events, so Resize() waits for the
 * new size and then for a paint, and Screen() carries out pending paints before it takes the
 * picture.
 */
#pragma once

#include <gtest/gtest.h>
#include <wx/app.h>
#include <wx/frame.h>
#include <wx/image.h>

#include <functional>

#include "common/numbers/ktnumeric.h"
#include "support/windows.h"
#include "ui/canvas/drawoptions.h"
#include "ui/canvas/uicanvas.h"
#include "ui/canvas/uicrectangle.h"
#include "ui/canvas/uilayer.h"

using Point = PointT<double>;
using Rect = RectT<double>;

/// A filled rectangle that counts how often it is drawn.
class Tile : public UICRectangle {
public:
    Tile(const Rect& place, const wxColour& colour) : UICRectangle(nullptr, place), colour(colour) {}

    void Draw(uiDrawOptions& options) override {
        ++timesDrawn;
        options.getDC()->SetPen(*wxBLACK_PEN);
        options.getDC()->SetBrush(wxBrush(colour));
        options.UCS_DrawRect(rect);
    }
    // Notes the layer and draws nothing, so a layer that shows others stays free of this tile's
    // colour.
    void DrawLayer(uiDrawOptions&, int layer) override { layersDrawnIn.push_back(layer); }
    void DrawSelection(uiDrawOptions& options) override {
        ++timesMarked;
        UICRectangle::DrawSelection(options);
    }

    using UICRectangle::rect;
    wxColour colour;
    int timesDrawn = 0;
    int timesMarked = 0;
    std::vector<int> layersDrawnIn;
};

inline wxColour ColourAt(const wxImage& image, const wxPoint& p) {
    return {image.GetRed(p.x, p.y), image.GetGreen(p.x, p.y), image.GetBlue(p.x, p.y)};
}

// GetBottom() and GetRight() are the last row and column inside the rectangle, hence <=. The part
// must lie within both images.
inline int CountDifferences(const wxImage& a, const wxImage& b, const wxRect& part) {
    int count = 0;
    for (int y = part.y; y <= part.GetBottom(); ++y)
        for (int x = part.x; x <= part.GetRight(); ++x) count += ColourAt(a, {x, y}) != ColourAt(b, {x, y});
    return count;
}

/// A canvas of 400 x 300 pixels and one layer on the screen; its extent and view run from 0 to 100 on both axes.
class ShownCanvas : public testing::Test {
protected:
    void SetUp() override {
        canvas->EnableScrollBars(true, true);
        canvas->setUsrRect({0, 100, 100, 0});
        canvas->CreateDefaultLayers();
        // Skip() passes the event on to the canvas's own handler; without it the canvas would not
        // be painted.
        canvas->Bind(wxEVT_PAINT, [this](wxPaintEvent& event) { ++paints_, event.Skip(); });
        // Wherever the display's own pointer is, it shall not draw marks in the rulers.
        canvas->EnableRulerCursors(false, false);
        frame->SetClientSize(400, 300);
        ASSERT_TRUE(ShowAndActivate(*frame));
        Resize(400, 300);
    }

    void Resize(int width, int height) {
        frame->SetClientSize(width, height);
        ASSERT_TRUE(WaitFor([&] { return canvas->GetClientSize() == wxSize(width, height); }));
        // Counted only once the size is right, so that a paint at the former size does not end the
        // wait below.
        const int before = paints_;
        canvas->Refresh();
        ASSERT_TRUE(WaitFor([&] { return paints_ > before; }));
    }

    Tile* Add(const Rect& place, const wxColour& colour, int layer = 1) {
        auto* tile = new Tile(place, colour);
        canvas->AddObject(tile, layer, true);
        return tile;
    }

    /// After the paints that were asked for, and no others.
    wxImage Screen() const {
        canvas->Update();
        return PictureOf(*canvas);
    }
    wxColour ShownAt(double x, double y) const { return ColourAt(Screen(), canvas->ToDev(x, y)); }

    // Hands the event straight to the canvas: the display's pointer does not move, and the
    // handlers have run on return.
    void Mouse(wxEventType type, const wxPoint& position, bool leftIsDown) {
        wxMouseEvent event(type);
        event.SetPosition(position);
        event.SetLeftDown(leftIsDown);
        canvas->ProcessWindowEvent(event);
    }

    // Must stay declared before canvas, which takes it as its parent. The frame destroys the
    // canvas as its child, hence the plain pointer there.
    std::unique_ptr<wxFrame> frame = std::make_unique<wxFrame>(nullptr, wxID_ANY, "Canvas");
    uiCanvas* canvas = new uiCanvas(frame.get(), wxDefaultPosition, wxDefaultSize, 0, true);

private:
    int paints_ = 0;
};
