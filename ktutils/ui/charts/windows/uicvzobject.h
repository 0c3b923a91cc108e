#pragma once

// Charts as objects of a drawing canvas. Their widgets must not be on a chart canvas as well.

#include <memory>
#include <vector>

#include "ui/canvas/uicrectangle.h"
#include "ui/charts/engine/vzplotrane.h"

/// One chart, without borders, stretched over the object's rectangle.
class UICVZObject : public UICRectangle {
    KT_DECLARE_CLASS(UICVZObject)
public:
    UICVZObject() { widget_.SetBorders(0, 0, 0, 0); }

    void Draw(uiDrawOptions& options) override;
    virtual void Clear() { widget_.Clear(); }
    void SetAccurate(bool accurate) { widget_.DrawingState().SetAccurate(accurate); }

    /// The owner draws the chart into this.
    vzPlotraneW& getWidget() { return widget_; }
    const vzPlotraneW& getWidget() const { return widget_; }

private:
    vzPlotraneW widget_;
};

/// A chart and its rectangle in the drawing. A copy has a chart of its own with the same drawing.
struct UICVZElement {
    UICVZElement(std::unique_ptr<vzPlotraneW> chart, const RectT<double>& rect)
        : widget(std::move(chart)), rect(rect) {}
    UICVZElement(const UICVZElement& other) : widget(std::make_unique<vzPlotraneW>(*other.widget)), rect(other.rect) {}
    UICVZElement(UICVZElement&&) = default;
    UICVZElement& operator=(UICVZElement other);

    std::unique_ptr<vzPlotraneW> widget;
    RectT<double> rect;
};

/// Several charts, each on a rectangle of its own.
class UICVZMultiObject : public UICRectangle {
    KT_DECLARE_CLASS(UICVZMultiObject)
public:
    void Draw(uiDrawOptions& options) override;

    void AddElement(std::unique_ptr<vzPlotraneW> widget, const RectT<double>& place);
    const std::vector<UICVZElement>& getElements() const { return elements_; }
    virtual void Clear() { elements_.clear(); }
    /// For the charts that it has now.
    void SetAccurate(bool accurate);

private:
    std::vector<UICVZElement> elements_;
};
