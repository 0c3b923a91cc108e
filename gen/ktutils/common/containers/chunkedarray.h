/*
 * Keeps elements in fixed-size heap blocks owned by a vector. Growth adds a block and at most
 * moves the block pointers, so references to elements stay valid until Clear, assignment or
 * destruction. Subscripts and iterators both pass through AtOffset, which checks the index against
 * the count and then splits it into block and slot.
 */
#pragma once

#include <algorithm>
#include <initializer_list>
#include <memory>
#include <utility>
#include <vector>

#include "common/containers/indexfault.h"
#include "common/containers/indexiterator.h"

/// A growing array with indices from 0 whose elements never move. An index outside it ends the program.
template <class T>
class ktChunkedArray {
public:
    using value_type = T;
    using iterator = IndexIterator<ktChunkedArray, T>;
    using const_iterator = IndexIterator<ktChunkedArray, const T>;

    ktChunkedArray() = default;
    // The size is a divisor in Add and AtOffset, so anything below 1 becomes 1.
    explicit ktChunkedArray(int chunkSize) : chunkSize_(std::max(chunkSize, 1)) {}
    ktChunkedArray(std::initializer_list<T> values) {
        for (const T& value : values) Add(value);
    }
    ktChunkedArray(const ktChunkedArray& other) : chunkSize_(other.chunkSize_) {
        for (const T& value : other) Add(value);
    }
    // The count must drop to 0 together with the blocks, or the source would accept indices into
    // blocks it no longer has.
    ktChunkedArray(ktChunkedArray&& other) noexcept
        : chunks_(std::move(other.chunks_)), chunkSize_(other.chunkSize_), count_(std::exchange(other.count_, 0)) {}
    // The parameter is already a separate array, so self-assignment works. The block size comes
    // along because the blocks were cut to it.
    ktChunkedArray& operator=(ktChunkedArray other) noexcept {
        chunks_ = std::move(other.chunks_);
        chunkSize_ = other.chunkSize_;
        count_ = other.count_;
        return *this;
    }

    /// Returns the index of the new element.
    int Add(T value) {
        // At a multiple of the block size the last block is full, or there is none yet. With 256
        // per block, element 256 opens the second block.
        if (count_ % chunkSize_ == 0) chunks_.push_back(std::make_unique<T[]>(chunkSize_));
        chunks_.back()[count_ % chunkSize_] = std::move(value);
        return count_++;
    }
    void Clear() {
        chunks_.clear();
        count_ = 0;
    }

    int size() const { return count_; }
    bool empty() const { return count_ == 0; }

    T& operator[](int i) { return AtOffset(i); }
    const T& operator[](int i) const { return AtOffset(i); }

    iterator begin() { return {this, 0}; }
    iterator end() { return {this, count_}; }
    const_iterator begin() const { return {this, 0}; }
    const_iterator end() const { return {this, count_}; }

private:
    friend iterator;
    friend const_iterator;

    static constexpr int kDefaultChunkSize = 256;

    // Returns a mutable reference from a const method to serve both kinds of access; the const
    // subscript adds const again.
    T& AtOffset(std::ptrdiff_t i) const {
        if (!ktIsOffsetWithin(i, count_))
            ktIndexFault("Dynamic array index %d out of bounds 0 <= index < %d\n", i, count_);
        // With 256 per block, index 600 is slot 88 of block 2.
        return chunks_[i / chunkSize_][i % chunkSize_];
    }

    std::vector<std::unique_ptr<T[]>> chunks_;
    int chunkSize_ = kDefaultChunkSize;
    int count_ = 0;
};

using ktBoolArray = ktChunkedArray<bool>;
using ktIntArray = ktChunkedArray<int>;
using ktFloatArray = ktChunkedArray<float>;
using ktDoubleArray = ktChunkedArray<double>;
using ktVoidPointerArray = ktChunkedArray<void*>;
using UICVZElementArray = ktVoidPointerArray;
