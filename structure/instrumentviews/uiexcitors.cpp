/*
 * Gives excitors and electrical sources their look in the editor and opens their property sheets.
 * The general drawing is left to uiInstrument, which the classes here adjust through overrides:
 * colours for the body and the outline, a shaded line for the Gaussian excitor, and poles for the
 * dipole. Views keep no copies of model data; they cast GetInstrument to the concrete model and
 * read its fields whenever they are asked. Those casts are unchecked, so a view has to be paired
 * with the model class it was registered for.
 */
#include "structure/instrumentviews/uiexcitors.h"

#include <wx/dc.h>

#include "common/geometry/vectors.h"
#include "common/numbers/ktnumeric.h"
#include "structure/instruments/ktdipoleexcitor.h"
#include "structure/instruments/ktelectricalsource.h"
#include "structure/instruments/ktprofileexcitors.h"
#include "structure/instrumentsheets/ktelectricalsourcesheet.h"
#include "structure/instrumentsheets/ktexcitorsheets.h"
#include "structure/instrumentviews/instrumentcolours.h"
#include "ui/canvas/drawoptions.h"
#include "ui/toolkit/theme.h"

// The three classes without a factory are the bases of others in this list and have no row in the
// table of instrument views.
KT_IMPLEMENT_CLASS_NO_FACTORY(uiExcitor, uiInstrument)
KT_IMPLEMENT_CLASS_NO_FACTORY(uiProfileExcitorZX, uiExcitor)
KT_IMPLEMENT_CLASS(uiModeExcitorZX, uiProfileExcitorZX)
KT_IMPLEMENT_CLASS(uiPlaneExcitorZX, uiProfileExcitorZX)
KT_IMPLEMENT_CLASS(uiGaussianExcitorZX, uiProfileExcitorZX)
KT_IMPLEMENT_CLASS_NO_FACTORY(uiProfileExcitorY, uiExcitor)
KT_IMPLEMENT_CLASS(uiBeamExcitorY, uiProfileExcitorY)
KT_IMPLEMENT_CLASS(uiDipoleExcitor, uiExcitor)
KT_IMPLEMENT_CLASS(uiElectricalSource, uiInstrument)

namespace {

using Point = PointT<double>;

// Also the offset of the discs in a pair, so that they touch at the point between them.
constexpr int kPoleRadius = 4;  // pixels

enum class Pole { kMinus, kPlus };

/// A disc with its sign, `offset` pixels from the point.
void DrawPole(uiDrawOptions& options, Pole pole, const Point& point, const wxPoint& offset = {}) {
    const wxPoint centre = wxPoint(options.ToDev(point)) + offset;
    // Skips a disc that lies wholly outside the window.
    if (!options.Painter().IsNear(Point(centre.x, centre.y), kPoleRadius)) return;
    wxDC& dc = *options.getDC();
    dc.SetPen(wxPen(wxColour(80, 72, 0)));
    dc.SetBrush(*wxYELLOW_BRUSH);
    dc.DrawCircle(centre, kPoleRadius);
    // Without a pen the rectangles cover exactly the pixels given. The minus is a bar of 5 by 1
    // centred on the disc, and the plus adds an upright bar of 1 by 5.
    dc.SetPen(*wxTRANSPARENT_PEN);
    dc.SetBrush(*wxBLACK_BRUSH);
    dc.DrawRectangle(centre.x - 2, centre.y, 5, 1);
    if (pole == Pole::kPlus) dc.DrawRectangle(centre.x, centre.y - 2, 1, 5);
}

/// Side by side, with the plus pole to the right or above.
void DrawPolePair(uiDrawOptions& options, const Point& point, bool alongZ) {
    // The y offset is negative because device coordinates grow downwards, which puts the plus pole
    // above.
    const wxPoint offset = alongZ ? wxPoint(kPoleRadius, 0) : wxPoint(0, -kPoleRadius);
    DrawPole(options, Pole::kMinus, point, -wxPoint(offset));
    DrawPole(options, Pole::kPlus, point, offset);
}

}  // namespace

// Colours and marks

wxColour uiExcitor::GetColour() const {
    return uiGetInstrumentColour(uiInstrumentInk::kExcitor);
}

wxColour uiExcitor::GetOutlineColour() const {
    return uiGetInstrumentColour(uiInstrumentInk::kExcitorOutline);
}

wxColour uiModeExcitorZX::GetColour() const {
    // Read from the model at each call, so the colour follows when the mode is switched to or from
    // an imported one.
    const int solver = static_cast<ktModeExcitorZX&>(GetInstrument()).mode.solver;
    const bool isImported = solver == ktModeSettings::kImportAmf || solver == ktModeSettings::kImportBmf;
    return isImported ? uiGetInstrumentColour(uiInstrumentInk::kImportedMode) : uiExcitor::GetColour();
}

// Lays four strokes over each other around the middle, from the whole length down to its middle
// quarter. The black mixed in falls from 0.42 to 0 on the way, which makes the line shade off in
// steps towards its ends.
void uiGaussianExcitorZX::DrawInstrumentLine(uiDrawOptions& options, const Point& from, const Point& to) const {
    struct Stretch {
        double halfLength, shade;
    };
    // Half lengths are fractions of the whole line, so 0.5 reaches both ends. The longest has to
    // come first, as it would cover the shorter ones otherwise.
    constexpr Stretch kStretches[] = {{0.5, 0.42}, {0.375, 0.28}, {0.25, 0.14}, {0.125, 0}};
    const Point middle = ktGetMidpoint(from, to), whole = ktGetVector(from, to);
    for (const auto& [halfLength, shade] : kStretches) {
        options.getDC()->SetPen(MakeLinePen(ktMixColours(GetColour(), *wxBLACK, shade)));
        options.UCS_DrawLine(ktGetPointAlong(middle, whole, -halfLength), ktGetPointAlong(middle, whole, halfLength));
    }
}

