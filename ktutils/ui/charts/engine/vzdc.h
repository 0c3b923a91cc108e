#pragma once

#include <array>
#include <cstddef>
#include <optional>
#include <vector>

#include "ui/charts/engine/vzprimdata.h"

class wxBrush;
class wxDC;

constexpr int kvzPenCount = 21;
constexpr int kvzDefaultPen = 1;
constexpr int kvzScratchPen = 20;
constexpr int kvzFillCount = 518;
constexpr int kvzScratchFill = 5;
constexpr int kvzFirstLevelFill = 6;

/// The drawing state of a chart: its numbered pens and fills, its text style, and how its recording is replayed.
class vzDC {
public:
    vzDC();

    /// Pen i becomes palette colour i, the fills the stock ones; font and size come from the defaults.
    void BeginDrawing();
    void EndDrawing() {}
    /// Releases the fills that were made on demand.
    void Delete();

    /// A negative colour or style and a width of 0 keep what the pen has.
    void SetPenStyle(unsigned pen, int colourIndex, int style, int width);
    void SetPenStyleA(unsigned pen, vzColour colour, int style, int width);
    void SetPen(unsigned number, const vzPen& pen);
    /// 1 when the fill existed, 0 when it was made. A number out of range is reported and becomes kvzScratchFill.
    int CheckAddBrush(int& brush);
    void SetFill(int brush, const vzFill& fill);

    /// Transparent for a number that has none.
    const vzPen& Pen(int pen) const { return pen >= 0 && pen < kvzPenCount ? pens_[pen] : kNoPen; }
    const vzFill& Fill(int brush) const;
    const vzPen& CurrentPen() const { return Pen(currentPen); }
    const vzFill& CurrentFill() const { return Fill(currentFill); }

    void SetTextAlignment(int h, int v);
    /// Makes `text` the style that vzTextWidth and vzTextHeight measure in.
    void SetTextStyle() const { vzPrepareTextStyle(text); }
    /// Paints at once, without recording.
    void OutText(wxDC& dc, int x, int y, const char* string) const;

    /// Paints the instructions from number `first` on. The context's scale and origin map units to pixels.
    void Play(wxDC& dc, const vzPrimData* list, std::size_t first = 0) const;

    /// In accurate mode this scale and origin are applied before the context's.
    bool IsAccurate() const { return accurate_; }
    void SetAccurate(bool accurate) { accurate_ = accurate; }
    void GetUserScale(double& x, double& y) const { x = scale_.x, y = scale_.y; }
    void SetUserScale(double x, double y) { scale_ = {x, y}; }
    void GetDeviceOrigin(int& x, int& y) const { x = origin_.x, y = origin_.y; }
    void SetDeviceOrigin(int x, int y) { origin_ = {x, y}; }

    int currentPen = kvzDefaultPen;  ///< Negative for none.
    int currentFill = 0;             ///< Negative for none.
    int logicalFunction = 5;         ///< Only kept: everything is painted plainly.
    vzTextStyle text;
    bool monochrome = false;
    /// On the screen, text and markers stop growing with a large window; on paper they keep their proportion.
    bool onScreen = false;

private:
    static constexpr vzPen kNoPen{{}, kvzTransparent};

    std::array<vzPen, kvzPenCount> pens_;
    std::vector<std::optional<vzFill>> fills_;
    bool accurate_ = false;
    PointT<double> scale_{1, 1};
    PointT<int> origin_;
};

/// vzDC under its older names.
class SDC : public vzDC {
public:
    void play(wxDC& dc, const vzPrimData* list) const { Play(dc, list); }
    void textalign(int h, int v) { SetTextAlignment(h, v); }
    void settextstyle() const { SetTextStyle(); }
    void setpenstyle(unsigned pen, int colour, int style, int width) { SetPenStyle(pen, colour, style, width); }
    void setpenstyleA(unsigned pen, vzColour colour, int style, int width) { SetPenStyleA(pen, colour, style, width); }
};

/// Gives the brush the colour, and makes it transparent or solid by the colour's flag.
void vzSetBrushStyle(wxBrush& brush, const vzColour& colour);
