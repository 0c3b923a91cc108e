#pragma once

#include <string>
#include <vector>

#include "ui/charts/engine/vztypes.h"
#include "ui/dialogs/ddialog.h"

/// A panel of a chart dialog that shows colours as patches, each beside the control that changes it.
class DPaintPanel : public DPanel {
public:
    DPaintPanel(wxWindow* parent, const char* panelName) : DPanel(parent, panelName) {}

    /// Paints the placeholder in the colour, or in the named colour that the editor shows if that is a choice.
    /// Patches after the tenth are ignored.
    void AddPatch(const char* placeholder, const char* editor, vzColour colour);
    /// Runs the colour dialog on the vzColour at `field` and shows the result in the editor's patch.
    void EditColours(const char* editor, void* field);
    void UpdateCanvas();

    // Each binds a variable, which must outlive the panel, to its controls.
    void ConnectColour(vzColour& colour, const char* placeholder, const char* button);
    void ConnectNamedColour(int& index, const char* placeholder, const char* choice);
    void ConnectScheme(int& index, const char* choice, const char* button);

private:
    struct Patch {
        wxWindow* placeholder;
        std::string editor;
        vzColour colour;
    };

    void PaintPatch(const Patch& patch);

    std::vector<Patch> patches_;
};

/// A rectangle of the colour with an outline that shows in any theme.
void vzPaintPatch(wxDC& dc, const wxRect& area, vzColour colour);
