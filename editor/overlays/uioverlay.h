#pragma once

#include "editor/document/ktdevice.h"
#include "editor/overlays/griddedvalues.h"
#include "ui/charts/windows/uicvzobject.h"

/// Calculated values over the objects of a plan or a cut: the refractive index in greys, fields and carriers in the
/// colours of the editor's options, the mesh as lines. It shows nothing until whoever calculates hands them over.
class uiOverlay : public UICVZMultiObject {
public:
    /// The mesh belongs to the computational layer.
    uiOverlay(ktOverlay kind, const ktDevice& document, UICClassData* classData);

    /// For the chart windows. The second names the quantity, with its unit.
    void SetTitles(const KTString& title, const KTString& valueTitle);
    /// Beside those it has. Incomplete ones are refused.
    bool AddValues(ktGriddedValues grid);
    void Clear() override;

    bool CanPlot() const;
    /// Opens a chart window for each grid with values, with these names for its axes. When one fails, the user is told
    /// and none stays open.
    void Plot(const char* across, const char* up);

    void OnAdd(uiCanvas& canvas) override { canvas_ = &canvas; }
    void Draw(uiDrawOptions& options) override;
    /// Without a menu it lets a click through.
    bool Contains(const PointT<double>& point) const override { return getMenu() && rect.Contains(point); }

private:
    /// What the colours of a map depend on.
    struct Colours {
        bool operator==(const Colours&) const = default;

        int scheme = 0, negativeScheme = 0;
        double from = 0, to = 0;
    };

    Colours GetColours() const;
    void DrawMaps(const Colours& colours);
    void DrawMesh(uiDrawOptions& options) const;

    ktOverlay kind_;
    const ktDevice& document_;
    uiCanvas* canvas_ = nullptr;
    KTString title_, valueTitle_;
    std::vector<ktGriddedValues> grids_;
    double peak_ = 0;  ///< the largest magnitude
    std::size_t numValues_ = 0;
    Colours drawn_;
};
