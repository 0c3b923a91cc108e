#pragma once

#include <array>
#include <memory>

#include "common/geometry/placement.h"

class ktAppObject;
class ktAppPlacedObject;
struct ktPlacementSnapshot;

/// One change of an object that constraints govern: they may put it back to where it was.
class ktHeldChange {
public:
    /// Before the change. Null when no constraint would move the object.
    static std::unique_ptr<ktHeldChange> Begin(ktAppObject& object);
    ~ktHeldChange();

    /// When all is changed that shall be, but the constraints have not been solved.
    void NoteWish();
    /// When they have been. If the object is where it was all the same, its position gets back its formulas too, and
    /// the answer says what holds it. Else the answer is empty.
    KTString TakeBackIfHeld();

private:
    using Outline = std::array<PointT<double>, 9>;

    ktHeldChange(ktAppPlacedObject& object, const KTString& holders);
    Outline GetOutline() const;

    ktAppPlacedObject& object_;
    KTString holders_;
    std::unique_ptr<ktPlacementSnapshot> before_;
    Outline outlineBefore_;
    Outline wish_;
};
