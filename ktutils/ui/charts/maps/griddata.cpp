/*
 * Holds the axes and values of a grid in single precision, counted from 0, whatever indices the
 * caller uses. An axis keeps its index range and, if given, one value per point. CopyOf uses the
 * ranges of two axes to cut a block out of the caller's array of rows. Values too large for a
 * float become infinite on the way in.
 */
#include "ui/charts/maps/griddata.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "common/errors/kterror.h"
#include "ui/charts/engine/vzlibrary.h"

float vzNarrow(double value) {
    using Limits = std::numeric_limits<float>;
    // Casting a double beyond the range of float is undefined, so it is caught first. Not-a-number
    // fails the test and passes through the cast.
    if (std::abs(value) > Limits::max()) return value > 0 ? Limits::infinity() : -Limits::infinity();
    return static_cast<float>(value);
}

void vzGridAxis::SetRange(int firstIndex, int lastIndex) {
    first = firstIndex;
    last = lastIndex;
    if (std::ssize(values) != Count()) values.clear();
}

void vzGridAxis::Assign(const float* indexed, const char* newTitle) {
    title = newTitle ? newTitle : "";
    values.clear();
    // The array is addressed by the caller's indices: a range of 3 to 5 copies elements 3, 4 and
    // 5.
    if (indexed && last >= std::max(first, 1)) values.assign(indexed + first, indexed + last + 1);
}

void vzGridAxis::Spread(float from, float to, const char* newTitle) {
    title = newTitle ? newTitle : "";
    values.clear();
    // Point 0 takes `from` directly, which avoids 0/0 on an axis of one point. Indices 1 to 5 from
    // 0 to 8 give 0, 2, 4, 6, 8.
    for (int k = 0; last >= 1 && k < Count(); ++k)
        values.push_back(vzNarrow(k == 0 ? from : std::lerp(1.0 * from, 1.0 * to, 1.0 * k / (last - first))));
}

std::optional<int> vzGridAxis::Nearest(double value) const {
    if (values.empty()) return std::nullopt;
    const auto [low, high] = std::minmax(values.front(), values.back());
    // Compared in single precision, or 0.1 would fall below an axis that starts at 0.1f.
    // Not-a-number is turned away too.
    if (const float v = vzNarrow(value); !(v >= low && v <= high)) return std::nullopt;

    int nearest = 0;
    for (int k = 1; k < std::ssize(values); ++k)
        if (std::abs(value - values[k]) <= std::abs(value - values[nearest])) nearest = k;
    return nearest;
}

vzFloatGrid::vzFloatGrid(int nx, int ny)
    : values_(static_cast<std::size_t>(nx) * ny, std::numeric_limits<float>::quiet_NaN()), rows_(nx) {
    // The row pointers lead into values_. Moving a grid keeps them valid, as the vector hands over
    // its buffer.
    for (std::size_t i = 0; i < rows_.size(); ++i) rows_[i] = values_.data() + i * ny;
}

template <class Number>
vzFloatGrid vzFloatGrid::CopyOf(Number* const* z, const vzGridAxis& x, const vzGridAxis& y) try {
    if (!z || x.Count() < 1 || y.Count() < 1 || vzErrorObject()) return {};
    vzFloatGrid grid(x.Count(), y.Count());
    for (int i = 0; i < x.Count(); ++i)
        std::transform(z[x.first + i] + y.first, z[x.first + i] + y.last + 1, grid[i], vzNarrow);
    return grid;
} catch (const std::bad_alloc&) {
    vzErrorObject().set("Out of memory");
    return {};
}

// The template is defined in this source file, so the types that others may use are instantiated
// here.
template vzFloatGrid vzFloatGrid::CopyOf(float* const*, const vzGridAxis&, const vzGridAxis&);
template vzFloatGrid vzFloatGrid::CopyOf(double* const*, const vzGridAxis&, const vzGridAxis&);

std::size_t vzFloatGrid::CountNotFinite() const {
    return std::ranges::count_if(values_, [](float value) { return !std::isfinite(value); });
}

std::vector<float> vzFloatGrid::AlongX(int j) const {
    std::vector<float> section;
    for (const float* row : rows_) section.push_back(row[j]);
    return section;
}

std::vector<float> vzFloatGrid::AlongY(int i) const {
    return {rows_[i], rows_[i] + values_.size() / rows_.size()};
}
