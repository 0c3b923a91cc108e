#pragma once

#include <algorithm>

/// A point of the plane.
template <class T>
struct PointT {
    T x{};
    T y{};

    constexpr PointT() = default;
    constexpr PointT(T x, T y) : x(x), y(y) {}

    friend constexpr bool operator==(const PointT&, const PointT&) = default;
};

/// An extent in the plane.
template <class T>
struct SizeT {
    T width{};
    T height{};

    constexpr SizeT() = default;
    constexpr SizeT(T width, T height) : width(width), height(height) {}

    friend constexpr bool operator==(const SizeT&, const SizeT&) = default;
};

/// A rectangle whose corners may come in either order. In user coordinates y grows upwards.
template <class T>
struct RectT {
    T left{};
    T top{};
    T right{};
    T bottom{};

    constexpr RectT() = default;
    constexpr RectT(T left, T top, T right, T bottom) : left(left), top(top), right(right), bottom(bottom) {}

    /// Negative when right lies left of left.
    constexpr T Width() const { return right - left; }
    /// Never negative.
    constexpr T Height() const { return top > bottom ? top - bottom : bottom - top; }
    constexpr PointT<T> getCentre() const { return {(left + right) / 2, (top + bottom) / 2}; }
    /// The edges belong to the rectangle.
    constexpr bool Contains(const PointT<T>& p) const {
        return p.x >= std::min(left, right) && p.x <= std::max(left, right) && p.y >= std::min(top, bottom) &&
               p.y <= std::max(top, bottom);
    }

    friend constexpr bool operator==(const RectT&, const RectT&) = default;
};
