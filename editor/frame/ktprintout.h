#pragma once

// Printing what a canvas shows. All editor windows share one page set-up, which lasts as long as the program.

#include <wx/print.h>
#include <wx/weakref.h>

#include "ui/canvas/uicanvas.h"

/// One page with the canvas's view, as large as it fits inside margins of 20 mm without being distorted.
class ktPrintout : public wxPrintout {
public:
    ktPrintout(const wxString& title, uiCanvas& canvas) : wxPrintout(title), canvas_(&canvas) {}

    bool HasPage(int page) override { return page == 1; }
    void GetPageInfo(int* minPage, int* maxPage, int* firstPage, int* lastPage) override;
    /// False without a device context, and when the canvas is gone.
    bool OnPrintPage(int page) override;

private:
    wxWeakRef<uiCanvas> canvas_;
};

/// These show their failures.
void ktPrintCanvas(wxWindow& parent, uiCanvas& canvas);
void ktPreviewCanvas(wxWindow& parent, uiCanvas& canvas);
void ktEditPageSetup(wxWindow& parent);
