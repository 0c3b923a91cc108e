/*
 * Pins down the storage rules of the arrays. Bounds may start at any index, an owning array that
 * is given an unchanged size keeps its memory and only renumbers it, and copies are deep unless
 * the source is a view of foreign memory. ValuesOf flattens an array through its iterators so that
 * whole contents can be compared.
 */
#include "common/containers/arrays.h"

#include "common/containers/chunkedarray.h"
#include "common/files/ktfiles.h"
#include "fault.h"

namespace {

using Values = std::vector<int>;

Values ValuesOf(const auto& array) {
    return Values(array.begin(), array.end());
}

TEST(Array1d, TheSameSizeOnlyMovesTheBounds) {
    Array1d<int> array(1, {7, 8, 9});
    const int* storage = array.begin();
    array.alloc(-2, 0);
    EXPECT_EQ(&array[-2], storage);
    // The pointer is shifted by the lower bound, so its [0] is array[0], the third stored value,
    // and not the start of the storage.
    EXPECT_EQ(static_cast<int*>(array)[0], 9);
    // The size is 4 - 5 + 1 = 0, which is allowed and releases the memory.
    array.alloc(5, 4);
    EXPECT_FALSE(array.alloced());
    EXPECT_EQ(array.get_ubd(), -1);
}

TEST(Array1d, AssignmentKeepsTheBoundsOfAnEqualSize) {
    const Array1d<int> source(1, {7, 8, 9});
    // The first two hold three elements like the source and keep their lower bound 0; the third
    // holds ten, so it takes over the bounds 1 to 3.
    Array1d<int> copied(0, 2), moved(0, 2), resized(0, 9);
    copied = source;
    moved = Array1d<int>(source);
    resized = source;
    EXPECT_EQ(copied[0], 7);
    EXPECT_EQ(moved[0], 7);
    EXPECT_EQ(resized[1], 7);
    EXPECT_EQ(resized.get_dim(), 3);
    resized = Array1d<int>();
    EXPECT_FALSE(resized.alloced());
}

TEST(Array1d, ACopyOfAViewIsAView) {
    int memory[] = {1, 2, 3};
    Array1d<int> view;
    view.alloc(10, 12, memory);
    Array1d<int> copy = view;
    copy[11] = 20;
    // Even with an equal size, alloc gives a view storage of its own, so the 30 does not reach
    // memory.
    copy.alloc(10, 12);
    copy[12] = 30;
    EXPECT_THAT(memory, testing::ElementsAre(1, 20, 3));
}

TEST(Array1d, ReportsAShortRead) {
    const FilePtr file(std::tmpfile());
    ASSERT_TRUE(Array1d<int>(1, {7, 8, 9}).write(file.get()));
    std::rewind(file.get());
    Array1d<int> two(0, 1);
    EXPECT_TRUE(two.read(file.get()));
    EXPECT_EQ(ValuesOf(two), (Values{7, 8}));
    // Only the 9 is left in the file, too little for two elements.
    EXPECT_FALSE(two.read(file.get()));
}

TEST(Array2d, LiesInRowOrderAndCopiesDeeply) {
    Array2d<int> table(1, 2, -1, 1);
    table[1][1] = 3;
    table[2][-1] = 4;
    const Array2d<int> copy = table;
    // Still two rows of three, so the values stay and the old [2][-1] becomes [1][0].
    table.alloc(0, 1, 0, 2);
    EXPECT_EQ(table[1][0], 4);
    table[1][0] = 5;
    EXPECT_EQ(ValuesOf(copy), (Values{0, 0, 3, 4, 0, 0}));
    EXPECT_EQ(copy[2][-1], 4);

    // Six elements again, but in three rows of two: the row starts must be worked out anew for
    // [2][1] to be the last element.
    table.alloc(0, 2, 0, 1);
    EXPECT_EQ(&table[2][1], table.end() - 1);
}

TEST(Array3d, CopiesDeeply) {
    Array3d<int> stack(1, 2, 1, 2, 1, 2);
    stack[2][1][2] = 5;
    const Array3d<int> copy = stack;
    stack.unalloc();
    EXPECT_EQ(copy[2][1][2], 5);
    EXPECT_EQ(copy[1][1][2], 0);
}

TEST(ChunkedArray, ElementsNeverMove) {
    ktIntArray array(2);
    array.Add(0);
    const int* first = &array[0];
    for (int i = 1; i < 5; ++i) EXPECT_EQ(array.Add(10 * i), i);
    EXPECT_EQ(&array[0], first);

    const ktIntArray copy = array;
    array.Clear();
    EXPECT_EQ(array.Add(1), 0);
    EXPECT_EQ(ValuesOf(copy), (Values{0, 10, 20, 30, 40}));
}

TEST(ArraysDeathTest, ABadIndexOrSizeEndsTheProgram) {
    Array1d<double> row(1, 3);
    Array3d<int> stack(1, 2, 3, 4, 5, 6);
    const ktIntArray chunked{1, 2};
    EXPECT_FAULT(row[0], "error in Array1d<T>::operator[]. Index 0 out of bounds (1,3)");
    EXPECT_FAULT(row[4], "error in Array1d<T>::operator[]. Index 4 out of bounds (1,3)");
    // 3 - 5 + 1 = -1; a size of 0 would still be accepted.
    EXPECT_FAULT(row.alloc(5, 3), "error in Array1d<T>::alloc.dimension -1 not allowed");
    EXPECT_FAULT(stack[3], "error in Array3d<T>::operator[]. Index 3 out of bounds (1,2)");
    EXPECT_FAULT(stack[1][2], "error in Array2d<T>::operator[]. Index 2 out of bounds (3,4)");
    EXPECT_FAULT(stack[1][3][7], "error in Array1d<T>::operator[]. Index 7 out of bounds (5,6)");
    EXPECT_FAULT(stack[1].alloc(3, 0, 1, 1), "error in Array2d<T>::alloc dimension -2 not allowed");
    EXPECT_FAULT(chunked[2], "Dynamic array index 2 out of bounds 0 <= index < 2");
}

}  // namespace
