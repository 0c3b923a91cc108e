/*
 * Derives the iterator operators from a container pointer and an offset. Steps in either direction
 * end in operator+, which does no bounds check; the check comes from the container's AtOffset at
 * each dereference. The container must outlive its iterators and stay at the same address.
 */
#pragma once

#include <compare>
#include <cstddef>
#include <iterator>
#include <type_traits>
#include <utility>

/// Random-access iterator over a container that befriends it and offers `AtOffset(offset from 0)`.
/// It holds a position and no address, so it stays usable while the container grows.
template <class Container, class Value>
class IndexIterator {
public:
    using iterator_category = std::random_access_iterator_tag;
    using value_type = std::remove_const_t<Value>;
    using difference_type = std::ptrdiff_t;
    using pointer = Value*;
    using reference = Value&;

    IndexIterator() = default;
    // The container is const even for a mutable iterator; Value alone decides whether elements can
    // be changed.
    IndexIterator(const Container* container, difference_type offset) : container_(container), offset_(offset) {}

    reference operator*() const { return container_->AtOffset(offset_); }
    // Goes through operator*, so the container's check applies here too.
    pointer operator->() const { return &**this; }
    reference operator[](difference_type n) const { return *(*this + n); }

    IndexIterator& operator+=(difference_type n) { return *this = *this + n; }
    IndexIterator& operator-=(difference_type n) { return *this = *this - n; }
    IndexIterator& operator++() { return *this += 1; }
    IndexIterator& operator--() { return *this -= 1; }
    // An iterator at offset 3 moves to 4 and returns the one at 3.
    IndexIterator operator++(int) { return std::exchange(*this, *this + 1); }
    IndexIterator operator--(int) { return std::exchange(*this, *this - 1); }

    friend IndexIterator operator+(IndexIterator i, difference_type n) { return {i.container_, i.offset_ + n}; }
    friend IndexIterator operator+(difference_type n, IndexIterator i) { return i + n; }
    friend IndexIterator operator-(IndexIterator i, difference_type n) { return i + -n; }
    friend difference_type operator-(IndexIterator a, IndexIterator b) { return a.offset_ - b.offset_; }
    // Compares offsets only, so both iterators must belong to the same container for the result to
    // mean anything.
    friend bool operator==(IndexIterator a, IndexIterator b) { return a.offset_ == b.offset_; }
    friend std::strong_ordering operator<=>(IndexIterator a, IndexIterator b) { return a.offset_ <=> b.offset_; }

private:
    // Null after default construction; such an iterator needs an assignment before it is
    // dereferenced.
    const Container* container_ = nullptr;
    difference_type offset_ = 0;
};
