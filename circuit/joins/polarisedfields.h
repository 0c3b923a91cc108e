#pragma once

/// Fields of record lines: a member of a join's coefficients for TE-like modes, and for TM-like ones.
template <auto member>
inline constexpr auto kOfTE = [](auto& join) -> auto& {
    return join.te.*member;
};
template <auto member>
inline constexpr auto kOfTM = [](auto& join) -> auto& {
    return join.tm.*member;
};
