#pragma once

#include "common/containers/arrays.h"

class KTCommandElt;
class KTObject;

/// Records "index out of bounds" when i is outside lo..hi. True only when no error, old or new, is pending afterwards.
bool CheckRange(int lo, int hi, int i);

/// Describes a published member: its type, its dimensions and where its values are.
class PublishContainer {
public:
    /// 0 for a single value, 1 for a list, 2 for a matrix.
    virtual int getNdims() const = 0;
    /// Sets the type code and fills the table with the addresses of the values that are left when `dims` dimensions
    /// remain, the others being fixed by i and then j. A single value is the cell [1][1], a list is row 1.
    virtual void GetPtrArray(Array2d<void*>& table, int& type, int dims, int i, int j) const = 0;
    /// A function puts the result of its call into `result`; data leave it alone.
    virtual void Resolve(KTCommandElt& /*result*/, KTObject* /*fnOwner*/, const char* /*argText*/,
                         void* /*publisherData*/) const {}

protected:
    ~PublishContainer() = default;
};

/// A container that need only tell its bounds and the address of each cell.
class PublishTable : public PublishContainer {
public:
    void GetPtrArray(Array2d<void*>& table, int& type, int dims, int i, int j) const override;

protected:
    struct Bounds {
        int lo;
        int hi;
    };

    ~PublishTable() = default;

    virtual int TypeCode() const = 0;
    virtual Bounds Rows() const { return {1, 1}; }
    virtual Bounds Columns() const { return {1, 1}; }
    virtual void* Cell(int row, int column) const = 0;

private:
    void FillRow(Array2d<void*>& table, int row) const;
    void FillCell(Array2d<void*>& table, int row, int column) const;
    void FillGrid(Array2d<void*>& table) const;
};
