/*
 * Draws an element and handles clicks, menus and label edits on it. PlaceLabels works out where
 * the label texts lie, and drawing, hit tests and the invalidated area share its answer, so a
 * label can be clicked just where it is seen. It depends on the circuit watch that OnAdd fetches;
 * without one there are no labels and no section counts as the one that sets the time step. Edits
 * of a label take the base class's road through copies.
 */
#include "circuit/views/uivqelement.h"

#include <wx/menu.h>

#include <algorithm>

#include "circuit/blocks/vqdevicelabels.h"
#include "circuit/document/vqdevice.h"
#include "circuit/elements/vqcontact.h"
#include "circuit/elements/vqelement.h"
#include "circuit/elements/vqport.h"
#include "circuit/frame/vqcommandids.h"
#include "circuit/sheets/circuitsheets.h"
#include "circuit/views/circuitwatch.h"
#include "circuit/views/sheetcopies.h"
#include "circuit/views/symbolpainter.h"
#include "common/geometry/rectangles.h"
#include "ui/canvas/drawoptions.h"
#include "ui/canvas/uicanvas.h"
#include "ui/toolkit/wxtext.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(uiVqElement, uiAppPlacedObject)

namespace {

/// From a terminal to the near edge of its label.
constexpr double kPortLabelGap = 2 * VqPort::kHitRadius;
constexpr double kContactLabelGap = 2 * VqContactBase::kSymbolHeight;
/// A port of a smaller radius, in pixels, would be a smudge.
constexpr double kSmallestPort = 1;

}  // namespace

// The cast is unchecked: a view of this class must be paired with a model derived from VqElement.
VqElement& uiVqElement::GetElement() const {
    return static_cast<VqElement&>(GetObject());
}

void uiVqElement::OnAdd(uiCanvas& canvas) {
    // Fetched before the base class takes over, so that labels can be placed from then on. The
    // view shares ownership, which keeps the watch alive as long as the view holds it.
    if (VqDevice* circuit = GetElement().GetCircuit()) watch_ = VqCircuitWatch::Get(*circuit, canvas);
    uiVqObject::OnAdd(canvas);
}

// Drawing

VqSymbolPainter uiVqElement::NewPainter(uiDrawOptions& options) const {
    const VqElement& element = GetElement();
    VqSymbolPainter painter(options, element.GetPlacement());
    // From here on 0.5 along u is the end of the symbol, whatever its length: for a length of 2 it
    // lies 1 user unit from the middle.
    painter.SetUnits(element.GetSymbolLength(), element.GetSymbolWidth());
    return painter;
}

// Later steps paint over earlier ones: ports lie on the symbol's edge and must not be hidden by
// it. Labels are left out where there is no editor frame.
void uiVqElement::Draw(uiDrawOptions& options) {
    VqSymbolPainter painter = NewPainter(options);
    DrawSymbol(painter);
    DrawContacts(painter);
    if (painter.ToPixels(VqPort::kHitRadius) >= kSmallestPort) DrawPorts(options);
    if (GetEditorFrame()) DrawLabels(options);
}

void uiVqElement::DrawSelection(uiDrawOptions& options) {
    options.UCS_DrawSelectionRect(ktGetPlacedRect(GetSymbolRect(), GetElement().GetPlacement()));
}

void uiVqElement::DrawPorts(uiDrawOptions& options) const {
    // Ports give their positions in the circuit's frame, hence a second painter without the
    // element's placement or units.
    VqSymbolPainter painter(options);
    const VqElement& element = GetElement();
    for (const auto& port : element.GetPorts())
        painter.FillDisc(port->GetPosition(), VqPort::kHitRadius, VqColours::Ink());

    // A dot inside the first port tells which one it is. Being half as large, it needs a port
    // radius of two pixels before it appears. Ports count from 1, and an element without any
    // yields null here.
    constexpr double kFirstPortMark = VqPort::kHitRadius / 2;
    if (const VqPort* first = element.GetPort(1); first && painter.ToPixels(kFirstPortMark) >= kSmallestPort)
        painter.FillDisc(first->GetPosition(), kFirstPortMark, VqColours::Paper());
}

