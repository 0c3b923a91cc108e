#pragma once

#include <wx/aui/auibar.h>
#include <wx/popupwin.h>
#include <wx/weakref.h>

#include <vector>

/// One with the id wxID_NONE leaves its place in the palette empty.
struct ktDropDownItem {
    int id;
    wxBitmapBundle picture;
    wxString shortHelp;
    wxString longHelp{};
};

/// A tool that stands for a group of commands, with an arrow beside it that opens their palette.
/// The tool sends its own id. Choosing an item shows it on the tool and sends wxEVT_TOOL with the item's id from the
/// toolbar; items are enabled by the usual update events. Keep the object as long as the toolbar.
class ktDropDownTool : public wxEvtHandler {
public:
    /// Appends the tool, showing the first item, and its arrow. `items` fill the palette row by row.
    ktDropDownTool(wxAuiToolBar& bar, int id, std::vector<ktDropDownItem> items, int columns,
                   wxItemKind kind = wxITEM_NORMAL);
    ~ktDropDownTool() override;

    /// Replaces the palette's content. The tool keeps its looks until the next ShowItem.
    void SetItems(std::vector<ktDropDownItem> items, int columns);
    /// Gives the tool the item's picture and help texts. Other ids change nothing.
    void ShowItem(int itemId);
    int GetShownItem() const { return shownItem_; }

    void OpenPalette();
    void ClosePalette();

    /// Null while it is closed. Its buttons have the ids of the items.
    wxWindow* GetPalette() const;

private:
    void CreatePalette();
    wxWindow* MakeButton(wxWindow& parent, const ktDropDownItem& item);
    void Choose(int itemId);
    void OnArrow(wxCommandEvent& event);
    void OnUpdateArrow(wxUpdateUIEvent& event);

    wxAuiToolBar& bar_;
    int id_;
    wxWindowIDRef arrowId_;
    std::vector<ktDropDownItem> items_;
    int columns_;
    int shownItem_ = wxID_NONE;
    wxWeakRef<wxPopupTransientWindow> palette_;
};
