#pragma once

#include "structure/shapeviews/uifsshape.h"

/// What the views of paths and arcs share. They are reshaped by handles of their own; their two sides are the facets.
class uiFsStrip : public uiFsShape {
public:
    bool CanResize() const override { return false; }
    int GetSnapEdgeCount() const override { return 2; }
    void GetSnapEdge(int side, PointT<double>& start, PointT<double>& end) const override;

protected:
    void DrawFigure(uiDrawOptions& options) override;
    std::vector<PointT<double>> ToAbs(std::vector<PointT<double>> local) const;
    PointT<double> ToObj(const PointT<double>& point) const;
    /// So many pixels along a local direction, or what the size is now if that is less.
    double GetLeast(double pixels, double direction, double present) const {
        return std::min(PixelsToDistance(pixels, direction), present);
    }
    /// Unless it is empty.
    void RunScript(const KTString& script);
};
