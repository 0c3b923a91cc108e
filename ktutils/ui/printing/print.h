#pragma once

// Printing of anything that can draw itself. There is one open page for the whole program, so several plots can share
// a sheet.

#include <string>

#include "ui/printing/drawcallback.h"

class wxWindow;

/// Asks for the layout, in millimetres, and remembers it for the next time. Answers 1 after OK; only then are the
/// outputs set.
int PrintDlgFunc(wxWindow* parent, int* xSize, int* ySize, int* xOffset, int* yOffset, int* colourMode, bool* eject,
                 bool* verticalStack);

/// Draws onto the open page at once; sizes and offsets are in millimetres. With `verticalStack` the next plot's offset
/// counts from the bottom of this one. `eject` sends the page to the default printer; where there is none, the
/// desktop's print dialog offers a file. A page still open when the program ends is sent then.
/// Does nothing while an error is pending; failures are in `error`.
void DoPrint(ktDrawCallback callback, void* data, int xSize, int ySize, int xOffset, int yOffset, int colourMode,
             bool eject, bool verticalStack);

/// Sends the page, if one is open. The main window does so before it closes: later there is no window for a dialog.
void ktEjectPage();

/// While one of these lives, each ejected page becomes this PDF file and no printer is asked.
class ktPrintToPdf {
public:
    explicit ktPrintToPdf(std::string path);
    ~ktPrintToPdf();
    ktPrintToPdf(const ktPrintToPdf&) = delete;
    ktPrintToPdf& operator=(const ktPrintToPdf&) = delete;

private:
    std::string outerPath_;
};
