#!/usr/bin/env python3
"""A directional coupler in silicon on insulator, drawn in the structure editor. One arm is a sub-device that is placed
twice; the variables gap and width move and reshape every part."""
from trelion import MATERIALS, Trelion, quoted, report

STACK = [("Substrate", "Si", 1), ("Buried oxide", "SiO2", 2), ("Silicon", "Si", 0.22), ("Cladding", "SiO2", 1)]  # um
COUPLED, BEND, FAN_OUT, RADIUS = 8, 8, 2, 3  # um: the straight part, and each S-bend's length and offset

trelion = Trelion()
trelion.new_project("Coupler")
trelion.run(f"""
    p.addsubnode(ktVariablesNode,Variables); Ref& v = p.findnode(Variables)
    v.addvariable(gap); v.setvariable(gap,0.2); v.addvariable(width); v.setvariable(width,0.5)
    p.addsubnode(FsDevice,Structure); Ref& n = p.findnode(Structure); Ref& d = n.device
    d.setmaterialsdatabase({quoted(MATERIALS)})""")

for index, (name, material, thickness) in enumerate(STACK, 1):
    layer = "layers[1]" if index == 1 else "addlayer()"
    trelion.run(f"""Ref& l = d.physicallayers.{layer}; l.name="{name}"; l.thickness={thickness}
                    l.setspec(3); l.material.setname({material})""")

# Beside the shapes of its mask the silicon is etched away, and oxide fills its place.
trelion.run("""
    Ref& m = d.objectlayers.layers[1]; m.name="Guides"; m.operation=3; m.settoplayer(3); m.setetchstoplayer(2)
    m.setfillspec(3); m.fillmaterial.setname(SiO2)""")

# The upper arm, with the middle of its straight part at its origin. Turned by half a turn it is the lower one.
trelion.run(f"""
    Ref& arm = d.addsubfsdevice(-17,17,-1,7); arm.name="Arm"
    Ref& s = arm.addrectangle(1,0,0,0,{COUPLED},1); s.sizex=width""")
for side, angle in (1, 0), (-1, 180):
    trelion.run(f"""
        Ref& s = arm.addsinusoidalpath(1,{side * COUPLED / 2},0,{angle},{BEND},{side * FAN_OUT},1,1,0,0)
        s.width1=width; s.width2=width
        Ref& s = arm.addarc(1,{side * (COUPLED / 2 + BEND)},{FAN_OUT},{angle},{side * RADIUS},90,1); s.pathwidth=width""")
trelion.run("""
    Ref& upper = d.addfsdeviceref(0,0,1); upper.positionx=(gap+width)/2
    Ref& lower = d.addfsdeviceref(0,0,1); lower.positionx=-(gap+width)/2; lower.angle=180""")

for gap, width in (0.2, 0.5), (0.3, 0.45):
    trelion.run(f"v.setvariable(gap,{gap}); v.setvariable(width,{width}); d.crop()")
    report(f"size along x, gap {gap} (um)", trelion.number("d.xmax") - trelion.number("d.xmin"),
           f"{gap + width + 2 * (FAN_OUT + RADIUS):.4g}, from the sizes")

trelion.run("d.setdimensions(-17,17,-7,7); d.addendsection(0)")
trelion.save_project("coupler.prj")
