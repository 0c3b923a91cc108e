#pragma once

#include <array>
#include <memory>

#include "common/geometry/placement.h"

class ktAppObject;
class ktAppPlacedObject;
struct ktPlacementSnapshot;

/// What is asked of an object that constraints govern: they may put it back to where it was.
class ktHeldChange {
public:
    enum class Kind {
        kBatch,      ///< several statements: what is free to change does
        kStatement,  ///< the same, and the object may go in the one direction that is free
        kPlacing     ///< a statement that gives a place together with a size or an angle: all of it or nothing
    };

    /// Before the change. Null when no constraint would move the object.
    static std::shared_ptr<ktHeldChange> Begin(ktAppObject& object);
    ~ktHeldChange();

    void SetKind(Kind kind) { kind_ = kind; }
    Kind GetKind() const { return kind_; }
    const ktAppPlacedObject& GetObject() const { return object_; }
    /// Says what holds the object; empty when it has come to where it was to go. Outlives the object.
    const KTString& GetRefusal() const { return refusal_; }

    // For the constraint manager

    /// When all is changed that shall be, but the constraints have not been solved.
    void NoteWish();
    /// When they have been.
    bool IsThwarted() const;
    void Refuse();

private:
    using Outline = std::array<PointT<double>, 9>;

    explicit ktHeldChange(ktAppPlacedObject& object);
    Outline GetOutline() const;
    /// For z and x.
    std::array<bool, 2> FindNewFormulas() const;

    ktAppPlacedObject& object_;
    Kind kind_ = Kind::kBatch;
    std::unique_ptr<ktPlacementSnapshot> before_;
    Outline outlineBefore_, wish_;
    PointT<double> placeBefore_, wishedPlace_;
    std::array<bool, 2> wishedFormulas_{};
    KTString refusal_ = "";
};
