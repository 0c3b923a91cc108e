#pragma once

// The arithmetic of constraints. They shift objects, but never turn or stretch them. So each coordinate of an object is
// one unknown: the way that it has to go. A constraint comes down to ties between unknowns.

#include <span>
#include <vector>

struct ktTie {
    static constexpr int kPlan = -1;

    int constraint;  ///< that it belongs to, from 0
    int moved;       ///< the unknown that it sets, from 0
    int followed;    ///< the unknown that this one goes along with, or kPlan
    double miss;     ///< how far the moved one is from its place, as long as neither goes [um]
};

struct ktTieSolution {
    std::vector<double> ways;  ///< of each unknown [um]
    /// For each constraint whether it is left out, since no ways are right for all that set the same unknown.
    std::vector<bool> leftOut;
};

/// What nothing sets stays where it is. Where unknowns set one another in a circle, the first tie says which one stays.
ktTieSolution ktSolveTies(std::span<const ktTie> ties, int numUnknowns, int numConstraints);
