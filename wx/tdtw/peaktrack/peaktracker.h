#pragma once

#include <optional>
#include <vector>

#include "common/containers/arrays.h"
#include "common/containers/list.h"
#include "common/objects/ktobject.h"
#include "common/text/ktstring.h"

/// One peak, followed through consecutive spectra. Indices are those of the tracker's x array.
class PeakData : public KTObject {
public:
    PeakData(Array1d<float>& x, int first) : x_(&x), first_(first) {}

    int GetFirst() const { return first_; }
    int GetLast() const { return first_ + GetNumPoints() - 1; }
    int GetNumPoints() const { return static_cast<int>(positions_.size()); }
    bool Covers(int index) const { return index >= first_ && index <= GetLast(); }
    float GetPosition(int index) const { return positions_[index - first_]; }
    float GetHeight(int index) const { return heights_[index - first_]; }
    float GetAverage(int index) const { return averages_[index - first_]; }

    void AddPoint(float position, float height);
    /// Averages the heights from 0 on, each new one counting by `share`.
    void RunningAverage(float share);
    /// Keeps the points up to `last`.
    void TruncateAt(int last);
    PeakData TailFrom(int index) const;

protected:
    void OnPublish() override;

private:
    Array1d<float>* x_;
    int first_;
    std::vector<float> positions_;
    std::vector<float> heights_;
    std::vector<float> averages_;
};

/// Links the highest peaks of a series of spectra into lines: for a laser, one line for each longitudinal mode.
class ktPeakTracker : public KTObject {
public:
    /// `data` holds a spectrum over `y` for each index of `x`. All three must outlive their use.
    void SetData(Array1d<float>& x, const Array1d<float>& y, const Array2d<float>& data);
    /// Drops the lines as well.
    void ForgetData();
    /// Another number deletes the lines.
    void SetNPeaks(int count);
    int GetNPeaks() const { return npeaks_; }

    /// Failures of these three are in `error`.
    void Scan();
    /// Scans, then takes for each x the second highest peak less the highest.
    void CalcSMSR();
    /// `format` is the printf format of one number.
    void Export(const char* fileName, const char* format = "%-12.7g") const;

    /// Only with data.
    const Array1d<float>& GetX() const { return *x_; }
    const List<PeakData>& GetLines() const { return lines_; }
    const Array1d<float>& GetSMSR() const { return smsr_; }

    float resptime = 0;   ///< in units of x: how long a line keeps its place against stronger ones; 0 keeps all lines
    float minlength = 0;  ///< in units of x: shorter lines are dropped
    float pwidth = 0;     ///< in units of y: nearer peaks count as one
    KTString xlabel, ylabel, dlabel;

protected:
    void OnPublish() override;

private:
    std::optional<int> FindPeakWindow() const;
    void LinkPeaks(int window);
    void KeepStrongestLines(float xStep);
    void DropShortLines(float xStep);

    Array1d<float>* x_ = nullptr;
    const Array1d<float>* y_ = nullptr;
    const Array2d<float>* data_ = nullptr;
    int npeaks_ = 1;
    List<PeakData> lines_;
    Array1d<float> smsr_;
};
