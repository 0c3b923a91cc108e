#pragma once

#include <algorithm>
#include <initializer_list>
#include <memory>
#include <type_traits>
#include <utility>
#include <vector>

#include "common/containers/indexfault.h"
#include "common/containers/indexiterator.h"

/// A sequence with positions from 1, access in constant time, elements that never move in memory, and a cursor.
/// Indexing, inserting and erasing move the cursor, also on a const list; iterators leave it alone.
/// A position outside the list ends the program. A list of pointers never deletes what they point to.
template <class T>
class List {
public:
    using value_type = T;
    using iterator = IndexIterator<List, T>;
    using const_iterator = IndexIterator<List, const T>;

    List() = default;
    List(std::initializer_list<T> values) {
        for (const T& value : values) append(value);
    }
    List(const List& other) {
        elements_.reserve(other.elements_.size());
        for (const T& value : other) append(value);
    }
    List(List&& other) noexcept : elements_(std::move(other.elements_)), cursor_(std::exchange(other.cursor_, 0)) {}
    virtual ~List() = default;

    /// Overwrites the existing elements in place, so their addresses stay.
    List& operator=(const List& other) {
        if (this == &other) return *this;
        cursor_ = 0;
        std::copy_n(other.begin(), std::min(size(), other.size()), begin());
        while (size() > other.size()) erase(size());
        while (size() < other.size()) append(other.AtOffset(size()));
        return *this;
    }
    List& operator=(List&& other) noexcept {
        cursor_ = std::exchange(other.cursor_, 0);
        elements_ = std::exchange(other.elements_, {});
        return *this;
    }

    int size() const { return static_cast<int>(elements_.size()); }
    bool empty() const { return elements_.empty(); }

    /// Removes all elements.
    void unalloc() { *this = List(); }

    T& operator[](int i) { return Visit(i); }
    const T& operator[](int i) const { return Visit(i); }

    /// Null outside 1..size().
    T* get_ptr(int i) { return Has(i) ? &Visit(i) : nullptr; }
    const T* get_ptr(int i) const { return Has(i) ? &Visit(i) : nullptr; }

    T& last_cpt() { return Last(); }
    const T& last_cpt() const { return Last(); }

    /// The cursor may be set anywhere; it is "good" within 1..size().
    void set_idx(int i) const { cursor_ = i; }
    int curr_idx() const { return cursor_; }
    bool is_good_idx() const { return Has(cursor_); }
    /// Both return 1 when the cursor is good after the step, else 0.
    int incr_idx() const { return Has(++cursor_); }
    int decr_idx() const { return Has(--cursor_); }
    T& curr_cpt() { return Current(); }
    const T& curr_cpt() const { return Current(); }

    /// The value becomes element i; size() + 1 appends.
    void insert(int i, const T& value) { Emplace(i, value); }
    void insert(int i, T&& value) { Emplace(i, std::move(value)); }
    /// Inserts at the cursor.
    void insert(const T& value) { Emplace(InsertionCursor(), value); }
    void insert(T&& value) { Emplace(InsertionCursor(), std::move(value)); }
    void append(const T& value) { Emplace(size() + 1, value); }
    void append(T&& value) { Emplace(size() + 1, std::move(value)); }

    /// Leaves the cursor at i: on the following element, or behind the end.
    void erase(int i) {
        if (!Has(i)) ktIndexFault("error in List::erase: index %d out of bounds", i);
        // The element dies last, so its destructor finds the list in order.
        const std::unique_ptr<T> erased = std::move(elements_[i - 1]);
        elements_.erase(elements_.begin() + (i - 1));
        cursor_ = i;
    }
    /// Erases at the cursor.
    void erase() {
        if (!is_good_idx()) ktIndexFault("error in List::erase(void): index out of bounds");
        erase(cursor_);
    }

    /// The cursor follows its element.
    void reverse() {
        std::reverse(elements_.begin(), elements_.end());
        cursor_ = size() - cursor_ + 1;
    }

    /// Makes element `from` element `to`; false when either is outside the list.
    bool move(int to, int from) {
        if (!Has(to) || !Has(from)) return false;
        if (to == from) return true;
        const auto source = elements_.begin() + (from - 1);
        const auto target = elements_.begin() + (to - 1);
        if (from < to)
            std::rotate(source, source + 1, target + 1);
        else
            std::rotate(target, source, source + 1);
        cursor_ = to;
        return true;
    }

    iterator begin() { return {this, 0}; }
    iterator end() { return {this, size()}; }
    const_iterator begin() const { return {this, 0}; }
    const_iterator end() const { return {this, size()}; }

private:
    friend iterator;
    friend const_iterator;

    bool Has(int i) const { return ktIsOffsetWithin(std::ptrdiff_t{i} - 1, elements_.size()); }
    bool CanInsertAt(int i) const { return i >= 1 && i <= size() + 1; }

    T& AtOffset(std::ptrdiff_t offset) const {
        if (!ktIsOffsetWithin(offset, elements_.size()))
            ktIndexFault("code error in List::operator[] - index %d out of bounds", offset + 1);
        return *elements_[offset];
    }
    T& Visit(int i) const {
        T& value = AtOffset(std::ptrdiff_t{i} - 1);
        cursor_ = i;
        return value;
    }
    T& Current() const {
        if (!is_good_idx()) ktIndexFault("error in const List<T>::curr_cpt: must call List<T>::set_idx first");
        return *elements_[cursor_ - 1];
    }
    T& Last() const {
        if (empty()) ktIndexFault("error in const List<T>::last_cpt: list empty");
        return *elements_.back();
    }
    int InsertionCursor() const {
        if (empty()) return 1;
        if (!CanInsertAt(cursor_)) ktIndexFault("error in List::insert: index %d out of bounds", cursor_);
        return cursor_;
    }
    template <class Value>
    void Emplace(int i, Value&& value) {
        if (!CanInsertAt(i)) ktIndexFault("code error in List::insert - index %d out of bounds", i);
        auto element = std::make_unique<T>(std::forward<Value>(value));
        elements_.insert(elements_.begin() + (i - 1), std::move(element));
        cursor_ = i;
    }

    std::vector<std::unique_ptr<T>> elements_;
    mutable int cursor_ = 0;
};

/// The position (from 1) of the first entry that is this pointer; -1 when there is none.
template <class T>
int IndexInList(const List<T*>& list, const std::type_identity_t<T>* item) {
    const auto found = std::find(list.begin(), list.end(), item);
    return found == list.end() ? -1 : static_cast<int>(found - list.begin()) + 1;
}
