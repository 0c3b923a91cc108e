// The library's global objects that need a constructor to run. They stand in one file because C++ orders
// initialisation only within a file: each may use those above it. Everything else is constant-initialised.

#include "common/text/ktstring.h"

// Program texts
KTString ktProgTitle;
KTString ktApplicationInfo;

// Unit texts

// Function parsers

// Metal tables

// Clipboard

// Calculation diagnostics

// Stream redirectors
