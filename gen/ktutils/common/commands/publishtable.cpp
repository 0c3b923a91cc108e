#include "common/commands/publishtable.h"

#include "common/errors/kterror.h"

bool CheckRange(int lo, int hi, int i) {
    if (i < lo || i > hi) error.set("index %d out of bounds\n", i);
    return !error;
}

void PublishTable::GetPtrArray(Array2d<void*>& table, int& type, int dims, int i, int j) const {
    const auto holds = [](Bounds bounds, int index) { return CheckRange(bounds.lo, bounds.hi, index); };
    type = TypeCode();
    switch (getNdims()) {
        case 0:
            if (dims == 0) FillCell(table, 1, 1);
            break;
        case 1:
            if (dims == 0 && holds(Columns(), i)) FillCell(table, 1, i);
            if (dims == 1) FillRow(table, 1);
            break;
        case 2:
            if (dims == 0 && holds(Rows(), i) && holds(Columns(), j)) FillCell(table, i, j);
            if (dims == 1 && holds(Rows(), i)) FillRow(table, i);
            if (dims == 2) FillGrid(table);
            break;
    }
}

void PublishTable::FillCell(Array2d<void*>& table, int row, int column) const {
    table.alloc(1, 1, 1, 1);
    table[1][1] = Cell(row, column);
}

void PublishTable::FillRow(Array2d<void*>& table, int row) const {
    const Bounds columns = Columns();
    table.alloc(1, 1, columns.lo, columns.hi);
    for (int column = columns.lo; column <= columns.hi; ++column) table[1][column] = Cell(row, column);
}

void PublishTable::FillGrid(Array2d<void*>& table) const {
    const Bounds rows = Rows();
    const Bounds columns = Columns();
    table.alloc(rows.lo, rows.hi, columns.lo, columns.hi);
    for (int row = rows.lo; row <= rows.hi; ++row) {
        for (int column = columns.lo; column <= columns.hi; ++column) table[row][column] = Cell(row, column);
    }
}
