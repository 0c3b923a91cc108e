/*
 * Keeps the numbered pens and fills that a chart records with, and paints recordings through the
 * replay code. BeginDrawing loads the stock set, the setters then alter single pens and fills, and
 * Fill looks a number up. Play passes the instructions on with the options that the drawing state
 * calls for, and OutText uses it for a recording of one text.
 */
#include "ui/charts/engine/vzdc.h"

#include <wx/brush.h>

#include "common/errors/kterror.h"
#include "ui/charts/engine/replay.h"
#include "ui/charts/engine/vzlibrary.h"

namespace {

constexpr vzFill kNoFill{{}, kvzTransparent};

void SetStyleAndWidth(vzPen& pen, int style, int width) {
    if (style >= 0) pen.style = style;
    if (width > 0) pen.width = width;
}

}  // namespace

vzDC::vzDC() {
    // Set here and not in BeginDrawing, so a new drawing leaves the aspect as it is. A default of
    // 0 or below becomes 1.
    text.aspect = vzp().aspect > 0 ? vzp().aspect : 1;
    BeginDrawing();
}

void vzDC::BeginDrawing() {
    currentPen = kvzDefaultPen;
    currentFill = 0;
    text.font = vzp().fontnum;
    text.size = vzp().fontsize;
    text.flags = 0;
    for (int i = 0; i < kvzPenCount; ++i) pens_[i] = {vzInk::OfPalette(i)};

    const vzFill white{vzInk::OfPalette(0)};
    // The positions are the fill numbers: 0 is transparent, 1 to 4 have palette colours 0, 8, 9
    // and 2, and 5 is kvzScratchFill. There must be kvzFirstLevelFill entries, the count that
    // Delete cuts back to.
    fills_ = {kNoFill,
              white,
              vzFill{vzInk::OfPalette(8), kvzSolid, 1},
              vzFill{vzInk::OfPalette(9), kvzSolid, 2},
              vzFill{vzInk::OfPalette(2), kvzSolid, 4},
              white};
}

void vzDC::Delete() {
    fills_.resize(kvzFirstLevelFill);
}

void vzDC::SetPenStyle(unsigned pen, int colourIndex, int style, int width) {
    if (pen >= kvzPenCount) return;
    if (colourIndex >= 0) pens_[pen].ink = vzInk::OfPalette(colourIndex);
    SetStyleAndWidth(pens_[pen], style, width);
}

void vzDC::SetPenStyleA(unsigned pen, vzColour colour, int style, int width) {
    if (pen >= kvzPenCount) return;
    if (colour.Packed() >= 0) pens_[pen].ink = {colour};
    SetStyleAndWidth(pens_[pen], style, width);
}

void vzDC::SetPen(unsigned number, const vzPen& pen) {
    if (number < kvzPenCount) pens_[number] = pen;
}

int vzDC::CheckAddBrush(int& brush) {
    if (brush < 0 || brush >= kvzFillCount) {
        vzError("Code Error: brushIdx is out of range in vzDC::CheckAddBrush");
        brush = kvzScratchFill;
        return 0;
    }
    // Asking for fill 9 when 6 exist makes the list 10 long; 6 to 8 stay empty and 9 gets palette
    // colour 0.
    if (brush >= std::ssize(fills_)) fills_.resize(brush + 1);
    if (fills_[brush]) return 1;
    fills_[brush] = vzFill{vzInk::OfPalette(0)};
    return 0;
}

void vzDC::SetFill(int brush, const vzFill& fill) {
    // May change an invalid number to kvzScratchFill, so it must come before the number is used as
    // an index.
    CheckAddBrush(brush);
    fills_[brush] = fill;
    currentFill = brush;
}

const vzFill& vzDC::Fill(int brush) const {
    // The reference may point into fills_, so it must not be kept across a call that resizes or
    // refills the list.
    return brush >= 0 && brush < std::ssize(fills_) && fills_[brush] ? *fills_[brush] : kNoFill;
}

void vzDC::SetTextAlignment(int h, int v) {
    text.horizontal = h;
    text.vertical = v;
}

void vzDC::OutText(wxDC& dc, int x, int y, const char* string) const {
    vzPrimData list;
    list.Append(vzPrimData::Text{CurrentPen(), text, {x, y}, string, nullptr});
    Play(dc, &list);
}

void vzDC::Play(wxDC& dc, const vzPrimData* list, std::size_t first) const {
    if (!list) exitfn("Code error in vzDC::Play()", 1);
    const std::span all(list->Instructions());
    // Reached when nothing was recorded after the caller's mark.
    if (first >= all.size()) return;

    ReplayOptions options{.monochrome = monochrome, .onScreen = onScreen};
    if (accurate_) options.scale = scale_, options.origin = origin_;
    ReplayInstructions(dc, all.subspan(first), options);
}

void vzSetBrushStyle(wxBrush& brush, const vzColour& colour) {
    brush.SetColour(colour.red, colour.green, colour.blue);
    brush.SetStyle(colour.transparent ? wxBRUSHSTYLE_TRANSPARENT : wxBRUSHSTYLE_SOLID);
}
