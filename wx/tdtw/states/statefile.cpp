// The layout of the file is written down once, in the functions Transfer..., which serve the writer and the reader
// alike.

#include "wx/tdtw/states/statefile.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <map>
#include <ranges>
#include <string>

#include "common/errors/kterror.h"
#include "common/files/replacefile.h"
#include "wx/tdtw/device/cldevice.h"

namespace {

using Complex = std::complex<double>;

constexpr std::size_t kTagBytes = 20;
constexpr int kFileHeaderBytes = 56, kSectionHeaderBytes = 52, kSingleModeHeaderBytes = 36, kZCellHeaderBytes = 40;
constexpr int kFilterHeaderBytes = 36, kElectrodeHeaderBytes = 16, kWireHeaderBytes = 24, kCellBytes = 48;
constexpr int kFormatValue = 592;
constexpr int kWaveguideKind = 1, kFilterKind = 2;

constexpr std::string_view kFileTag = "<trelion-DState:2>", kOlderFileTag = "<trelion-DState:1>";
constexpr std::string_view kSectionTag = "<trelion-SState:5>", kSectionTagWithoutFilters = "<trelion-SState:4>";
constexpr std::string_view kZCellTag = "<trelion-ZState:1>", kFilterTag = "<trelion-FState:1>";
constexpr std::string_view kWireTag = "<trelion-WState:1>";
constexpr std::string_view kGainFilterPart = "<trelion-GState:2>", kFeltPowerPart = "<trelion-PState:1>";
constexpr std::string_view kCarriedPart = "<trelion-RState:1>";
// The oldest files know one mode, one arm and no wires.
constexpr std::string_view kSingleModeFileTag = "<plexon-DState:3>", kSingleModeSectionTag = "<plexon-SState:2>";
constexpr std::string_view kSingleModeZCellTag = "<plexon-ZState:2>";

int Count(const auto& container) {
    return static_cast<int>(container.size());
}

// The two directions. Tag and Free put down the given value, and answer with that of the file. Fixed is a number that
// the file must share with the device; Values are the state itself.

class Writer {
public:
    std::string_view Tag(std::string_view tag) {
        bytes.append(tag).append(kTagBytes - tag.size(), '\0');
        return tag;
    }
    template <class T>
    T Free(T value) {
        bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
        return value;
    }
    void Fixed(auto... values) { (Free(values), ...); }
    void Values(const auto&... values) { (Free(values), ...); }
    void Require(bool) {}
    bool IsGood() const { return true; }

    std::string bytes;
};

/// After the first fault it delivers zeros.
class Reader {
public:
    explicit Reader(std::string_view bytes) : rest_(bytes) {}

