#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

/// 0xRRGGBB. Opacity is always given separately, as an alpha from 0 to 1.
using Color = uint32_t;

struct Point {
    double x = 0;
    double y = 0;

    double length() const { return std::hypot(x, y); }
    friend Point operator+(Point a, Point b) { return {a.x + b.x, a.y + b.y}; }
    friend Point operator-(Point a, Point b) { return {a.x - b.x, a.y - b.y}; }
    friend Point operator*(Point a, double factor) { return {a.x * factor, a.y * factor}; }
    friend bool operator==(const Point&, const Point&) = default;
};

struct Rect {
    double x = 0;
    double y = 0;
    double width = 0;
    double height = 0;

    double right() const { return x + width; }
    double bottom() const { return y + height; }
    Point center() const { return {x + width / 2, y + height / 2}; }
    double area() const { return width * height; }
    bool isEmpty() const { return width <= 0 || height <= 0; }
    bool contains(Point p) const { return p.x >= x && p.y >= y && p.x < right() && p.y < bottom(); }
    friend bool operator==(const Rect&, const Rect&) = default;
};

/// Returns the smallest rectangle that contains both.
inline Rect unite(const Rect& a, const Rect& b)
{
    const double x = std::min(a.x, b.x), y = std::min(a.y, b.y);
    return {x, y, std::max(a.right(), b.right()) - x, std::max(a.bottom(), b.bottom()) - y};
}

/// Returns the part that both have in common. It is empty if they don't overlap.
inline Rect intersect(const Rect& a, const Rect& b)
{
    const double x = std::max(a.x, b.x), y = std::max(a.y, b.y);
    return {x, y, std::max(0.0, std::min(a.right(), b.right()) - x),
            std::max(0.0, std::min(a.bottom(), b.bottom()) - y)};
}

/// An affine transformation from (x, y) to (a·x + c·y + tx, b·x + d·y + ty).
struct Matrix {
    double a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;

    Point operator*(Point p) const { return {a * p.x + c * p.y + tx, b * p.x + d * p.y + ty}; }

    /// Returns the transformation that applies `inner` first, then this one: `parent.matrix() * child.matrix()`.
    Matrix operator*(const Matrix& inner) const
    {
        return {a * inner.a + c * inner.b, b * inner.a + d * inner.b,        a * inner.c + c * inner.d,
                b * inner.c + d * inner.d, a * inner.tx + c * inner.ty + tx, b * inner.tx + d * inner.ty + ty};
    }

    double determinant() const { return a * d - b * c; }

    /// Returns the zero matrix if this one can't be inverted, for example because a scale is 0.
    Matrix inverse() const
    {
        const double det = determinant();
        if (det == 0)
            return {0, 0, 0, 0, 0, 0};
        return {d / det, -b / det, -c / det, a / det, (c * ty - d * tx) / det, (b * tx - a * ty) / det};
    }

    /// Transforms a rectangle and returns the smallest axis-aligned rectangle around the result.
    Rect boundsOf(const Rect& r) const
    {
        const Point corner = *this * Point{r.x, r.y};
        const double widthX = a * r.width, widthY = b * r.width, heightX = c * r.height, heightY = d * r.height;
        const double x = corner.x + std::min(widthX, 0.0) + std::min(heightX, 0.0);
        const double y = corner.y + std::min(widthY, 0.0) + std::min(heightY, 0.0);
        return {x, y, std::abs(widthX) + std::abs(heightX), std::abs(widthY) + std::abs(heightY)};
    }

    friend bool operator==(const Matrix&, const Matrix&) = default;
};
