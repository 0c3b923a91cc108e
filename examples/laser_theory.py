"""The lasers of laser.py and dfb_laser.py calculated without Trelion: carriers that diffuse across the ridge, and one
mode along it, to which each place across gives light by its own gain.

Lengths are in um, times in ns, frequencies in GHz, currents in mA, powers in mW, gains and losses in 1/um.
"""
import cmath
import math

from guides import RIDGE_WIDTH, WELL_THICKNESS

LAMBDA, GROUP_INDEX = 1.55, 3.6
SPEED = 299792.458 / GROUP_INDEX
CARRIERS = 1e-12 / 1.602e-19  # per ns and mA
PHOTONS = CARRIERS * LAMBDA / 1.2398  # per ns and mW

# Of the material "Well", with densities in 1/um3
TRANSPARENCY, GAIN, COMPRESSION, LINEWIDTH_FACTOR = 1.5e6, 0.18, 3e-5, 3
DEFECTS, RADIATIVE, AUGER, DIFFUSION = 0.1, 1e-7, 7e-14, 0.5

# By the effective-index method the mode's field goes as a cosine across the ridge, and falls off beside it.
COSINE, DECAY = 1.021, 1.629  # per um
WELL_WIDTH, PLACES, SLICES = 8, 80, 60


class Laser:
    """At one current. The loss is that of its mode."""

    def __init__(self, length, confinement, loss, current):
        self.length, self.loss, self.current = length, loss, current
        cell, edge = WELL_WIDTH / PLACES, RIDGE_WIDTH / 2
        across = [abs((i + 0.5) * cell - WELL_WIDTH / 2) for i in range(PLACES)]
        light = [(math.cos(COSINE * min(x, edge)) * math.exp(-DECAY * max(x - edge, 0))) ** 2 for x in across]
        self.overlaps = [confinement * each / sum(light) for each in light]
        self.area, self.exchange = cell * WELL_THICKNESS, DIFFUSION / cell**2
        self.pump = [CARRIERS / (RIDGE_WIDTH * WELL_THICKNESS * length) * (x < edge) for x in across]  # per mA
        self.densities, self.known_gains = [2 * TRANSPARENCY] * PLACES, {}

    def gains(self, power):
        """What each place gives to light of that power, and what a further carrier adds to it."""
        for N, overlap in zip(self.densities, self.overlaps):
            share = overlap / (1 + COMPRESSION * overlap * power * PHOTONS / (SPEED * self.area))
            if N > TRANSPARENCY:
                yield share * GAIN * math.log(N / TRANSPARENCY), share * GAIN / N
            else:
                yield share * GAIN * (N / TRANSPARENCY - 1), share * GAIN / TRANSPARENCY

    def losses(self, power):
        """The density that each place loses in a ns, and how that grows with the density."""
        photons = power * PHOTONS / self.area
        for N, (gain, slope) in zip(self.densities, self.gains(power)):
            yield (N * (DEFECTS + N * (RADIATIVE + N * AUGER)) + photons * gain,
                   DEFECTS + N * (2 * RADIATIVE + N * 3 * AUGER) + photons * slope)

    def diffuse(self, rates, sources):
        """The densities that the sources keep up while each place loses them at its rate."""
        fixed, share, steps, densities = 0, 0, [], [0]
        for i, (rate, source) in enumerate(zip(rates, sources)):
            left, right = self.exchange * (i > 0), self.exchange * (i < PLACES - 1)
            pivot = rate + left * (1 - share) + right
            fixed, share = (source + left * fixed) / pivot, right / pivot
            steps.append((fixed, share))
        for fixed, share in reversed(steps):
            densities.append(fixed + share * densities[-1])
        return densities[:0:-1]

    def settle(self, power):
        """Newton's method, from the densities at hand."""
        for _ in range(20):
            losses, rates = zip(*self.losses(power))
            sources = [self.current * pump - loss + rate * N
                       for pump, loss, rate, N in zip(self.pump, losses, rates, self.densities)]
            self.densities = [max(new, old / 5) for new, old in zip(self.diffuse(rates, sources), self.densities)]

    def modal_gain(self, power):
        """For light of that power, and for the faintest beside it, which the index follows."""
        low = int(power)
        for known in {low, low + 1} - self.known_gains.keys():
            self.settle(known)
            self.known_gains[known] = [sum(gain for gain, _ in self.gains(each)) for each in (known, 0)]
        return [a + (b - a) * (power - low) for a, b in zip(self.known_gains[low], self.known_gains[low + 1])]


