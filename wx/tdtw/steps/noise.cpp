#include "wx/tdtw/steps/noise.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstdint>

#include "common/numbers/constants.h"
#include "ktnr/special/widemath.h"
#include "wx/tdtw/signals/runrandom.h"

namespace {

/// Points of the plane with two independent standard normal coordinates, by the method of Box and Muller.
struct NormalPoints {
    static constexpr int kCount = 16;

    std::array<float, kCount> x, y;
};

/// As WideLog, to 1e-7.
inline float ShortLog(float x) {
    constexpr std::int32_t kRootOfHalf = 0x3f3504f3, kFractionBits = 0x7fffff;
    const std::int32_t bits = std::bit_cast<std::int32_t>(x) - kRootOfHalf;
    const auto exponent = static_cast<float>(bits >> 23);
    const float fraction = std::bit_cast<float>((bits & kFractionBits) + kRootOfHalf);
    const float s = (fraction - 1) / (fraction + 1), q = s * s;
    return exponent * 0.69314718f + 2 * s * (1 + q * (1 / 3.f + q * (1 / 5.f + q * (1 / 7.f + q / 9.f))));
}

inline float ShortSine(float x) {
    const float q = -x * x;
    return x * (1 + q * (1 / 6.f + q * (1 / 120.f + q * (1 / 5040.f + q * (1 / 362880.f + q / 39916800.f)))));
}

inline float ShortCosine(float x) {
    const float q = -x * x;
    return 1 +
           q * (1 / 2.f + q * (1 / 24.f + q * (1 / 720.f + q * (1 / 40320.f + q * (1 / 3628800.f + q / 479001600.f)))));
}

KT_WIDE_LOOPS void Draw(RunRandom& random, NormalPoints& points) {
    std::array<std::int32_t, NormalPoints::kCount> distances, angles;
    for (int i = 0; i < NormalPoints::kCount; ++i) {
        const std::uint64_t bits = random.Next();
        distances[i] = static_cast<std::int32_t>(bits >> 32);
        angles[i] = static_cast<std::int32_t>(bits);
    }
    for (int i = 0; i < NormalPoints::kCount; ++i) {
        // 31 bits decide the distance and the last one the side, so that the angle stays within a quarter turn.
        const float share = (static_cast<float>(distances[i] & 0x7fffffff) + 0.5f) * 0x1p-31f;
        const float distance = std::sqrt(-2 * ShortLog(share));
        const float toSide = distances[i] < 0 ? -distance : distance;
        const float angle = static_cast<float>(angles[i]) * static_cast<float>(physics::kPi * 0x1p-32);
        points.x[i] = toSide * ShortCosine(angle);
        points.y[i] = toSide * ShortSine(angle);
    }
}

}  // namespace

void GaussianRandom(RunRandom& random, std::span<float> values) {
    NormalPoints points;
    while (!values.empty()) {
        Draw(random, points);
        for (const auto& half : {points.x, points.y}) {
            const std::size_t count = std::min(values.size(), half.size());
            std::copy_n(half.begin(), count, values.begin());
            values = values.subspan(count);
        }
    }
}

void ComplexGaussianRandom(RunRandom& random, std::span<std::complex<float>> values) {
    constexpr auto kRootOfHalf = static_cast<float>(std::numbers::sqrt2 / 2);
    NormalPoints points;
    while (!values.empty()) {
        Draw(random, points);
        const std::size_t count = std::min<std::size_t>(values.size(), NormalPoints::kCount);
        for (std::size_t i = 0; i < count; ++i) values[i] = {kRootOfHalf * points.x[i], kRootOfHalf * points.y[i]};
        values = values.subspan(count);
    }
}
