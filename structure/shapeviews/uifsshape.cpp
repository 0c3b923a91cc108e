/*
 * Draws a shape, tests for hits and offers its menu and properties, and passes the same requests
 * on to the views of its children. A view without a parent view follows its shape from canvas
 * layer to canvas layer, by comparing object layer and sign after each change. Draw selects the
 * pen and brush of the object layer, whereas DrawLayer draws only outlines for the shape itself;
 * both go through DrawOutline. A shape that is shown in section takes other ways through drawing,
 * hit tests and bounds. Children get points unconverted, in the same coordinates as the shape.
 */
#include "structure/shapeviews/uifsshape.h"

#include <wx/msgdlg.h>

#include "common/geometry/rectangles.h"
#include "common/geometry/vectors.h"
#include "common/numbers/ktnumeric.h"
#include "editor/frame/kteditorframe.h"
#include "editor/options/kteditoroptions.h"
#include "editor/sheets/ktobjectsheets.h"
#include "editor/views/viewlayers.h"
#include "structure/grading/fsprofile.h"
#include "structure/shapes/fsshape.h"
#include "ui/canvas/contextmenu.h"
#include "ui/canvas/drawoptions.h"
#include "ui/drawing/shading.h"
#include "ui/toolkit/theme.h"
#include "ui/toolkit/wxtext.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(uiFsShape, uiAppPlacedObject)

namespace {

using Point = PointT<double>;
using Rect = RectT<double>;

/// It has to show against both the filling and the sheet: a narrow guide is nothing but outline.
wxColour GetOutlineColour(const ktObjectLayer& layer, bool negative, bool dark) {
    // On a light sheet, positive shapes are outlined in black and negative ones in a darkened
    // layer colour. On a dark sheet, negative shapes keep the layer's own colour.
    const wxColour own = layer.GetPen().GetColour();
    const wxColour shade = ktMixColours(own, *wxBLACK, 0.45);
    if (!dark) return negative ? shade : *wxBLACK;
    if (negative) return own;
    // A pale line would be lost against a bright solid filling, so that one gets the darkened
    // colour.
    return layer.GetShading() == ktSHADING_SOLID && own.GetLuminance() > 0.5 ? shade : wxColour(215, 215, 220);
}

/// Pens and brushes cost more than a small shape does, and neighbours in a canvas layer all look alike.
void SelectLook(wxDC& dc, const ktObjectLayer& layer, bool negative) {
    using Key = std::tuple<ktLayerColour, int, bool, bool>;
    // Only the latest look is kept, for all shapes together. Whatever the pen and brush depend on
    // has to be part of the key, or shapes would go on being drawn with the old ones.
    static std::optional<Key> key;
    static wxPen pen;
    static wxBrush brush;
    const bool dark = ktIsDarkTheme();
    if (const Key wanted(layer.GetColour(), layer.GetShading(), negative, dark); key != wanted) {
        key = wanted;
        pen = wxPen(GetOutlineColour(layer, negative, dark));
        brush = !negative ? layer.GetBrush()
                : dark    ? wxBrush(wxColour(72, 74, 84))
                          : uiAppPlacedObject::GetLightGreyBrush();
    }
    // The device context may have been given another pen or brush since, so it is compared even
    // when the key is unchanged.
    if (!dc.GetPen().IsSameAs(pen)) dc.SetPen(pen);
    if (!dc.GetBrush().IsSameAs(brush)) dc.SetBrush(brush);
}

/// "a, b and c", of the names from that one on.
KTString Enumerate(const List<KTString>& names, int first) {
    // The list counts from 1, so size() is the last index; a name has to exist at first.
    KTString text = names[first];
    for (int i = first + 1; i <= names.size(); ++i) text += (i < names.size() ? ", " : " and ") + names[i];
    return text;
}

}  // namespace

FsShape& uiFsShape::GetShape() const {
    return static_cast<FsShape&>(GetPlacedObject());
}

// Following the shape

void uiFsShape::OnAdd(uiCanvas& canvas) {
    uiAppPlacedObject::OnAdd(canvas);
    // The starting point for FollowCanvasLayer, which would otherwise take the first change of any
    // kind for a change of layer.
    layerAndSign_ = {GetShape().GetObjectLayer(), GetShape().IsNegative()};
}

void uiFsShape::SetParentUi(uiAppObject& parent) {
    uiAppPlacedObject::SetParentUi(parent);
    // Lets the view hear of children that are added to the shape later.
    GetListener().ListenTo(GetShape().GetEventNode(), KTEVT_CHILD_INSERTED);
}