    std::string_view Take(std::size_t count) {
        Require(count <= rest_.size());
        return good_ ? std::exchange(rest_, rest_.substr(count)).substr(0, count) : std::string_view();
    }
    std::string_view Tag(std::string_view) {
        const std::string_view field = Take(kTagBytes);
        return field.substr(0, field.find('\0'));
    }
    template <class T>
    T Free(T) {
        T value{};
        Take(sizeof value).copy(reinterpret_cast<char*>(&value), sizeof value);
        return value;
    }
    void Fixed(auto... values) { (Require(Free(values) == values), ...); }
    void Values(auto&... values) { (Require(std::isfinite(std::abs(values = Free(values)))), ...); }
    void Require(bool holds) { good_ = good_ && holds; }
    bool IsGood() const { return good_; }
    bool HasTag() const { return rest_.starts_with('<'); }

private:
    std::string_view rest_;
    bool good_ = true;
};

/// One byte, and three that mean nothing.
void TransferFlag(auto& file, bool flag) {
    file.Fixed(static_cast<std::uint8_t>(flag));
    file.Free(std::array<char, 3>{});
}

void TransferZCells(auto& file, const SectionStateDscr& dscr, WGSectionState& state, std::string_view tag) {
    CoreCellData& cells = state.cells;
    for (int z = 0; z < Count(dscr.activeSteps); ++z) {
        const int first = dscr.activeSteps[z].firstCell;
        const int end = z + 1 < Count(dscr.activeSteps) ? dscr.activeSteps[z + 1].firstCell : dscr.numCoreCells;
        file.Require(file.Tag(tag) == tag);
        file.Free(kZCellHeaderBytes);
        file.Fixed(Count(dscr.activeSteps[z].group->layers), end - first);
        file.Values(state.temperature[z]);
        for (int cell = first; cell < end; ++cell) {
            file.Values(cells.density[cell], cells.current[cell]);
            file.Free(state.temperature[z]);
            file.Values(cells.voltage[cell], cells.spontaneous[cell], cells.gain[cell]);
        }
    }
}

void TransferPairs(auto& file, std::vector<Complex>& first, std::vector<Complex>& second, int stride = 1) {
    for (std::size_t i = 0; i < first.size(); i += stride) file.Values(first[i], second[i]);
}

bool HasParabolicGain(const SectionStateDscr& dscr) {
    return dscr.IsActive() && dscr.zEltDscrs.front().numLorentzians == 0;
}

/// Earlier programs keep the outputs of Lorentzian gain filters here, a set for each core cell. Each of them gives
/// nearly all the light that leaves its z-cell.
void TransferFilterOutputs(auto& file, const SectionStateDscr& dscr, WGSectionState& state) {
    if (HasParabolicGain(dscr)) return;
    Waves& light = state.arms.front();
    for (int z = 0; z < Count(dscr.activeSteps); ++z) {
        const ZEltDscr& group = *dscr.activeSteps[z].group;
        for (int mode = 0; mode < state.nModes; ++mode) {
            for (std::size_t i = 0; i < group.cells.size() * group.numLorentzians; ++i) {
                Complex forward = light.forward[z + 1][mode], backward = light.backward[z][mode];
                file.Values(forward, backward);
            }
        }
    }
}

void TransferSingleModeSection(auto& file, const SectionStateDscr& dscr, WGSectionState& state, PortFields& ports) {
    Waves& waves = state.arms.front();
    file.Require(state.nModes == 1 && state.arms.size() == 1 && ports.GetNumPorts() == 2);
    file.Fixed(kSingleModeHeaderBytes, Count(dscr.activeSteps), waves.numSteps);
    TransferFlag(file, state.active);
    if (!file.IsGood()) return;
    for (Wave* wave : {&waves.forward, &waves.backward}) {
        for (int z = 0; z <= waves.numSteps; ++z) file.Values(*(*wave)[z]);
    }
    file.Values(ports.leaving[0], ports.leaving[1], ports.entering[0], ports.entering[1]);
    TransferZCells(file, dscr, state, kSingleModeZCellTag);
}

void TransferWaveguide(auto& file, const SectionStateDscr& dscr, WGSectionState& state, PortFields& ports) {
    const std::string_view tag = file.Tag(kSectionTag);
    if (tag == kSingleModeSectionTag) return TransferSingleModeSection(file, dscr, state, ports);
    file.Require(tag == kSectionTag || tag == kSectionTagWithoutFilters);
    file.Fixed(kSectionHeaderBytes, state.nModes, Count(state.arms), Count(dscr.activeSteps), dscr.GetNumSteps(),
               ports.GetNumLHSPorts(), ports.GetNumPorts() - ports.GetNumLHSPorts());
    TransferFlag(file, state.active);

    for (Waves& arm : state.arms) {
        for (int z = 0; z <= arm.numSteps; ++z) {
            for (int mode = 0; mode < state.nModes; ++mode) file.Values(arm.forward[z][mode], arm.backward[z][mode]);
        }
    }
    TransferPairs(file, ports.leaving, ports.entering);
    TransferZCells(file, dscr, state, kZCellTag);
    if (tag == kSectionTagWithoutFilters) return;
    TransferFilterOutputs(file, dscr, state);
    TransferPairs(file, state.noiseFwd, state.noiseBwd, state.nModes);  // the first mode's; the others begin anew
}

void TransferFilter(auto& file, FirSectionState& state, PortFields& ports) {
    file.Tag(kFilterTag);
    file.Free(kFilterHeaderBytes);
    file.Fixed(ports.GetNumLHSPorts(), ports.GetNumPorts() - ports.GetNumLHSPorts(), state.GetNumTaps());
    for (int port = 1, channel = 0; port <= ports.GetNumPorts(); ++port) {
        file.Fixed(ports.GetNumModes(port));
        for (int mode = 0; mode < ports.GetNumModes(port); ++mode, ++channel) {
            file.Values(ports.leaving[channel], ports.entering[channel]);
            std::vector<Complex> history(state.GetHistory(channel).begin(), state.GetHistory(channel).end());
            for (Complex& sample : history) file.Values(sample);
            state.SetHistory(channel, history);
        }
    }
}

void TransferElectrode(auto& file, TWElectrodeState& state) {
    file.Free(kElectrodeHeaderBytes);
    file.Fixed(Count(state.junctionVoltage));
    const bool countsWires = file.Free(2) > 1;  // the version
    file.Require((countsWires ? file.Free(Count(state.wireCurrent)) : 0) == Count(state.wireCurrent));
    for (auto* values : {&state.junctionVoltage, &state.shuntCurrent, &state.nodeVoltage, &state.branchCurrent}) {
        for (double& value : *values) file.Values(value);
    }
}

void TransferWire(auto& file, WireState& state) {
    file.Tag(kWireTag);
    file.Free(kWireHeaderBytes);
    file.Values(state.values[0], state.values[1]);
}

/// One time level. Gives the name of the section or contact that the file does not fit, if there is one.
KTString TransferState(auto& file, const CLDevice& device, DeviceState& state, bool singleMode = false) {
    for (std::size_t i = 0; i < state.sections.size() && file.IsGood(); ++i) {
        SectionState& section = state.sections[i];
        if (!singleMode) file.Fixed(section.GetWG() ? kWaveguideKind : kFilterKind);
        if (WGSectionState* waveguide = section.GetWG())
            TransferWaveguide(file, device.stateDscrs[i], *waveguide, section.ports);
        else
            TransferFilter(file, std::get<FirSectionState>(section.inside), section.ports);
        if (!file.IsGood()) return device.sections[i]->name;
    }
    for (std::size_t i = 0; i < state.electrodes.size() && file.IsGood(); ++i) {
        TransferElectrode(file, state.electrodes[i]);
        if (!file.IsGood()) return device.contacts[i].name;
    }
    for (WireState& wire : state.wires) {
        if (!singleMode) TransferWire(file, wire);
    }
    return "";
}

/// What follows the tag and the length of the file's header.
void TransferCounts(auto& file, const DeviceState& state) {
    file.Free(kCellBytes);
    file.Free(kFormatValue);
    file.Fixed(Count(state.sections), Count(state.electrodes));
    file.Free(state.lambda0);
    file.Fixed(Count(state.wires));
    file.Free(0);
}

/// Gives the tag. What an older header lacks counts as 0.
std::string_view ReadFileHeader(Reader& file, const DeviceState& state) {
    constexpr int kBeforeCounts = kTagBytes + sizeof(int);
    const std::string_view tag = file.Tag(kFileTag);
    const int length = file.Free(kFileHeaderBytes);
    file.Require((tag == kFileTag || tag == kOlderFileTag || tag == kSingleModeFileTag) && length >= kBeforeCounts);
    std::string counts(file.Take(file.IsGood() ? length - kBeforeCounts : 0));
    counts.resize(kFileHeaderBytes - kBeforeCounts);
    Reader header(counts);
    TransferCounts(header, state);
    file.Require(header.IsGood());
    return tag;
}

// Behind the two time levels stand parts that older files lack, and older programs do not look for.

void AddPart(Writer& file, std::string_view tag, std::string_view bytes) {
    if (bytes.empty()) return;
    file.Tag(tag);
    file.Free(static_cast<std::uint64_t>(bytes.size()));
    file.bytes += bytes;
}

/// By their tags. Whatever else follows the time levels in an old file is passed over.
std::map<std::string_view, std::string_view> ReadParts(Reader& file) {
    std::map<std::string_view, std::string_view> parts;
    while (file.IsGood() && file.HasTag()) {
        const std::string_view tag = file.Tag({});
        parts[tag] = file.Take(file.Free(std::uint64_t()));
    }
    return parts;
}

void TransferGainFilters(auto& file, DeviceState& state) {
    for (SectionState& section : state.sections)
        if (WGSectionState* waveguide = section.GetWG())
            TransferPairs(file, waveguide->gainFilterFwd, waveguide->gainFilterBwd);
}

void TransferFeltPower(auto& file, DeviceState& state) {
    for (SectionState& section : state.sections)
        if (WGSectionState* waveguide = section.GetWG())
            for (double& power : waveguide->feltPower) file.Values(power);
}

/// False if the file lacks the part, or has that of other materials.
bool ReadPart(Reader& file, std::string_view part, DeviceState& state, auto transfer) {
    Writer expected;
    transfer(expected, state);
    if (part.size() != expected.bytes.size()) return false;
    Reader values(part);
    transfer(values, state);
    file.Require(values.IsGood());
    return true;
}

/// As if the light had long been as it is.
void FeelPresentLight(WGSectionState& state) {
    const Waves& light = state.arms.front();
    const std::size_t numMaterials = state.feltPower.size() / (static_cast<std::size_t>(light.numSteps) * state.nModes);
    for (auto felt = state.feltPower.begin(); int z : std::views::iota(0, light.numSteps))
        for (int mode = 0; mode < state.nModes; ++mode)
            felt = std::fill_n(felt, numMaterials,
                               std::norm(light.forward[z][mode]) + std::norm(light.backward[z + 1][mode]));
}

void ReadGainMemory(Reader& file, std::string_view filters, std::string_view feltPower, DeviceState& state) {
    const bool hasFilters = ReadPart(file, filters, state, [](auto& in, auto& to) { TransferGainFilters(in, to); });
    const bool hasPower = ReadPart(file, feltPower, state, [](auto& in, auto& to) { TransferFeltPower(in, to); });
    for (SectionState& section : state.sections) {
        WGSectionState* waveguide = section.GetWG();
        if (!waveguide || !waveguide->active) continue;
        waveguide->lacksGainFilters = !hasFilters;
        if (!hasPower) FeelPresentLight(*waveguide);
    }
}

// Only active sections look back by a step, and only at their light and their carriers.

DeviceState PreviousLevelOf(DeviceState state) {
    for (SectionState& section : state.sections) {
        WGSectionState* waveguide = section.GetWG();
        if (!waveguide || !waveguide->active) continue;
        waveguide->arms.front() = waveguide->before;
        waveguide->cells.density = waveguide->cells.previousDensity;
    }
    return state;
}

void TakePreviousLevel(DeviceState& state, const DeviceState& previous) {
    for (std::size_t i = 0; i < state.sections.size(); ++i) {
        WGSectionState* waveguide = state.sections[i].GetWG();
        if (!waveguide || !waveguide->active) continue;
        waveguide->before = previous.sections[i].GetWG()->arms.front();
        waveguide->cells.previousDensity = previous.sections[i].GetWG()->cells.density;
    }
}

std::string FileOf(const char* name) {
    constexpr std::string_view kSuffix = ".sta";
    std::string file = name;
    return file.ends_with(kSuffix) ? file : file.append(kSuffix);
}

}  // namespace

