#!/usr/bin/env python3
"""The modes of a silicon wire, by finite differences, and the fundamental mode of a step-index fibre."""
from guides import add_silicon_wire
from trelion import Trelion, draw, report

trelion = Trelion()
trelion.new_project("Modes")

add_silicon_wire(trelion, width=0.45)
trelion.run("e.update(); Ref& m = e.list[1]; m.modedata.update(1); m.profile.update()")
report("wire, TE index", trelion.number("m.neff()"), "2.356, separate calculation")
report("wire, TM index", trelion.number("e.list[2].neff()"), "1.738, separate calculation")
report("wire, TE group index", trelion.number("m.modedata.neffg"), "4.15, separate calculation")

# Ex along a line through the middle of the core: it jumps at the side walls.
trelion.run("m.profile.setfieldliney(1,1.11,0,3,200)")
field = [float(line.split()[-1].lstrip("(").split(",")[0]) for line in trelion.run("m.profile.fieldline").splitlines()]
peak = max(field, key=abs)
draw("modes.png", "x (um)", "Ex of the wire's TE mode",
     {"Ex": ([3 * i / (len(field) - 1) for i in range(len(field))], [value / peak for value in field])})

trelion.run("p.addsubnode(fwguideNode,Fibre); Ref& g = p.findnode(Fibre); Ref& e = g.evlist")
for layer, (size, n) in enumerate([(25, 1.4735), (37.5, 1.46)], 1):
    trelion.run(f"Ref& l = g.layers[{layer}]; l.size={size}; l.nr11={n}; l.nr22={n}; l.nr33={n}")
trelion.run("e.svp.lambda=0.85; e.update()")
report("fibre, LP01 index", trelion.number("e.list[1].neff()"), "1.47344554, dispersion equation", digits=9)
trelion.save_project("modes.prj")
