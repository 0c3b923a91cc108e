#pragma once

#include "ui/canvas/uicobject.h"

/// A plain rectangle in the pen and brush of its class data; grey without one. Its position is (left, bottom).
class UICRectangle : public UICObject {
    KT_DECLARE_CLASS(UICRectangle)
public:
    UICRectangle() = default;
    UICRectangle(UICClassData* classData, const RectT<double>& rect) : UICObject(classData), rect(rect) {}

    void Draw(uiDrawOptions& options) override;
    void DrawSelection(uiDrawOptions& options) override;
    bool Contains(const PointT<double>& point) const override { return rect.Contains(point); }
    RectT<double> getBoundingRect() const override { return rect; }
    /// The length of the diagonal.
    double getBoundingCircle() const override;
    PointT<double> getPosition() const override { return {rect.left, rect.bottom}; }
    void Move(const PointT<double>& position) override;
    void Resize(double width, double height, const PointT<double>& origin) override;
    void Resize(const RectT<double>& newRect) override;
    bool ContainedBy(const RectT<double>& band) const override;
    /// True when no corner lies in the band.
    bool IsOutsideOf(const RectT<double>& band) const override;

protected:
    RectT<double> rect;
};

/// Covers the whole user plane: the base of drawing grids.
class uiBackgroundObject : public UICRectangle {
    KT_DECLARE_CLASS(uiBackgroundObject)
public:
    explicit uiBackgroundObject(UICClassData* classData = nullptr);

    /// Only selects the transparent pen and the class's brush.
    void Draw(uiDrawOptions& options) override;
};
