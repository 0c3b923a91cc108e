#pragma once

#include "ui/charts/maps/vzgridchart.h"

class vzTextCursor;

/// Shows a field of vectors (u, v) as arrows, over a colour map of their magnitude if wanted.
class vzVectorW : public vzGridChart {
public:
    vzVectorW();

    /// Copies u[i][j] and v[i][j] over the inclusive ranges; nothing while the library's error object holds an error.
    void SetData(float** u, float** v, int firstX, int lastX, int firstY, int lastY);
    void SetData(double** u, double** v, int firstX, int lastX, int firstY, int lastY);
    bool HasData() const override { return !u_.IsEmpty() && !v_.IsEmpty(); }
    const vzFloatGrid& UData() const { return u_; }
    const vzFloatGrid& VData() const { return v_; }
    vzVectorPlotProperties& Properties() { return properties_; }

    /// Draws the whole chart anew.
    void CmPlot();

    void ExportData(const char* path) override;
    /// Replaces everything but the properties; a damaged file leaves the chart empty. It does not plot.
    void ImportFile(const char* path);

    void CreateMenus() override;
    bool DoCommand(int id) override;
    /// Opens an array chart of v or of u.
    void CmPlotComponent(bool vertical);
    void CmPlotOptions();
    void CmEdAxes();

private:
    struct Range {
        float from = 0, to = 0;
    };

    void OnCoordinatesSet(int axis) override;
    void Unalloc();
    void DefineAxes(int options);
    vzFloatGrid Magnitudes() const;
    void DrawArrows(const vzFloatGrid& magnitudes, double largest);
    bool ReadField(vzTextCursor& cursor);

    vzFloatGrid u_, v_;
    vzVectorPlotProperties properties_ = vzp().vecProp;
    std::array<Range, 2> ranges_;
};

/// The dialog of the properties. Answers kDialogOk when it has changed them, else kDialogCancel.
int EditVectorPlotProps(wxWindow* parent, vzVectorPlotProperties& props);
