/*
 * Provides the two halves of a cell in the sub-document palette: a small canvas with a picture of
 * the item, and a line with its name. Both keep their row number and report clicks to the palette.
 * A double click on the picture opens the item, one on the name its properties. A thumbnail owns
 * the reference whose view it draws, so that view must go before the reference is replaced or
 * destroyed.
 */
#include "editor/palettes/subdevicecells.h"

#include <wx/dcclient.h>

#include "common/geometry/rectangles.h"
#include "common/process/ktrun.h"
#include "editor/document/ktdevice.h"
#include "editor/palettes/ktpalette.h"
#include "editor/views/uiappobject.h"
#include "editor/views/uiobjectfactory.h"
#include "ui/canvas/uilayer.h"
#include "ui/grid/gridcolours.h"
#include "ui/toolkit/theme.h"
#include "ui/toolkit/wxtext.h"

// ktSubDevicePaletteThumbnail

ktSubDevicePaletteThumbnail::ktSubDevicePaletteThumbnail(wxWindow& parent, ktPalette& palette, int row)
    : uiCanvas(&parent, wxDefaultPosition, parent.FromDIP(GetPictureSize()), wxBORDER_NONE | wxWANTS_CHARS, false),
      palette_(palette),
      row_(row) {
    SetMinSize(FromDIP(GetPictureSize()));
    setBorderWidth(0);
    EnableRulers(false, false);
    EnableScrollBars(false, false);
    ShowScrollBars(false);
    ReserveRulerSpace(false, false);
    KeepProportions();
    setBackgroundUICClass(ground_);
    ShowSelected(false);
}

// The view goes before its object.
ktSubDevicePaletteThumbnail::~ktSubDevicePaletteThumbnail() {
    // Leaving this to the base class would be too late, as reference_ is destroyed before the base
    // destructor runs.
    ClearObjects();
}

void ktSubDevicePaletteThumbnail::ShowItem(const ktDevice& item, std::unique_ptr<ktAppPlacedObject> reference) {
    // Has to precede the assignment, which destroys the old reference while its view would still
    // be on the canvas.
    ClearObjects();
    reference_ = std::move(reference);
    const int layer = SetupLayers(item);
    // Without a reference, or if the factory makes no view, no picture is added, but the canvas is
    // still repainted.
    if (auto view = reference_ ? uiObjectFactory::Get().CreateView(*reference_, nullptr) : nullptr) {
        view->SetCanvas(this);
        AddObject(view.release(), layer, true);
        FitToItem();
    }
    Refresh();
}

/// As in an editor window: the background, a pair for each object layer, and the references, which draw into the pairs.
int ktSubDevicePaletteThumbnail::SetupLayers(const ktDevice& item) {
    // While the structure or the field overlay is visible, the object layers are still added, only
    // without kVisible, so the layer numbers stay the same.
    const bool covered = item.IsLayerVisible(ktOverlay::kStructure) || item.IsLayerVisible(ktOverlay::kField);
    AddLayer(0);
    for (int i = 1; const ktObjectLayer* layer = item.GetObjectLayer(i); ++i) {
        const int flags = uiLayer::kColour | (!covered && layer->IsVisible() ? uiLayer::kVisible : 0);
        AddLayer(flags);
        AddLayer(flags);
    }
    // The result is the layer on which ShowItem puts the view. 3 object layers make 1 + 3 * 2 + 1
    // = 8 calls of AddLayer.
    return AddLayer(uiLayer::kAppearsInOthers | uiLayer::kDefaultFlags);
}

void ktSubDevicePaletteThumbnail::FitToItem() {
    constexpr double kMargin = 1. / 18;
    ktPlanRect rect = reference_->GetBoundingRect();
    // A rectangle without width or height gives no scale to zoom to, so both sides move out by 1:
    // a point at (2, 5) becomes 1 to 3 across and 4 to 6 upwards. The signs differ because top is
    // the greater value here.
    if (rect.left == rect.right) rect.left -= 1, rect.right += 1;
    if (rect.top == rect.bottom) rect.top += 1, rect.bottom -= 1;
    SetContainerRect(rect, kMargin, kMargin);
    ZoomToFit();
}

void ktSubDevicePaletteThumbnail::ShowSelected(bool selected) {
    const ktGridColours colours;
    ground_.pen = wxPen(colours.line);
    ground_.brush = wxBrush(selected ? ktMixColours(colours.ground, colours.selection, 0.2) : colours.subheader);
    Refresh();
}

void ktSubDevicePaletteThumbnail::OnKeyDown(wxKeyEvent& event) {
    palette_.OnPaletteKey(event);
}

void ktSubDevicePaletteThumbnail::OnMouseEvent(wxMouseEvent& event, PointT<double>&) {
    // Skip leaves moves, releases and the other buttons to further handlers.
    if (!event.LeftDown() && !event.LeftDClick()) return event.Skip();
    // Has to come first, because EditCurrentItem takes no row and works on the current item.
    palette_.SelectItem(row_);
    if (event.LeftDClick()) palette_.EditCurrentItem();
}

// ktPaletteName

ktPaletteName::ktPaletteName(wxWindow& parent, ktPalette& palette, int row, int width) {
    // As OnPaint fills the whole area, the system need not erase it first.
    SetBackgroundStyle(wxBG_STYLE_PAINT);
    Create(&parent, wxID_ANY);
    SetInitialSize({width, GetCharHeight() + FromDIP(2)});

    const auto onLeftButton = [&palette, row](wxMouseEvent& event) {
        // While a calculation runs, the name does not react to clicks.
        if (running) return;
        palette.SelectItem(row);
        if (event.LeftDClick()) palette.EditItemProperties(row);
    };
    Bind(wxEVT_LEFT_DOWN, onLeftButton);
    Bind(wxEVT_LEFT_DCLICK, onLeftButton);
    Bind(wxEVT_PAINT, &ktPaletteName::OnPaint, this);
}

void ktPaletteName::ShowName(const KTString& name) {
    // Kept whole; OnPaint shortens it to the width of the window each time.
    text_ = ToWx(name);
    Refresh();
}

void ktPaletteName::ShowSelected(bool selected) {
    selected_ = selected;
    Refresh();
}

void ktPaletteName::OnPaint(wxPaintEvent&) {
    const ktGridColours colours;
    wxPaintDC dc(this);
    dc.SetBackground(selected_ ? colours.selection : colours.ground);
    dc.SetTextForeground(selected_ ? colours.selectionText : colours.text);
    dc.Clear();
    dc.DrawLabel(wxControl::Ellipsize(text_, dc, wxELLIPSIZE_END, GetClientSize().x, wxELLIPSIZE_FLAGS_NONE),
                 GetClientRect(), wxALIGN_CENTRE);
}