void uiVqElement::DrawContacts(VqSymbolPainter& painter) const {
    const VqElement& element = GetElement();
    // The contacts share the length equally; with two, the share is 0.5 and the middles lie at
    // -0.25 and 0.25. The lower bound of 1 avoids a division by zero when there are none.
    const double share = 1.0 / std::max(element.GetNumContacts(), 1);
    const double halfLength = share * VqContactBase::kSymbolFill / 2;
    // The height is in user units, so it is divided by the width to match the painter's units.
    const double top = kBody.top + VqContactBase::kSymbolHeight / element.GetSymbolWidth();
    for (int i = 0; i < element.GetNumContacts(); ++i) {
        const double middle = kBody.left + (i + 0.5) * share;
        painter.DrawBox({middle - halfLength, top, middle + halfLength, kBody.top}, VqColours::kElectrical);
    }
}

bool uiVqElement::IsZStepSection(const VqSection* section) const {
    return section && watch_ && watch_->GetZStepSection() == section;
}

void uiVqElement::DrawZStepMarker(VqSymbolPainter& painter) const {
    constexpr double kLongestSide = 0.15, kLargestShare = 0.25;
    // The marker's sides are 0.15 user units but at most a quarter of the symbol. A length of 3
    // gives 0.05; a length of 0.3 would give 0.5 and is held to 0.25.
    const double u = std::min(kLargestShare, kLongestSide / GetElement().GetSymbolLength());
    const double v = std::min(kLargestShare, kLongestSide / GetElement().GetSymbolWidth());
    painter.DrawPolygon({{kBody.left, kBody.bottom + v}, {kBody.left, kBody.bottom}, {kBody.left + u, kBody.bottom}},
                        VqColours::kWhite);
}

RectT<double> uiVqElement::GetSymbolRect() const {
    // Ports stick out by their radius and contacts by their height, so the larger of them, plus an
    // outline, is enough on each side.
    constexpr double kMargin =
        std::max(VqPort::kHitRadius, VqContactBase::kSymbolHeight) + VqSymbolPainter::kOutlineThickness;
    RectT<double> rect;
    ktGrowRect(rect, GetElement().GetSymbolLength() / 2 + kMargin, GetElement().GetSymbolWidth() / 2 + kMargin);
    return rect;
}

// Links and wires are not in it: they report their own changes.
RectT<double> uiVqElement::getInvalidateRect() const {
    RectT<double> rect = ktGetPlacedRect(getLocalInvalidateRect(), GetElement().GetPlacement());
    // Labels lie outside the symbol, and traces of an old text would remain if their rectangles
    // were missing here.
    for (const PlacedLabel& each : PlaceLabels()) ktAccumulateRectBasic(rect, each.rect);
    return rect;
}

// Labels

std::vector<uiVqElement::PlacedLabel> uiVqElement::PlaceLabels() const {
    std::vector<PlacedLabel> placed;
    const VqElement& element = GetElement();
    // The watch measures the texts, the canvas converts pixels to user units, and the circuit
    // holds the labels: lacking one of these, nothing can be placed.
    if (!watch_ || !GetCanvas() || !element.IsInCircuit()) return placed;

    const VqDeviceLabelsList& labels = element.GetCircuit()->GetLabelsList();
    const RectTransform& transform = GetCanvas()->getRectTransform();
    const auto place = [&](const VqTerminal& terminal, double gap) {
        VqDeviceLabel* label = labels.FindLabel(terminal);
        if (!label) return;
        const wxSize pixels = watch_->GetTextSize(label->GetText());
        // Texts keep their size in pixels, so in user units they grow as the user zooms out. That
        // is why rectangles are worked out on each call and not stored.
        const PointT<double> half(transform.ToUsrDistanceX(pixels.x) / 2, transform.ToUsrDistanceY(pixels.y) / 2);
        const auto [z, x] = terminal.GetPosition();
        const auto [dz, dx] = terminal.GetDirection();
        // The centre lies half a text beyond the gap. For a terminal facing along z with a gap of
        // 0.1 and a half width of 0.3 it is 0.4 away, which leaves the near edge at 0.1. Texts are
        // not turned, so the half width goes with z and the half height with x.
        RectT<double> rect = ktGetPointRect({z + dz * (gap + half.x), x + dx * (gap + half.y)});
        ktGrowRect(rect, half.x, half.y);
        placed.push_back({label, rect});
    };
    for (const auto& port : element.GetPorts()) place(*port, kPortLabelGap);
    for (const auto& contact : element.GetContacts()) place(*contact, kContactLabelGap);
    return placed;
}

