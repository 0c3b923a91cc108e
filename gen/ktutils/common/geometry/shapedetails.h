#pragma once

// What the kinds of shapes share among themselves.

#include <optional>
#include <string_view>

#include "common/geometry/placement.h"
#include "common/geometry/rectangles.h"
#include "common/numbers/ktnumeric.h"
#include "common/parameters/ktparameter.h"

namespace shape_details {

/// Reads the arguments of a definition text from left to right.
class ArgumentReader {
public:
    ArgumentReader(ktNameSpace* nameSpace, TextView arguments) : nameSpace_(nameSpace), rest_(arguments) {}

    bool AtEnd() const { return rest_.find_first_not_of(' ') == rest_.npos; }

    /// Stops at the first that fails. What stands between an argument and the next comma is ignored.
    template <class... T>
    bool Read(ktParameter<T>&... parameters) {
        return (ReadOne(parameters) && ...);
    }

private:
    template <class T>
    bool ReadOne(ktParameter<T>& parameter) {
        KTString argument = TakeArgument();
        return parameter.Read(nameSpace_, argument);
    }

    /// A comma in a quoted expression does not end it.
    std::string_view TakeArgument() {
        std::size_t end = rest_.find_first_not_of(" \t");
        if (end != rest_.npos && rest_[end] == '"') end = rest_.find('"', end + 1);
        end = rest_.find(',', end);
        const std::string_view argument = rest_.substr(0, end);
        rest_.remove_prefix(end == rest_.npos ? rest_.size() : end + 1);
        return argument;
    }

    ktNameSpace* nameSpace_;
    std::string_view rest_;
};

enum class Axes { kept, exchanged };

/// What a turn by so many degrees does to the axes; nothing unless it is a multiple of a right angle.
inline std::optional<Axes> AxesAfterTurn(double angle) {
    if (!DoublesAreEqual(ktLimitAngle(angle + 45, 90), 45)) return std::nullopt;
    return DoublesAreEqual(ktLimitAngle(angle + 90, 180), 90) ? Axes::kept : Axes::exchanged;
}

/// The box around the placement's position and the points, which are in the placed object's coordinates.
RectT<double> PlacedBounds(const KTPlacement& placement, const auto& points) {
    const ktTransformMatrix& toAbs = placement.GetToAbsMatrix();
    RectT<double> box = ktGetPointRect(placement.GetPlanePosition());
    for (const PointT<double> point : points) ktAccumulatePoint(box, toAbs.Multiply(point));
    return box;
}

}  // namespace shape_details
