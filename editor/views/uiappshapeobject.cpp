/*
 * Shows rectangles, ellipses and polygons in the plan, tests points against them and turns
 * finished drags into statements. Drawing picks a pen and brush, then runs one shape routine
 * inside the placement's matrix. A handle drag must begin with its start call: that fills or
 * clears the vertex drag, and the later move and finish calls choose between vertex and array by
 * it alone. The editable polygon shares the drawing but shifts its vertices itself.
 */
#include "editor/views/uiappshapeobject.h"

#include <wx/dc.h>

#include "editor/views/sides.h"
#include "ui/canvas/classdata.h"
#include "ui/canvas/drawoptions.h"

KT_IMPLEMENT_CLASS(uiAppShapeObject, uiAppPlacedObject)
KT_IMPLEMENT_CLASS(uiEditablePolygon, uiAppShapeObject)

using Point = PointT<double>;

// Drawing and hit tests

void uiAppShapeObject::Draw(uiDrawOptions& options) {
    // The base version visits the copies of an array and draws nothing without array axes, so a
    // single object is drawn here, once.
    if (GetPlacedObject().GetNumArrayAxes() > 0) return uiAppPlacedObject::Draw(options);
    DrawAt(options, GetPlacedObject().GetPlacement());
}

void uiAppShapeObject::DrawAt(uiDrawOptions& options, const KTPlacement& placement) {
    options.getDC()->SetPen(options.getLayerPen(classData ? classData->pen : *wxBLACK_PEN));
    options.getDC()->SetBrush(options.getLayerBrush(classData ? classData->brush : *wxTRANSPARENT_BRUSH));
    DrawShape(GetShape(), options, placement);
}

void uiAppShapeObject::DrawShape(const KTShape& shape, uiDrawOptions& options, const KTPlacement& placement) {
    // Until PopMatrix, drawing is in the object's own coordinates. Leaving early would shift and
    // turn whatever is drawn next.
    options.getMatrixStack().PushMatrix(placement.angle, placement.z, placement.x);
    if (shape.type == KTShape::kRectangle) {
        options.UCS_DrawRect(shape.getBoundingRect());
    } else if (shape.type == KTShape::kEllipse) {
        options.UCS_DrawEllipse(shape.getBoundingRect());
    } else {
        List<Point> vertices;
        for (const Point& vertex : GetShapeObject().GetOutline(uiGetHitTolerance(options.getRectTransform())))
            vertices.append(vertex);
        options.UCS_DrawPolygon(vertices);
    }
    options.getMatrixStack().PopMatrix();
}

bool uiAppShapeObject::Contains(const Point& point) const {
    return GetPlacedObject().GetNumArrayAxes() > 0 ? uiAppPlacedObject::Contains(point) : ContainsAt(point);
}

bool uiAppShapeObject::ContainsAt(const Point& point) const {
    // The first copy's placement is enough for an array too, since the point arrives already
    // shifted back onto that copy.
    return GetShape().Contains(GetPlacedObject().GetPlacement().ToObj(point));
}

// The origin and the vertices of a polygon

void uiAppShapeObject::MoveRotationCentre(const Point& point) {
    if (IsPolygon()) GetPlacedObject().SetOrigin(point.x, point.y);
}

void uiAppShapeObject::GenerateRotationCentreCommand() {
    if (IsPolygon()) RunStatement(uiCall(GetPlacedObject(), "setorigin", getPosition().x, getPosition().y) + "\n");
}

std::vector<Point> uiAppShapeObject::GetEditHandles() const {
    std::vector<Point> handles = uiAppPlacedObject::GetEditHandles();
    std::ranges::copy(uiGetVertexHandles(GetPlacedObject()), std::back_inserter(handles));
    return handles;
}

