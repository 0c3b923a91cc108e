#pragma once

/// A solver id is the sum of an engine family, the complex bit and a polarisation variant.
namespace solverid {

inline constexpr int kNull = 0;
inline constexpr int kFibre = 2;
inline constexpr int kEffectiveIndex = 6;
inline constexpr int kFiniteDifference = 7;

inline constexpr int kComplex = 8;

inline constexpr int kTE = 16;
inline constexpr int kTM = 32;
inline constexpr int kTEM = kTE | kTM;
inline constexpr int kVectorial = 64;

constexpr int Family(int id) {
    return id & 0x387;
}
constexpr bool IsComplex(int id) {
    return (id & kComplex) != 0;
}
constexpr int Variant(int id) {
    return id & 0x70;
}
/// What selects the engine: the id without its polarisation variant.
constexpr int EngineKey(int id) {
    return id & 0x38f;
}

}  // namespace solverid
