/*
 * Holds what the shapes of a waveguide's cross-section share, namely position, grading, index
 * profile and the text record, and adds the rectangles, ellipses and polygons. FromTB chooses the
 * class by the outline's text and then reads the lines in the order in which WriteTB writes them,
 * with the derived class's own lines last. Geometry starts in the shape's own coordinates, is
 * turned by the angle and then moved to the placement, so results in the window need an up-to-date
 * placement. For scripts, a polygon's points are wrapped in vertex objects that must be dropped
 * whenever the outline is replaced.
 */
#include "wx/wglib/shapes/mwgshape.h"

#include <algorithm>
#include <cmath>

#include "common/commands/valuelimits.h"
#include "common/geometry/polygonshapes.h"
#include "common/geometry/simpleshapes.h"
#include "common/numbers/constants.h"
#include "common/text/taketext.h"
#include "wx/wglib/guides/wgrecord.h"
#include "wx/wglib/shapes/mwgholeyfibre.h"
#include "wx/wglib/shapes/rixprofile.h"

KT_IMPLEMENT_CLASS(MWGShape, wgRegion)
KT_IMPLEMENT_CLASS(MWGSimpleShape, MWGShape)

namespace {

using Point = PointT<double>;

constexpr TBlockSig kSignature{"mwgshape", 1, 0};
// The last four lines are a holey fibre's.
constexpr char kTemplate[] = R"(begin <mwgshape(1.0)>
  RECTANGLE(1,1) // RECTANGLE(width,height) ELLIPSE(width,height) POLYGON(x1,y1,x2,y2,...) HOLEYFIBRE
  0 0 1 1 0 // xposn[um] yposn[um] xalign yalign rotationangle[deg]
  "" // "material" mx my nr11 nr22 nr33 alphaCM11 alphaCM22 alphaCM33 cfseg cornerp T ex ey "flags"
  0 0 0 0 1 1 1 1 // transparencymode profiletype hfunctype vfunctype hsigma hseparation vsigma vseparation
  1 "" // fileImport(1=file,0=project) "importFile"
  5 5 // nxhint nyhint
  1 1 1 0 0 0 // holerix11 holerix22 holerix33 holealpha11 holealpha22 holealpha33
  0.5 2 3 10 0 // holeradius latticeperiod numrings claddingradius boundarydistance
  0 0 6 0 0 0 // holepolygonresolution cornerrounding roundingresolution roundingdiameter hollowcorewallthickness hollowcoreroundingdiameter
  1 1 0 0 0 // holeindex holeremoved holeradius holeoffsetx holeoffsety
end
)";

// The angle is the one part of the placement that is stored. Its x and y follow from the positions
// and alignments and have no place in the record.
auto PositionItems(auto& s) {
    return std::tie(s.xposn, s.yposn, s.xalign, s.yalign, s.placement.angle);
}
// The order serves the record's line, copying and the checksum alike.
auto GradingItems(auto& s) {
    return std::tie(s.transparencymode, s.profiletype, s.hfunctype, s.vfunctype, s.hsigma, s.hseparation, s.vsigma,
                    s.vseparation);
}
auto ImportItems(auto& s) {
    return std::tie(s.fileImport, s.importFile);
}
auto HintItems(auto& s) {
    return std::tie(s.nxhint, s.nyhint);
}

// Returns left, top, right and bottom with y pointing up, so top is the larger y. No points give a
// default box.
RectT<double> BoxAround(const MWGShape::Outline& points) {
    if (points.empty()) return {};
    const auto [left, right] = std::ranges::minmax(points, {}, &Point::x);
    const auto [bottom, top] = std::ranges::minmax(points, {}, &Point::y);
    return {left.x, top.y, right.x, bottom.y};
}

