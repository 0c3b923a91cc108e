#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class vzChartW;

/// The scale and style of one data set of a line chart. The numbers are stored in files, so a field may hold any.
struct vzChartAxis {
    enum Position : int { kNowhere, kLeft, kRight, kBottom = kLeft, kTop = kRight };
    enum TickStyle : int { kTicks, kGrid, kTicksAndGrid, kNoTicks };
    enum LineStyle : int { kSolid, kDashed, kDotted, kDashDot };
    enum PlotStyle : int { kLine = 1, kMarkers = 2, kBand = 4, kLimits = 8 };
    enum State : int { kDefault = 1, kFromFile = 2 };

    static constexpr int kNameSize = 35;
    static constexpr int kLimitSize = 18;

    vzChartAxis() = default;
    explicit vzChartAxis(int n) { Init(n); }

    /// The defaults of data set n.
    void Init(int n);
    void SetName(std::string_view text);
    void SetLabel(std::string_view text);
    /// An empty text makes that end automatic.
    void SetLimits(std::string_view minimumText, std::string_view maximumText);

    char name[kNameSize] = {};
    char label[kNameSize] = {};
    char minText[kLimitSize] = {};
    char maxText[kLimitSize] = {};
    int position = kLeft;
    int logarithmic = 0;
    int tickStyle = kTicks;
    int annotations = 6;  ///< The number of intervals wanted.
    int lineStyle = kSolid;
    int colour = 1;  ///< Of the palette.
    int marker = 0;  ///< Octagon, square, diamond, triangle, cross, x-cross.
    int plotStyle = kLine;
    int included = 1;
    int matchScale = 0;  ///< The y data set against whose scale this one is drawn.
    int registered = 0;
    int state = kDefault;

    // As of the last Plot.
    int first = 0, last = 0;
    double min = 0, max = 0;

    /// In the order in which files hold them.
    static constexpr std::array kStyleFields{
        &vzChartAxis::position,  &vzChartAxis::logarithmic, &vzChartAxis::tickStyle, &vzChartAxis::annotations,
        &vzChartAxis::lineStyle, &vzChartAxis::colour,      &vzChartAxis::marker,    &vzChartAxis::plotStyle,
        &vzChartAxis::included,  &vzChartAxis::matchScale};
};

/// The value of a limit text; nothing for one that is empty or no number.
std::optional<double> vzLimitValue(std::string_view text);

/// The name of a palette colour; empty outside 0 to 25.
const char* vzGetColourString(int i);

/// Axis records that last from one session to the next, in a file in the chart library's folder.
class vzChartApp {
public:
    vzChartApp() = default;
    vzChartApp(const vzChartApp&) = delete;
    vzChartApp& operator=(const vzChartApp&) = delete;
    /// Writes the file.
    ~vzChartApp();

    /// Reads the file; records that it lacks are defaults. Ends the program when the library has no folder.
    void Initialise(const char* fileName, int count);
    /// Data sets with a registered number from 1 to count - 1 then use these records, which must outlive the chart.
    void Register(vzChartW* chart);

    const std::vector<vzChartAxis>& Records() const { return records_; }

private:
    std::string path_;
    std::vector<vzChartAxis> records_;
};
