#pragma once

// The 36 classic test problems of the least-squares solver.

#include "ktnr/fitting/nl2sol.h"

/// Sets the starting point, and n and p where the problem fixes them. An unknown number gives problem 1.
void XINIT(int& n, int& p, double* x, int problem);

// The callbacks of the problem userInts[1]. They do nothing for an unknown one and refuse sizes that it does not have.

void TESTR(int n, int p, double* x, int& nf, double* r, int* userInts, double* userReals, NL2UserFunction userFunction);
void TESTJ(int n, int p, double* x, int& nf, double** j, int* userInts, double* userReals,
           NL2UserFunction userFunction);

/// Solves a problem with all defaults and adds a line to the summary on the standard output. With `restart` it goes on
/// from where the run before ended.
void NLTEST(int& n, int& p, int problem, const char* title, int restart);
