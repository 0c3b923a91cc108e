/*
 * Builds the sheets of the path and of the arc. Each constructor lets FsShapePropEditor set itself
 * up first, then adds a subheader and one row for each geometric parameter, with the field of the
 * shape and its unit. Neither calls AddSizeRows or AddHeightRow, as the lengths and angles given
 * here describe the figure.
 */
#include "structure/paths/fsarc.h"
#include "structure/paths/fspath.h"
#include "structure/shapesheets/fsshapesheets.h"

FsPathPropEditor::FsPathPropEditor(wxWindow* parent, const wxPoint& position, FsPath& shape)
    : FsShapePropEditor(parent, position, shape) {
    AddSubheader("Path");
    AddParameter("Length", "length of the path", shape.length, ktMicronsString);
    AddParameter("Offset", "offset of end 2 of the path from end 1", shape.offset, ktMicronsString);
    AddParameter("Width1", "width of the path at end 1", shape.width1, ktMicronsString);
    AddParameter("Width2", "width of the path at end 2", shape.width2, ktMicronsString);
    AddParameter("Facet1Angle", "angle of facet 1 of the path", shape.facet1Angle, "degrees");
    AddParameter("Facet2Angle", "angle of facet 2 of the path", shape.facet2Angle, "degrees");
}

FsArcPropEditor::FsArcPropEditor(wxWindow* parent, const wxPoint& position, FsArc& shape)
    : FsShapePropEditor(parent, position, shape) {
    AddSubheader("Arc");
    // The sign is part of the value: 5 and -5 give the same curvature in opposite directions.
    AddParameter("Radius",
                 "radius of the arc (positive for the arc to curve upwards, negative for it to curve downwards)",
                 shape.radius, ktMicronsString);
    AddParameter("ArcAngle", "angle of the arc (360" + ktDegreesString + " for full circle)", shape.arcAngle,
                 "degrees");
    AddParameter("PathWidth", "path width of the arc", shape.pathWidth, ktMicronsString);
}
