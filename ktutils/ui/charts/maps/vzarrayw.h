#pragma once

#include <string>

#include "ui/charts/maps/projection.h"
#include "ui/charts/maps/vzarraycfg.h"
#include "ui/charts/maps/vzgridchart.h"
#include "ui/charts/windows/vzrotation.h"

class vzTextCursor;
struct vzArrayView;

/// Shows z(x, y) as a colour map, contours, slices or a surface in a box.
class vzArrayW : public vzGridChart, public vzRotatable {
public:
    /// The configuration must outlive the chart; with null the chart has one of its own.
    explicit vzArrayW(vzArrayCfg* cfg = nullptr);

    // Data.

    /// Starts again, without data and texts.
    void DataInit(vzArrayCfg* cfg);
    /// Drops the data, the coordinates and the texts.
    void Unalloc();
    /// Copies z[i][j] over the inclusive ranges; nothing while the library's error object holds an error.
    void SetData(float** z, int firstX, int lastX, int firstY, int lastY);
    void SetData(double** z, int firstX, int lastX, int firstY, int lastY);
    bool HasData() const override { return !z_.IsEmpty(); }
    const vzFloatGrid& ZData() const { return z_; }
    /// Reports what is missing for a plot.
    bool Check() const { return CheckGrid(); }
    /// The index of the nearest grid point; -1 outside the grid.
    int GetXDataIndex(double x) const;
    int GetYDataIndex(double y) const;

    // Settings. CmPlot shows what was changed.

    vzArrayCfg& Config() { return *cfg_; }
    /// For lengths on both axes: flat views keep their proportions.
    void SetTrueToScale(bool on) { trueToScale_ = on; }
    void SetZTitle(const char* title) { zTitle_ = title ? title : ""; }
    const char* GetZTitle() const { return zTitle_.c_str(); }
    void SetNotes(std::string notes) { notes_ = std::move(notes); }
    const std::string& GetNotes() const { return notes_; }
    void SetLogX(int on) { cfg_->logX = on != 0; }
    void SetLogY(int on) { cfg_->logY = on != 0; }
    void SetLogZ(int on) { cfg_->logZ = on != 0; }

    // Drawing.

    /// Draws the whole chart anew as a vzPlotType. With mode3D 0 a 3D view has no surface; unless `full`, a flat one
    /// has no axes.
    void CmPlot(int mode3D, int plotType, bool full);
    /// Adds one flat graph: kvzPlotContours, kvzPlotColourMap or kvzPlotSlices.
    void Plot2D(int kind, bool full);
    void Plot3D(int drawSurface);

    // These draw into a graph that is open and scaled.
    void DoContour();
    void DoColourMap();
    void DoSlicePlot();
    void DoMesh();
    void DoGouraud();
    void DoMeshOrGouraud();

    /// The faces of the box that lie behind the surface, and where the numbers can be read best.
    struct FaceShow {
        vzFace floor, backWall, sideWall;
        bool xUpright, valueOnFront, yUpright;
    };
    FaceShow CalcFaceShow() const;

    bool Shows3DView() const override { return cfg_->type3d != kvzFlatView && cfg_->type3d != kvzSliceView; }
    void OnViewRotated() override;

    // The file.

    void ExportData(const char* path) override;
    /// Replaces everything, the configuration too. It does not plot.
    void ImportFile(const char* path);

    // Commands.

    void CreateMenus() override;
    bool DoCommand(int id) override;
    void CmDisplOpt();
    void CmEdAxes();
    void CmEdViewpoint();
    void CmPlotSection();
    /// Opens a line chart of the values along x at this y (direction 0), or else along y at this x. A long-lived one
    /// belongs to the application's top window.
    void CmPlotSection(double position, int direction, bool longLived);

private:
    /// An axis as it is to be drawn.
    struct Span {
        double from, to;
        bool logarithmic;
        const char* label;

        int LogOption() const { return logarithmic ? kvzAxisLog : 0; }
    };
    struct BoxSpans {
        Span x, value, y;
    };
    enum class Ground { kOwn, kSeeThrough };

    static Span MakeSpan(const char* minText, const char* maxText, double min, double max, bool logarithmic,
                         const char* label);
    Span XSpan() const;
    Span YSpan(bool logarithmic) const;
    Span ValueSpan();
    const char* ValueLabel() const { return *cfg_->zLabel ? cfg_->zLabel : zTitle_.c_str(); }
    vzArrayView View();
    void Replot() { CmPlot(1, kvzPlotAsConfigured, true); }

    void PlotLayer(int kind, bool full, Ground ground, const Span& x, const Span& y);
    void DefineFlatAxes(const Span& x, const Span& y, int options);
    void DefineValueAxis();
    void ExplainLayer(int kind);

    void SelectFace(vzFace face) { SetProjectPlane(0, 0, 0, face); }
    double BoxStep(int axis) const;
    void DrawWalls(const FaceShow& faces, const BoxSpans& spans, vzColour wall);
    void LabelBox(const FaceShow& faces, const BoxSpans& spans);
    void DrawLayers(int position, vzFace face, const BoxSpans& spans);
    void DrawLid(const FaceShow& faces);

    void ReadValues(vzTextCursor& cursor, bool withX, bool withY);

    vzArrayCfg ownCfg_;
    vzArrayCfg* cfg_ = &ownCfg_;
    vzFloatGrid z_;
    std::string zTitle_, notes_;
    bool trueToScale_ = false;
};

/// vzArrayW under its older names.
class vzarrayW : public vzArrayW {
public:
    using vzArrayW::vzArrayW;

    void unalloc() { Unalloc(); }
    void setdata(float** z, int firstX, int lastX, int firstY, int lastY) { SetData(z, firstX, lastX, firstY, lastY); }
    void setdata(double** z, int firstX, int lastX, int firstY, int lastY) { SetData(z, firstX, lastX, firstY, lastY); }
    void plot3d(int drawSurface) { Plot3D(drawSurface); }
    void plot2d(int kind, bool full) { Plot2D(kind, full); }
    void title(const char* text) { SetGraphTitle(text); }
    void logx(int on) { SetLogX(on); }
    void logy(int on) { SetLogY(on); }
    void logz(int on) { SetLogZ(on); }
    void xdata(const float* x, const char* text) { SetXData(x, text); }
    void xdata(float first, float last, const char* text) { SetXData(first, last, text); }
    void ydata(const float* y, const char* text) { SetYData(y, text); }
    void ydata(float first, float last, const char* text) { SetYData(first, last, text); }
    void ztitle(const char* text) { SetZTitle(text); }
};
