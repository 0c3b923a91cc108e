#include "wx/tdtw/peaktrack/peaktracker.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "common/commands/ktcommand.h"
#include "common/errors/kterror.h"
#include "common/files/replacefile.h"
#include "ktnr/fitting/peaks.h"
#include "ui/charts/windows/chartfiles.h"

namespace {

constexpr char kNoData[] = "No data available to perform scan";
constexpr int kLeastWindow = 3;
/// Beyond the lines to keep, so that a rising mode is followed before it takes over.
constexpr int kSparePeaks = 2;

struct Peak {
    float position;
    float height;
};

/// The highest peaks of a spectrum, in rising order of position.
std::vector<Peak> FindPeaks(const Array1d<float>& y, const Array1d<float>& spectrum, int most, int window) {
    std::vector<float> positions(most), heights(most);
    float *positionSlots = positions.data(), *heightSlots = heights.data();
    const int found =
        getLargestPeaks(y.begin(), spectrum.begin(), y.get_dim(), positionSlots, heightSlots, most, window, false);
    std::vector<Peak> peaks;
    for (int slot = most - std::clamp(found, 0, most); slot < most; ++slot)
        peaks.push_back({positions[slot], heights[slot]});
    return peaks;
}

/// Each peak goes to the nearest line, and each line takes the nearest that came. Removes the peaks taken, and returns
/// the lines that go on.
std::vector<PeakData*> ExtendLines(const std::vector<PeakData*>& lines, std::vector<Peak>& peaks) {
    if (lines.empty()) return {};
    const auto distance = [](const PeakData* line, const Peak& peak) {
        return std::abs(line->GetPosition(line->GetLast()) - peak.position);
    };
    std::map<const PeakData*, const Peak*> chosen;
    for (const Peak& peak : peaks) {
        const PeakData* line = std::ranges::min(lines, {}, [&](const PeakData* each) { return distance(each, peak); });
        const Peak*& best = chosen[line];
        if (!best || distance(line, peak) <= distance(line, *best)) best = &peak;
    }

    std::vector<PeakData*> continued;
    std::vector<bool> taken(peaks.size());
    for (PeakData* line : lines) {
        const Peak* peak = chosen[line];
        if (!peak) continue;
        line->AddPoint(peak->position, peak->height);
        taken[peak - peaks.data()] = true;
        continued.push_back(line);
    }
    std::vector<Peak> left;
    for (std::size_t i = 0; i < peaks.size(); ++i) {
        if (!taken[i]) left.push_back(peaks[i]);
    }
    peaks = std::move(left);
    return continued;
}

/// The positions in `lines` of those that cover the index, the best first: by running average, but one that was kept
/// before gives way only to one that is two ranks ahead.
std::vector<int> RankLines(const List<PeakData>& lines, int index, const std::vector<int>& keptBefore) {
    std::vector<int> ranked;
    for (int line = lines.size(); line >= 1; --line) {
        if (lines[line].Covers(index)) ranked.push_back(line);
    }
    std::ranges::stable_sort(ranked, std::greater(), [&](int line) { return lines[line].GetAverage(index); });

    std::map<int, int> adjustedRank;
    for (int rank = 0; int line : ranked) adjustedRank[line] = ++rank + (std::ranges::count(keptBefore, line) ? -1 : 1);
    std::ranges::stable_sort(ranked, {}, [&](int line) { return adjustedRank[line]; });
    return ranked;
}

/// Where a line was not among the strongest, first and last.
struct TruncLineData {
    int start;
    int end;
};

}  // namespace

// PeakData

void PeakData::AddPoint(float position, float height) {
    positions_.push_back(position);
    heights_.push_back(height);
}

void PeakData::RunningAverage(float share) {
    averages_.clear();
    float average = 0;
    for (float height : heights_) averages_.push_back(average = share * height + (1 - share) * average);
}

void PeakData::TruncateAt(int last) {
    if (!Covers(last)) return;
    const std::size_t count = last - first_ + 1;
    positions_.resize(count);
    heights_.resize(count);
    averages_.resize(std::min(count, averages_.size()));
}

