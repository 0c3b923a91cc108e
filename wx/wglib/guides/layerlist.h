#pragma once

// What slabs and fibres do alike with their layers.

#include <algorithm>
#include <cmath>

#include "common/commands/ktcommand.h"
#include "wx/wglib/guides/wgrecord.h"
#include "wx/wglib/guides/wgregion.h"

namespace wgLayers {

inline bool IsSize(double size) {
    return size >= 0 && std::isfinite(size);
}

inline bool HaveValidSizes(const List<wgLayer>& layers) {
    return std::ranges::all_of(layers, [](const wgLayer& layer) { return IsSize(layer.size); });
}

inline double TotalSize(const List<wgLayer>& layers) {
    double total = 0;
    for (const wgLayer& layer : layers) total += layer.size.GetValue();
    return total;
}

inline void Copy(List<wgLayer>& to, const List<wgLayer>& from, ktNameSpace* ns) {
    while (to.size() > from.size()) to.erase(to.size());
    while (to.size() < from.size()) to.append(wgLayer());
    for (int i = 1; i <= to.size(); ++i) to[i].CopyFrom(ns, from[i]);
}

inline bool CheckFormulas(const List<wgLayer>& layers, TextView owner) {
    return std::ranges::all_of(layers, [&](const wgLayer& layer) { return layer.CheckFormulas(owner); });
}

inline void Write(TextBlock& block, const List<wgLayer>& layers) {
    for (const wgLayer& layer : layers) block.WriteLine(layer.GetItems());
}

/// One for each line up to the end of the block.
inline void Read(TextBlock& block, List<wgLayer>& layers, ktNameSpace* ns) {
    layers.unalloc();
    while (wgRecord::HasOwnLine(block)) {
        layers.append(wgLayer());
        wgRecord::ReadPart(block, layers.last_cpt(), ns);
    }
    wgRecord::SkipBlocks(block);
}

}  // namespace wgLayers