void uiFsShape::OnEvent(ktEvent& event, int datum) {
    // A view inside another view is drawn by its parent, so it does not move between canvas layers
    // by itself.
    if (event.id == KTEVT_CHANGED && GetCanvas() && GetEditorFrame() && !getParentUi()) FollowCanvasLayer();
    uiAppPlacedObject::OnEvent(event, datum);
}

void uiFsShape::FollowCanvasLayer() {
    const FsShape& shape = GetShape();
    const decltype(layerAndSign_) now(shape.GetObjectLayer(), shape.IsNegative());
    // The new state is stored before the move, so a further event with the same layer and sign
    // does not move the view again.
    if (std::exchange(layerAndSign_, now) != now) uiMoveToItsCanvasLayer(*this);
}

// Drawing

void uiFsShape::Draw(uiDrawOptions& options) {
    const ktObjectLayer* layer = GetShape().GetObjectLayer();
    if (layer) {
        SelectLook(*options.getDC(), *layer, GetShape().IsNegative());
    } else {
        // A shape without an object layer is still visible, in black and white.
        options.getDC()->SetPen(*wxBLACK_PEN);
        options.getDC()->SetBrush(*wxWHITE_BRUSH);
    }
    DrawOutline(options, false);
    for (const auto& child : GetChildViews()) child->Draw(options);
}

void uiFsShape::DrawLayer(uiDrawOptions& options, int layer) {
    // In other canvas layers the shape draws nothing of its own here, but its children are still
    // asked, since they may belong there.
    if (GetEditorFrame() && layer == GetEditorFrame()->GetOutlineCanvasLayer()) {
        options.getDC()->SetPen(ktMakeStructureOutlinePen());
        options.getDC()->SetBrush(*wxTRANSPARENT_BRUSH);
        DrawOutline(options, true);
    }
    for (const auto& child : GetChildViews()) child->DrawLayer(options, layer);
}

void uiFsShape::DrawSelection(uiDrawOptions& options) {
    if (IsSelected()) uiAppPlacedObject::DrawSelection(options);
    // A child can be selected while the shape is not, so this does not depend on the test above.
    for (const auto& child : GetChildViews()) child->DrawSelection(options);
}

void uiFsShape::DrawOutline(uiDrawOptions& options, bool outlineOnly) {
    // In a preview, the object layer draws what is left of all its bodies.
    if (GetSection()) return GetEditorFrame() && GetEditorFrame()->IsPreviewShown() ? void() : DrawCut(options);
    // Everything up to PopMatrix is drawn in local coordinates. The grid and the relief come after
    // the figure, whose filling would cover them.
    const Point position = getPosition();
    options.getMatrixStack().PushMatrix(getAngle(), position.x, position.y);
    DrawFigure(options);
    DrawGradingGrid(options);
    if (!outlineOnly) DrawRelief(options);
    options.getMatrixStack().PopMatrix();
}

void uiFsShape::DrawFigure(uiDrawOptions& options) {
    // The tolerance follows the zoom, so a curve gets as many points as the screen needs. A shape
    // that counts no vertices is treated as curved.
    DrawLocalPolygon(options, GetShape().GetOutline(uiGetHitTolerance(options.getRectTransform())),
                     GetShape().GetNumVertices() == 0);
}

void uiFsShape::DrawLocalPolygon(uiDrawOptions& options, std::vector<Point> outline, bool curved) {
    // The outline is passed by value, so its points can be turned into device coordinates in
    // place.
    for (Point& point : outline) point = options.getRectTransform().ToDevAccurate(options.ToAbs(point));
    options.Painter().DrawPolygon(outline,
                                  curved ? ktPixelPainter::Vertices::kExact : ktPixelPainter::Vertices::kOnPixels);
}

Rect uiFsShape::GetLocalWindow(const uiDrawOptions& options) {
    const auto [left, top, right, bottom] = options.GetDrawRect();
    // All four corners are needed, because the shape may be turned. The result encloses the window
    // and can be larger: at 45 degrees, a square window with sides of 100 needs a rectangle of
    // about 141 by 141.
    Rect window = ktGetPointRect(options.getMatrixStack().ToObj(Point(left, top)));
    for (const Point& corner : {Point(right, top), Point(right, bottom), Point(left, bottom)})
        ktAccumulatePoint(window, options.getMatrixStack().ToObj(corner));
    return window;
}

