/*
 * Shows a mode's colour map and lets the user export it or change its colours. The canvas keeps no
 * profile, so after a resize or a colour change it calls `redraw_`, whose owner is expected to
 * come back through ShowProfile. The field code stored there decides which colour scheme the menu
 * ticks and changes.
 */
#include "wx/wglib/modewindows/previewcanvas.h"

#include <wx/menu.h>

#include "common/process/ktrun.h"
#include "ui/charts/maps/schemeeditor.h"
#include "ui/toolkit/wxtext.h"
#include "wx/wglib/plots/modeplots.h"
#include "wx/wglib/profiles/wgvmprofile.h"

PreviewCanvas::PreviewCanvas(wxWindow* parent, std::function<void()> redraw)
    : vzCanvas(parent, wxID_ANY, wxDefaultPosition, wxDefaultSize),
      redraw_(std::move(redraw)),
      chart_(new vzPlotraneW),
      code_(kProfileEnergyDensity) {
    InsertWidget(chart_, true, 0);
    DisableFocusFromKeyboard();
    Bind(wxEVT_SIZE, [this](wxSizeEvent& event) {
        event.Skip();
        // The guide keeps its proportions.
        CallAfter([this] {
            if (!running && !error) redraw_();
        });
    });
    Bind(wxEVT_RIGHT_DOWN, [this](wxMouseEvent& event) { PopUpMenu(event); });
    // The menu ids must stay contiguous, with the schemes last, for this one range to catch them
    // all.
    Bind(
        wxEVT_MENU, [this](wxCommandEvent& event) { OnChartMenu(event.GetId()); }, kIdExport,
        kIdFirstScheme + kvzMapSchemeCount - 1);
}

void PreviewCanvas::ShowProfile(const wgVMProfile& profile, int code, const WGuide* guide) {
    code_ = code;
    wgPlotModeColourMap(profile, *chart_, code, guide);
    // A later success shows the canvas again.
    Show(!error);
}

void PreviewCanvas::PopUpMenu(const wxMouseEvent& event) {
    if (running) return;
    wxMenu menu;
    menu.Append(kIdExport, "&Export image");
    menu.Append(kIdEditScheme, "Edit &current mapscheme");
    auto* schemes = new wxMenu;
    for (int n = 0; n < kvzMapSchemeCount; ++n)
        schemes->AppendCheckItem(kIdFirstScheme + n, ToWx(vzGetMapScheme(n).name))->Check(n == wgMapSchemeOf(code_));
    menu.AppendSubMenu(schemes, "mapschemes...");
    PopupMenu(&menu, event.GetPosition());
}

void PreviewCanvas::OnChartMenu(int id) {
    if (id == kIdExport) return CmVZExport();
    // Id 5 selects scheme 2. The choice is stored per field code outside this canvas, and a
    // cancelled edit returns without a redraw.
    if (id >= kIdFirstScheme)
        wgMapSchemeOf(code_) = id - kIdFirstScheme;
    else if (EditMapScheme(wxGetTopLevelParent(this), vzGetMapScheme(wgMapSchemeOf(code_))).DoExecute() != kDialogOk)
        return;
    redraw_();
    error.display();
}
