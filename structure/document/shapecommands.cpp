// The commands by which shapes come into a structure.

#include <span>

#include "common/commands/callchecks.h"
#include "editor/document/layercheck.h"
#include "structure/document/fsdevice.h"
#include "structure/paths/fsarc.h"
#include "structure/paths/fspath.h"
#include "structure/paths/fspolygon.h"
#include "structure/shapes/fsboxes.h"
#include "structure/shapes/fsellipses.h"

namespace {

/// The arguments behind the layer, z, x and angle with which every command begins.
using Settings = std::span<const double>;
constexpr int kNumCommonArguments = 4;

void SetUpFlat(FsSizedShape& shape, Settings values) {
    shape.SetSize2D(values[0], values[1]);
}

void SetUpBody(FsSizedShape& body, Settings values) {
    body.SetPositionY(values[0]);
    body.SetSizeZ(values[1]);
    body.SetSizeX(values[2]);
    body.SetSizeY(values[3]);
}

bool IsSet(double flag) {
    return std::abs(flag) >= 1;
}

void SetUpPointedBox(FsPointedBox& box, Settings values) {
    SetUpBody(box, values);
    box.SetUpward(IsSet(values[4]));
}

void SetUpLensZX(FsTruncatedEllipsoidZX& lens, Settings values) {
    SetUpBody(lens, values);
    lens.SetTruncationZ(values[4]);
}

void SetUpLensY(FsTruncatedEllipsoidY& lens, Settings values) {
    SetUpBody(lens, values);
    lens.SetUpward(IsSet(values[4]));
    lens.SetTruncationY(values[5]);
}

void SetUpPolygon(FsPolygon& polygon, Settings values) {
    for (std::size_t i = 0; i < values.size(); i += 2) polygon.AddVertex({values[i], values[i + 1]});
    polygon.MakeAnticlockwise();
}

void SetUpPath(FsPath& path, Settings values) {
    path.SetLengthOffset(values[0], values[1]);
    path.SetWidths(values[2], values[3]);
    path.SetFacet1Angle(values[4]);
    path.SetFacet2Angle(values[5]);
}

void SetUpArc(FsArc& arc, Settings values) {
    arc.SetRadiusArcAngle(values[0], values[1]);
    arc.SetPathWidth(values[2]);
}

/// Null when the settings together are not valid; on the way there the shape need not be.
template <class Shape, auto setUp>
std::unique_ptr<FsShape> New(Settings values) {
    auto shape = std::make_unique<Shape>();
    shape->StartChange();
    setUp(*shape, values);
    shape->FinishChange();
    return !shape->WasChangeRejected() && shape->IsGeometryValid() ? std::move(shape) : nullptr;
}

struct AddCommand {
    static constexpr int kVertices = 0;

    const char* name;
    int numSettings;
    std::unique_ptr<FsShape> (*make)(Settings);
    const char* description;