/// Calls `visit` with the name and the parameter of each number that defines the outline.
void ForEachNumber(const KTShape& shape, auto visit) {
    // The order is that of the arguments in the outline's text, since GetOutlineText writes what
    // is visited here. A shape of another kind has nothing visited, so its numbers would be
    // neither checked nor written.
    if (const auto* centred = dynamic_cast<const KTCentredShape*>(&shape)) {
        visit("width", centred->width);
        visit("height", centred->height);
    } else if (const auto* polygon = dynamic_cast<const KTPolygon*>(&shape)) {
        for (const CMDPoint& vertex : polygon->plist) {
            visit("x", vertex.x);
            visit("y", vertex.y);
        }
    }
}

std::unique_ptr<MWGShape> ShapeOfOutlineText(const KTString& line, ktNameSpace* ns) {
    // Takes the word from a view, so `line` is still whole when SetShape parses it below.
    if (std::string_view rest = line; TakeWord(rest) == MWGHoleyFibre::kKeyword)
        return std::make_unique<MWGHoleyFibre>();
    auto shape = std::make_unique<MWGSimpleShape>();
    shape->outline.SetShape(ns, line);
    const KTShape* outline = shape->outline.GetShape();
    // Text that gives no shape is refused, and so is a regular polygon; FromTB then returns
    // nothing.
    return outline && outline->type != KTShape::kRegularPolygon ? std::move(shape) : nullptr;
}

}  // namespace

MWGShape::Outline wgEllipseOutline(const Point& centre, double rx, double ry, int segments) {
    // Fewer than 3 points would enclose no area. The points lie on the ellipse and the first is
    // not repeated at the end, so the outline is slightly smaller than the ellipse: 4 segments at
    // radius 1 enclose 2 instead of 3.14.
    segments = std::clamp(segments, 3, MWGShape::kMostSegments);
    MWGShape::Outline outline;
    for (int k = 0; k < segments; ++k) {
        const double angle = physics::kTwoPi * k / segments;
        outline.emplace_back(centre.x + rx * std::cos(angle), centre.y + ry * std::sin(angle));
    }
    return outline;
}

// Every shape

const char* MWGShape::GetAlignmentText(int alignment) {
    constexpr const char* kTexts[] = {"Origin",
                                      "Centre",
                                      "Lower edge",
                                      "Upper edge",
                                      "Lower edge from lower border",
                                      "Centre from centre",
                                      "Upper edge from upper border",
                                      "Lower edge from centre",
                                      "Upper edge from centre"};
    // The index is the value of xalign or yalign, 0 to 8; other values give an empty text.
    return alignment >= 0 && alignment < std::ssize(kTexts) ? kTexts[alignment] : "";
}

// Derived classes call this first and then take the namespace from the shape, which is set here.
// The angle is copied with the placement and again among the position items, this time with the
// namespace. The profile itself is not duplicated: both shapes then share it.
void MWGShape::CopyFrom(const MWGShape& source, ktNameSpace* ns) {
    ::SetNameSpace(this, ns);
    wgRegion::CopyFrom(ns, source);
    placement = source.placement;
    wgRecord::CopyItems(PositionItems(*this), PositionItems(source), ns);
    wgRecord::CopyItems(GradingItems(*this), GradingItems(source), ns);
    wgRecord::CopyItems(ImportItems(*this), ImportItems(source), ns);
    wgRecord::CopyItems(HintItems(*this), HintItems(source), ns);
    profile = source.profile;
    selected = source.selected;
}

RectT<double> MWGShape::GetBox() const {
    const RectT<double> box = GetTurnedBox();
    // The turned box is relative to the shape's position. A box from -1 to 1 across and -0.5 to
    // 0.5 upwards at the position (3, 2) becomes 2 to 4 and 1.5 to 2.5.
    const Point origin = placement.GetPlanePosition();
    return {origin.x + box.left, origin.y + box.top, origin.x + box.right, origin.y + box.bottom};
}

Point MWGShape::TurnBack(const Point& point) const {
    // The placement has no shift, so the point must already be relative to the shape's position;
    // only the rotation is undone.
    return KTPlacement(0, 0, placement.angle, 1).ToObj(point);
}

MWGShape::Outline MWGShape::ToWindow(Outline outline) const {
    // Applies the whole placement, shift as well as rotation, so the points must be in the shape's
    // own coordinates and go through here just once.
    const ktTransformMatrix& toWindow = placement.GetToAbsMatrix();
    for (Point& point : outline) point = toWindow.Multiply(point);
    return outline;
}