PeakData PeakData::TailFrom(int index) const {
    PeakData tail(*x_, std::max(index, first_));
    for (int i = tail.first_; i <= GetLast(); ++i) tail.AddPoint(GetPosition(i), GetHeight(i));
    return tail;
}

void PeakData::OnPublish() {
    KTObject::OnPublish();
    PublishObj("xdata", PublishContainerArray1d(*x_), "Array of x-values for this peak line");
    PublishObj("peaky", PublishContainerSequence(positions_, first_), "Array of y-values for this peak line");
    PublishObj("peakd", PublishContainerSequence(heights_, first_), "Array of data-values for this peak line");
    PublishObj("runavs", PublishContainerSequence(averages_, first_),
               "Array of running power averages for this peak line");
}

// ktPeakTracker

void ktPeakTracker::SetData(Array1d<float>& x, const Array1d<float>& y, const Array2d<float>& data) {
    const bool fits = data.rowLo() == x.get_lbd() && data.rows() == x.get_dim() && data.cols() == y.get_dim();
    if (!x.alloced() || !y.alloced() || !fits) return error.set(kNoData);
    ForgetData();
    x_ = &x;
    y_ = &y;
    data_ = &data;
}

void ktPeakTracker::ForgetData() {
    x_ = nullptr;
    y_ = nullptr;
    data_ = nullptr;
    lines_.unalloc();
    smsr_.unalloc();
}

void ktPeakTracker::SetNPeaks(int count) {
    if (error || count < 1 || count == npeaks_) return;
    npeaks_ = count;
    lines_.unalloc();
}

void ktPeakTracker::Scan() {
    if (error) return;
    if (!x_) return error.set(kNoData);
    const std::optional<int> window = FindPeakWindow();
    if (!window) return error.set("y-axis values are not suitable");
    LinkPeaks(*window);

    const float xStep = x_->get_dim() > 1 ? x_->begin()[1] - x_->begin()[0] : 0;
    if (xStep == 0) return;
    if (resptime != 0 && resptime >= xStep) KeepStrongestLines(xStep);
    if (minlength != 0) DropShortLines(xStep);
}

/// In points; none for an axis without extent.
std::optional<int> ktPeakTracker::FindPeakWindow() const {
    if (pwidth == 0) return kLeastWindow;
    const double extent = std::abs(y_->end()[-1] - y_->begin()[0]);
    if (extent == 0) return std::nullopt;
    const double points = y_->get_dim();
    return static_cast<int>(std::max<double>(std::min(pwidth / extent * points, points), kLeastWindow));
}

void ktPeakTracker::LinkPeaks(int window) {
    lines_.unalloc();
    const int most = std::min(npeaks_, y_->get_dim()) + kSparePeaks;
    std::vector<PeakData*> active;
    for (int index = x_->get_lbd(); index <= x_->get_ubd(); ++index) {
        std::vector<Peak> peaks = FindPeaks(*y_, (*data_)[index], most, window);
        if (lines_.empty()) std::ranges::reverse(peaks);
        active = ExtendLines(active, peaks);
        for (const Peak& peak : peaks) {
            lines_.append(PeakData(*x_, index));
            active.push_back(&lines_.last_cpt());
            active.back()->AddPoint(peak.position, peak.height);
        }
    }
}

/// Cuts out of each line the stretch in which it was not among the `npeaks` strongest.
void ktPeakTracker::KeepStrongestLines(float xStep) {
    for (PeakData& line : lines_) line.RunningAverage(std::abs(xStep / resptime));

    std::map<int, TruncLineData> cuts;
    std::vector<int> kept;
    for (int index = x_->get_lbd(); index <= x_->get_ubd(); ++index) {
        const std::vector<int> ranked = RankLines(lines_, index, kept);
        if (std::ssize(ranked) <= npeaks_) continue;
        kept.assign(ranked.begin(), ranked.begin() + npeaks_);
        for (std::size_t rank = npeaks_; rank < ranked.size(); ++rank)
            cuts.try_emplace(ranked[rank], TruncLineData{index, index}).first->second.end = index;
    }
    for (const auto& [line, cut] : cuts) {
        if (cut.start == cut.end) continue;
        lines_.append(lines_[line].TailFrom(cut.end));
        lines_[line].TruncateAt(cut.start);
    }
}

