#!/usr/bin/env python3
"""Writes data/gamma.txt, the reference values of ln Gamma and digamma. Needs mpmath."""

from pathlib import Path

import mpmath

mpmath.mp.dps = 260

REAL_PARTS = [-170.3, -20.5, -3 - 1e-9, -3, -3 + 1e-9, -2.5, -0.25, 0, 1e-200, 0.5, 1, 2, 6.99, 7, 14.5, 1e3, 1e12]
IMAGINARY_PARTS = [0, 1e-8, -0.7, 12, -400]

with open(Path(__file__).parent / "data" / "gamma.txt", "w") as table:
    table.write("// z, ln Gamma(z), digamma(z), each as its real and imaginary part; made by make_gamma_table.py\n")
    for x in REAL_PARTS:
        for y in IMAGINARY_PARTS:
            if y == 0 and x <= 0 and x == int(x):
                continue
            z = mpmath.mpc(x, y)
            values = [z, mpmath.loggamma(z), mpmath.diff(mpmath.loggamma, z)]  # mpmath.digamma never ends near a pole
            table.write(" ".join(repr(float(part)) for v in values for part in (v.real, v.imag)) + "\n")