void MWGShape::GetSubShapeOutline(int k, Array1d<Point>& points, int segments) const {
    const std::vector<Outline> outlines = GetOutlines(segments);
    // Sub-shapes count from 1, as do the points handed back. An unknown number leaves the array
    // empty. All outlines are computed for the sake of one, so a loop over sub-shapes is better
    // served by GetOutlines.
    if (k < 1 || k > std::ssize(outlines)) return points.unalloc();
    points.alloc(1, static_cast<int>(outlines[k - 1].size()));
    std::ranges::copy(outlines[k - 1], points.begin());
}

CheckSum MWGShape::getCheckSum(int kind) const {
    CheckSum sum;
    // A design sum takes the values as entered, including the hints and the name of the import.
    // The other kinds take the resolved position, so two ways of entering the same place agree in
    // this part.
    if (kind == kSumDesign) {
        // The placement follows from these, but only once the guide is prepared.
        sum.Append(xposn.GetValue());
        sum.Append(yposn.GetValue());
        for (const int number : {xalign, yalign, nxhint, nyhint}) sum.Append(number);
        sum.Append(importFile.Chars());
    } else {
        sum.Append(placement.x.GetValue());
        sum.Append(placement.y.GetValue());
    }
    sum.Append(placement.angle.GetValue());
    sum.Append(transparencymode);
    // Grading numbers of a shape that isn't graded leave the sum unchanged, and so does a profile
    // that is held but not in use. The mode itself is summed above in either case.
    if (IsGraded()) {
        std::apply([&](const auto&... item) { (sum.Append(item), ...); }, GradingItems(*this));
        if (profile && UsesProfile()) profile->AppendCheckSum(sum, kind);
        sum.Append(mx.GetValue());
    }
    AppendCheckSum(sum, kind);
    return sum;
}

bool MWGShape::CheckFormulas(TextView owner) const {
    // The names belong to the position items in their order. Derived classes add the checks of
    // their own numbers to this one.
    return wgRegion::CheckFormulas(owner) &&
           wgRecord::CheckItems(PositionItems(*this), "xposn yposn xalign yalign rotationangle", owner);
}

void MWGShape::SetRixProfile(std::shared_ptr<RixProfile> newProfile, bool heldByGuide) {
    // The name is kept beside the profile because the record stores the name and not the data.
    // Without a profile the name becomes empty.
    profile = std::move(newProfile);
    importFile = profile ? profile->name : KTString("");
    fileImport = heldByGuide ? 0 : 1;
}

std::unique_ptr<MWGShape> MWGShape::FromTB(TextBlock& block, ktNameSpace* ns) {
    // Nothing is returned for a block with another signature or for an outline that can't be read;
    // later lines don't affect whether there is a shape.
    if (!block.CheckStartRead(kSignature)) return nullptr;
    std::unique_ptr<MWGShape> shape;
    wgRecord::ReadLineWith(block, [&](KTString& line) { return (shape = ShapeOfOutlineText(line, ns)) != nullptr; });
    if (!shape) return nullptr;

    // Must come before the lines below, whose numbers are read with the same namespace. The lines
    // must then be read in the order of WriteTB.
    shape->SetNameSpace(ns);
    wgRecord::ReadLine(block, PositionItems(*shape), ns);
    wgRecord::ReadPart(block, *shape, ns);
    wgRecord::ReadLine(block, GradingItems(*shape), ns);
    wgRecord::ReadLine(block, ImportItems(*shape), ns);
    wgRecord::ReadLine(block, HintItems(*shape), ns);
    shape->ReadOwnLines(block);
    wgRecord::SkipBlocks(block);
    return shape;
}

