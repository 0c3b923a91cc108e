#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <vector>

/// What one cell of a profile's data holds, as its format string says: R, {W13}, {R A} or (R11, R22, R33).
class FsProfileFormat {
public:
    /// A place in the material table.
    struct Quantity {
        bool operator==(const Quantity&) const = default;

        int row;
        int column;
    };

    static std::optional<FsProfileFormat> Parse(std::string_view text);

    /// Each once, however often the format names it.
    const std::vector<Quantity>& GetQuantities() const { return quantities_; }
    bool MixesWeightsAndValues() const;
    /// Takes one cell from the front of the line and puts a number for each quantity into `values`. Of a quantity that
    /// is named twice, the second counts.
    bool ReadCell(std::string_view& line, std::span<double> values) const;

private:
    bool AddItem(std::string_view keyword);
    bool AddItems(std::string_view list);

    // 0 where the format has none
    char open_ = 0;
    char separator_ = 0;
    char close_ = 0;
    std::vector<Quantity> quantities_;
    std::vector<std::size_t> items_;  ///< for each number of a cell, its place in quantities_
};
