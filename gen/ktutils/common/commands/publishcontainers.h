#pragma once

// The containers for KTObject::PublishObj. Each only refers to its data and is needed no longer than that call.

#include <iterator>
#include <memory>
#include <ranges>

#include "common/commands/publishtable.h"
#include "common/commands/valuetypes.h"
#include "common/containers/list.h"

template <class T>
class Matrix;

/// A single value whose type code is known only at run time.
class PublishContainerValue : public PublishTable {
public:
    PublishContainerValue(void* address, int type) : address_(address), type_(type) {}
    int getNdims() const override { return 0; }

private:
    int TypeCode() const override { return type_; }
    void* Cell(int, int) const override { return address_; }

    void* address_;
    int type_;
};

template <Publishable T>
class PublishContainerScalar : public PublishContainerValue {
public:
    explicit PublishContainerScalar(T& value) : PublishContainerValue(PublishedAddress(&value), kValueTypeOf<T>) {}
};

template <class T>
using PublishContainerParameter = PublishContainerScalar<ktParameter<T>>;

/// Any random-access sequence of values, or of plain or smart pointers to objects.
template <class Sequence>
class PublishContainerSequence : public PublishTable {
public:
    explicit PublishContainerSequence(Sequence& sequence, int firstIndex = 1)
        : sequence_(sequence), firstIndex_(firstIndex) {}
    int getNdims() const override { return 1; }

private:
    template <class Entry>
    static auto* ValueOf(Entry& entry) {
        if constexpr (Publishable<Entry>) {
            return &entry;
        } else {
            return std::to_address(entry);
        }
    }

    int TypeCode() const override { return kValueTypeOf<std::remove_pointer_t<decltype(ValueOf(*sequence_.begin()))>>; }
    Bounds Columns() const override {
        return {firstIndex_, firstIndex_ + static_cast<int>(sequence_.end() - sequence_.begin()) - 1};
    }
    void* Cell(int, int column) const override {
        return PublishedAddress(ValueOf(*(sequence_.begin() + (column - firstIndex_))));
    }

    Sequence& sequence_;
    int firstIndex_;
};

template <class T>
using PublishContainerList = PublishContainerSequence<List<T>>;
template <class Pointer>
using PublishContainerListPtr = PublishContainerSequence<List<Pointer>>;

/// Indexed by the array's own bounds.
template <Publishable T>
class PublishContainerArray1d : public PublishContainerSequence<Array1d<T>> {
public:
    explicit PublishContainerArray1d(Array1d<T>& array)
        : PublishContainerSequence<Array1d<T>>(array, array.get_lbd()) {}
};

/// Indexed by the array's own bounds.
template <Publishable T>
class PublishContainerArray2d : public PublishTable {
public:
    explicit PublishContainerArray2d(Array2d<T>& array) : array_(array) {}
    int getNdims() const override { return 2; }

private:
    int TypeCode() const override { return kValueTypeOf<T>; }
    Bounds Rows() const override { return {array_.rowLo(), array_.rowHi()}; }
    Bounds Columns() const override { return {array_.colLo(), array_.colHi()}; }
    void* Cell(int row, int column) const override { return PublishedAddress(&array_[row][column]); }

    Array2d<T>& array_;
};

/// A statement may write to any cell, so the matrix counts as full once it has been looked into.
template <Publishable T>
class PublishContainerMatrix : public PublishTable {
public:
    explicit PublishContainerMatrix(Matrix<T>& matrix) : matrix_(matrix) {}
    int getNdims() const override { return 2; }

private:
    int TypeCode() const override { return kValueTypeOf<T>; }
    Bounds Rows() const override { return {1, matrix_.rows()}; }
    Bounds Columns() const override { return {1, matrix_.cols()}; }
    void* Cell(int row, int column) const override { return &matrix_[row][column]; }

    Matrix<T>& matrix_;
};

template <class Sequence>
void KTObject::PublishList(const char* name, Sequence& list, const char* description, bool readOnly,
                           const char* insertFnName, const char* removeFnName) {
    PublishObj(name, PublishContainerSequence(list), description, readOnly, nullptr, nullptr, 0, insertFnName,
               removeFnName);
}
