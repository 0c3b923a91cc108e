/*
 * Stores modes as binary records, a fixed head and then the nodal values, in the machine's own
 * byte order and type sizes. The row functions chain such records and stop at the first failure.
 */
#include "wx/wglib/slab/wgevswg.h"

#include <algorithm>
#include <cstdint>

namespace {

constexpr int kMostNodalValues = 1'000'000;

struct RecordHead {
    std::complex<double> betaSquared;
    std::complex<double> mixing;
    std::int32_t firstLayer;
    std::int32_t lastLayer;
    std::int32_t count;
};
// With 8-byte doubles this is 32 + 12 = 44 bytes, while sizeof would usually give 48.
constexpr std::size_t kHeadBytes = 4 * sizeof(double) + 3 * sizeof(std::int32_t);  // without the padding at its end

}  // namespace

bool wgWriteEvswg(const wgEvswg& mode, FILE* file) {
    const std::size_t count = mode.nodalValues.size();
    const RecordHead head{mode.betaSquared, mode.mixing, mode.firstLayer, mode.lastLayer, static_cast<int>(count)};
    return std::fwrite(&head, kHeadBytes, 1, file) == 1 &&
           (count == 0 || std::fwrite(mode.nodalValues.data(), sizeof mode.nodalValues[0], count, file) == count);
}

bool wgReadEvswg(wgEvswg& mode, FILE* file) {
    RecordHead head{};
    // The count is checked before it sizes the vector, so a failure here leaves the mode
    // untouched; one in the values below does not.
    if (std::fread(&head, kHeadBytes, 1, file) != 1 || head.count < 0 || head.count > kMostNodalValues) return false;

    const std::size_t count = head.count;
    mode = {head.betaSquared, head.mixing, head.firstLayer, head.lastLayer, std::vector<std::complex<double>>(count)};
    return count == 0 || std::fread(mode.nodalValues.data(), sizeof mode.nodalValues[0], count, file) == count;
}

bool effIdxWriteTableRow(std::span<const wgEvswg> row, FILE* file) {
    return std::ranges::all_of(row, [&](const wgEvswg& mode) { return wgWriteEvswg(mode, file); });
}

// The caller must size the row beforehand, since the records carry no count of modes.
bool effIdxReadTableRow(std::span<wgEvswg> row, FILE* file) {
    return std::ranges::all_of(row, [&](wgEvswg& mode) { return wgReadEvswg(mode, file); });
}