int uiProfileExcitorY::GetYDirection() const {
    return static_cast<ktProfileExcitorY&>(GetInstrument()).upward;
}

// The electrical source derives from uiInstrument and not from uiExcitor, so it has to supply both
// of its colours itself.
wxColour uiElectricalSource::GetColour() const {
    return uiGetInstrumentColour(uiInstrumentInk::kSource);
}

wxColour uiElectricalSource::GetOutlineColour() const {
    return uiGetInstrumentColour(uiInstrumentInk::kSourceOutline);
}

// uiDipoleExcitor

int uiDipoleExcitor::GetPolarisation() const {
    return static_cast<ktDipoleExcitor&>(GetInstrument()).polarisation;
}

// Makes room for the pole pair that Draw sets side by side on a point, which sticks out along the
// polarisation. Along Y there is a single disc, and the inherited reach is kept.
Point uiDipoleExcitor::GetPointReach() const {
    Point reach = uiExcitor::GetPointReach();
    if (GetPolarisation() == ktDipoleExcitor::kAlongZ) reach.x = kMarkPixels;
    if (GetPolarisation() == ktDipoleExcitor::kAlongX) reach.y = kMarkPixels;
    return reach;
}

void uiDipoleExcitor::Draw(uiDrawOptions& options) {
    uiExcitor::Draw(options);
    // The poles are laid out for the plan, so a section shows none.
    if (GetSection()) return;
    // A polarisation along Y is seen end on, so plus discs alone are drawn: one in the middle, or
    // on an area one at the middle of each of its four sides.
    if (GetPolarisation() == ktDipoleExcitor::kAlongY) {
        if (GetShape() != Shape::kArea) return DrawPole(options, Pole::kPlus, getPosition());
        for (int side = 1; side <= GetSnapEdgeCount(); ++side)
            DrawPole(options, Pole::kPlus, ToPlan(GetSnapPoint(side)));
        return;
    }

    // The poles sit on the ends, where the footprint has a length in their direction.
    const bool alongZ = GetPolarisation() == ktDipoleExcitor::kAlongZ;
    // Angles are reduced to a half turn, since a line looks the same from both ends: 90 and 270
    // both count as along Z.
    const bool isXLineAlongZ = GetShape() == Shape::kXLine && DoubleIsZero(ktLimitAngle(getAngle(), 180) - 90);
    const bool isXLineAslant =
        GetShape() == Shape::kXLine && !isXLineAlongZ && !DoubleIsZero(ktLimitAngle(getAngle(), 180));
    // The end is given in the instrument's own coordinates, so a line turned by 90 degrees swaps
    // the axes. For a polarisation along Z such a line has its length in sizeX, and the end is (0,
    // sizeX / 2), which ToPlan then turns onto Z.
    const Point plusEnd =
        alongZ != isXLineAlongZ ? Point(GetInstrument().GetSizeZ() / 2, 0) : Point(0, GetInstrument().GetSizeX() / 2);
    // Without any length along the polarisation both poles would fall on one spot, and on a
    // slanting line the ends would not show its direction. Both cases get the pair in the middle
    // instead.
    if (plusEnd == Point() || isXLineAslant) return DrawPolePair(options, getPosition(), alongZ);
    DrawPole(options, Pole::kMinus, ToPlan({-plusEnd.x, -plusEnd.y}));
    DrawPole(options, Pole::kPlus, ToPlan(plusEnd));
}

// The sheets

std::unique_ptr<ktPropertyEditor> uiModeExcitorZX::CreatePropertyEditor(wxWindow* parent, const wxPoint& position,
                                                                        ktAppObject& copy) {
    // The sheet edits the object passed as copy, not the instrument that the view shows. The cast
    // is unchecked, so copy has to be a ktModeExcitorZX; the overrides below rely on their own
    // model types in the same way.
    return std::make_unique<ktModeExcitorZXPropEditor>(parent, position, static_cast<ktModeExcitorZX&>(copy));
}

std::unique_ptr<ktPropertyEditor> uiPlaneExcitorZX::CreatePropertyEditor(wxWindow* parent, const wxPoint& position,
                                                                         ktAppObject& copy) {
    return std::make_unique<ktPlaneExcitorZXPropEditor>(parent, position, static_cast<ktPlaneExcitorZX&>(copy));
}

std::unique_ptr<ktPropertyEditor> uiGaussianExcitorZX::CreatePropertyEditor(wxWindow* parent, const wxPoint& position,
                                                                            ktAppObject& copy) {
    return std::make_unique<ktGaussianExcitorZXPropEditor>(parent, position, static_cast<ktGaussianExcitorZX&>(copy));
}

std::unique_ptr<ktPropertyEditor> uiBeamExcitorY::CreatePropertyEditor(wxWindow* parent, const wxPoint& position,
                                                                       ktAppObject& copy) {
    return std::make_unique<ktBeamExcitorYPropEditor>(parent, position, static_cast<ktBeamExcitorY&>(copy));
}

std::unique_ptr<ktPropertyEditor> uiDipoleExcitor::CreatePropertyEditor(wxWindow* parent, const wxPoint& position,
                                                                        ktAppObject& copy) {
    return std::make_unique<ktDipoleExcitorPropEditor>(parent, position, static_cast<ktDipoleExcitor&>(copy));
}

std::unique_ptr<ktPropertyEditor> uiElectricalSource::CreatePropertyEditor(wxWindow* parent, const wxPoint& position,
                                                                           ktAppObject& copy) {
    return std::make_unique<ktElectricalSourcePropEditor>(parent, position, static_cast<ktElectricalSource&>(copy));
}