def light_current_curve(length, confinement, loss, reflection):
    """Of one facet of a Fabry-Perot laser: its threshold, its slope there in W/A, and its power at 40 mA."""
    at_20, at_40, at_60 = [facet_power(Laser(length, confinement, loss, current), reflection)
                           for current in (20, 40, 60)]
    slope, bend = (at_60 - at_20) / 40, (at_60 - 2 * at_40 + at_20) / 800
    slope_at_threshold = math.sqrt(slope**2 - 4 * bend * at_40)
    return 40 + (slope_at_threshold - slope) / (2 * bend), slope_at_threshold, at_40


def facet_power(laser, reflection):
    def round_trip(power):
        """Of light that falls on the left facet with that power."""
        forward, backward = reflection * power, power
        for _ in range(SLICES):
            growth = (laser.modal_gain(forward + backward)[0] - laser.loss) * laser.length / SLICES
            forward, backward = forward * math.exp(growth), backward * math.exp(-growth)
        return reflection * forward / backward

    low, high = 0, 100
    while high - low > 1e-3:
        middle = (low + high) / 2
        low, high = (middle, high) if round_trip(middle) > 1 else (low, middle)
    return (1 - reflection) * low


def phase_shifted_line(laser, kappa):
    """Of a DFB laser with a quarter-wave shift in its middle, and no reflection at its ends: the power of one end, the
    distance from the Bragg wavelength in nm, and the power along the laser."""
    inside = []

    def entering(power, detuning):
        """The field that would have to enter at the right for that power to leave at the left."""
        forward, backward, length = 0, math.sqrt(power), laser.length / SLICES
        inside.clear()
        for i in range(SLICES):
            inside.append(abs(forward) ** 2 + abs(backward) ** 2)
            gain, whole_gain = laser.modal_gain(inside[-1])
            growth = (gain - laser.loss) / 2 + 1j * (LINEWIDTH_FACTOR * whole_gain / 2 - detuning)
            coupling = 1j * (kappa if i < SLICES / 2 else -kappa)
            root = cmath.sqrt(growth**2 + kappa**2)
            even, odd = cmath.cosh(root * length), cmath.sinh(root * length) / root
            forward, backward = ((even + growth * odd) * forward + coupling * odd * backward,
                                 (even - growth * odd) * backward - coupling * odd * forward)
        return backward

    power, detuning = 0.3 * (laser.current - 9), 0.01  # from where Newton's method finds the line
    for _ in range(8):
        field = entering(power, detuning)
        by_power = (entering(power * 1.001, detuning) - field) / (power * 0.001)
        by_detuning = (entering(power, detuning + 1e-6) - field) / 1e-6
        scale = (by_power.conjugate() * by_detuning).imag
        power -= (field.conjugate() * by_detuning).imag / scale
        detuning -= (by_power.conjugate() * field).imag / scale
    return power, -1e3 * detuning * LAMBDA**2 / (2 * math.pi * GROUP_INDEX), inside


def modulation(laser, inside, frequencies):
    """How much of its power the light gains, at each frequency, for 1 mA more. Its shape along the laser stays."""
    def light_from(slopes, densities):
        return sum(slope * N for slope, N in zip(slopes, densities))

    by_current, by_itself = [0] * len(frequencies), [0] * len(frequencies)
    slices = inside[::SLICES // 12]
    for power in slices:
        laser.settle(power)
        gains, slopes = zip(*laser.gains(power))
        changes = [1e3 * (more - gain) for gain, (more, _) in zip(gains, laser.gains(power * 1.001))]
        taken = [power * PHOTONS / laser.area * (gain + change) for gain, change in zip(gains, changes)]
        share = power / sum(slices)
        for i, frequency in enumerate(frequencies):
            rates = [rate + 2j * math.pi * frequency for _, rate in laser.losses(power)]
            by_current[i] += share * light_from(slopes, laser.diffuse(rates, laser.pump))
            by_itself[i] += share * (sum(changes) - light_from(slopes, laser.diffuse(rates, taken)))
    return [abs(current / (2j * math.pi * frequency / SPEED - itself))
            for frequency, current, itself in zip(frequencies, by_current, by_itself)]


def relaxation_peak(laser, inside):
    """The frequency at which the laser answers most to its current."""
    frequencies = [step / 10 for step in range(40, 160)]
    answers = modulation(laser, inside, frequencies)
    return frequencies[answers.index(max(answers))]
