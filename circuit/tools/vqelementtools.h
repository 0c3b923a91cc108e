#pragma once

#include <memory>

class VqEditorFrame;
class wxMenu;

/// The placement tools of one circuit window, with their buttons, palettes and menu entries. It binds their commands
/// and update rules on the frame itself.
class VqElementTools {
public:
    /// The frame owns it, and need not have a circuit or a canvas yet.
    explicit VqElementTools(VqEditorFrame& frame);
    ~VqElementTools();

    /// Whether the id is that of a button which stays pressed while its tool is in use.
    static bool IsToolCommand(int id);

    /// Appends to the frame's toolbar the building-block button, then one for each group of tools.
    void AddButtons(bool withBlocks);
    void AddLabelButton();
    /// Appends a sub-menu for each kind of object.
    void BuildInsertMenu(wxMenu& menu, bool withBlocks);

    /// The frame shows another circuit, as after an undo.
    void OnCircuitReplaced();
    /// The user has chosen the libraries anew: their first block becomes the current one.
    void OnLibrariesChosen();

private:
    class Palettes;
    std::unique_ptr<Palettes> palettes_;
};