void ktPeakTracker::DropShortLines(float xStep) {
    const double leastPoints = std::trunc(minlength / xStep) + 1;
    for (int line = lines_.size(); line >= 1; --line) {
        if (lines_[line].GetNumPoints() < leastPoints) lines_.erase(line);
    }
}

void ktPeakTracker::CalcSMSR() {
    Scan();
    if (error) return;
    smsr_.alloc(x_->get_lbd(), x_->get_ubd());
    for (int index = x_->get_lbd(); index <= x_->get_ubd(); ++index) {
        float highest = 0, second = 0;
        for (const PeakData& line : lines_) {
            if (!line.Covers(index) || line.GetHeight(index) == highest) continue;
            second = std::max(second, std::min(highest, line.GetHeight(index)));
            highest = std::max(highest, line.GetHeight(index));
        }
        smsr_[index] = second > 0 ? second - highest : 0;
    }
}

void ktPeakTracker::Export(const char* fileName, const char* format) const {
    if (lines_.empty()) return error.set("No data to export");
    if (!vzIsExportFormat(format)) return error.set("The format must convert one real number, as %%-12.7g does.");

    FileReplacement file(fileName);
    if (!file) return error.set("Could not open file for writing");
    const auto cell = [&](double value) { return ktFormat(format, value) + "\t"; };
    const auto row = [&](const Array1d<float>& values) {
        KTString text;
        for (float value : values) text += cell(value);
        return text;
    };
    // One by one, since all lines of a long run would fill the memory.
    const auto writeLines = [&](float (PeakData::*valueAt)(int) const) {
        for (const PeakData& line : lines_) {
            KTString text = KT_Replicate("      -      \t", line.GetFirst() - x_->get_lbd());
            for (int index = line.GetFirst(); index <= line.GetLast(); ++index) text += cell((line.*valueAt)(index));
            file.Write(text + "\n");
        }
    };
    file.Write("XVALS: " + xlabel + "\n" + row(*x_) + "\n");
    file.Write("YVALS: " + ylabel + "\n");
    writeLines(&PeakData::GetPosition);
    file.Write("DATAVALS: " + dlabel + "\n");
    writeLines(&PeakData::GetHeight);
    if (smsr_.alloced()) file.Write("\nSide-mode suppression ratio vs XVALS\n" + row(*x_) + "\n" + row(smsr_));
    file.Commit();
}

void ktPeakTracker::OnPublish() {
    KTObject::OnPublish();
    PublishList("plist", lines_, "List of data about the peaks", kReadOnly);
    PublishObj("smsr", PublishContainerArray1d(smsr_), "side-mode suppression ratio data as a function of x",
               kReadOnly);
    PublishVar("resptime", resptime, "response time used in the running average filter");
    PublishVar("minlength", minlength, "minimum length of resultant lines");
    PublishVar("pwidth", pwidth, "minimum width of peak (in units of the y-values)");
    PublishVar("xlabel", xlabel, "Label to be used for the x-axis (e.g. time)");
    PublishVar("ylabel", ylabel, "Label to be used for the y-axis (e.g. wavelength)");
    PublishVar("dlabel", dlabel, "Label to be used for the data-axis (e.g. power)");
    PublishVar("npeaks", npeaks_, "number of peaks to be found", kReadOnly);
    PublishFunction("scan", &ktPeakTracker::Scan, "Performs a peak-finding scan that updates ypeaks and peaks");
    PublishFunction("calcsmsr", &ktPeakTracker::CalcSMSR, "Calculates side-mode suppression ratio (stored in smsr)");
    PublishFunction("setnpeaks", &ktPeakTracker::SetNPeaks, "(<npeaks>) sets the number of peaks to be found");
    PublishFunction(
        "export",
        [this](const char* fileName, std::optional<const char*> format) {
            format ? Export(fileName, *format) : Export(fileName);
        },
        "(<filename>,[<fmtString>]) Exports the data to filename (optionally) using fmtString");
}
