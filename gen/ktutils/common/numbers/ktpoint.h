#pragma once

#include <algorithm>
#include <cmath>

template <class T>
struct PointT {
    constexpr PointT() = default;
    constexpr PointT(T xValue, T yValue) : x(xValue), y(yValue) {}
    bool operator==(const PointT&) const = default;

    T x{};
    T y{};
};

/// A width `x` and a height `y`.
template <class T>
struct SizeT {
    constexpr SizeT() = default;
    constexpr SizeT(T width, T height) : x(width), y(height) {}
    bool operator==(const SizeT&) const = default;

    T x{};
    T y{};
};

/// A rectangle whose corners may come in either order; in user coordinates y grows upwards.
template <class T>
struct RectT {
    constexpr RectT() = default;
    constexpr RectT(T leftEdge, T topEdge, T rightEdge, T bottomEdge)
        : left(leftEdge), top(topEdge), right(rightEdge), bottom(bottomEdge) {}
    bool operator==(const RectT&) const = default;

    /// Negative when `right` lies left of `left`.
    T Width() const { return right - left; }
    /// Never negative.
    T Height() const { return std::abs(top - bottom); }
    PointT<T> getCentre() const { return {(left + right) / 2, (top + bottom) / 2}; }
    /// The edges belong to the rectangle.
    bool Contains(const PointT<T>& p) const {
        return p.x >= std::min(left, right) && p.x <= std::max(left, right) && p.y >= std::min(top, bottom) &&
               p.y <= std::max(top, bottom);
    }

    T left{};
    T top{};
    T right{};
    T bottom{};
};
