// The vertices of a polygon: how they are changed, copied, saved and scripted.

#include "structure/paths/fspolygon.h"

#include <algorithm>

#include "common/commands/callchecks.h"
#include "common/commands/statement.h"
#include "common/geometry/polygonshapes.h"
#include "common/parameters/changevalue.h"
#include "common/records/recordline.h"
#include "editor/objects/diffscript.h"
#include "editor/placed/ktplacedshape.h"

KT_IMPLEMENT_CLASS(FsPolygon, FsShape)

namespace {

constexpr ktRecordLine kCount("numvertices", std::identity());
constexpr int kVerticesPerLine = 8;

struct PolygonSnapshot : ktPlacedSnapshot {
    std::vector<FsPolygon::Vertex> vertices;
};

/// How the vertices first differ from those before; empty when they don't.
KTString NameChange(const std::vector<FsPolygon::Vertex>& vertices, const std::vector<FsPolygon::Vertex>& before) {
    const std::size_t i = std::ranges::mismatch(vertices, before).in1 - vertices.begin();
    if (vertices.size() < before.size()) return ktFormat("the removal of vertex %zu", i + 1);
    if (i == vertices.size()) return "";
    return ktFormat("vertex %zu at (%s, %s)", i + 1, vertices[i].z.GetExpression().Chars(),
                    vertices[i].x.GetExpression().Chars());
}

}  // namespace

// Vertices

ktPlanPoint FsPolygon::GetVertex(int i) const {
    return i >= 1 && i <= GetNumVertices() ? ktPlanPoint(vertices_[i - 1].z, vertices_[i - 1].x) : ktPlanPoint();
}

std::optional<FsPolygon::Vertex> FsPolygon::ParseVertex(const KTString& z, const KTString& x) {
    Vertex vertex;
    vertex.z.SetValueOrExpression(GetNameSpace(), z);
    vertex.x.SetValueOrExpression(GetNameSpace(), x);
    if (!vertex.z.CheckEvaluates("z", "vertex") || !vertex.x.CheckEvaluates("x", "vertex")) return std::nullopt;
    return vertex;
}

void FsPolygon::SetVertex(int i, const ktPlanPoint& point) {
    const ktChange change(*this);
    Vertex& vertex = vertices_.at(i - 1);
    ktChangeValue(vertex.z, point.x);
    ktChangeValue(vertex.x, point.y);
}

void FsPolygon::SetVertex(int i, const KTString& z, const KTString& x) {
    if (std::optional<Vertex> vertex = ParseVertex(z, x)) {
        const ktChange change(*this);
        vertices_.at(i - 1) = std::move(*vertex);
    }
}

void FsPolygon::InsertVertex(int i, const ktPlanPoint& point) {
    const ktChange change(*this);
    vertices_.insert(vertices_.begin() + i - 1, {point.x, point.y});
}

void FsPolygon::InsertVertex(int i, const KTString& z, const KTString& x) {
    if (std::optional<Vertex> vertex = ParseVertex(z, x)) {
        const ktChange change(*this);
        vertices_.insert(vertices_.begin() + i - 1, std::move(*vertex));
    }
}

void FsPolygon::RemoveVertex(int i) {
    const ktChange change(*this);
    vertices_.erase(vertices_.begin() + i - 1);
}

void FsPolygon::ClearVertices() {
    const ktChange change(*this);
    vertices_.clear();
}

// Expressions, snapshots and copies

bool FsPolygon::IsExpressionFree() const {
    return FsShape::IsExpressionFree() && HasConstantVertices();
}

bool FsPolygon::HasConstantVertices() const {
    return std::ranges::all_of(vertices_, [](const Vertex& each) { return each.z.IsValue() && each.x.IsValue(); });
}

void FsPolygon::OnEvent(ktEvent& event, int datum) {
    if (event.id == KTEVT_NAME_SPACE_VARIABLE_CHANGED) values_.reset();
    FsShape::OnEvent(event, datum);
}

std::unique_ptr<ktPlacementSnapshot> FsPolygon::SavePlacementSnapshot() {
    auto snapshot = std::make_unique<PolygonSnapshot>();
    FillSnapshot(*snapshot);
    snapshot->vertices = vertices_;
    return snapshot;
}

void FsPolygon::RestorePlacementSnapshot(const ktPlacementSnapshot& snapshot) {
    const std::vector<Vertex>& saved = static_cast<const PolygonSnapshot&>(snapshot).vertices;
    const ktChange change(*this);
    const KTString replaced = NameChange(vertices_, saved);
    CopyVertices(saved);
    NameReplaced(replaced);
    ktAppPlacedObject::RestorePlacementSnapshot(snapshot);
}

void FsPolygon::CopyVertices(const std::vector<Vertex>& source) {
    ktNameSpace* scope = GetNameSpace();
    vertices_.resize(source.size());
    for (std::size_t i = 0; i < source.size(); ++i) vertices_[i] = {{scope, source[i].z}, {scope, source[i].x}};
    values_.reset();
}

void FsPolygon::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    FsShape::CopyFrom(source, map);
    CopyVertices(static_cast<const FsPolygon&>(source).vertices_);
}

void FsPolygon::ConvertFromObsolete(ktAppPlacedShapeObject& obsolete) {
    FsShape::ConvertFromObsolete(obsolete);
    const auto* outline = dynamic_cast<const KTPolygon*>(obsolete.GetShapeObject().GetShape());
    const std::vector<ktPlanPoint> triangle{{-0.5, -0.5}, {0.5, -0.5}, {0, 0.5}};
    ClearVertices();
    for (const ktPlanPoint& point : outline ? outline->GetVertices() : triangle) AddVertex(point);
    MakeAnticlockwise();
}

