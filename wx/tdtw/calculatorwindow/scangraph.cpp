#include "wx/tdtw/calculatorwindow/scangraph.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "common/process/ktrun.h"
#include "wx/tdtw/instruments/instrumentkinds.h"
#include "wx/tdtw/resultwindows/resultcharts.h"

namespace {

/// Such as "[mW]"; empty when the name ends in none.
std::string UnitOf(const Instrument& instrument) {
    const std::string name = instrument.getValueName().Str();
    const std::size_t bracket = name.rfind('[');
    return bracket != name.npos && name.ends_with(']') ? name.substr(bracket) : "";
}

bool HaveOneUnit(const Instrument& a, const Instrument& b) {
    if (!UnitOf(a).empty() && !UnitOf(b).empty()) return UnitOf(a) == UnitOf(b);
    // Those of drives, contacts and sources measure one quantity or another.
    return a.IsMainType(b.getClassInfo()) && a.GetKind().home != InstrumentKind::Home::kMember;
}

}  // namespace

void ScanGraph::Extremes::Add(float value) {
    if (value < lowest) {
        lowest = value;
        rising = false;
    } else if (value > highest) {
        highest = value;
        rising = true;
    }
}

void ScanGraph::Range::Hold(double lowest, double highest) {
    if (lower < upper && lowest >= lower && highest <= upper) return;
    lower = lowest - (highest - lowest) / 8;
    upper = highest + (highest - lowest) / 4;
}

ScanGraph::ScanGraph() : vzChartW(0, 2 * kSlots - 1) {}

void ScanGraph::Reset() {
    slots_.clear();
    pointsTaken_ = 0;
    ranges_ = {};
    Unalloc();
    Clear();
    RefreshWidget();
}

void ScanGraph::Update(std::span<const Instrument* const> instruments, double totalTime) {
    if (instruments.empty()) return;
    int points = std::numeric_limits<int>::max();
    for (const Instrument* instrument : instruments) points = std::min<int>(points, instrument->GetValues().size());
    if (points <= pointsTaken_) return;
    for (; pointsTaken_ < points; ++pointsTaken_) AddPoint(instruments, pointsTaken_, totalTime);

    const ErrorSetAside pendingError;
    Unalloc();
    SetCurves(instruments);
    SetAxisLimits(XAxis(1), 0, totalTime);
    SetScales(instruments);
    Redraw();
}

void ScanGraph::AddPoint(std::span<const Instrument* const> instruments, int point, double totalTime) {
    const float time = instruments.front()->GetTimes()[point];
    const int number = static_cast<int>(std::min(time / totalTime * kSlots, kSlots - 1.0));
    const bool isNew = slots_.empty() || number > slots_.back().number;
    Slot& slot = isNew ? slots_.emplace_back(Slot{number, time, time, {}}) : slots_.back();
    slot.end = time;
    for (std::size_t curve = 0; curve < instruments.size(); ++curve) {
        const float value = instruments[curve]->GetValues()[point];
        if (isNew) slot.curves[curve] = {value, value};
        slot.curves[curve].Add(value);
    }
}

/// Two points for each slot; what is no number is not drawn.
void ScanGraph::SetCurves(std::span<const Instrument* const> instruments) {
    std::vector<float> values(2 * kSlots, NAN);
    for (auto value = values.begin(); const Slot& slot : slots_) {
        *value++ = slot.start;
        *value++ = slot.end;
    }
    SetXData(values.data(), "time/ns");

    for (std::size_t curve = 0; curve < instruments.size(); ++curve) {
        for (auto value = values.begin(); const Slot& slot : slots_) {
            const Extremes& extremes = slot.curves[curve];
            *value++ = extremes.rising ? extremes.lowest : extremes.highest;
            *value++ = extremes.rising ? extremes.highest : extremes.lowest;
        }
        SetYData(values.data(), instruments[curve]->getValueName());
        StyleLastCurve(*this, instruments[curve]->getValueName());
    }
}

void ScanGraph::SetScales(std::span<const Instrument* const> instruments) {
    const bool shared = instruments.size() == 2 && HaveOneUnit(*instruments[0], *instruments[1]);
    SetOneYScale(shared);
    if (shared) SetLongLabel(YAxis(1), UnitOf(*instruments[0]).c_str());

    for (int scale = 1; scale <= (shared ? 1 : YSetCount()); ++scale) {
        float lowest = std::numeric_limits<float>::max(), highest = -lowest;
        for (const Slot& slot : slots_) {
            for (const Extremes& extremes : std::span(slot.curves).subspan(scale - 1, shared ? 2 : 1)) {
                lowest = std::min(lowest, extremes.lowest);
                highest = std::max(highest, extremes.highest);
            }
        }
        Range& range = ranges_[scale - 1];
        range.Hold(lowest, highest);
        if (range.lower < range.upper) SetAxisLimits(YAxis(scale), range.lower, range.upper);
    }
}

/// The chart's dialogs hold on to axes that the next Update replaces.
bool ScanGraph::DoCommand(int id) {
    return !running && vzChartW::DoCommand(id);
}
