#pragma once

// The lines that several records of waveguide sections have. For the sources of this folder.

#include "circuit/sections/vqwgsection.h"
#include "common/records/recordline.h"

namespace section_lines {

using S = VqWGSection;

inline constexpr ktRecordLine kLength("length Tsub", &S::length, &S::tsub);
inline constexpr ktRecordLine kModeCounts("numTEModes numTMModes", &S::nummodeste, &S::nummodestm);
inline constexpr ktRecordLine kCrossSection(
    "wgDef modepol numTEModes numTMModes effIndexTE effGroupIndexTE effLossTE[1/cm] effIndexTM effGroupIndexTM "
    "effLossTM[1/cm]",
    &S::wgdef, &S::modepol, &S::nummodeste, &S::nummodestm, &S::effindexte, &S::effgroupindexte, &S::efflosste,
    &S::effindextm, &S::effgroupindextm, &S::efflosstm);
inline constexpr ktRecordLine kPath("wgnodepath", &S::wgnodepath);
inline constexpr ktRecordLine kPhaseShift("gratPhaseShift", &S::gratphaseshift);

// What RefuseLastLine calls them
inline constexpr const char* kPhysical = "physical parameters";
inline constexpr const char* kWaveguide = "waveguide parameters";

inline bool ReadPath(TextBlock& in, KTString& path) {
    return ktReadQuotedLine(in, path, "section", kPath.Comment());
}

}  // namespace section_lines
