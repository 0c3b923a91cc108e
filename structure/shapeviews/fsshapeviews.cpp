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

struct Pairing {
    const ktClassInfo* model;
    const ktClassInfo* view;
};

template <class Model, class View>
Pairing Pair() {
    return {Model::getStaticClassInfo(), View::getStaticClassInfo()};
}

const Pairing kShapes[] = {
    Pair<FsRectangle, uiFsRectangle>(),
    Pair<FsCuboid, uiFsCuboid>(),
    Pair<FsCylinder, uiFsCylinder>(),
    Pair<FsRightPrism, uiFsRightPrism>(),
    Pair<FsPyramid, uiFsPyramid>(),
    Pair<FsRightTriangle, uiFsRightTriangle>(),
    Pair<FsPolygon, uiFsPolygon>(),
    Pair<FsEllipse, uiFsEllipse>(),
    Pair<FsEllipsoid, uiFsEllipsoid>(),
    Pair<FsTruncatedEllipsoidZX, uiFsTruncatedEllipsoidZX>(),
    Pair<FsTruncatedEllipsoidY, uiFsTruncatedEllipsoidY>(),
    Pair<FsLinearPath, uiFsPath>(),
    Pair<FsSinusoidalPath, uiFsPath>(),
    Pair<FsParabolicPath, uiFsPath>(),
    Pair<FsArc, uiFsArc>(),
};

}  // namespace

void FsRegisterShapeViews() {
    for (const auto& [model, view] : kShapes) uiObjectFactory::Get().Register(model, view);
    uiObjectFactory::Get().Register<FsDeviceRef, uiFsDeviceRef>(&uiFsDeviceRef::GetClassData());
}

void FsAssociateShapeEditor(uiCanvas& canvas, UICObjectEditor* editor) {
    for (const Pairing& each : kShapes) canvas.AssociateEditor(editor, each.view);
    canvas.AssociateEditor(editor, uiFsDeviceRef::getStaticClassInfo());
}
