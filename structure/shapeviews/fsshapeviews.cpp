/*
 * Pairs each shape class with the view class that shows it, in one table that serves two purposes.
 * Registration hands the table to the view factory, and FsAssociateShapeEditor walks the same
 * table to let a tool work on those views on one canvas. A row added there therefore reaches both.
 * The device reference is handled apart in both functions, because its registration also passes
 * class data.
 */
#include "structure/shapeviews/fsshapeviews.h"

#include "editor/views/uiobjectfactory.h"
#include "structure/document/fsdeviceref.h"
#include "structure/paths/fsarc.h"
#include "structure/paths/fspath.h"
#include "structure/shapes/fsboxes.h"
#include "structure/shapes/fsellipses.h"
#include "structure/shapeviews/bodyviews.h"
#include "structure/shapeviews/uifsarc.h"
#include "structure/shapeviews/uifsdeviceref.h"
#include "structure/shapeviews/uifspath.h"
#include "structure/shapeviews/uifspolygon.h"
#include "ui/canvas/uicanvas.h"

namespace {

// The three path classes share uiFsPath, so that view's class turns up three times when the editor
// is associated.
const uiViewPair kShapes[] = {
    uiPair<FsRectangle, uiFsRectangle>(),
    uiPair<FsCuboid, uiFsCuboid>(),
    uiPair<FsCylinder, uiFsCylinder>(),
    uiPair<FsRightPrism, uiFsRightPrism>(),
    uiPair<FsPyramid, uiFsPyramid>(),
    uiPair<FsRightTriangle, uiFsRightTriangle>(),
    uiPair<FsPolygon, uiFsPolygon>(),
    uiPair<FsEllipse, uiFsEllipse>(),
    uiPair<FsEllipsoid, uiFsEllipsoid>(),
    uiPair<FsTruncatedEllipsoidZX, uiFsTruncatedEllipsoidZX>(),
    uiPair<FsTruncatedEllipsoidY, uiFsTruncatedEllipsoidY>(),
    uiPair<FsLinearPath, uiFsPath>(),
    uiPair<FsSinusoidalPath, uiFsPath>(),
    uiPair<FsParabolicPath, uiFsPath>(),
    uiPair<FsArc, uiFsArc>(),
};

}  // namespace

void FsRegisterShapeViews() {
    uiObjectFactory::Get().Register(kShapes);
    uiObjectFactory::Get().Register<FsDeviceRef, uiFsDeviceRef>(&uiFsDeviceRef::GetClassData());
}

void FsAssociateShapeEditor(uiCanvas& canvas, UICObjectEditor* editor) {
    for (const uiViewPair& each : kShapes) canvas.AssociateEditor(editor, each.view);
    canvas.AssociateEditor(editor, uiFsDeviceRef::getStaticClassInfo());
}
