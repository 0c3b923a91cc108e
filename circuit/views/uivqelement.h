#pragma once

#include <vector>

#include "circuit/views/uivqobject.h"

class VqCircuitWatch;
class VqDeviceLabel;
class VqElement;
class VqSection;
class VqSymbolPainter;

/// The view of an element: its symbol, and on that its ports and contacts with their labels.
class uiVqElement : public uiVqObject {
    KT_DECLARE_CLASS(uiVqElement)
public:
    void Draw(uiDrawOptions& options) override;
    /// Round the ports and contacts too: on the symbol's own outline the mark would hardly show.
    void DrawSelection(uiDrawOptions& options) override;
    /// The labels too.
    bool Contains(const PointT<double>& point) const override;
    RectT<double> getLocalInvalidateRect() const override { return GetSymbolRect(); }
    RectT<double> getInvalidateRect() const override;

    void Move(const PointT<double>& position) override;

    /// The label whose text lies under the point; or null.
    VqDeviceLabel* FindLabelAt(const PointT<double>& point) const;
    /// Of a label there, else of the element.
    void OnEditPropertiesAtPosition(const PointT<double>& point) override;
    void OnAdd(uiCanvas& canvas) override;
    /// Nothing that an element holds has a view of its own.
    void CreateChildViews() override {}

protected:
    /// The whole symbol, in the units of DrawSymbol.
    static constexpr RectT<double> kBody{-0.5, 0.5, 0.5, -0.5};

    VqElement& GetElement() const;
    /// In the element's frame, with room for ports and contacts.
    RectT<double> GetSymbolRect() const;
    /// Null for a view that is on no canvas.
    VqCircuitWatch* GetWatch() const { return watch_.get(); }
    /// In the element's frame, with the symbol's length and width as units.
    VqSymbolPainter NewPainter(uiDrawOptions& options) const;
    virtual void DrawSymbol(VqSymbolPainter& painter) = 0;

    /// Whether the section, which may be null, sets the time step of a run.
    bool IsZStepSection(const VqSection* section) const;
    void DrawZStepMarker(VqSymbolPainter& painter) const;

    std::unique_ptr<wxMenu> NewContextMenu() override;
    virtual KTString GetMenuTitle() const;
    /// Checked when that section, which may be null, sets the time step.
    void AddZStepItem(wxMenu& menu, const VqSection* section) const;

private:
    struct PlacedLabel {
        VqDeviceLabel* label;
        RectT<double> rect;
    };

    void DrawPorts(uiDrawOptions& options) const;
    void DrawContacts(VqSymbolPainter& painter) const;
    void DrawLabels(uiDrawOptions& options) const;
    std::vector<PlacedLabel> PlaceLabels() const;
    void EditLabel(const VqDeviceLabel& label);

    std::shared_ptr<VqCircuitWatch> watch_;
};
