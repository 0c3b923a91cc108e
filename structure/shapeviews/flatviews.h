#pragma once

// The views of the rectangle, the right-angled triangle and the ellipse.

#include "structure/shapeviews/uifsshape.h"

/// A shape whose sides run from corner to corner, and can be aligned one by one.
class uiFsSidedShape : public uiFsShape {
public:
    PointT<double> GetSnapPoint(int side) const override;
    void GetSnapEdge(int side, PointT<double>& start, PointT<double>& end) const override;
    void GenerateMoveSideCommand(int side, const PointT<double>& start, const PointT<double>& end) override;

protected:
    /// The statements that put a side where it now is.
    virtual KTString GetSideScript(int side) const;
};

class uiFsRectangle : public uiFsSidedShape {
    KT_DECLARE_CLASS(uiFsRectangle)
public:
    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow*, const wxPoint&, ktAppObject& copy) override;
    uiSnapMode GetSnapMode() const override;
    int GetSnapEdgeCount() const override { return 4; }

protected:
    void DrawFigure(uiDrawOptions& options) override;
};

/// Side 2 is the hypotenuse. It keeps its direction unless it meets an edge; a leg scales the whole triangle.
class uiFsRightTriangle : public uiFsSidedShape {
    KT_DECLARE_CLASS(uiFsRightTriangle)
public:
    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow*, const wxPoint&, ktAppObject& copy) override;
    int GetSnapEdgeCount() const override { return 3; }
    void MoveSide(int side, const PointT<double>& point) override;

protected:
    void DrawFigure(uiDrawOptions& options) override;
    KTString GetSideScript(int side) const override;

private:
    bool LayHypotenuseOn(const PointT<double>& localPoint, double localAngle);
    /// The factor, or the least one that leaves the triangle large enough to be seen.
    double LimitScale(double factor) const;
};

class uiFsEllipse : public uiFsShape {
    KT_DECLARE_CLASS(uiFsEllipse)
public:
    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow*, const wxPoint&, ktAppObject& copy) override;

protected:
    void DrawFigure(uiDrawOptions& options) override;
};