void MWGShape::WriteTB(TextBlock& block) const {
    block.StartWrite(kSignature, nullptr, kTemplate);
    // This line decides the class on reading, so a derived class must give a text that
    // ShapeOfOutlineText recognises.
    block.WriteLine(GetOutlineText() + " ");
    wgRecord::WriteLine(block, PositionItems(*this));
    block.WriteLine(GetItems());
    wgRecord::WriteLine(block, GradingItems(*this));
    wgRecord::WriteLine(block, ImportItems(*this));
    wgRecord::WriteLine(block, HintItems(*this));
    WriteOwnLines(block);
    block.EndWrite();
}

void MWGShape::OnPublish() {
    wgRegion::OnPublish();
    PublishVar("xposn", xposn, "[um] horizontal position, by xalign");
    PublishVar("yposn", yposn, "[um] vertical position, by yalign");
    ktPublishInRange(*this, "xalign", xalign, {0, 8}, "horizontal alignment, 0 to 8");
    ktPublishInRange(*this, "yalign", yalign, {0, 8}, "vertical alignment, 0 to 8");
    PublishVar("rotationangle", placement.angle, "[deg] rotation, anticlockwise");
    ktPublishInRange(*this, "nxhint", nxhint, ktNotNegative, "horizontal cuts for the structure generator");
    ktPublishInRange(*this, "nyhint", nyhint, ktNotNegative, "vertical cuts for the structure generator");
    ktPublishInRange(
        *this, "transparencymode", transparencymode, {kOpaque, kIncrementalRadialProfile},
        "0=opaque,1=incremental index,2=incremental composition,3=opaque index file,4=incremental index file,"
        "5 and 6=as 3 and 4 with a radial profile");
    ktPublishInRange(*this, "profiletype", profiletype, {kRectangular, kDiffuse},
                     "grading: 0=rectangular,1=circular,2=diffuse");
    ktPublishInRange(*this, "hfunctype", hfunctype, {0, 10}, "horizontal grading function");
    // The same variable as hfunctype under a second name with a narrower range, since a circular
    // grading has functions 0 to 2. The names csigma, hdiffuseLen, vdiffuseLen and sourcew below
    // are second names too, so setting one changes the other: sourcew and vsigma are one number,
    // for example.
    ktPublishInRange(*this, "cfunctype", hfunctype, {0, 2}, "circular grading function");
    ktPublishInRange(*this, "vfunctype", vfunctype, {0, 10}, "vertical grading function");
    PublishVar("hsigma", hsigma, "[um] horizontal sigma");
    PublishVar("csigma", hsigma, "[um] circular sigma");
    PublishVar("hdiffuseLen", hsigma, "[um] horizontal diffusion length");
    PublishVar("hseparation", hseparation, "[um] horizontal separation");
    PublishVar("vdiffuseLen", hseparation, "[um] vertical diffusion length");
    PublishVar("vsigma", vsigma, "[um] vertical sigma");
    PublishVar("sourcew", vsigma, "[um] width of the diffusion source");
    PublishVar("vseparation", vseparation, "[um] vertical separation");
    for (const char* name : {"fileImport", "fileimport"})
        ktPublishInRange(*this, name, fileImport, {0, 1}, "the index profile is 1=a file,0=held by the waveguide");
    PublishVar("importFile", importFile, "file name or profile name");
}

// Rectangles, ellipses and polygons

MWGSimpleShape::MWGSimpleShape() : MWGSimpleShape(KTRectangle()) {}

MWGSimpleShape::MWGSimpleShape(const KTShape& shape) {
    outline.SetShape(shape);
}

std::unique_ptr<MWGShape> MWGSimpleShape::Clone(ktNameSpace* ns) const {
    auto clone = std::make_unique<MWGSimpleShape>();
    clone->CopyFrom(*this, ns);
    return clone;
}

void MWGSimpleShape::CopyFrom(const MWGShape& source, ktNameSpace* ns) {
    // The source must be a simple shape as well, as the cast below is unchecked.
    if (this == &source) return;
    MWGShape::CopyFrom(source, ns);
    outline.CopyFrom(GetNameSpace(), static_cast<const MWGSimpleShape&>(source).outline);
    // The vertex objects point into the polygon that has just been replaced. PublishPolygon makes
    // new ones.
    vertices_.unalloc();
}