    bool Takes(int count) const {
        return numSettings == kVertices ? count >= 2 * FsPolygon::kLeastVertices && count % 2 == 0
                                        : count == numSettings;
    }
};

constexpr AddCommand kAddCommands[] = {
    {"addrectangle", 2, New<FsRectangle, SetUpFlat>,
     "( masklayerindex, z, x, angle, sizez, sizex ): add the specified rectangle to the specified mask layer"},
    {"addcuboid", 4, New<FsCuboid, SetUpBody>,
     "( layerindex, z, x, angle, y, sizez, sizex, sizey ): add the specified cuboid to the specified 3D object layer"},
    {"addcylinder", 4, New<FsCylinder, SetUpBody>,
     "( layerindex, z, x, angle, y, sizez, sizex, sizey ): add the specified cylinder to the specified 3D object "
     "layer"},
    {"addrightprism", 5, New<FsRightPrism, SetUpPointedBox>,
     "( layerindex, z, x, angle, y, sizez, sizex, sizey, upward ): add the specified right-angled triangular prism to "
     "the specified 3D object layer"},
    {"addpyramid", 5, New<FsPyramid, SetUpPointedBox>,
     "( layerindex, z, x, angle, y, sizez, sizex, sizey, upward ): add the specified pyramid to the specified 3D "
     "object layer"},
    {"addrighttriangle", 2, New<FsRightTriangle, SetUpFlat>,
     "( masklayerindex, z, x, angle, sizez, sizex ): add the specified right-angled triangle to the specified mask "
     "layer"},
    {"addpolygon", AddCommand::kVertices, New<FsPolygon, SetUpPolygon>,
     "( masklayerindex, z, x, angle, z1, x1, z2, x2, z3, x3, ... ): add the specified polygon to the specified mask "
     "layer"},
    {"addellipse", 2, New<FsEllipse, SetUpFlat>,
     "( masklayerindex, z, x, angle, sizez, sizex ): add the specified ellipse to the specified mask layer"},
    {"addellipsoid", 4, New<FsEllipsoid, SetUpBody>,
     "( layerindex, z, x, angle, y, sizez, sizex, sizey ): add the specified ellipsoid to the specified 3D object "
     "layer"},
    {"addtruncatedellipsoidzx", 5, New<FsTruncatedEllipsoidZX, SetUpLensZX>,
     "( layerindex, z, x, angle, y, sizez, sizex, sizey, truncationz ): add the specified truncated ellipsoid lens "
     "with axis in the zx-plane to the specified 3D object layer"},
    {"addtruncatedellipsoidy", 6, New<FsTruncatedEllipsoidY, SetUpLensY>,
     "( layerindex, z, x, angle, y, sizez, sizex, sizey, upward, truncationy ): add the specified truncated ellipsoid "
     "lens with axis in the y-direction to the specified 3D object layer"},
    {"addlinearpath", 6, New<FsLinearPath, SetUpPath>,
     "( masklayerindex, z, x, angle, length, offset, width1, width2, facet1angle, facet2angle ): add the specified "
     "linear path to the specified mask layer"},
    {"addsinusoidalpath", 6, New<FsSinusoidalPath, SetUpPath>,
     "( masklayerindex, z, x, angle, length, offset, width1, width2, facet1angle, facet2angle ): add the specified "
     "sinusoidal path to the specified mask layer"},
    {"addparabolicpath", 6, New<FsParabolicPath, SetUpPath>,
     "( masklayerindex, z, x, angle, length, offset, width1, width2, facet1angle, facet2angle ): add the specified "
     "parabolic path to the specified mask layer"},
    {"addarc", 3, New<FsArc, SetUpArc>,
     "( masklayerindex, z, x, angle, radius, arcangle, pathwidth ): add the specified arc to the specified mask layer"},
};

/// With their names, such as "sizez 1, sizex -2"; of a polygon only the numbers.
KTString DescribeSettings(const AddCommand& command, Settings values) {
    std::string_view names = command.description;
    const auto takeName = [&] {
        const std::string_view name = names.substr(0, names.find_first_of(",)"));
        names.remove_prefix(std::min(name.size() + 1, names.size()));
        return KTString(Trimmed(name));
    };
    for (int i = 0; i < kNumCommonArguments; ++i) takeName();
    KTString text = "";
    for (const double value : values) {
        if (!text.Empty()) text += ", ";
        if (command.numSettings != AddCommand::kVertices) text += takeName() + " ";
        text += ktFormat("%g", value);
    }
    return text;
}

ktAppObject* AddShape(FsDevice& structure, const AddCommand& command, const KTCommandArgList& call) {
    if (!command.Takes(call.nargs() - kNumCommonArguments))
        return ktRefuseCall(ktFormat("%d arguments are too many or too few", call.nargs())), nullptr;
    const int layer = call[1];
    const double z = call[2], x = call[3], angle = call[4];
    std::vector<double> settings;
    for (int i = kNumCommonArguments + 1; i <= call.nargs() && !error; ++i) settings.push_back(call[i]);
    if (error) return nullptr;

    std::unique_ptr<FsShape> shape = command.make(settings);
    if (!shape) return ktRefuseCall("the geometry is invalid with " + DescribeSettings(command, settings)), nullptr;
    if (!ktCheckObjectLayer(&structure, *shape, layer)) return nullptr;
    shape->SetParent(&structure);
    shape->SetObjectLayerIndex(layer);
    shape->SetPosition(z, x, angle);
    return structure.AddObject(std::move(shape));
}

}  // namespace

void FsDevice::PublishShapeCommands() {
    for (const AddCommand& command : kAddCommands) {
        PublishFunction(
            command.name, [this, &command](KTCommandArgList& call) { return AddShape(*this, command, call); },
            command.description);
    }
}
