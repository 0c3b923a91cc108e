#!/usr/bin/env python3
"""A ridge Fabry-Perot laser: its mode, its light-current curve, its threshold and its slope."""
from guides import add_gain_section, add_laser_ridge
from laser_theory import light_current_curve
from trelion import Trelion, draw, report

LENGTH, REFLECTION = 300, 0.3  # um; of the power, at each facet

trelion = Trelion()
trelion.new_project("Laser")
add_laser_ridge(trelion)
confinement = trelion.number("m.modedata.gammaE")
loss = trelion.number("m.modedata.alpha")  # 1/um
report("effective index", trelion.number("m.neff()"), "3.2324, separate calculation", digits=5)
report("confinement", confinement, "0.086, separate calculation")
report("loss (1/cm)", loss * 1e4, "10.9, separate calculation")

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

threshold, slope, power = light_current_curve(LENGTH, confinement, loss, REFLECTION)
report("threshold (mA)", trelion.number("q.ith"), f"{threshold:.1f}, separate calculation")
report("slope of one facet (W/A)", trelion.number("q.dqe"), f"{slope:.3f}, separate calculation")
report("power of one facet at 40 mA (mW)", trelion.number("q.fitpower(40); q.fitpowerval"),
       f"{power:.1f}, separate calculation")

current, power = trelion.recording("i.currinst")[1], trelion.recording("w")[1]
draw("laser.png", "current (mA)", "power of one facet (mW)", {"simulated": (current, power)})
trelion.save_project("laser.prj")
