#pragma once

#include <array>
#include <span>
#include <vector>

#include "ui/charts/lines/vzchartw.h"

class Instrument;

/// The curves that grow while a run goes. It keeps the extremes of a fixed number of time slots, so that drawing costs
/// the same however many readings there are.
class ScanGraph : public vzChartW {
public:
    static constexpr std::size_t kMaxCurves = 2;

    ScanGraph();

    /// For a new run.
    void Reset();
    /// Takes in the readings that are new, and draws them on an axis from 0 to `totalTime`, ns.
    void Update(std::span<const Instrument* const> instruments, double totalTime);

    bool DoCommand(int id) override;

private:
    static constexpr int kSlots = 1000;

    struct Extremes {
        void Add(float value);

        float lowest = 0, highest = 0;
        bool rising = true;  ///< the lowest came first
    };
    struct Slot {
        int number;
        float start, end;  ///< the times of its first and last reading
        std::array<Extremes, kMaxCurves> curves;
    };
    /// Of an axis. It has room to spare, so that it does not change with every reading.
    struct Range {
        void Hold(double lowest, double highest);

        double lower = 0, upper = 0;
    };

    void AddPoint(std::span<const Instrument* const> instruments, int point, double totalTime);
    void SetCurves(std::span<const Instrument* const> instruments);
    void SetScales(std::span<const Instrument* const> instruments);

    std::vector<Slot> slots_;
    int pointsTaken_ = 0;
    std::array<Range, kMaxCurves> ranges_;
};
