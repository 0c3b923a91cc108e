/*
 * Supplies what sets the sensors apart: colours, the y direction, the corner marks of a box and
 * the property sheets. Ordinary drawing runs in uiInstrument::Draw, which calls back for colour
 * and direction; uiBoxSensor lets that finish and then adds its corners. Nothing is cached in
 * these views: whether a sensor is the reference or looks upward is read from the instrument at
 * the time of the call, so a change there shows at the next drawing.
 */
#include "structure/instrumentviews/uisensors.h"

#include <algorithm>

#include "structure/instruments/ktsensors.h"
#include "structure/instrumentsheets/ktsensorsheets.h"
#include "structure/instrumentviews/instrumentcolours.h"
#include "ui/canvas/drawoptions.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(uiSensor, uiInstrument)
KT_IMPLEMENT_CLASS(uiSensorZX, uiSensor)
KT_IMPLEMENT_CLASS(uiModeSensorZX, uiSensorZX)
KT_IMPLEMENT_CLASS(uiSensorY, uiSensor)
KT_IMPLEMENT_CLASS(uiBoxSensor, uiSensor)

// uiSensor

wxColour uiSensor::GetColour() const {
    const bool isReference = static_cast<ktSensor&>(GetInstrument()).IsReferenceSensor();
    return uiGetInstrumentColour(isReference ? uiInstrumentInk::kReferenceSensor : uiInstrumentInk::kSensor);
}

wxColour uiSensor::GetOutlineColour() const {
    return uiGetInstrumentColour(uiInstrumentInk::kSensorOutline);
}

// The marks of the kinds

int uiSensorY::GetYDirection() const {
    // The flag serves directly as the direction: nonzero for +y, 0 for -y.
    return static_cast<ktSensorY&>(GetInstrument()).upward;
}

void uiBoxSensor::Draw(uiDrawOptions& options) {
    // The base goes first because it selects the line pen, which the corner marks then use without
    // setting one.
    uiSensor::Draw(options);
    DrawCornerMarks(options);
}

void uiBoxSensor::DrawSelection(uiDrawOptions& options) {
    // The corners are drawn again here, with whatever pen the base's selection drawing leaves
    // selected.
    uiSensor::DrawSelection(options);
    DrawCornerMarks(options);
}

void uiBoxSensor::DrawCornerMarks(uiDrawOptions& options) const {
    constexpr double kLongest = 7;  // pixels
    // The marks belong to the plan. In a section getBoundingRect gives the rectangle of the cut,
    // and a line or point has no corners to mark.
    if (GetSection() || GetShape() != Shape::kArea) return;
    const RectTransform& transform = options.getRectTransform();
    const Rect box = getBoundingRect();
    // The length is cut down to the smaller side on the screen, so a mark never runs out of the
    // box. A box of 40 by 5 pixels gets marks that span 5 pixels, not 7.
    const double pixels =
        std::min({kLongest, transform.ToDevDistanceX(box.Width()), transform.ToDevDistanceY(box.Height())});
    // The plan's z runs across the screen and its x upwards, hence dz from the X scale and dx from
    // the Y scale. Equal pixels both ways keep the marks diagonal even if the scales differ.
    const double dz = transform.ToUsrDistanceX(pixels), dx = transform.ToUsrDistanceY(pixels);
    // The steps are positive from left and bottom and negative from right and top, so the four
    // lines all point inwards.
    for (const auto& [z, inwardsZ] : {std::pair(box.left, dz), std::pair(box.right, -dz)})
        for (const auto& [x, inwardsX] : {std::pair(box.bottom, dx), std::pair(box.top, -dx)})
            options.UCS_DrawLine(z, x, z + inwardsZ, x + inwardsX);
}

// The sheets

std::unique_ptr<ktPropertyEditor> uiSensorZX::CreatePropertyEditor(wxWindow* parent, const wxPoint& position,
                                                                   ktAppObject& copy) {
    // The sheet works on the copy it is handed, not on GetInstrument(). The cast is unchecked, so
    // the copy must be of the class that belongs to this view; the same holds for the sheets
    // below.
    return std::make_unique<ktSensorZXPropEditor>(parent, position, static_cast<ktSensorZX&>(copy));
}

std::unique_ptr<ktPropertyEditor> uiModeSensorZX::CreatePropertyEditor(wxWindow* parent, const wxPoint& position,
                                                                       ktAppObject& copy) {
    // Overrides the sheet inherited from uiSensorZX, which would offer a plain ZX sensor's.
    return std::make_unique<ktModeSensorZXPropEditor>(parent, position, static_cast<ktModeSensorZX&>(copy));
}

std::unique_ptr<ktPropertyEditor> uiSensorY::CreatePropertyEditor(wxWindow* parent, const wxPoint& position,
                                                                  ktAppObject& copy) {
    return std::make_unique<ktSensorYPropEditor>(parent, position, static_cast<ktSensorY&>(copy));
}

std::unique_ptr<ktPropertyEditor> uiBoxSensor::CreatePropertyEditor(wxWindow* parent, const wxPoint& position,
                                                                    ktAppObject& copy) {
    return std::make_unique<ktBoxSensorPropEditor>(parent, position, static_cast<ktBoxSensor&>(copy));
}
