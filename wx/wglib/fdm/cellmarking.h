#pragma once

// Which edges of a guide pass through which cells. That decides how a cell's permittivity is averaged.

#include <vector>

#include "common/containers/points.h"
#include "wx/wglib/fdm/fdmmesh.h"

class WGuide;

using fdmPoint = PointT<double>;
/// Closed, without the first point repeated.
using fdmOutline = std::vector<fdmPoint>;

/// A shape of a guide, or an interface between its slices or layers.
struct fdmFeature {
    /// Two points make a single edge.
    std::vector<fdmOutline> outlines{};
    /// At most three cells across, so that a few samples may miss it.
    bool isThin = false;
    bool isGraded = false;
};

/// Warns of shapes that even the sub-samples of a cell cannot resolve. The guide is set to its wavelength.
std::vector<fdmFeature> fdmCollectFeatures(const WGuide& guide, double dx, double dy, int overSample);

/// What lies in one cell.
struct CellMarking {
    enum Kind { kUniform = 1, kGraded, kThinFeature, kObliqueInterface, kAxisInterface, kMixed };

    Kind GetKind() const;

    /// The positions of the vertical and of the horizontal edges, from the cell's centre. Edges that coincide count
    /// once.
    std::vector<double> xEdges;
    std::vector<double> yEdges;
    /// Those with an edge in the cell.
    std::vector<const fdmFeature*> features;
    bool hasObliqueEdge = false;
    bool isGraded = false;
};

/// The markings of a mesh's own cells around the nodes of one lattice. The features must outlive it.
class CellMarkingArray {
public:
    CellMarkingArray(const fdmMesh& mesh, fdmLattice lattice, const std::vector<fdmFeature>& features);

    /// Null for a uniform cell.
    const CellMarking* MarkingAt(int i, int j) const {
        const int place = places_[cells_.Number(i, j)];
        return place < 0 ? nullptr : &markings_[place];
    }

private:
    /// Calls `mark` with every cell that the rectangle between two points touches, and with the cell's centre.
    void ForCells(const fdmPoint& a, const fdmPoint& b, const auto& mark);
    void MarkEdge(const fdmPoint& a, const fdmPoint& b, const fdmFeature& feature);
    void MarkGrading(const fdmFeature& feature);
    void MarkSeams();

    const fdmMesh& mesh_;
    fdmLattice lattice_;
    fdmIndexBox cells_;
    std::vector<int> places_;
    std::vector<CellMarking> markings_;
};
