#include "common/numbers/ktalloc.h"

#include <algorithm>
#include <cstdlib>

#include "common/errors/kterror.h"

namespace {

void* Checked(void* block, std::size_t bytes) {
    if (!block && bytes > 0) {
        error.code = kErrorGeneral;
        error.message = "Out of memory";
    }
    return block;
}

template <class T>
T* AllocateArray(int lo, int hi) {
    const std::size_t count = std::max<std::ptrdiff_t>(std::ptrdiff_t{hi} - lo + 1, 1);
    T* block = static_cast<T*>(ecalloc(count * sizeof(T)));
    return block ? block - lo : nullptr;
}

template <class T>
void FreeArray(T* array, int lo) {
    if (array) std::free(array + lo);
}

template <class T>
void FreeTable(T** table, int rowLo, int rowHi, int columnLo) {
    if (!table) return;
    for (int row = rowHi; row >= rowLo; --row) FreeArray(table[row], columnLo);
    FreeArray(table, rowLo);
}

template <class T>
T** AllocateTable(int rowLo, int rowHi, int columnLo, int columnHi) {
    T** table = AllocateArray<T*>(rowLo, rowHi);
    if (!table) return nullptr;
    for (int row = rowLo; row <= rowHi; ++row) {
        table[row] = AllocateArray<T>(columnLo, columnHi);
        if (!table[row]) {
            FreeTable(table, rowLo, row, columnLo);
            return nullptr;
        }
    }
    return table;
}

}  // namespace

void* ecalloc(std::size_t bytes) {
    return error ? nullptr : Checked(std::calloc(bytes, 1), bytes);
}

void* emalloc(std::size_t bytes) {
    return error ? nullptr : Checked(std::malloc(bytes), bytes);
}

void* erealloc(void* block, std::size_t bytes) {
    // A size of 0 would free the block and give null, which callers take for "still mine".
    bytes = std::max<std::size_t>(bytes, 1);
    return error ? nullptr : Checked(std::realloc(block, bytes), bytes);
}

int* iarray1D(int lo, int hi) {
    return AllocateArray<int>(lo, hi);
}

float* farray1D(int lo, int hi) {
    return AllocateArray<float>(lo, hi);
}

double* darray1D(int lo, int hi) {
    return AllocateArray<double>(lo, hi);
}

std::complex<double>* cxarray1D(int lo, int hi) {
    return AllocateArray<std::complex<double>>(lo, hi);
}

void free_iarray1D(int* array, int lo, int) {
    FreeArray(array, lo);
}

void free_farray1D(float* array, int lo, int) {
    FreeArray(array, lo);
}

void free_darray1D(double* array, int lo, int) {
    FreeArray(array, lo);
}

void free_cxarray1D(std::complex<double>* array, int lo, int) {
    FreeArray(array, lo);
}

int** iarray2D(int rowLo, int rowHi, int columnLo, int columnHi) {
    return AllocateTable<int>(rowLo, rowHi, columnLo, columnHi);
}

float** farray2D(int rowLo, int rowHi, int columnLo, int columnHi) {
    return AllocateTable<float>(rowLo, rowHi, columnLo, columnHi);
}

double** darray2D(int rowLo, int rowHi, int columnLo, int columnHi) {
    return AllocateTable<double>(rowLo, rowHi, columnLo, columnHi);
}

std::complex<double>** cxarray2D(int rowLo, int rowHi, int columnLo, int columnHi) {
    return AllocateTable<std::complex<double>>(rowLo, rowHi, columnLo, columnHi);
}

void free_iarray2D(int** table, int rowLo, int rowHi, int columnLo, int) {
    FreeTable(table, rowLo, rowHi, columnLo);
}

void free_farray2D(float** table, int rowLo, int rowHi, int columnLo, int) {
    FreeTable(table, rowLo, rowHi, columnLo);
}

void free_darray2D(double** table, int rowLo, int rowHi, int columnLo, int) {
    FreeTable(table, rowLo, rowHi, columnLo);
}

void free_cxarray2D(std::complex<double>** table, int rowLo, int rowHi, int columnLo, int) {
    FreeTable(table, rowLo, rowHi, columnLo);
}
