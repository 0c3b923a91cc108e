#pragma once

// Helpers of the chart files and arrays. They report into vzErrorObject().

#include <cstdio>

/// Reads up to and including the next line feed; returns that, or EOF.
int getnl(FILE* file);

/// Splits "name(version)". Each buffer holds `length` bytes or is null.
void vzParseSignature(const char* line, char* name, char* version, int length);
/// 0 when the signatures agree without regard to case; else 1, with an error that names `path`.
int vzCompareSignature(const char* read, const char* expected, const char* path);
/// Compares the first line of the file and moves on to the next line with content.
int vzCheckFileSignature(FILE* file, const char* expected, const char* path);

/// Null while an error is pending. Release with free_farray1D and free_farray2D (common/numbers/ktalloc.h).
float* vzAllocFloatArray1D(int lo, int hi);
float** vzAllocFloatArray2D(int rowLo, int rowHi, int columnLo, int columnHi);
