#include "editor/sections/ktcutline.h"

#include "common/geometry/rectangles.h"
#include "editor/placed/arraycopies.h"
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

void ktCutLine::ForEachCopy(const ktAppPlacedObject& array, const RectT<double>& firstCopy, Stretch within,
                            const std::function<void(const Point&)>& visit) const {
    const Point spacing(array.GetAxis1Spacing(), array.GetAxis2Spacing());
    // The rectangle round the part of the stretch that lies in another one
    const auto partIn = [&](const RectT<double>& rect) -> std::optional<RectT<double>> {
        const std::optional<Stretch> met = Meet(rect);
        if (!met || met->to < within.from || met->from > within.to) return {};
        RectT<double> part = ktGetPointRect(At(std::max(met->from, within.from)));
        ktAccumulatePoint(part, At(std::min(met->to, within.to)));
        return part;
    };
    RectT<double> column = firstCopy;
    ktAccumulateRectBasic(column, ktGetDisplacedRect(firstCopy, 0, spacing.y * (array.GetAxis2NumObjects() - 1)));
    RectT<double> all = column;
    ktAccumulateRectBasic(all, ktGetDisplacedRect(column, spacing.x * (array.GetAxis1NumObjects() - 1), 0));

    const auto inAll = partIn(all);
    if (!inAll) return;
    const ktCopyRange columns = ktGetCopiesBetween(inAll->left - firstCopy.right, inAll->right - firstCopy.left,
                                                   spacing.x, array.GetAxis1NumObjects());
    for (int i = columns.first; i <= columns.last; ++i) {
        const auto inColumn = partIn(ktGetDisplacedRect(column, i * spacing.x, 0));
        if (!inColumn) continue;
        const ktCopyRange rows = ktGetCopiesBetween(inColumn->bottom - firstCopy.top, inColumn->top - firstCopy.bottom,
                                                    spacing.y, array.GetAxis2NumObjects());
        for (int j = rows.first; j <= rows.last; ++j) visit({i * spacing.x, j * spacing.y});
    }
}
