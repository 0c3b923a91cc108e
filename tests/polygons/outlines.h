#pragma once

#include "common/polygons/outline.h"

inline ktOutline Box(double left, double bottom, double right, double top) {
    return {{left, bottom}, {right, bottom}, {right, top}, {left, top}};
}

/// Three wide and three high, with a notch of one by two that is open at the top.
inline ktOutline LetterU() {
    return {{0, 0}, {3, 0}, {3, 3}, {2, 3}, {2, 1}, {1, 1}, {1, 3}, {0, 3}};
}

inline ktOutline Reversed(ktOutline outline) {
    outline.reverse();
    return outline;
}
