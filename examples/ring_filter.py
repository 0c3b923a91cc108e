#!/usr/bin/env python3
"""A ring resonator on a bus guide. A new source sends one impulse, so one run gives the whole spectrum."""
import cmath
import math

from trelion import Trelion, draw, report

LENGTH, INDEX, GROUP_INDEX = 100, 2.48, 4.2  # um; 160 waves fit into the ring at 1.55 um
LOSS, COUPLING = 3, 0.1  # 1/cm; of the power

trelion = Trelion()
trelion.new_project("Ring")
trelion.new_circuit("Circuit")
trelion.run(f"""
    Ref& s = d.addwgsection(1,4,-1); s.setangle(180)
    s.length={LENGTH}; s.effindexte={INDEX}; s.effgroupindexte={GROUP_INDEX}; s.efflosste={LOSS}
    Ref& k = d.addpowercoupler(1,4,0.5); k.coupcoeffl1r2te={COUPLING}
    d.addlink(1,2,4,1,1); d.addlink(1,1,2,2,2); d.addoptosource(1,2,1)
    Ref& o = d.addmonitor(1,2,1); o.enablespecmeas=2; Ref& o = d.addmonitor(1,2,3); o.enablespecmeas=1
    t.totaltime=0.5; t.run()
    a.monitorchoice=1; a.referencechoice=1; a.magnitudetype=0; a.buildspectrum()""")
curve = sorted(point for point in zip(trelion.numbers("a.xdata"), trelion.numbers("a.data")) if abs(point[0]) < 9)


def closed_form(offset):
    """The transmission at so many nm from 1.55 um."""
    phase = 2 * math.pi * LENGTH * (INDEX / 1.55 + GROUP_INDEX * (1 / (1.55 + offset / 1000) - 1 / 1.55))
    round_trip, through = math.exp(-LOSS * LENGTH * 1e-4 / 2) * cmath.exp(-1j * phase), math.sqrt(1 - COUPLING)
    return abs((through - round_trip) / (1 - through * round_trip)) ** 2


def dip_between(low, high):
    return min((point for point in curve if low < point[0] < high), key=lambda point: point[1])


report("transmission at resonance", dip_between(-3, 3)[1], f"{closed_form(0):.4f}, closed form")
report("free spectral range (nm)", (dip_between(3, 9)[0] - dip_between(-9, -3)[0]) / 2,
       f"{1.55**2 / (GROUP_INDEX * LENGTH) * 1000:.3f}, closed form")
offsets = [offset for offset, _ in curve]
draw("ring_filter.png", "wavelength from 1550 nm (nm)", "transmission",
     {"simulated": tuple(zip(*curve)), "closed form": (offsets, [closed_form(offset) for offset in offsets])})
trelion.save_project("ring_filter.prj")
