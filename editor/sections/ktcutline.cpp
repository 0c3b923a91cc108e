#include "editor/sections/ktcutline.h"

#include "editor/placed/ktsection.h"

using Stretch = ktCutLine::Stretch;

ktCutLine ktCutLine::Of(const ktSection& section) {
    return {section.GetOrigin(), ktGetVector(section.GetOrigin(), section.GetPointAt(1))};
}

std::optional<Stretch> ktCutLine::Meet(const Point& a, const Point& b) const {
    const double acrossA = Across(a), acrossB = Across(b), alongA = Along(a), alongB = Along(b);
    const bool onA = std::abs(acrossA) <= ktCutTolerance, onB = std::abs(acrossB) <= ktCutTolerance;
    if (onA && onB) return Stretch{std::min(alongA, alongB), std::max(alongA, alongB)};
    if (!onA && !onB && !(acrossA * acrossB < 0)) return {};
    const double s = onA ? alongA : onB ? alongB : std::lerp(alongA, alongB, acrossA / (acrossA - acrossB));
    return Stretch{s, s};
}

std::optional<Stretch> ktCutLine::Meet(const RectT<double>& rect) const {
    const Point corners[] = {
        {rect.left, rect.bottom}, {rect.right, rect.bottom}, {rect.right, rect.top}, {rect.left, rect.top}};
    std::optional<Stretch> all;
    for (int i = 0; i < 4; ++i)
        if (const auto side = Meet(corners[i], corners[(i + 1) % 4]))
            all = all ? Stretch{std::min(all->from, side->from), std::max(all->to, side->to)} : side;
    return all;
}
