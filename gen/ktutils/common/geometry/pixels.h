#pragma once

// Points and rectangles in device pixels, y growing downwards. The toolkit's wxPoint and wxRect are served through
// the two concepts, so that nothing here needs the toolkit.

#include <algorithm>
#include <cmath>
#include <concepts>

template <class T>
concept PixelRect = std::same_as<decltype(T::x), int> && std::same_as<decltype(T::y), int> &&
    std::same_as<decltype(T::width), int> && std::same_as<decltype(T::height), int>;

/// Sizes and rectangles also have an x and a y, but are no points.
template <class T>
concept PixelPoint =
    std::same_as<decltype(T::x), int> && std::same_as<decltype(T::y), int> && !PixelRect<T> && !requires(T t) {
    t.GetWidth();
};

/// A pixel; converts to and from wxPoint.
struct DevPoint {
    int x = 0;
    int y = 0;

    constexpr DevPoint() = default;
    constexpr DevPoint(int x, int y) : x(x), y(y) {}
    template <PixelPoint P>
    constexpr DevPoint(const P& p) : x(p.x), y(p.y) {}

    template <PixelPoint P>
    constexpr operator P() const {
        return P(x, y);
    }
    template <PixelPoint P>
    constexpr bool operator==(const P& p) const {
        return x == p.x && y == p.y;
    }
};

/// A rectangle of pixels; converts to and from wxRect.
struct DevRect {
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;

    constexpr DevRect() = default;
    constexpr DevRect(int x, int y, int width, int height) : x(x), y(y), width(width), height(height) {}
    template <PixelRect R>
    constexpr DevRect(const R& r) : x(r.x), y(r.y), width(r.width), height(r.height) {}

    template <PixelRect R>
    constexpr operator R() const {
        return R(x, y, width, height);
    }
    template <PixelRect R>
    constexpr bool operator==(const R& r) const {
        return x == r.x && y == r.y && width == r.width && height == r.height;
    }
};

double ktGetDistance(const PixelPoint auto& p, const PixelPoint auto& q) {
    return std::hypot(static_cast<double>(q.x) - p.x, static_cast<double>(q.y) - p.y);
}
double ktGetVectorLen(const PixelPoint auto& p, const PixelPoint auto& q) {
    return ktGetDistance(p, q);
}

void ktGrowRect(PixelRect auto& r, int dx, int dy) {
    r.x -= dx;
    r.y -= dy;
    r.width += 2 * dx;
    r.height += 2 * dy;
}
void ktGrowRect(PixelRect auto& r, int d) {
    ktGrowRect(r, d, d);
}

/// The column x + width and the row y + height lie outside.
bool ktIsPointInRect(const PixelRect auto& r, int x, int y) {
    return r.x <= x && x < r.x + r.width && r.y <= y && y < r.y + r.height;
}
bool ktIsPointInRect(const PixelRect auto& r, const PixelPoint auto& p) {
    return ktIsPointInRect(r, p.x, p.y);
}
bool ktRectContains(const PixelRect auto& r, const PixelPoint auto& p) {
    return ktIsPointInRect(r, p);
}

/// The pixels that both hold; false when there are none.
bool ktIntersectRects(PixelRect auto& out, const DevRect& a, const DevRect& b) {
    const int x = std::max(a.x, b.x);
    const int y = std::max(a.y, b.y);
    const int width = std::min(a.x + a.width, b.x + b.width) - x;
    const int height = std::min(a.y + a.height, b.y + b.height) - y;
    if (width <= 0 || height <= 0) return false;
    out = {x, y, width, height};
    return true;
}