void uiFsShape::DrawGradingGrid(uiDrawOptions& options) {
    const FsProfile* profile = GetShape().GetGradingProfile();
    if (!profile || GetShape().resizeToGradingFile) return;
    // Static because wxPen keeps a pointer to the dashes and does not copy them.
    static const wxDash kDashes[] = {1, 5};
    wxPen dashed = options.getDC()->GetPen();
    dashed.SetStyle(wxPENSTYLE_USER_DASH);
    dashed.SetDashes(std::size(kDashes), kDashes);
    const wxDCPenChanger restore(*options.getDC(), dashed);

    // Only the lines in the window, and none where they would fill the shape.
    constexpr double kLeastPixelsApart = 3;
    const auto forEachLine = [&](double from, double to, double period, double direction, double visibleFrom,
                                 double visibleTo, auto draw) {
        // The spacing is measured on the screen along the grid's own direction, which turns with
        // the shape.
        const double angle = options.getMatrixStack().ToAbs(direction);
        // Written as a negation so that a spacing that is not a number ends here too. A period of
        // 0 also stops here, before the division below.
        if (!(options.getRectTransform().ToDevDistanceDegrees(period, angle) >= kLeastPixelsApart)) return;
        for (double k = std::max(1.0, std::ceil((visibleFrom - from) / period));
             DoubleIsLess(from + k * period, std::min(to, visibleTo)); ++k)
            draw(from + k * period);
    };
    const Rect rect = GetShape().GetOutlineRect(), window = GetLocalWindow(options);
    forEachLine(rect.left, rect.right, profile->GetSizeX(), 0, window.left, window.right,
                [&](double z) { options.UCS_DrawLine(z, rect.bottom, z, rect.top); });
    forEachLine(rect.bottom, rect.top, profile->GetSizeY(), 90, window.bottom, window.top,
                [&](double x) { options.UCS_DrawLine(rect.left, x, rect.right, x); });
}

void uiFsShape::DrawDownhillArrow(uiDrawOptions& options, const Point& point, double angle) const {
    // In pixels
    constexpr double kHalfLength = 5, kBarb = 4, kLeastRoom = 28;
    const RectTransform& transform = options.getRectTransform();
    const ktMatrixStack& stack = options.getMatrixStack();
    // A shape that is less than kLeastRoom pixels long in either direction gets no arrow.
    if (transform.ToDevDistanceDegrees(GetShape().GetSizeZ(), stack.ToAbs(0.0)) < kLeastRoom ||
        transform.ToDevDistanceDegrees(GetShape().GetSizeX(), stack.ToAbs(90.0)) < kLeastRoom)
        return;

    const auto toPixel = [&](const Point& local) { return transform.ToDevAccurate(stack.ToAbs(local)); };
    const Point centre = toPixel(point);
    // Found from two points that have both been turned into pixels, so it includes the rotation of
    // the stack and the direction of the screen's axes. From here on lengths are in pixels, and
    // the arrow keeps its size at any zoom.
    const double direction =
        ktGetAngleDegrees(centre, toPixel(ktGetPointAlong(point, ktRotateDegrees({1, 0}, angle), 1)));
    const auto from = [&](const Point& start, double turn, double length) {
        return ktGetPointAlong(start, ktRotateDegrees({1, 0}, direction + turn), length);
    };
    const Point tip = from(centre, 0, kHalfLength);
    // Three lines from the tip: the shaft, twice kHalfLength long, and two barbs that point back
    // at 140 degrees to either side.
    for (const Point& end : {from(centre, 180, kHalfLength), from(tip, 140, kBarb), from(tip, -140, kBarb)})
        options.Painter().DrawLine(tip, end);
}

// Hit tests and geometry

bool uiFsShape::Contains(const Point& point) const {
    // In section, the figure on the screen is not the shape's outline, so the hit test decides,
    // with an empty matrix stack.
    if (ktMatrixStack stack; GetSection() ? HitTest(stack, point) : GetShape().ContainsPoint(point)) return true;
    // A child that shows in another layer is hit only while that can be seen.
    const int layer = GetEditorFrame() ? GetEditorFrame()->GetComputationalCanvasLayer() : -1;
    // Without a window the layer is -1, and the children are not asked.
    return !GetChildViews().empty() && layer > 0 && GetCanvas()->IsLayerVisible(layer) &&
           AnyChildContains(point, layer);
}

bool uiFsShape::ContainsInLayer(const Point& point, int layer) const {
    // The section's test checks the layer and the children itself.
    if (ktMatrixStack stack; GetSection()) return HitTestInLayer(stack, point, layer);
    return (LiesIn(layer) && GetShape().ContainsPoint(point)) || AnyChildContains(point, layer);
}

bool uiFsShape::HitTestInLayer(ktMatrixStack& stack, const Point& point, int layer) const {
    return (LiesIn(layer) && HitTest(stack, point)) || AnyChildContains(point, layer);
}

