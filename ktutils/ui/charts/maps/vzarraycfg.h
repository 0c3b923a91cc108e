#pragma once

#include "ui/charts/engine/vztypes.h"

/// The numbers are stored in the options.
enum vzViewType : int { kvzMeshView = 1, kvzGouraudView = 3, kvzFlatView = 4, kvzSliceView = 5 };
enum vzLayerPosition : int { kvzLayerAtBottom = 0, kvzLayerOnTop = 2 };

/// What CmPlot and Plot2D are asked to show. Any other number asks for contours.
enum vzPlotType : int {
    kvzPlotAsConfigured = -1,
    kvzPlotContours = 0,
    kvzPlotMesh = 1,
    kvzPlotColourMap = 2,
    kvzPlotGouraud = 3,
    kvzPlotMapAndContours = 4,
    kvzPlotSlices = 5,
};

/// How an array chart looks. A new one has the chart defaults.
struct vzArrayCfg {
    /// Takes a vzPlotType.
    void SetPlotType(int type);

    /// An empty limit comes from the data; z is the value.
    char xMin[18] = {}, xMax[18] = {}, yMin[18] = {}, yMax[18] = {}, zMin[18] = {}, zMax[18] = {};
    /// An empty label stands for the title of the data.
    char xLabel[35] = {}, yLabel[35] = {}, zLabel[36] = {};
    /// In the 3D views these six name the axes of the box: y is the value there, and z the y of the data. The flat
    /// views use only logX and logY.
    short logX = 0, logY = 0, logZ = 0;
    short invertX = 0, invertY = 0, invertZ = 0;
    /// Grid steps for each facet of a surface.
    short skipX = 1, skipY = 1;

    vzViewpoint vpt = vzp().vpt;
    vzMeshProperties meshProp = vzp().meshProp;
    vzColourMapProperties colMapProp = vzp().colMapProp;
    vzGouraudProperties gorProp = vzp().gorProp;
    vzContourProperties conProp = vzp().conProp;
    vzSlicePlotProperties sliceProp = vzp().sliceProp;
    int type3d = vzp().type3d;
    bool isContourShown = vzp().isContourShown, isColourMapShown = vzp().isColourMapShown;
    int contourPosition = vzp().contourPosition, colourMapPosition = vzp().colourMapPosition;
};
