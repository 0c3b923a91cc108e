#pragma once

#include "structure/shapeviews/uifsstrip.h"

class FsArc;

/// The view of an arc. All its handles keep the centre in place, but for the end when that is dragged with Alt.
class uiFsArc : public uiFsStrip {
    KT_DECLARE_CLASS(uiFsArc)
public:
    enum Handle : int { kEnd = 1, kStart, kInnerEdge, kOuterEdge, kRadius };

    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow*, const wxPoint&, ktAppObject& copy) override;

    std::vector<PointT<double>> GetEditHandles() const override;
    bool IsMinorEditHandle(int handle) const override { return handle == kInnerEdge || handle == kOuterEdge; }
    void OnStartEditHandleDrag(int, bool, bool) override { start_ = GetValues(); }
    void MoveEditHandle(int handle, const PointT<double>& point, bool ctrl, bool alt) override;
    void GenerateEditHandleCommand(int handle) override;
    KTString GetEditHandleHelp(int handle) const override;

    PointT<double> GetSnapPoint(int side) const override;
    void MoveSide(int side, const PointT<double>& point) override;
    void GenerateMoveSideCommand(int side, const PointT<double>& start, const PointT<double>& end) override;

private:
    struct Values {
        PointT<double> position;
        double angle, radius, arcAngle, pathWidth;
    };

    FsArc& GetArc() const;
    Values GetValues() const;
    /// 1 for an arc that turns anticlockwise, else -1.
    double GetSense() const;
    /// The angle [degrees] of the shortest arc of that radius that a drag may leave.
    double GetLeastAngle(double radius, double direction) const;

    // Points are local.

    /// How far the arc has turned where it passes the point: from 0 up to 360.
    double GetSweptAngle(const PointT<double>& point) const;
    void DragStart(const PointT<double>& point);
    void DragEnd(const PointT<double>& point);
    void DragEndFreely(const PointT<double>& point);
    void DragMiddle(int handle, const PointT<double>& point);

    Values start_{};
};