void uiVqElement::DrawLabels(uiDrawOptions& options) const {
    for (const auto& [label, rect] : PlaceLabels()) {
        options.getDC()->SetTextForeground(VqColours::Ink());
        options.UCS_DrawText(ToWx(label->GetText()), rect.getCentre(), true);
    }
}

VqDeviceLabel* uiVqElement::FindLabelAt(const PointT<double>& point) const {
    // Where labels overlap, the first one placed wins, and ports come before contacts.
    for (const auto& [label, rect] : PlaceLabels())
        if (ktIsPointInRect(rect, point)) return label;
    return nullptr;
}

bool uiVqElement::Contains(const PointT<double>& point) const {
    return uiVqObject::Contains(point) || FindLabelAt(point);
}

void uiVqElement::OnEditPropertiesAtPosition(const PointT<double>& point) {
    if (const VqDeviceLabel* label = FindLabelAt(point))
        EditLabel(*label);
    else
        OnEditProperties();
}

void uiVqElement::EditLabel(const VqDeviceLabel& label) {
    VqDeviceLabelsList& labels = GetElement().GetCircuit()->GetLabelsList();
    // The copied list has label objects of its own, so the label is found again there by its rank.
    // Both lookups must count labels of any type and side, or the sheet would edit another label.
    const int rank = labels.GetLabelRank(label, false, false);
    EditThroughCopies(
        [&](wxWindow* parent, const wxPoint& position, VqSheetCopies& copies) {
            VqDeviceLabel& copy = *copies.Of(labels).GetLabel(rank, VqDeviceLabel::kAnyType, VqDeviceLabel::kAnySide);
            return std::make_unique<VqDeviceLabelPropEditor>(parent, position, copy);
        },
        [&](VqSheetCopies& copies) { return copies.GetChangeScript(labels); });
}

// Dragging

void uiVqElement::Move(const PointT<double>& position) {
    // Lives until the end of the function, so that the new position and the geometry that follows
    // from it make up one change.
    const ktChange change(GetElement());
    uiVqObject::Move(position);
    GetElement().UpdateGeometry();
}

// The menu

KTString uiVqElement::GetMenuTitle() const {
    return GetElement().GetTypeName();
}

void uiVqElement::AddZStepItem(wxMenu& menu, const VqSection* section) const {
    menu.AppendCheckItem(kVqIdSetZStepRefSection, "Set as &zStepRefSection")->Check(IsZStepSection(section));
}

std::unique_ptr<wxMenu> uiVqElement::NewContextMenu() {
    // GetRightClickMenu stores the click position before it calls this. A label gets a menu of its
    // own, without the entries for rotating the element.
    if (FindLabelAt(msRightClickPosition)) return NewPropertiesMenu("Label");

    std::unique_ptr<wxMenu> menu = NewPropertiesMenu(GetMenuTitle());
    auto* rotate = new wxMenu;
    rotate->Append(kVqIdRotateRight, "Right");
    rotate->Append(kVqIdRotateLeft, "Left");
    rotate->Append(kVqIdRotate180, "180 degrees");
    menu->Append(kVqIdRotateMenu, "Rotate..", rotate);
    AddContextMenuItems(*menu);
    return menu;
}
