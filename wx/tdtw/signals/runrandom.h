#pragma once

#include <cstdint>

/// The random numbers of one run, or of one bit pattern: the same seed gives the same sequence on every machine.
/// The method is SplitMix64, which costs a nanosecond a draw; the noise of a laser takes millions.
class RunRandom {
public:
    explicit RunRandom(std::uint64_t seed = 1) : state_(Mix(seed)) {}

    /// 64 random bits.
    std::uint64_t Next() { return Mix(state_ += 0x9e3779b97f4a7c15); }
    bool Bit() { return Next() >> 63; }

private:
    static std::uint64_t Mix(std::uint64_t bits) {
        bits = (bits ^ (bits >> 30)) * 0xbf58476d1ce4e5b9;
        bits = (bits ^ (bits >> 27)) * 0x94d049bb133111eb;
        return bits ^ (bits >> 31);
    }

    std::uint64_t state_;
};
