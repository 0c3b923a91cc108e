#pragma once

#include <string_view>
#include <vector>

class VqSection;

/// The published names of the numbers that describe a polarisation in which the section has no modes.
std::vector<std::string_view> GetNumbersOfAbsentModes(const VqSection& section);

/// Those of which a blank, as earlier versions could save it, means none.
inline constexpr std::string_view kNoneWhenBlank[] = {"efflosste", "efflosstm", "nummodestm", "gratphaseshift"};
