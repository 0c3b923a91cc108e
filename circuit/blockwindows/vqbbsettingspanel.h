#pragma once

#include <wx/bitmap.h>
#include <wx/panel.h>

#include "circuit/blocks/vqbbpicture.h"
#include "ui/mainwindow/useractions.h"

class VqBB;
class VqVersionBox;
class wxTextCtrl;

/// Shows a picture of a building block in the proportions that it will have in the editor.
class VqBBGUIPreviewWindow : public wxWindow {
public:
    VqBBGUIPreviewWindow(wxWindow* parent, const wxSize& size);

    /// Null shows none. `aspect` is width over height.
    void SetBitmap(const wxBitmap* bitmap, double aspect);
    bool AcceptsFocus() const override { return false; }

private:
    void OnPaint(wxPaintEvent& event);

    wxBitmap bitmap_;
};

/// The page with the pictures, the symbol's size and the version of a building block.
class VqBBSettingsPanel : public wxPanel {
public:
    enum ControlId : int {
        kIdSymbolPath = 107,
        kIdToolPath,
        kIdSelectSymbol,
        kIdSelectTool,
        kIdSizeZ,
        kIdSizeX,
        kIdSetSizes,
        kIdVersion,
        kIdSetVersion,
    };

    VqBBSettingsPanel(wxWindow* parent, VqBB& block);

    /// Reads the block back into the controls and previews.
    void ShowBlock();
    /// Tells the user about an entry that is no number, gives it the focus and answers false.
    bool CheckEntries();
    /// For typing that no "Set" has followed; then reads the block back.
    void TakeEntries();

private:
    VqBB* GetBlock() const;
    wxTextCtrl& Field(int id) const;
    VqBBGUIPreviewWindow* AddPreview(const char* holderName);
    void OnCommand(wxCommandEvent& event);
    void ChooseBitmap(VqBBPicture::Kind kind);
    void ShowSize(int fieldId, double size);
    void SetSymbolSize(int fieldId);

    WatchedNode block_;
    VqBBGUIPreviewWindow* toolPreview_;
    VqBBGUIPreviewWindow* symbolPreview_;
    VqVersionBox* version_;
};
