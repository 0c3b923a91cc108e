#include "common/polygons/lineintersections.h"

#include <gmock/gmock.h>

#include <random>

using testing::ElementsAre;

TEST(LineStretches, AgreeWithPaintingCells) {
    constexpr int kCells = 12;
    std::mt19937 random(1);
    List<double> positions;
    ktLineShapeIntersections stretches(&positions);
    std::array<bool, kCells> painted{};
    for (int step = 0; step < 3000; ++step) {
        const int start = random() % kCells, end = start + 1 + random() % (kCells - start), operation = random() % 3;
        ktLineShapeIntersections other;
        other.Append(start, end);
        if (operation == 0) stretches.Add(other);
        if (operation == 1) stretches.Remove(other);
        if (operation == 2) stretches.Toggle(start, end, 1e-9);
        for (int i = start; i < end; ++i) painted[i] = operation == 0 || (operation == 2 && !painted[i]);

        ASSERT_TRUE(std::ranges::is_sorted(positions) && positions.size() % 2 == 0) << step;
        for (int i = 0; i < kCells; ++i) ASSERT_EQ(stretches.DoLineShapeIntersect(i + 0.5, 1e-9), painted[i]) << step;
    }
}

TEST(LineStretches, TouchingOnesStayApartAndRemovalLeavesNoEmptyOne) {
    List<double> positions{2, 3};
    ktLineShapeIntersections stretches(&positions);
    stretches.Add(1, 2);
    stretches.Add(3, 4);
    EXPECT_THAT(positions, ElementsAre(1, 2, 2, 3, 3, 4));
    stretches.Remove(1, 3);
    EXPECT_THAT(positions, ElementsAre(3, 4));
    EXPECT_TRUE(stretches.DoLineShapeIntersect(4, 1e-9));
}

TEST(LineStretches, AreClippedToARange) {
    List<double> positions{-2, 1, 1, 2, 2.5, 5, 6, 7};
    ktLineShapeIntersections(&positions).Intersect(1, 3, 1e-9);
    EXPECT_THAT(positions, ElementsAre(1, 2, 2.5, 3));
}

TEST(SortedLists, AreMergedAndThinned) {
    List<double> target{1, 4}, first{0, 1.0000001, 9}, second{2, 4};
    ktCombineSortedDoubleLists(target, {&first, &second});
    EXPECT_THAT(target, ElementsAre(0, 1, 1.0000001, 2, 4, 4, 9));
    ktRemoveDuplicatesFromSortedDoubleList(target, 1e-3);
    EXPECT_THAT(target, ElementsAre(0, 1, 2, 4, 9));
}