void MWGSimpleShape::SetOutline(const KTShape& source) {
    // The namespace comes first, so that the outline has the shape's own when it takes over the
    // new definition.
    outline.SetNameSpace(GetNameSpace());
    outline.SetShape(source);
    vertices_.unalloc();
}

MWGShape::Outline MWGSimpleShape::GetOwnOutline(int segments) const {
    // A polygon's points are used as they are and need not lie around its origin, unlike the
    // ellipse and the rectangle, which are centred on it.
    if (const auto* polygon = dynamic_cast<const KTPolygon*>(&GetShape())) return polygon->GetVertices();
    double width, height;
    GetSize(width, height);
    // With the absolute values a negative size still gives corners that run anticlockwise from the
    // lower left.
    const double x = std::abs(width) / 2, y = std::abs(height) / 2;
    if (GetShapeType() == kEllipse) return wgEllipseOutline({}, x, y, segments);
    return {{-x, -y}, {x, -y}, {x, y}, {-x, y}};
}

std::vector<MWGShape::Outline> MWGSimpleShape::GetOutlines(int segments) const {
    return {ToWindow(GetOwnOutline(segments))};
}

double MWGSimpleShape::GetArea() const {
    const RectT<double> box = GetOwnBox();
    // Exact, whereas the outline's straight segments would give slightly less.
    if (GetShapeType() == kEllipse) return physics::kPi / 4 * box.Width() * box.Height();
    const Outline points = GetOwnOutline();
    // Sums the cross products of neighbouring corners, with the last joined to the first. A
    // rectangle of 2 by 1 gives 1 for each of its four sides, 4 in all, and so an area of 2. The
    // sign depends on the direction of the points, hence the absolute value; loops of opposite
    // direction in a polygon that crosses itself cancel out.
    double twice = 0;
    for (std::size_t k = 0; k < points.size(); ++k) {
        const Point& next = points[(k + 1) % points.size()];
        twice += points[k].x * next.y - next.x * points[k].y;
    }
    return std::abs(twice) / 2;
}

RectT<double> MWGSimpleShape::GetOwnBox() const {
    const RectT<double> box = GetShape().getBoundingRect();
    // Passing two opposite corners through BoxAround puts the sides in order, so that left is not
    // beyond right and bottom not above top.
    return BoxAround({{box.left, box.bottom}, {box.right, box.top}});
}

RectT<double> MWGSimpleShape::GetTurnedBox() const {
    const KTPlacement turn(0, 0, placement.angle, 1);
    if (GetShapeType() == kEllipse) {
        const RectT<double> box = GetOwnBox();
        // The half width of a turned ellipse is the root of the summed squares of its turned half
        // axes' x, and likewise for y. Half axes of 2 and 1 at 45 degrees have x of 1.41 and 0.71,
        // which gives 1.58; the corners of the turned box would give 2.12.
        const Point a = turn.ToAbs({box.right, 0}), b = turn.ToAbs({0, box.top});
        const double x = std::hypot(a.x, b.x), y = std::hypot(a.y, b.y);
        return {-x, y, x, -y};
    }
    // With straight sides the extremes lie at corners, so turning the corners gives the exact box.
    Outline points = GetOwnOutline();
    for (Point& point : points) point = turn.ToAbs(point);
    return BoxAround(points);
}

bool MWGSimpleShape::Contains(const Point& point) const {
    // The point is relative to the shape's position but in the window's directions, so the
    // rotation is undone before the outline is asked.
    return GetShape().Contains(TurnBack(point));
}

CheckSum MWGSimpleShape::getCheckSum(int kind) const {
    CheckSum sum = MWGShape::getCheckSum(kind);
    sum.Append(GetShape().GetCheckSum());
    return sum;
}

bool MWGSimpleShape::CheckFormulas(TextView owner) const {
    bool evaluates = MWGShape::CheckFormulas(owner);
    ForEachNumber(GetShape(), [&](const char* name, const ktParameter<double>& number) {
        // After the first failure the remaining numbers are passed over.
        evaluates = evaluates && number.CheckEvaluates(name, owner);
    });
    return evaluates;
}

