#pragma once

// Values on a rectangular grid, as the array and vector charts keep them.

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <vector>

/// The value in single precision; infinite when it is too large for that.
float vzNarrow(double value);

/// One direction of a grid.
struct vzGridAxis {
    int first = 0, last = 0;    ///< The indices by which the caller knows the points.
    std::vector<float> values;  ///< One for each point, counted from 0; or none.
    std::string title;

    int Count() const { return last - first + 1; }
    /// The values stay when their number is still right.
    void SetRange(int firstIndex, int lastIndex);
    /// These two keep no values unless the last index is at least 1.
    void Assign(const float* indexed, const char* newTitle);
    void Spread(float from, float to, const char* newTitle);
    /// The nearest point, counted from 0, the later one on a tie. Nothing outside the span of the values.
    std::optional<int> Nearest(double value) const;
};

/// The values z[i][j], both counted from 0.
class vzFloatGrid {
public:
    vzFloatGrid() = default;
    /// All values are not-a-number.
    vzFloatGrid(int nx, int ny);
    vzFloatGrid(vzFloatGrid&&) = default;
    vzFloatGrid& operator=(vzFloatGrid&&) = default;

    /// Empty for a null array, an empty range, while the library has an error pending, or when memory runs out, which
    /// becomes such an error.
    template <class Number>
    static vzFloatGrid CopyOf(Number* const* z, const vzGridAxis& x, const vzGridAxis& y);

    bool IsEmpty() const { return values_.empty(); }
    float* operator[](int i) { return rows_[i]; }
    const float* operator[](int i) const { return rows_[i]; }
    float** Rows() { return rows_.data(); }
    std::span<const float> Values() const { return values_; }
    std::size_t CountNotFinite() const;

    /// The values of one y index, and of one x index.
    std::vector<float> AlongX(int j) const;
    std::vector<float> AlongY(int i) const;

private:
    std::vector<float> values_;
    std::vector<float*> rows_;
};
