#include "ktnr/fitting/peaks.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <numeric>
#include <vector>

namespace {

using Floats = std::vector<float>;

struct Found {
    int count;
    Floats positions, heights;
};

Found Find(const Floats& y, int maxPeaks, int window, bool sortByHeight, float firstX = 0) {
    Floats x(y.size());
    std::iota(x.begin(), x.end(), firstX);
    Found found{0, Floats(maxPeaks, 99), Floats(maxPeaks, 99)};
    float* positions = found.positions.data();
    float* heights = found.heights.data();
    found.count =
        getLargestPeaks(x.data(), y.data(), std::ssize(y), positions, heights, maxPeaks, window, sortByHeight);
    return found;
}

TEST(Peaks, EveryFitFindsTheVertexOfAParabola) {
    Floats y(12);
    for (int i = 0; i < 12; ++i) y[i] = 100 - std::pow(i - 5.25f, 2.f);
    for (int window : {0, 3, 4, 5, 12}) {
        const Found found = Find(y, 1, window, false);
        EXPECT_EQ(found.count, 1);
        EXPECT_FLOAT_EQ(found.positions[0], 5.25);
        EXPECT_FLOAT_EQ(found.heights[0], 100);
    }
}

TEST(Peaks, WideWindowsAverageTwoParabolas) {
    // The vertices are (2.25, 8.125) and (2, 8), then (2, 8) and (3.75, 7.125).
    EXPECT_NEAR(Find({0, 5, 8, 7, 4, 0}, 1, 4, false).positions[0], (2.25 * 8.125 + 2 * 8) / 16.125, 1e-6);
    EXPECT_NEAR(Find({0, 6, 8, 6, 7, 4, 0}, 1, 5, false).positions[0], (2 * 8 + 3.75 * 7.125) / 15.125, 1e-6);
}

TEST(Peaks, TheHighestAreKeptAndAllAreCounted) {
    const Floats y{9, 0, 3, 0, 0, 7, 0, 0, 1, 0, 0, 5, 0, 0, 9};
    const Found byPosition = Find(y, 3, 3, false);
    EXPECT_EQ(byPosition.count, 4);
    EXPECT_EQ(byPosition.positions, (Floats{2, 5, 11}));
    const Found byHeight = Find(y, 5, 3, true);
    EXPECT_EQ(byHeight.positions, (Floats{0, 8, 2, 11, 5}));
    EXPECT_EQ(byHeight.heights, (Floats{0, 1, 3, 5, 7}));
}

TEST(Peaks, AMergeNeitherCountsNorOverwritesAnotherPeak) {
    Floats y(34);
    y[2] = 4, y[15] = 2, y[17] = 6, y[28] = 5;
    const Found found = Find(y, 4, 8, false);
    EXPECT_EQ(found.count, 3);
    EXPECT_EQ(found.positions, (Floats{0, 2, 17, 28}));
}

TEST(Peaks, NegativePeaksAlsoComeLastAndZeroIsAPosition) {
    const Floats decibels{-60, -60, -9, -60, -60, -3, -60, -60};
    for (bool byHeight : {false, true}) {
        const Found found = Find(decibels, 3, 3, byHeight, -5);
        EXPECT_EQ(found.positions, (Floats{0, -3, 0}));
        EXPECT_EQ(found.heights, (Floats{0, -9, -3}));
    }
}

TEST(Peaks, BadInputGivesMinusOneAndMissingArraysAreMade) {
    EXPECT_EQ(Find({0, 1, 0}, 1, 4, false).count, -1);
    EXPECT_EQ(Find({0, INFINITY, 0}, 1, 3, false).count, -1);
    const float x[] = {0, 1, 2}, y[] = {0, 1, 0};
    float *positions = nullptr, *heights = nullptr;
    EXPECT_EQ(getLargestPeaks(x, y, 3, positions, heights, 0, 3, false), -1);
    EXPECT_EQ(positions, nullptr);
    ASSERT_EQ(getLargestPeaks(x, y, 3, positions, heights, 2, 3, false), 1);
    const std::unique_ptr<float[]> ownedPositions(positions), ownedHeights(heights);
    EXPECT_EQ(positions[1], 1);
}

}  // namespace
