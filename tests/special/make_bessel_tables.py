#!/usr/bin/env python3
"""Writes the reference values of the Coulomb and Bessel functions and of the cross products to data. Needs mpmath."""

from pathlib import Path

from mpmath import (besseli, besselj, besselk, bessely, exp, hyp1f1, hyperu, log, loggamma, mp, mpc, nstr, odefun, pi,
                    rgamma, sqrt)

COULOMB, SPHERICAL, CYLINDRICAL, MODIFIED = range(4)

# (x, order)
BESSEL = [
    (2, 0), (3, 1 / 3), (30 + 4j, 2.5), (1e9, 7.25), (0.3 - 25j, 1 + 1j),
    # near integer orders
    (0.7, 1e-12), (0.2 + 0.1j, 3 - 1e-9), (5 - 2j, -4), (1e-3, -2 + 1e-13), (1e-6, -0.5), (4, 2 + 1e-10j),
    # near and on the negative real axis
    (-6, 1.3), (-6 + 1e-9j, 1.3), (-6 - 1e-15j, 1.3), (-40 - 1e-3j, -7.5), (-20 - 1e-6j, -0.25 - 4.9j),
    # tiny arguments
    (1e-200, 0), (1e-20j, 1.5), (-1e-30 + 1e-30j, 0.2 + 3j),
    # large orders, on both sides of the turning point and at it
    (60, 120.5), (200, 200), (200.001, 200), (400 + 10j, 150.25), (35 + 1j, 31 - 2j), (70, -90.3), (-100 + 5j, 80 + 9j),
    (10, 40j), (-87, -83.7j), (30 + 30j, 3 + 15j), (50j, 60), (-57 + 47j, -19.5 + 105j),
]
# (x, eta, order)
COULOMB_POINTS = [
    (5, 1.5, 0), (20, -4, 3), (1, 15, 0), (1000, 30, 2), (1e-8, 0.5, 1), (3 + 2j, 1 - 1j, 0.5 + 2j), (-8 + 1j, 2, 1.25),
    (-3 - 4j, -0.5j, 0), (6, 2, -2.3), (2, 8, -2), (0.07j, -4.97j, 0.04), (40, 20, 50),
]
# (x, order)
REAL = [
    (5, 0.5), (1e-12, 0), (1e-11, 1), (1e-5, 3), (1e-5, 2.5), (0.1, 10), (0.11, 10), (1, 200), (700, 3), (2.5, -1.7),
    (90, 100.5), (2400, 2500.5),
]
# (r1, r2, k, beta, eps)
LAYERS = [
    (-0.5, 0.5, 6, 5, 0.5), (-1, 1, 6, 5, 0.01), (-1, 1, 5, 6 + 0.01j, 0.01), (-1, 1, 6, 6, 0.01), (0, 2, 6, 5, -0.02),
    (1, -1, 6 + 0.1j, 5, 1e-9), (0, 3, 5, 6, 1e-12), (-1, 2, 6, 6, 1e-9), (0, 1, 6j, 5, 0.1), (0, 1, 6, -5, 0.05),
    (0, 1, 6, 6.0001, 1e-6),
]


def coulomb_pair(x, eta, order):
    plus, minus = loggamma(1 + order + 1j * eta), loggamma(1 + order - 1j * eta)
    factor = 2**order * exp((plus + minus - pi * eta) / 2) * rgamma(2 * order + 2)
    f = factor * x ** (order + 1) * exp(1j * x) * hyp1f1(order + 1 + 1j * eta, 2 * order + 2, -2j * x)
    i = 1j if x.imag >= 0 else -1j
    a, z = order + 1 + i * eta, -2 * i * x
    phase = x - eta * log(2 * x) - order * pi / 2 + (plus - minus) / 2j
    return f, exp(i * phase) * z**a * hyperu(a, 2 * order + 2, z) - i * f


def functions(kind, x, eta, order):
    """The regular function and its derivative, then the irregular one and its derivative."""
    if kind == COULOMB:
        order += mp.mpf(10) ** -40  # off the poles of 1F1
        h = mp.mpf(10) ** -25
        (f, g), above, below = (coulomb_pair(x + d, eta, order) for d in (0, h, -h))
        return [f, (above[0] - below[0]) / (2 * h), g, (above[1] - below[1]) / (2 * h)]
    shift, factor = (0.5, sqrt(pi / 2) / sqrt(x)) if kind == SPHERICAL else (0, 1)
    limits = dict(maxterms=10**5, maxprec=10**5) if abs(order) > 1000 else {}
    values = []
    for bessel, sign in [(besseli, 1), (besselk, -1)] if kind == MODIFIED else [(besselj, -1), (bessely, -1)]:
        here, above = (factor * bessel(order + shift + k, x, **limits) for k in (0, 1))
        values += [here, order / x * here + sign * above]
    return values


def wave_row(kind, x, eta, order):
    mp.dps = int((120 if kind == COULOMB else 30) + abs(x.imag) + 3 * abs(order.imag))  # room for what cancels
    x, eta, order = mpc(x), mpc(eta), mpc(order)
    f, fp, g, gp = functions(kind, x, eta, order)
    if kind == COULOMB:
        travelling = [g + 1j * f, gp + 1j * fp, g - 1j * f, gp - 1j * fp]
    else:
        travelling = [f + 1j * g, fp + 1j * gp, f - 1j * g, fp - 1j * gp]
    return [x, eta, order, f, fp, g, gp] + ([] if kind == MODIFIED else travelling)


def layer_row(*layer):
    """The products solve Bessel's equation in x2, and at x2 = x1 they are 0 or the Wronskian."""
    r1, r2, k, beta, eps = layer = [mpc(value) for value in layer]
    x1, width, order = k / eps + k * r1, k * (r2 - r1), beta / eps

    def slopes(t, y):
        x = x1 + t * width
        return [width * y[1], width * (((order / x) ** 2 - 1) * y[0] - y[1] / x)]

    p0, p2 = odefun(slopes, 0, [mpc(0), mpc(1)])(1)
    p1, p3 = odefun(slopes, 0, [mpc(-1), mpc(0)])(1)
    return layer + [2 / (pi * x1) * p for p in (p0, p1, p2, p3)]


def write(name, columns, rows):
    def text(number):
        return repr(float(number)) if float(number) == number else nstr(number, 14)

    with open(Path(__file__).parent / "data" / name, "w") as table:
        table.write(f"// {columns}; each as its real and imaginary part; made by make_bessel_tables.py\n")
        for row in rows:
            table.write(" ".join(text(part) for value in row for part in (mpc(value).real, mpc(value).imag)) + "\n")


COLUMNS = "x, eta, order, the regular function and its derivative, the irregular one, the outgoing and incoming ones"
write("coulomb.txt", COLUMNS, (wave_row(COULOMB, *point) for point in COULOMB_POINTS))
for name, kind, points in [("spherical", SPHERICAL, BESSEL[:16]), ("cylindrical", CYLINDRICAL, BESSEL),
                           ("modified", MODIFIED, [point for point in BESSEL if abs(point[0]) < 1e3])]:
    write(name + ".txt", COLUMNS, (wave_row(kind, x, 0, order) for x, order in points))
mp.dps = 30
write("realbessel.txt", "x, order, J, J', Y, Y', I, I', K, K'",
      ([x, order] + [v for kind in (CYLINDRICAL, MODIFIED) for v in functions(kind, mp.mpf(x), 0, mp.mpf(order))]
       for x, order in REAL))
write("besselproducts.txt", "r1, r2, k, beta, eps, P0 to P3", (layer_row(*layer) for layer in LAYERS))
