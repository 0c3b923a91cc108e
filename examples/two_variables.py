#!/usr/bin/env python3
"""Drives Trelion through its command server: makes a project of two variables, saves it and opens it again.

Run it with `./run.sh examples/two_variables.py`, or against a running program: examples/two_variables.py [FILE [PORT]]
"""
import os
import sys

from trelion import OUTPUT, Trelion, quoted

path = os.path.abspath(sys.argv[1] if len(sys.argv) > 1 else OUTPUT / "two_variables.prj")
os.makedirs(os.path.dirname(path), exist_ok=True)
trelion = Trelion(int(sys.argv[2]) if len(sys.argv) > 2 else None)
trelion.new_project("Ring")
trelion.run("p.addsubnode(ktVariablesNode,Geometry); Ref& v = p.findnode(Geometry)")
for name, value in [("radius", "25"), ("diameter", "2*radius")]:
    trelion.run(f"v.addvariable({name}); v.setvariable({name},{value})")
trelion.run(f"p.savetofile({quoted(path)})")
trelion.run("p.close()")

trelion.run(f"app.openproject({quoted(path)})")
trelion.run(f"Ref& v = app.subnodes[{trelion.run('app.numsubnodes()')}].findnode(Geometry)")
print("diameter =", trelion.run("v.getvariable(diameter)"))
print("with a radius of 40:", trelion.run("v.setvariable(radius,40); v.getvariable(diameter)"))
