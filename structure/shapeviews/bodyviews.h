#pragma once

// The views of the bodies. In the plan each shows its footprint, and along a section its cut.

#include "structure/shapeviews/bodycut.h"
#include "structure/shapeviews/flatviews.h"

/// The cut of the view's body along its section; the stack leads to the coordinates that the body lies in.
FsBodyCut FsGetSectionCut(const uiFsShape& view, const ktMatrixStack& stack);
/// No body is hit while its window shows the preview.
bool FsIsSectionCutHit(const uiFsShape& view, const ktMatrixStack& stack, const PointT<double>& point);
void FsDrawSectionCut(const uiFsShape& view, uiDrawOptions& options);

/// Adds the cut to the view of a footprint.
template <class Footprint>
class uiFsBody : public Footprint {
public:
    bool HitTest(ktMatrixStack& stack, const PointT<double>& point) const override {
        return FsIsSectionCutHit(*this, stack, point);
    }
    std::vector<PointT<double>> GetSectionPolygon(ktMatrixStack& stack, double step) const override {
        return FsGetSectionCut(*this, stack).GetOutline(step);
    }
    RectT<double> getSectionRect(ktMatrixStack& stack) const override {
        return FsGetSectionCut(*this, stack).GetBounds();
    }

protected:
    void DrawCut(uiDrawOptions& options) override { FsDrawSectionCut(*this, options); }
};

class uiFsCuboid : public uiFsBody<uiFsRectangle> {
    KT_DECLARE_CLASS(uiFsCuboid)
public:
    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow*, const wxPoint&, ktAppObject& copy) override;
};

class uiFsCylinder : public uiFsBody<uiFsRectangle> {
    KT_DECLARE_CLASS(uiFsCylinder)
public:
    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow*, const wxPoint&, ktAppObject& copy) override;

protected:
    void DrawRelief(uiDrawOptions& options) override;
};

class uiFsRightPrism : public uiFsBody<uiFsRectangle> {
    KT_DECLARE_CLASS(uiFsRightPrism)
public:
    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow*, const wxPoint&, ktAppObject& copy) override;

protected:
    void DrawRelief(uiDrawOptions& options) override;
};

class uiFsPyramid : public uiFsBody<uiFsRectangle> {
    KT_DECLARE_CLASS(uiFsPyramid)
public:
    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow*, const wxPoint&, ktAppObject& copy) override;

protected:
    void DrawFigure(uiDrawOptions& options) override;
    void DrawRelief(uiDrawOptions& options) override;
};

class uiFsEllipsoid : public uiFsBody<uiFsEllipse> {
    KT_DECLARE_CLASS(uiFsEllipsoid)
public:
    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow*, const wxPoint&, ktAppObject& copy) override;
};

class uiFsTruncatedEllipsoidZX : public uiFsEllipsoid {
    KT_DECLARE_CLASS(uiFsTruncatedEllipsoidZX)
public:
    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow*, const wxPoint&, ktAppObject& copy) override;

protected:
    void DrawFigure(uiDrawOptions& options) override { uiFsShape::DrawFigure(options); }
};

/// Its footprint is an ellipse too, if a smaller one.
class uiFsTruncatedEllipsoidY : public uiFsEllipsoid {
    KT_DECLARE_CLASS(uiFsTruncatedEllipsoidY)
public:
    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow*, const wxPoint&, ktAppObject& copy) override;
};
