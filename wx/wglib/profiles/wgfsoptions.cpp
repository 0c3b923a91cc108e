/*
 * Holds the one set of far-field options for the whole program and publishes them to scripts, with
 * limits on the sizes and on the numbered choices.
 */
#include "wx/wglib/profiles/wgfsoptions.h"
#include "common/commands/valuelimits.h"

KT_IMPLEMENT_CLASS(wgFSoptions, KTObject)

wgFSoptions& wgFSoptions::Global() {
    // Created on the first call and handed out by reference, so a change made through one mode
    // applies to all.
    static wgFSoptions options;
    return options;
}

void wgFSoptions::OnPublish() {
    KTObject::OnPublish();
    PublishVar("refindex", refindex, "[] rix of output medium");
    ktPublishInRange(*this, "nxfft", nxfft, {1}, "[] size of fft, x-dirn");
    ktPublishInRange(*this, "nyfft", nyfft, {1}, "[] size of fft, y-dirn");
    // The range covers exactly the choices listed in the text, so a further choice needs both
    // changed. The value also decides how `xscale` and `yscale` below are read.
    ktPublishInRange(*this, "scaletype", scaletype, {0, 3}, "[] 0=NFscale, 1=NF res'n, 2=FFrange,3=FF res'n");
    PublishVar("xscale", xscale, "[deg|um] x-scaling, defined by scaletype");
    PublishVar("yscale", yscale, "[deg|um] y-scaling, defined by scaletype");
    PublishVar("length", length, "[um] distance to projection plane");
    ktPublishInRange(*this, "nffxsize", nffxsize, {1}, "[-] grid size of 2d output profile");
    ktPublishInRange(*this, "nffysize", nffysize, {1}, "[-] grid size of 2d output profile");
    ktPublishInRange(*this, "projection", projection, {0, 2}, "[-] 0=spherical 1=planar 2=k-space");
    ktPublishInRange(*this, "peakwidthtype", peakwidthtype, {0, 2}, "[-] 0=FWHM 1=1/e Width 2=1/e2 Width");
    PublishVar("ffxmin", ffxmin, "[deg|um] profile xmin");
    PublishVar("ffxmax", ffxmax, "[deg|um] profile xmax");
    PublishVar("ffymin", ffymin, "[deg|um] profile ymin");
    PublishVar("ffymax", ffymax, "[deg|um] profile ymax");
}
