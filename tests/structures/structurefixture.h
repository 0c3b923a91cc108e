#pragma once

#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "common/geometry/lines.h"
#include "common/polygons/lineintersections.h"
#include "structure/document/fsdevice.h"
#include "structure/document/fsdevicenode.h"
#include "support/scriptedproject.h"

/// A project with the variable w = 2 and a structure, which statements know as d. Layer 1 is a mask, layer 2 takes
/// bodies.
class Structure : public ScriptedProject {
protected:
    Structure() {
        Do("p.addsubnode(ktVariablesNode,V); Ref& v = p.findnode(V); v.addvariable(w); v.setvariable(w,2)");
        Do("p.addsubnode(FsDevice,S)");
        Bind();
        Edit("@.objectlayers.add3dobjectlayer()");
    }

    FsDeviceNode& Node() { return At<FsDeviceNode>("n"); }
    FsDevice& Document() { return dynamic_cast<FsDevice&>(*Node().GetDevice()); }
    /// The object that was added last.
    template <class T = ktAppPlacedObject>
    T& Last() {
        return dynamic_cast<T&>(*Document().GetObjects().back());
    }

    /// As one step of the history; "@" stands for the structure.
    void Edit(std::string statements) {
        const std::string path = Document().GetPath().Str();
        for (std::size_t at; (at = statements.find('@')) != statements.npos;) statements.replace(at, 1, path);
        Node().GetCommandManager().Execute(statements.c_str());
        EXPECT_EQ(TakeError(), "") << statements;
    }
    /// After the project or the document was replaced.
    void Bind() { Do("Ref& v = p.findnode(V); Ref& n = p.findnode(S); Ref& d = n.device"); }
    void Undo() { Node().GetCommandManager().Undo(), Bind(); }
    void Redo() { Node().GetCommandManager().Redo(), Bind(); }
    void Reopen() { Open(), Bind(); }

    /// Without indentation, and without the zeros behind whole numbers and tenths.
    static std::string RecordOf(ktAppObject& object) {
        FBuff out;
        EXPECT_TRUE(object.WriteBlock(out));
        std::string record(out.Text());
        for (const auto& [padded, plain] :
             {std::pair(".000000 ", " "), {".000000\n", "\n"}, {"00000 ", " "}, {"\n ", "\n"}})
            while (record.find(padded) != record.npos) record = Replaced(record, padded, plain);
        return record;
    }
    static bool Read(ktAppObject& object, const std::string& record) {
        TextBlock block;
        return block.LoadBlock(record.c_str()) && object.ReadBlock(block);
    }
    static std::string Replaced(std::string text, const std::string& part, const std::string& replacement) {
        return text.replace(text.find(part), part.size(), replacement);
    }

    /// Where the line through a local point enters and leaves.
    static std::vector<double> Cut(const ktAppPlacedObject& shape, const ktPlanPoint& point, double degrees) {
        List<double> ends;
        ktLineShapeIntersections stretches(&ends);
        shape.IntersectLine(stretches, point, degrees);
        return {ends.begin(), ends.end()};
    }
};

/// zmin, zmax, xmin, xmax.
inline std::vector<double> RangesOf(const ktPlanRect& rect) {
    return {rect.left, rect.right, rect.bottom, rect.top};
}

/// z1, x1, z2, x2 ...
inline std::vector<double> CoordinatesOf(const std::vector<ktPlanPoint>& points) {
    std::vector<double> coordinates;
    for (const ktPlanPoint& point : points) coordinates.insert(coordinates.end(), {point.x, point.y});
    return coordinates;
}

inline auto AreNear(const std::vector<double>& expected, double tolerance = 1e-9) {
    return testing::Pointwise(testing::DoubleNear(tolerance), expected);
}
