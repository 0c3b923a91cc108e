/*
 * Paints the sheet and the grid beneath an editor's objects, in colours that follow the light or
 * dark theme. The sheet asks the device for its rectangle on each call, and the grid reads its
 * settings through a pointer, so a change shows with the next repaint. The grid first works out
 * the pixels of its columns and rows around the repainted part and then draws them as dots or
 * lines.
 */
#include "editor/frame/backgroundviews.h"

#include <cmath>

#include "editor/frame/kteditorframe.h"
#include "editor/options/kteditoroptions.h"
#include "ui/canvas/drawoptions.h"
#include "ui/toolkit/theme.h"

KT_IMPLEMENT_CLASS(uiGrid, uiBackgroundObject)

namespace {

constexpr double kSmallestCell = 2;  // pixels

wxColour SheetColour() {
    return ktIsDarkTheme() ? wxColour(36, 38, 52) : wxColour(234, 236, 252);
}

/// `strength` 0 is the sheet's colour, 1 that of a text on it.
wxColour GridColour(double strength) {
    return ktMixColours(SheetColour(), ktIsDarkTheme() ? *wxWHITE : *wxBLACK, strength);
}

/// The pixels of the grid's columns and rows within the part that is being repainted.
struct GridPixels {
    /// `phase` is 0 for the main lines, 0.5 for those between them.
    GridPixels(const uiDrawOptions& options, const ktGridSettings& grid, double phase) {
        const RectTransform& transform = options.getRectTransform();
        const RectT<double>& part = options.getRepaintRect();
        const auto forEach = [phase](double from, double to, double spacing, auto visit) {
            // Starts and ends outside the part: from 12 to 47 at spacing 10 this visits six lines,
            // 0 to 50, or 5 to 55 with phase 0.5. The spacing must be greater than 0.
            const double first = std::floor(from / spacing) - 1;
            const int count = static_cast<int>((to - from) / spacing) + 3;
            for (int i = 0; i < count; ++i) visit((first + i + phase) * spacing);
        };
        area = wxRect(transform.ToDevValidated(part)).Inflate(1);
        forEach(part.left, part.right, grid.spacingz, [&](double z) { columns.push_back(transform.ToDev(z, 0).x); });
        forEach(part.bottom, part.top, grid.spacingx, [&](double x) { rows.push_back(transform.ToDev(0, x).y); });
    }

    wxRect area;
    std::vector<int> columns, rows;
};

void DrawLines(wxDC& dc, const GridPixels& grid, const wxColour& colour) {
    dc.SetPen(wxPen(colour));
    // A line leaves out its end point, hence the added pixel.
    for (const int x : grid.columns) dc.DrawLine(x, grid.area.GetTop(), x, grid.area.GetBottom() + 1);
    for (const int y : grid.rows) dc.DrawLine(grid.area.GetLeft(), y, grid.area.GetRight() + 1, y);
}

void DrawSingleDots(wxDC& dc, const GridPixels& grid, const wxColour& colour) {
    dc.SetBrush(wxBrush(colour));
    for (const int y : grid.rows)
        for (const int x : grid.columns) dc.DrawRectangle(x, y, 1, 1);
}

/// One row of dots as a picture, drawn for each row, is two hundred times faster; but scaled for print it loses dots.
void DrawDots(wxDC& dc, const GridPixels& grid, const wxColour& colour) {
    double scale = 1;
    dc.GetUserScale(&scale, nullptr);
    if (scale != 1) return DrawSingleDots(dc, grid, colour);

    wxImage row(grid.area.width, 1);
    row.SetRGB(wxRect(row.GetSize()), colour.Red(), colour.Green(), colour.Blue());
    row.InitAlpha();
    // The whole row is made transparent first, so that only the pixels set below show as dots.
    std::fill_n(row.GetAlpha(), grid.area.width, wxALPHA_TRANSPARENT);
    // Columns can lie outside the area, and SetAlpha must stay within the picture. A column at 103
    // in an area from 100 sets pixel 3.
    for (const int x : grid.columns)
        if (grid.area.Contains(x, grid.area.y)) row.SetAlpha(x - grid.area.x, 0, wxALPHA_OPAQUE);

    const wxBitmap dots(row);
    for (const int y : grid.rows) dc.DrawBitmap(dots, grid.area.x, y, true);
}

}  // namespace

wxColour ktGetCanvasGroundColour() {
    return ktIsDarkTheme() ? wxColour(24, 24, 27) : wxColour(211, 211, 211);
}

// uiDeviceBackground

uiDeviceBackground::uiDeviceBackground(ktDevice& device, const ktEditorFrame& frame) : device_(device), frame_(frame) {
    prjObject = &device;
    canSelect = canMultiSelect = canCopy = false;
}

void uiDeviceBackground::Draw(uiDrawOptions& options) {
    options.getDC()->SetPen(wxPen(GridColour(0.5)));
    options.getDC()->SetBrush(wxBrush(SheetColour()));
    options.UCS_DrawRectAbs(getBoundingRect());
}

void uiDeviceBackground::DrawLayer(uiDrawOptions& options, int layerIndex) {
    if (layerIndex != frame_.GetOutlineCanvasLayer()) return;
    options.getDC()->SetPen(ktMakeStructureOutlinePen());
    // Without a fill, which would cover what has been drawn before.
    options.getDC()->SetBrush(*wxTRANSPARENT_BRUSH);
    options.UCS_DrawRectAbs(getBoundingRect());
}

RectT<double> uiDeviceBackground::getBoundingRect() const {
    return device_.GetDeviceRect();
}

double uiDeviceBackground::getBoundingCircle() const {
    const RectT<double> r = getBoundingRect();
    // The radius about the origin that reaches the farthest corner: left -3, right 2, top 4 and
    // bottom -1 give hypot(3, 4) = 5.
    return std::hypot(std::max(std::abs(r.left), std::abs(r.right)), std::max(std::abs(r.top), std::abs(r.bottom)));
}

// uiGrid

uiGrid::uiGrid(UICClassData* classData, const ktGridSettings* settings)
    : uiBackgroundObject(classData), settings_(settings) {
    canSelect = canMultiSelect = canCopy = false;
}

void uiGrid::Draw(uiDrawOptions& options) {
    uiBackgroundObject::Draw(options);
    if (!settings_ || !settings_->shown) return;
    const RectTransform& transform = options.getRectTransform();
    // The negated >= also ends here for a distance that is not a number, before GridPixels divides
    // by the spacing.
    if (!(transform.ToDevDistanceX(settings_->spacingz) >= kSmallestCell &&
          transform.ToDevDistanceY(settings_->spacingx) >= kSmallestCell))
        return;

    wxDC& dc = *options.getDC();
    const GridPixels main(options, *settings_, 0);
    if (!settings_->linesshown) return DrawDots(dc, main, GridColour(0.55));
    // The minor lines come first, so that the stronger main lines lie over them where they cross.
    if (settings_->linesminorshown) DrawLines(dc, GridPixels(options, *settings_, 0.5), GridColour(0.08));
    DrawLines(dc, main, GridColour(0.22));
}