bool SaveDeviceStateFile(const char* name, const CLDevice& device) {
    if (error) return false;
    if (!device.curState.valid) {
        error.set("Device State not valid/computed");
        return false;
    }
    Writer file;
    file.Tag(kFileTag);
    file.Free(kFileHeaderBytes);
    TransferCounts(file, device.curState);
    DeviceState current = device.curState, previous = PreviousLevelOf(current);
    TransferState(file, device, current);
    TransferState(file, device, previous);
    Writer filters, feltPower;
    TransferGainFilters(filters, current);
    TransferFeltPower(feltPower, current);
    AddPart(file, kGainFilterPart, filters.bytes);
    AddPart(file, kFeltPowerPart, feltPower.bytes);
    AddPart(file, kCarriedPart, current.carried.View());
    return ReplaceFile(FileOf(name).c_str(), file.bytes);
}

bool LoadDeviceStateFile(const char* name, CLDevice& device) {
    if (error) return false;
    const std::optional<std::string> bytes = ReadBinaryFile(FileOf(name).c_str());
    if (!bytes) {
        error.reset();
        error.set("failed to open IniStateFile(.sta) named\n  \"%s\"\n", name);
        return false;
    }
    Reader file(*bytes);
    const bool singleMode = ReadFileHeader(file, device.curState) == kSingleModeFileTag;
    DeviceState current = device.curState, previous = device.curState;
    KTString misfit = TransferState(file, device, current, singleMode);
    misfit += TransferState(file, device, previous, singleMode);
    auto parts = ReadParts(file);
    ReadGainMemory(file, parts[kGainFilterPart], parts[kFeltPowerPart], current);
    if (!file.IsGood()) {
        error.set("DeviceState \"%s\" invalid or corrupt", name);
        if (!misfit.Empty()) error.set(": it does not fit \"%s\"", misfit.Chars());
        return false;
    }
    TakePreviousLevel(current, previous);
    current.carried = parts[kCarriedPart];
    device.curState = current;
    return true;
}
