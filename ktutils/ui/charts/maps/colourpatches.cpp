/*
 * Shows colours as filled rectangles in a dialog and ties them to the controls that change them. A
 * patch is stored under the name of its editor, and EditColours uses that name to find it again.
 * Changing a colour just marks the placeholders for repainting; the paint handler then picks the
 * colour from the choice control or from the patch itself. ConnectScheme adds no patch, but keeps
 * a list of scheme names in step with the scheme editor.
 */
#include "ui/charts/maps/colourpatches.h"

#include <wx/choice.h>
#include <wx/dcclient.h>
#include <wx/settings.h>

#include <algorithm>

#include "ui/charts/engine/vzcolouredit.h"
#include "ui/charts/engine/vzlibrary.h"
#include "ui/charts/lines/vzchartaxis.h"
#include "ui/charts/maps/schemeeditor.h"
#include "ui/dialogs/controls.h"
#include "ui/toolkit/wxtext.h"

namespace {

constexpr std::size_t kMostPatches = 10;
constexpr int kNamedColourCount = 20;

}  // namespace

void vzPaintPatch(wxDC& dc, const wxRect& area, vzColour colour) {
    dc.SetPen(wxSystemSettings::GetColour(wxSYS_COLOUR_GRAYTEXT));
    dc.SetBrush(wxColour(colour.red, colour.green, colour.blue));
    dc.DrawRectangle(area);
}

void DPaintPanel::AddPatch(const char* placeholder, const char* editor, vzColour colour) {
    if (patches_.size() == kMostPatches) return;
    wxWindow* const window = FindChild(placeholder);
    if (!window) DDFatal(std::string(placeholder) + " not found");
    // The handler keeps the index rather than a pointer to the patch, because the push_back below
    // and later ones may move the vector's elements.
    window->Bind(wxEVT_PAINT, [this, index = patches_.size()](wxPaintEvent&) { PaintPatch(patches_[index]); });
    patches_.push_back({window, editor, colour});
}

void DPaintPanel::PaintPatch(const Patch& patch) {
    // A button fails this cast, so its patch falls back on the stored colour. A choice is asked at
    // each paint, which is why UpdateCanvas is enough after a new selection.
    const auto* choice = dynamic_cast<wxChoice*>(FindChild(patch.editor));
    wxPaintDC dc(patch.placeholder);
    vzPaintPatch(dc, patch.placeholder->GetClientRect(),
                 choice ? vzPaletteColour(choice->GetSelection()) : patch.colour);
}

void DPaintPanel::UpdateCanvas() {
    for (const Patch& patch : patches_) patch.placeholder->Refresh();
}

void DPaintPanel::EditColours(const char* editor, void* field) {
    const auto patch = std::ranges::find(patches_, editor, &Patch::editor);
    if (patch == patches_.end()) return vzError("Code Error in DPaintPanel::EditColours", this);

    vzColour& colour = *static_cast<vzColour*>(field);
    // The dialog works on a copy, so the bound variable and the patch change together or, if it
    // returns false, not at all.
    if (vzColour chosen(colour.red, colour.green, colour.blue); vzColourEdit(this, chosen))
        colour = patch->colour = chosen;
    UpdateCanvas();
}

void DPaintPanel::ConnectColour(vzColour& colour, const char* placeholder, const char* button) {
    AddPatch(placeholder, button, colour);
    DConnect([this](const char* editor, DDialogB*, void* field) { EditColours(editor, field); }, button, &colour);
}

void DPaintPanel::ConnectNamedColour(int& index, const char* placeholder, const char* choice) {
    std::vector<std::string> names;
    for (int i = 0; i < kNamedColourCount; ++i) names.push_back(vzGetColourString(i));
    // Corrects the caller's variable itself, before it selects a list entry and a palette colour:
    // 20 or -1 becomes 1.
    if (index < 0 || index >= kNamedColourCount) index = 1;
    DConnect(index, choice, std::move(names));
    AddPatch(placeholder, choice, vzPaletteColour(index));
    DConnect([this](const char*, DDialogB*, void*) { UpdateCanvas(); }, choice);
}

void DPaintPanel::ConnectScheme(int& index, const char* choice, const char* button) {
    std::vector<std::string> names;
    for (int i = 0; i < kvzMapSchemeCount; ++i) names.push_back(vzGetMapScheme(i).name);
    if (index < 0 || index >= kvzMapSchemeCount) index = 0;
    DConnect(index, choice, std::move(names));

    auto* list = dynamic_cast<wxChoice*>(FindChild(choice));
    const auto edit = [list, &index](const char* name, DDialogB* dialog, void*) {
        DoSchemeEditor(name, dialog, &index);
        // The name is read again because the editor may have changed the scheme or the index.
        list->SetString(index, ToWx(vzGetMapScheme(index).name));
    };
    DConnect(edit, button);
}
