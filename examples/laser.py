#!/usr/bin/env python3
"""A ridge Fabry-Perot laser: its mode, its light-current curve, its threshold and its slope."""
import math

from guides import RIDGE_WIDTH, WELL_THICKNESS, add_gain_section, add_laser_ridge
from trelion import Trelion, draw, report

LENGTH, REFLECTION = 300, 0.3  # um; of the power, at each facet

trelion = Trelion()
trelion.new_project("Laser")
add_laser_ridge(trelion)
confinement = trelion.number("m.modedata.gammaE")
loss = trelion.number("m.modedata.alpha") * 1e4  # 1/cm
report("effective index", trelion.number("m.neff()"), "3.2324, separate calculation", digits=5)
report("confinement", confinement, "0.086, separate calculation")
report("loss (1/cm)", loss, "10.9, separate calculation")

# The current rises slowly from 0 to 60 mA, and an instrument behind one facet records the power.
trelion.new_circuit("Circuit")
add_gain_section(trelion, z=4, length=LENGTH)
trelion.run(f"""
    Ref& f = d.addfacet(1,2,0); f.reflcoeffte={REFLECTION}; Ref& f = d.addfacet(1,6,0); f.reflcoeffte={REFLECTION}
    d.addlink(1,2,2,1,1); d.addlink(1,1,2,3,1)
    Ref& i = d.addcurrdrive(1,1,1); i.enablecurrinst=1
    Ref& r = i.elecsig.insert(RAMP,1); r.tw=40; r.usef1=1; r.f1=0; r.f2=60
    Ref& o = d.addmonitor(1,3,2); Ref& w = o.instrumentlist.insert(facetP,1); w.responsetime=0.02; w.preplot=1
    t.totaltime=40; t.run()
    Ref& q = t.rundata.lifit; q.currinstidx=1; q.powrinstidx=2; q.runfit()""")

# At threshold the gain of the well, 1800/cm ln(N / 1.5e18), makes up for the losses, and the current for the
# recombination: under the ridge at least, and at most as far as the carriers diffuse, 0.9 um to each side.
mirror_loss = math.log(1 / REFLECTION) / (LENGTH * 1e-4)
density = 1.5e18 * math.exp((loss + mirror_loss) / (confinement * 1800))
per_width = 1.602e-16 * (1e8 * density + 1e-10 * density**2 + 7e-29 * density**3) * WELL_THICKNESS * LENGTH * 1e-12
slope = 1.2398 / 1.55 * mirror_loss / (loss + mirror_loss) / 2
report("threshold (mA)", trelion.number("q.ith"),
       f"{per_width * RIDGE_WIDTH:.1f} to {per_width * (RIDGE_WIDTH + 1.8):.1f}, rate equations")
report("slope of one facet (W/A)", trelion.number("q.dqe"), f"{slope:.3f}, rate equations")
report("power of one facet at 40 mA (mW)", trelion.number("q.fitpower(40); q.fitpowerval"), "9.9, separate calculation")

current, power = trelion.recording("i.currinst")[1], trelion.recording("w")[1]
draw("laser.png", "current (mA)", "power of one facet (mW)", {"simulated": (current, power)})
trelion.save_project("laser.prj")
