/*
 * Declares a view that edits one path through numbered handles and through its two end facets. A
 * handle drag stores the path's values, changes the path with each move and finally writes what
 * differs as commands; a side move changes the path without that stored state.
 */
#pragma once

#include "structure/shapeviews/uifsstrip.h"

class FsPath;

/// The view of a linear, sinusoidal or parabolic path. A facet that is aligned with an edge takes that edge's angle.
class uiFsPath : public uiFsStrip {
    KT_DECLARE_CLASS(uiFsPath)
public:
    // Numbered from 1 in the order of GetLocalHandles. MoveEditHandle and IsMinorEditHandle
    // compare ranges, so a new value has to join its own group.
    enum Handle : int {
        kEnd1 = 1,
        kEnd2,
        kUpperMiddle,
        kLowerMiddle,
        kUpperCorner1,
        kLowerCorner1,
        kUpperCorner2,
        kLowerCorner2,
        kUpperTilt1,
        kLowerTilt1,
        kUpperTilt2,
        kLowerTilt2,
    };

    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow*, const wxPoint&, ktAppObject& copy) override;

    std::vector<PointT<double>> GetEditHandles() const override { return ToAbs(GetLocalHandles()); }
    // Corners and tilts are minor; the ends and the two middle handles are not.
    bool IsMinorEditHandle(int handle) const override { return handle > kLowerMiddle; }
    void OnStartEditHandleDrag(int, bool, bool) override { start_ = GetValues(); }
    void MoveEditHandle(int handle, const PointT<double>& point, bool ctrl, bool alt) override;
    void GenerateEditHandleCommand(int handle) override;
    KTString GetEditHandleHelp(int) const override { return kSnappingHelp; }

    PointT<double> GetSnapPoint(int side) const override;
    void MoveSide(int side, const PointT<double>& point) override;
    void GenerateMoveSideCommand(int side, const PointT<double>& start, const PointT<double>& end) override;

private:
    // Holds each value that a handle drag can change; one missing here would never reach the
    // script.
    struct Values {
        PointT<double> position;
        double length, offset, width1, width2, facet1Angle, facet2Angle;
    };

    FsPath& GetPath() const;
    Values GetValues() const;
    std::vector<PointT<double>> GetLocalHandles() const;
    /// Points are local. The other end stays. False when the path does not take it.
    bool MoveEnd(int end, const PointT<double>& point, bool straighten, std::optional<double> facetAngle = {});
    void DragBothWidths(int handle, const PointT<double>& point);
    void DragCorner(int handle, const PointT<double>& point, bool snap);
    void DragTilt(int end, const PointT<double>& point, bool snap);

    // The path as it was when the handle drag began.
    Values start_{};
};
