#pragma once

#include "ui/charts/windows/uicvzobject.h"

class MWGuide;

/// The shapes of a general guide, shaded by their indices, under the points of the snap grid. It keeps no pointer.
class MwgPicture : public UICVZObject {
public:
    MwgPicture();

    /// Gives what keeps the guide from being evaluated, or nothing; it is then drawn as far as it is known.
    KTString DrawGuide(const MWGuide& guide);

    void Draw(uiDrawOptions& options) override;
    /// The canvas finds the shapes itself.
    bool Contains(const PointT<double>&) const override { return false; }

    bool showsGrid = false;

private:
    void DrawSnapGrid(uiDrawOptions& options) const;

    PointT<double> spacing_;
};
