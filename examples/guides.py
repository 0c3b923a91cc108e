"""The waveguides of the examples. Statements know the one that was added last as g, and its list of modes as e."""
from trelion import MATERIALS, quoted

WELL_THICKNESS = 0.042  # um; six wells of 7 nm stand as one layer
RIDGE_WIDTH = 2  # um


def add_etched_guide(trelion, name, layers, widths, etch):
    """Three slices of one stack, whose outer two are etched down from the top; the top layer fills the gap."""
    trelion.run(f"""
        p.addsubnode(rwguideNode,{name}); Ref& g = p.findnode({name}); Ref& e = g.evlist
        g.setmaterbase({quoted(MATERIALS)}); g.insertslice(1)""")
    for i, settings in enumerate(layers, 1):
        trelion.run(f"g.slices[1].insertlayer({i}); Ref& l = g.slices[1].layers[{i}]; {settings}")
    trelion.run(f"""
        g.copyslab(1); g.insertslice(2); g.pasteslabref(2); g.insertslice(3); g.pasteslabref(3)
        g.slices[1].width={widths[0]}; g.slices[2].width={widths[1]}; g.slices[3].width={widths[2]}
        g.slices[1].etch={etch}; g.slices[3].etch={etch}""")


def add_silicon_wire(trelion, width):
    """220 nm of silicon in silica, in a window 3 um wide. The width may be an expression."""
    layers = [f"l.size={size}; l.nr11={n}; l.nr22={n}; l.nr33={n}" for size, n in [(1, 1.444), (0.22, 3.48), (1, 1.444)]]
    add_etched_guide(trelion, "Wire", layers, [f"(3-{width})/2", width, f"(3-{width})/2"], etch=1.22)
    trelion.run("e.svp.lambda=1.55; e.rvp.nx=200; e.rvp.ny=222; e.rvp.maxnmodes=2")


def add_laser_ridge(trelion):
    """A ridge of InP over a quantum-well layer, with its fundamental TE mode m solved by the effective-index method."""
    layers = [
        "l.material=nInP; l.size=2",
        "l.material=Guide; l.mx=1.25; l.size=0.125",
        f"l.material=Well; l.mx=0; l.size={WELL_THICKNESS}; l.cfseg=1",
        "l.material=Guide; l.mx=1.25; l.size=0.125",
        "l.material=pInP; l.size=1.6",
        "l.material=Air; l.size=0.5",
    ]
    add_etched_guide(trelion, "Ridge", layers, [3, RIDGE_WIDTH, 3], etch=2)
    trelion.run("""
        e.svp.solvid=6; e.rvp.maxnmodes=1; e.rvp.mintefrac=50; e.rvp.nx=160; e.rvp.ny=220
        e.update(); Ref& m = e.list[1]; m.modedata.update(0)""")


def add_gain_section(trelion, z, length):
    """A section s of the ridge g in the circuit d, drawn at z, with one contact."""
    trelion.run(f"""
        Ref& s = d.addgainwgsection(1,{z},0); s.length={length}; s.ncellw=16; g.copy(); s.pastewgref()
        s.csmodel.insertconnection(1); s.csmodel.alconnections[1].r=3000
        s.contacts[1].width1={RIDGE_WIDTH}; s.contacts[1].width2={RIDGE_WIDTH}""")