// Walks both lists, looking one vertex ahead in each. Before `place` the polygon already equals the copy.
KTString FsPolygon::GetDiffScript(ktAppObject& edited, const ktCopyMap& map) {
    const std::vector<Vertex>& wanted = static_cast<const FsPolygon&>(edited).vertices_;
    const KTString path = GetPath();
    KTString script = FsShape::GetDiffScript(edited, map);
    const int numOwn = GetNumVertices(), numWanted = static_cast<int>(wanted.size());
    const auto match = [&](int own, int place) {
        return own < numOwn && place < numWanted && vertices_[own] == wanted[place];
    };

    int place = 0;
    for (int own = 0; own < numOwn;) {
        const bool mayRemove = place + numOwn - own > kLeastVertices;
        if (match(own, place)) {
            ++own, ++place;
        } else if (match(own, place + 1)) {
            script += ktScriptLine(Call(path, "insertvertex", place + 1, wanted[place].z, wanted[place].x));
            ++place;
        } else if (place == numWanted || (mayRemove && match(own + 1, place))) {
            script += ktScriptLine(Call(path, "removevertex", place + 1));
            ++own;
        } else {
            script += ktScriptLine(Call(path, "setvertex", place + 1, wanted[place].z, wanted[place].x));
            ++own, ++place;
        }
    }
    for (; place < numWanted; ++place)
        script += ktScriptLine(Call(path, "addvertex", wanted[place].z, wanted[place].x));
    return script;
}

// Record

bool FsPolygon::WriteContent(FBuff& out) {
    const int count = GetNumVertices();
    if (!FsShape::WriteContent(out) || !kCount.Write(out, count)) return false;
    KTString lines = "";
    for (int i = 1; const Vertex& each : vertices_) {
        lines += each.z.Write() + " " + each.x.Write() + (i % kVerticesPerLine == 0 || i == count ? "\n" : "  ");
        ++i;
    }
    out.Append(lines);
    return true;
}

bool FsPolygon::ReadContent(TextBlock& in) {
    int count = 0;
    if (!FsShape::ReadContent(in) || !kCount.Read(in, count, "polygon")) return false;
    if (count < kLeastVertices) {
        const KTString message = ktFormat(
            "Invalid number of vertices: %d\n   in polygon parameters: %s   number of vertices must be at least 3\n",
            count, in.getLastLine());
        if (count < 0) return ktRefuseLine("%s", message.Chars());
        wlprintf("%s", message.Chars());  // kept, for the user to finish
    }
    if (!ReadVertices(in, count)) return false;
    if (HasConstantVertices()) MakeAnticlockwise();
    return count < kLeastVertices || WarnOfInvalidGeometry("polygon", in);
}

bool FsPolygon::ReadVertices(TextBlock& in, int count) {
    const ktChange change(*this);
    ktNameSpace* scope = GetNameSpace();
    vertices_.clear();
    while (GetNumVertices() < count) {
        KTString line = ktNextRecordLine(in);
        const int onLine = std::min(kVerticesPerLine, count - GetNumVertices());
        for (int i = 0; i < onLine; ++i) {
            Vertex vertex;
            if (!ktRecordField::Take(vertex.z, line, scope) || !ktRecordField::Take(vertex.x, line, scope))
                return ktRefuseLine("Invalid polygon parameters: %s   required format: z x (repeated %d times)\n",
                                    in.getLastLine(), onLine);
            vertices_.push_back(std::move(vertex));
        }
        if (!ktIsEndOfLine(line))
            return ktRefuseLine("Invalid polygon parameters: %s   required format: z x (repeated %d times)\n",
                                in.getLastLine(), onLine);
    }
    return true;
}

// Commands

void FsPolygon::OnPublish() {
    FsShape::OnPublish();
    const auto has = [this](int i) { return ktCheckIndex("vertex", i, GetNumVertices()); };
    const auto query = [=, this](double ktPlanPoint::*coordinate) {
        return [=, this](int i) { return has(i) ? std::optional(GetVertex(i).*coordinate) : std::nullopt; };
    };
    const auto set = [=, this](int i, const KTString& z, const KTString& x) {
        if (has(i)) SetVertex(i, z, x);
    };
    const auto add = [this](const KTString& z, const KTString& x) { AddVertex(z, x); };
    const auto insert = [this](int i, const KTString& z, const KTString& x) {
        if (ktCheckArgument("index", i, {1.0, GetNumVertices() + 1.0})) InsertVertex(i, z, x);
    };
    const auto remove = [=, this](int i) {
        if (has(i) && GetNumVertices() <= kLeastVertices)
            ktRefuseCall(ktFormat("a polygon has at least %d vertices", kLeastVertices));
        if (!error) RemoveVertex(i);
    };
    PublishCommand("getnumvertices", &FsPolygon::GetNumVertices, "(): get the number of vertices in the polygon");
    PublishCommand("getvertexz", query(&ktPlanPoint::x),
                   "( index ): get the z-coordinate of the specified vertex of the polygon");
    PublishCommand("getvertexx", query(&ktPlanPoint::y),
                   "( index ): get the x-coordinate of the specified vertex of the polygon");
    PublishEdit("setvertex", set, "( index, z, x ): set the position of the specified vertex of the polygon");
    PublishEdit("addvertex", add, "( z, x ): add the specified vertex to the polygon");
    PublishEdit("insertvertex", insert,
                "( index, z, x ): insert the specified vertex at the specified index in the polygon");
    PublishEdit("removevertex", remove, "( index ): remove the specified vertex from the polygon");
}