void uiAppShapeObject::OnStartEditHandleDrag(int handle, bool alt, bool shift) {
    // Without this, a vertex drag left from before would take over MoveEditHandle when the array's
    // handle is dragged next.
    vertexDrag_.reset();
    if (VertexOf(handle) == 0) return uiAppPlacedObject::OnStartEditHandleDrag(handle, alt, shift);
    if (IsPolygon())
        vertexDrag_.emplace(GetPlacedObject(), GetShapeObject().GetShapeObject(), VertexOf(handle), alt, shift);
}

void uiAppShapeObject::MoveEditHandle(int handle, const Point& point, bool ctrl, bool alt) {
    vertexDrag_ ? vertexDrag_->MoveTo(point) : uiAppPlacedObject::MoveEditHandle(handle, point, ctrl, alt);
}

void uiAppShapeObject::GenerateEditHandleCommand(int handle) {
    if (!vertexDrag_) return uiAppPlacedObject::GenerateEditHandleCommand(handle);
    if (const KTString statement = vertexDrag_->Finish(); !statement.Empty()) RunStatement(statement);
}

KTString uiAppShapeObject::GetEditHandleHelp(int handle) const {
    if (VertexOf(handle) == 0) return uiAppPlacedObject::GetEditHandleHelp(handle);
    return IsPolygon() ? uiGetVertexHelp(GetPlacedObject()) : "";
}

// Sides

uiSnapMode uiAppShapeObject::GetSnapMode() const {
    // A turned rectangle, like an ellipse or a polygon, snaps by its position only.
    return GetShape().type == KTShape::kRectangle && uiIsUpright(getAngle()) ? uiSnapMode::kEdges
                                                                             : uiSnapMode::kPosition;
}

Point uiAppShapeObject::GetSnapPoint(int side) const {
    return uiSide(GetPlacedObject(), GetSnapEdgeCount(), side).GetGrip();
}

void uiAppShapeObject::GetSnapEdge(int side, Point& start, Point& end) const {
    const uiSide ends(GetPlacedObject(), GetSnapEdgeCount(), side);
    start = ends.GetStart();
    end = ends.GetEnd();
}

void uiAppShapeObject::GenerateMoveSideCommand(int side, const Point& start, const Point& end) {
    const ktAppPlacedObject& object = GetPlacedObject();
    // The count is tested first, so no uiSide is built for an object without sides. A side still
    // at its old ends runs nothing.
    if (GetSnapEdgeCount() == 0 || uiSide(object, GetSnapEdgeCount(), side).LiesAt(start, end)) return;
    const RectT<double> bounds = object.GetBounds();
    const Point position = getPosition();
    // The side has already moved, so the present values are written. Four bounds describe an
    // upright shape; a turned one needs its size and position instead.
    if (IsPolygon())
        RunStatement(uiGetSideScript(object, side));
    else if (uiIsUpright(getAngle()))
        RunStatement(uiCall(object, "setbounds", bounds.left, bounds.right, bounds.bottom, bounds.top));
    else
        RunStatement(uiCall(object, "setrotbounds", object.GetSizeZ(), object.GetSizeX(), position.x, position.y));
}

// uiEditablePolygon

void uiEditablePolygon::DrawAt(uiDrawOptions& options, const KTPlacement& placement) {
    // The colours are fixed: class data and layer pens play no part here.
    options.getDC()->SetPen(*wxBLACK_PEN);
    options.getDC()->SetBrush(*wxWHITE_BRUSH);
    DrawShape(GetShape(), options, placement);
}

void uiEditablePolygon::OnStartMove() {
    startVertices_ = GetShapeObject().GetShapeObject().GetVertices();
}

// Takes an offset from the start of the move, not a position as in the base class. Each call
// shifts the vertices saved by OnStartMove, so calls don't add up: a vertex at (2, 3) given (1, 0)
// and then (4, 0) ends at (6, 3), not (7, 3).
void uiEditablePolygon::Move(const Point& offset) {
    const ktChange change(GetPlacedObject());
    // Vertices count from 1, so the index is raised before use.
    for (int i = 0; const Point& vertex : startVertices_)
        GetShapeObject().GetShapeObject().SetVertex(++i, ktGetPointAlong(vertex, offset, 1));
}