bool uiFsShape::LiesIn(int canvasLayer) const {
    // The sign counts as well: the same object layer has separate canvas layers for positive and
    // negative shapes if the window says so.
    return GetEditorFrame() &&
           canvasLayer == GetEditorFrame()->GetCanvasLayer(GetShape().GetObjectLayerIndex(), GetShape().IsNegative());
}

bool uiFsShape::AnyChildContains(const Point& point, int layer) const {
    return std::ranges::any_of(GetChildViews(),
                               [&](const auto& child) { return child->ContainsInLayer(point, layer); });
}

Rect uiFsShape::getBoundingRect() const {
    ktMatrixStack stack;
    // The empty stack makes the section's rectangle come out without any outer placement.
    return GetSection() ? getSectionRect(stack) : uiAppPlacedObject::getBoundingRect();
}

Rect uiFsShape::getInvalidateRect() const {
    Rect rect = uiAppPlacedObject::getInvalidateRect();
    // Children are drawn along with the shape and may reach beyond it, so their area has to be
    // repainted too.
    for (const auto& child : GetChildViews()) ktAccumulateRect(rect, child->getInvalidateRect());
    return rect;
}

bool uiFsShape::CanResize() const {
    // The resize handles act on the shape's own outline, which a section does not show.
    return !GetSection() && GetShape().IsResizable();
}

// Menu and properties

wxMenu* uiFsShape::GetRightClickMenu(const Point& point) {
    // Stored before the children are asked, as they get this converted position. The first child
    // that returns a menu replaces the shape's own.
    msRightClickPosition = GetMenuPosition(point);
    for (const auto& child : GetChildViews())
        if (wxMenu* menu = child->GetRightClickMenu(msRightClickPosition)) return menu;

    auto menu = std::make_unique<wxMenu>(ToWx(Capitalize(GetShape().GetTypeName())));
    menu->FindItemByPosition(0)->Enable(false);  // the title, which would look like a command
    menu->Append(uiCanvas::kPropertiesId, "&Properties...");
    menu->Append(kCmdClickedConstraints, "&Constraints...");
    menu->AppendSeparator();
    AddContextMenuItems(*menu);
    // Children that did not claim the click can still add their commands to the shape's menu.
    for (const auto& child : GetChildViews()) child->AddContextMenuItems(*menu);
    if (GetEditorFrame()) GetEditorFrame()->AppendCanvasMenus(*menu);
    // Ownership passes on here, and the caller gets a plain pointer that it does not own.
    return uiKeepContextMenu(std::move(menu));
}

void uiFsShape::OnEditSelectedPartsProperties() {
    List<KTString> names;
    // The shape comes before its children, and ExplainMixedSelection relies on that order. Two or
    // more names mean that no single sheet fits; with nothing selected, nothing opens.
    AddSelectionDescription(names);
    uiAppObject* selectedChild = nullptr;
    for (const auto& child : GetChildViews())
        if (child->AddSelectionDescription(names)) selectedChild = child.get();

    if (names.size() > 1)
        ExplainMixedSelection(names);
    else if (selectedChild)
        selectedChild->OnEditSelectedPartsProperties();
    else if (IsSelected())
        OnEditProperties();
}

// Needs at least two names. If the shape is selected, names[1] stands for it and the rest are
// parts within it; otherwise all the names are parts, and "Both" is used only for exactly two.
void uiFsShape::ExplainMixedSelection(const List<KTString>& names) {
    const KTString type = GetShape().GetTypeName();
    wxString text =
        ToWx(IsSelected()
                 ? "Both " + names[1] + " and " + Enumerate(names, 2) + " within it are selected.\n"
                 : (names.size() == 2 ? "Both " : "") + Enumerate(names, 1) + " are selected in the " + type + ".\n");
    // Without "Both" the sentence begins with a name, which may be in lower case.
    text = text.Left(1).Upper() + text.Mid(1);
    wxMessageBox(text + "\nThe properties of these different kinds of object must be edited separately.\n",
                 ktGetSheetTitle(GetShape()), wxOK | wxICON_ERROR | wxCENTRE, GetCanvas());
}

// What the child views are told

void uiFsShape::OnStartEdit() {
    // The shape view keeps no editing state of its own here; it only passes the call on, as do the
    // three methods below.
    for (const auto& child : GetChildViews()) child->OnStartEdit();
}

void uiFsShape::OnFinishEdit() {
    for (const auto& child : GetChildViews()) child->OnFinishEdit();
}

void uiFsShape::SelectParts() {
    // Selects parts within the children, and leaves the selection of the shape itself as it is.
    for (const auto& child : GetChildViews()) child->SelectParts();
}

void uiFsShape::UnselectParts() {
    for (const auto& child : GetChildViews()) child->UnselectParts();
}
