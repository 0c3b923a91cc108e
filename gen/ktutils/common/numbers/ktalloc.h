#pragma once

// Raw blocks and arrays with chosen index bounds, for routines that take plain pointers. Each allocation gives null
// while an error is pending, and records "Out of memory" when it fails.

#include <complex>
#include <cstddef>

/// Release these with std::free.
void* ecalloc(std::size_t bytes);
void* emalloc(std::size_t bytes);
/// Leaves `block` as it is when it gives null.
void* erealloc(void* block, std::size_t bytes);

/// Arrays whose valid indices are lo..hi.
int* iarray1D(int lo, int hi);
float* farray1D(int lo, int hi);
double* darray1D(int lo, int hi);
std::complex<double>* cxarray1D(int lo, int hi);

void free_iarray1D(int* array, int lo, int hi = 0);
void free_farray1D(float* array, int lo, int hi = 0);
void free_darray1D(double* array, int lo, int hi = 0);
void free_cxarray1D(std::complex<double>* array, int lo, int hi = 0);

/// Tables of rows, indexed [rowLo..rowHi][columnLo..columnHi]. Each row is a block of its own.
int** iarray2D(int rowLo, int rowHi, int columnLo, int columnHi);
float** farray2D(int rowLo, int rowHi, int columnLo, int columnHi);
double** darray2D(int rowLo, int rowHi, int columnLo, int columnHi);
std::complex<double>** cxarray2D(int rowLo, int rowHi, int columnLo, int columnHi);

void free_iarray2D(int** table, int rowLo, int rowHi, int columnLo, int columnHi);
void free_farray2D(float** table, int rowLo, int rowHi, int columnLo, int columnHi);
void free_darray2D(double** table, int rowLo, int rowHi, int columnLo, int columnHi);
void free_cxarray2D(std::complex<double>** table, int rowLo, int rowHi, int columnLo, int columnHi);
