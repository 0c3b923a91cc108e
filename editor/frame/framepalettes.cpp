// The three layer palettes of a window, and their buttons.

#include <wx/aui/auibar.h>

#include "editor/frame/kteditorframe.h"
#include "editor/palettes/layerpalettes.h"

namespace {

// Manages the layer palettes, which are made on first use and kept in the main frame, so windows
// with the same main frame share them. A command id minus the first palette id gives the slot,
// both in the table of kinds and in palettes_. TogglePalette creates a missing palette through the
// function in the table and then shows or hides it, while an update handler ticks the command of a
// palette that is on screen.
struct PaletteKind {
    int id;
    const char* picture;
    const char* title;
    ktPalette* (*create)(ktEditorFrame&, const wxPoint&);
};

template <class Palette>
constexpr PaletteKind KindOf(int id, const char* picture) {
    // A lambda without captures converts to a plain function pointer, which lets the table be
    // constexpr.
    return {id, picture, Palette::kTitle,
            [](ktEditorFrame& frame, const wxPoint& position) -> ktPalette* { return new Palette(frame, position); }};
}

// The order must follow the command ids, since SlotOf picks the entry: the id one above
// kCmdPhysicalLayerPalette gives slot 1, the second line.
constexpr PaletteKind kPalettes[] = {
    KindOf<ktPhysicalLayerPalette>(kCmdPhysicalLayerPalette, "IDB_physical_layer_palette"),
    KindOf<ktObjectLayerPalette3D>(kCmdObjectLayerPalette3D, "IDB_object_layer_palette_3d"),
    KindOf<ktObjectLayerPalette2D>(kCmdObjectLayerPalette2D, "IDB_object_layer_palette_2d"),
};

int SlotOf(int id) {
    return id - kCmdPhysicalLayerPalette;
}

}  // namespace

void ktEditorFrame::BindPaletteCommands() {
    const auto checkWhileShown = [this](wxUpdateUIEvent& event) {
        const ktPalette* palette = GetPalette(event.GetId());
        event.Check(palette && palette->IsShown());
        event.Skip();
    };
    BindCommands(kCmdPhysicalLayerPalette, kCmdObjectLayerPalette2D, [this](int id) { TogglePalette(id); });
    Bind(wxEVT_UPDATE_UI, checkWhileShown, kCmdPhysicalLayerPalette, kCmdObjectLayerPalette2D);
}

void ktEditorFrame::AddPaletteButtons() {
    for (const PaletteKind& kind : kPalettes)
        AddToolButton(kind.id, kind.picture, kind.title, kind.title, wxITEM_CHECK);
}

ktPalette* ktEditorFrame::GetPalette(int id) {
    return GetMainFrame()->palettes_.at(SlotOf(id));
}

void ktEditorFrame::TogglePalette(int id) {
    ktEditorFrame& main = *GetMainFrame();
    // A reference to the slot, so the assignment below stores the new palette in the main frame.
    ktPalette*& palette = main.palettes_.at(SlotOf(id));
    if (!palette) {
        // The palette is created for the main frame but placed with regard to the window whose
        // command was used.
        palette = kPalettes[SlotOf(id)].create(main, ktGetPalettePosition(*this, id));
        palette->MoveClearOf(main.palettes_);
    }
    palette->ToggleShown();
    CheckTool(id, palette->IsShown());
}

void ktEditorFrame::OutdatePalettes() {
    for (ktPalette* palette : palettes_)
        if (palette) palette->Outdate();
}
