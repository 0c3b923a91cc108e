#pragma once

#include <memory>
#include <string>
#include <vector>

#include "common/text/ktstring.h"

/// Turns a table of numbers in a text file into a 2D grading profile on the table's own grid. Failures are in `error`.
/// The input file is read once, and again only when it has changed.
class KtProfileFileGeneratorSettings {
public:
    static constexpr int kMaxPrecision = 17;

    struct Table {
        std::size_t rows = 0;
        std::size_t columns = 0;
        std::vector<double> values;  ///< row by row
    };

    /// Sets the start line and the number of rows from the first and the last line that are not blank.
    void DetectRows();
    /// Counts the numbers of the start line.
    void DetectColumns();
    void BuildPreview();
    /// Sets minimum and maximum too. After a failure the output file is as it was.
    void Generate();
    /// Frees the text of the input file.
    void ForgetInput() { input_ = nullptr; }

    void ReadTable(const KTString& path, Table& table);
    static void FindRange(const Table& table, double& lowest, double& highest);
    /// Onto 0 to 1; all to 0 when the bounds are equal.
    static void Normalise(Table& table, double lowest, double highest);
    void WriteProfile(const Table& table) const;

    KTString inputPath = "";
    bool whitespaceSeparator = true;
    KTString separator = "";  ///< follows each number otherwise; white space in it stands for any, or none
    int rows = 0;
    int columns = 0;
    int startLine = 1;
    int startColumn = 1;
    double width = 1;   ///< um, along a row
    double height = 1;  ///< um
    KTString outputPath = "";
    int precision = 7;  ///< decimals
    bool transpose = false;
    bool normalise = true;
    int interpolation = 1;  ///< 0 constant, 1 linear, 2 cubic

    KTString preview = "";  ///< the first lines of the input file, numbered
    double minimum = 0;     ///< of the table that was read last
    double maximum = 0;

private:
    struct Input;

    /// Null after a failure.
    const std::string* GetText(const KTString& path);
    const std::string* GetTextToDetect();
    std::string_view GetSeparator() const { return whitespaceSeparator ? std::string_view() : separator.View(); }
    KTString GetHeader(const Table& table) const;

    std::shared_ptr<const Input> input_;
};
