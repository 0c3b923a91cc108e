/*
 * Checks List, whose positions count from 1 and which carries a cursor of its own. Indexing sets
 * the cursor even on a const list, incr_idx and decr_idx step it, and insert and erase without a
 * position act on it. Elements keep their addresses while others are inserted and while the list
 * is reversed or reordered.
 */
#include "common/containers/list.h"

#include "fault.h"

using testing::ElementsAre;

namespace {

TEST(List, IndexingMovesTheCursorAndIteratingDoesNot) {
    const List<int> list{10, 20, 30};
    EXPECT_EQ(list[2], 20);
    EXPECT_THAT(list, ElementsAre(10, 20, 30));
    EXPECT_EQ(list.curr_idx(), 2);
    EXPECT_EQ(list.incr_idx(), 1);
    EXPECT_EQ(list.curr_cpt(), 30);
    // A step past the end returns 0 but still moves the cursor, so one step back lands on 30
    // again.
    EXPECT_EQ(list.incr_idx(), 0);
    EXPECT_FALSE(list.is_good_idx());
    EXPECT_EQ(list.decr_idx(), 1);
    EXPECT_EQ(list.curr_cpt(), 30);
    EXPECT_EQ(list.get_ptr(0), nullptr);
    EXPECT_EQ(list.get_ptr(4), nullptr);
}

TEST(List, ErasingLeavesTheCursorOnTheFollowingElement) {
    List<int> list{10, 20, 30};
    list.erase(2);
    EXPECT_EQ(list.curr_cpt(), 30);
    list.erase();
    EXPECT_EQ(list.curr_idx(), 2);
    EXPECT_FALSE(list.is_good_idx());
    // The cursor is just past the 10, so 40 is appended. It stays at 2, so 35 then goes in front
    // of 40.
    list.insert(40);
    list.insert(35);
    EXPECT_THAT(list, ElementsAre(10, 35, 40));
}

TEST(List, ElementsKeepTheirAddresses) {
    List<std::string> list{"a", "b"};
    const std::string* b = &list[2];
    for (int i = 0; i < 100; ++i) list.insert(1, list.last_cpt());
    list.reverse();
    // The target comes first: this takes the element at 1, where the reversal put b, to position
    // 7.
    list.move(7, 1);
    EXPECT_EQ(&list[7], b);
}

TEST(List, MovesAndReverses) {
    List<char> list{'a', 'b', 'c'};
    EXPECT_TRUE(list.move(1, 3));
    EXPECT_THAT(list, ElementsAre('c', 'a', 'b'));
    EXPECT_TRUE(list.move(3, 1));
    EXPECT_FALSE(list.move(2, 4));
    EXPECT_THAT(list, ElementsAre('a', 'b', 'c'));
    list.reverse();
    EXPECT_THAT(list, ElementsAre('c', 'b', 'a'));
    EXPECT_EQ(list.curr_idx(), 1);
}

TEST(List, AssignmentOverwritesInPlace) {
    const List<int> two{1, 2}, five{5, 6, 7, 8, 9};
    List<int> list = five;
    const int* first = &list[1];
    // Shrinking and growing again reuses the first element instead of building a new one.
    list = two;
    EXPECT_THAT(list, ElementsAre(1, 2));
    list = five;
    EXPECT_THAT(list, ElementsAre(5, 6, 7, 8, 9));
    EXPECT_EQ(&list[1], first);
}

TEST(List, FindsTheFirstEntryOfAPointer) {
    int a = 0, b = 0, absent = 0;
    const List<int*> list{&a, &b, &b};
    EXPECT_EQ(IndexInList(list, &b), 2);
    EXPECT_EQ(IndexInList(list, &absent), -1);
    EXPECT_EQ(IndexInList(List<int*>(), &a), -1);
}

TEST(ListDeathTest, ABadPositionEndsTheProgram) {
    List<int> list{10, 20, 30};
    // set_idx accepts a bad position; only its use fails. The faulty statements run in child
    // processes, so the cursor here stays at 5 for the forms without a position.
    list.set_idx(5);
    EXPECT_FAULT(list[0], "code error in List::operator[] - index 0 out of bounds");
    EXPECT_FAULT(list[4], "code error in List::operator[] - index 4 out of bounds");
    EXPECT_FAULT(list.insert(5, 1), "code error in List::insert - index 5 out of bounds");
    EXPECT_FAULT(list.insert(1), "error in List::insert: index 5 out of bounds");
    EXPECT_FAULT(list.erase(4), "error in List::erase: index 4 out of bounds");
    EXPECT_FAULT(list.erase(), "error in List::erase(void): index out of bounds");
    EXPECT_FAULT(list.curr_cpt(), "must call List<T>::set_idx first");
    EXPECT_FAULT(List<int>().last_cpt(), "last_cpt: list empty");
}

}  // namespace
