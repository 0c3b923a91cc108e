#!/usr/bin/env python3
"""A quarter-wave-shifted DFB laser at 40 mA: its spectrum, its side-mode suppression and its modulation response."""
from guides import add_gain_section, add_laser_ridge
from laser_theory import Laser, phase_shifted_line, relaxation_peak
from trelion import OUTPUT, Trelion, draw, quoted, report

KAPPA = 0.006  # 1/um

trelion = Trelion()
trelion.new_project("DFB")
add_laser_ridge(trelion)
period = 1.55 / (2 * trelion.number("m.neff()"))
theory = Laser(300, trelion.number("m.modedata.gammaE"), trelion.number("m.modedata.alpha"), current=40)
expected_power, expected_line, power_inside = phase_shifted_line(theory, KAPPA)

# Two gratings with kappa L = 0.9 each; the second is shifted by half a period, a quarter of a wave.
trelion.new_circuit("Circuit")
for z in (3, 5):
    add_gain_section(trelion, z, length=150)
    trelion.run(f"Ref& k = s.insertcouplingparms(1); k.gperiod={period}; k.realkappa=({KAPPA},0)")
trelion.run("""
    s.gratphaseshift=180; d.addlink(1,1,2,2,1)
    Ref& i = d.addcurrdrive(1,1,1); Ref& j = d.addcurrdrive(1,2,1)
    Ref& o = d.addmonitor(1,2,2); o.enablespecmeas=1; Ref& w = o.instrumentlist.insert(facetP,1)""")
for drive in "ij":
    trelion.run(f"Ref& r = {drive}.elecsig.insert(RAMP,1); r.tw=100; r.f2=20")

OUTPUT.mkdir(parents=True, exist_ok=True)
trelion.run(f"""
    t.totaltime=5; t.run(); t.inistatefile={quoted(OUTPUT / "dfb_on")}; t.savestate()
    a.tstart=3; a.fftsize1D=16384; a.filterwidth=11; a.buildspectrum()""")
settled = [power for time, power in zip(*trelion.recording("w")) if time > 3]
wavelengths, levels = trelion.numbers("a.xdata"), trelion.numbers("a.data")
highest = max(levels)
report("power of one end (mW)", sum(settled) / len(settled), f"{expected_power:.1f}, separate calculation")
report("line from the Bragg wavelength (nm)", wavelengths[levels.index(highest)],
       f"{expected_line:.1f}, separate calculation")
report("side-mode suppression (dB)", trelion.number("a.smsr"), "45 to 55, separate calculation")
draw("dfb_spectrum.png", "wavelength from 1550 nm (nm)", "power relative to the line (dB)",
     {"spectrum": (wavelengths, [level - highest for level in levels])})

# From the saved state and without noise, one small impulse of current gives the response at all frequencies.
for drive in "ij":
    trelion.run(f"""
        {drive}.elecsig.delete(1); Ref& r = {drive}.elecsig.insert(IMPULSE,1)
        r.tw=100; r.ti=0.5; r.bias=20; r.ampl=0.1""")
trelion.run("""
    t.inistatetype=1; t.enoptonoise=0; t.enelecnoise=0; t.ennenoise=0; t.totaltime=2.5; t.run()
    a.spectrumtype=4; a.referencechoice=1; a.magnitudetype=0; a.filterwidth=1; a.tstart=0.45; a.xaxismax=20000
    a.buildspectrum()""")
curve = [(f / 1000, response) for f, response in zip(trelion.numbers("a.xdata"), trelion.numbers("a.data")) if f >= 1000]
report("relaxation peak (GHz)", max(curve, key=lambda point: point[1])[0],
       f"{relaxation_peak(theory, power_inside):.1f}, separate calculation")
draw("dfb_response.png", "frequency (GHz)", "response (W/mA)", {"response": tuple(zip(*curve))})
trelion.save_project("dfb_laser.prj")