bool MWGSimpleShape::HasValidSizes() const {
    bool areValid = true;
    ForEachNumber(GetShape(), [&](const char*, const ktParameter<double>& number) {
        // A polygon's coordinates may be negative, while a width or height may not; zero is
        // accepted for both.
        areValid = areValid && std::isfinite(number.GetValue()) && (GetShapeType() == kPolygon || number >= 0);
    });
    return areValid;
}

KTString MWGSimpleShape::GetOutlineText() const {
    const KTString definition = GetShape().getDefString();
    KTString arguments;
    ForEachNumber(GetShape(), [&](const char*, const ktParameter<double>& number) {
        arguments += (arguments.Empty() ? "" : ",") + wgParmText(number);
    });
    // Keeps the keyword up to the bracket and writes the arguments anew from the parameters, as in
    // "RECTANGLE(" followed by "1,1" and ")". ShapeOfOutlineText must be able to read the result.
    return definition.Through('(') + arguments + ")";
}

// The outline's members are published here and not by the outline, which would change without telling the guide.

void MWGSimpleShape::OnPublish() {
    MWGShape::OnPublish();
    const auto resize = [this](double width, double height) {
        SetSize(width, height);
        AnnounceChange();
    };
    PublishVar("type", GetShape().type, "type of shape", kReadOnly);
    PublishFunction("setSize", resize, "( width, height ): set size of the shape");

    if (auto* centred = dynamic_cast<KTCentredShape*>(&GetShape())) {
        PublishVar("width", centred->width, "[um] width");
        PublishVar("height", centred->height, "[um] height");
    } else if (auto* polygon = dynamic_cast<KTPolygon*>(&GetShape())) {
        PublishPolygon(*polygon);
    }
}

// Keeps one vertex object for each point, under the same number. Surplus objects are removed and
// lacking ones added, so those that remain can be used further.
void MWGSimpleShape::PublishPolygon(KTPolygon& polygon) {
    List<CMDPoint>& points = polygon.plist;
    while (vertices_.size() > points.size()) vertices_.erase(vertices_.size());
    while (vertices_.size() < points.size()) vertices_.append(Vertex());
    for (int n = 1; n <= points.size(); ++n) {
        // Set before the vertex joins the document, because its OnPublish goes through this
        // pointer.
        vertices_[n].point = &points[n];
        vertices_[n].JoinDocumentOf(*this);
    }

    const auto count = [&points] { return points.size(); };
    const auto insert = [this, &points](int at) -> KTObject* {
        // One past the end is allowed and appends a point.
        if (!CheckRange(1, points.size() + 1, at)) return nullptr;
        points.insert(at, CMDPoint());
        vertices_.insert(at, Vertex());
        // Only the new vertex receives a pointer; the others keep theirs, which relies on the list
        // leaving its other elements in place when one is inserted or erased.
        vertices_[at].point = &points[at];
        vertices_[at].JoinDocumentOf(*this);
        AnnounceChange();
        return &vertices_[at];
    };
    const auto remove = [this, &points](int at) {
        constexpr int kFewestPoints = 3;  // a record with fewer could not be read again
        if (!CheckRange(1, points.size(), at)) return;
        if (points.size() <= kFewestPoints) return error.set("polygons must have at least three points\n");
        // The vertex goes before its point, so that no vertex is left pointing to an erased one.
        vertices_.erase(at);
        points.erase(at);
        AnnounceChange();
    };
    // The last two names are those of the functions published below and must be changed together
    // with them.
    PublishList("plist", vertices_, "list of vertex coords", kWritable, "insertpoint", "removepoint");
    PublishFunction("npoints", count, "number of vertices");
    PublishFunction("insertpoint", insert, "(at): insert point into the polygon at given position");
    PublishFunction("removepoint", remove, "(at): remove point from the polygon at given position");
}

void MWGSimpleShape::Vertex::OnPublish() {
    PublishVar("x", point->x, "[um] x coordinate");
    PublishVar("y", point->y, "[um] y coordinate");
}
