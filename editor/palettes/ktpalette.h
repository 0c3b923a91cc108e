#pragma once

#include <wx/minifram.h>

#include <span>

class ktEditorFrame;

/// A small window that floats over an editor window, lists numbered items of its document and marks the current one.
/// It changes the document only through the editor window, whose child it is. Rows count from 1; -1 is none.
class ktPalette : public wxMiniFrame {
public:
    /// The tools and their keys.
    enum Command : int { kUndo = 1000, kRedo, kAdd, kRemove, kDuplicate, kProperties, kEdit, kRaise, kLower };

    virtual int GetItemCount() const = 0;
    virtual int GetCurrentItem() const = 0;
    /// Makes the item of that row the editor window's current one.
    virtual void SelectItem(int row) = 0;
    virtual void EditItemProperties(int row) = 0;
    virtual void EditCurrentItem() {}
    /// For the windows that show the rows.
    void OnPaletteKey(wxKeyEvent& key);

    /// The document has changed. The rows follow when the program is idle; without a document the palette hides.
    void Outdate();
    /// Brings the rows and the mark up to date now.
    void CatchUp();

    void ToggleShown();
    /// Before it is first shown: moves it below those of the others that it would cover, and onto the desktop.
    void MoveClearOf(std::span<ktPalette* const> others);

protected:
    ktPalette(ktEditorFrame& frame, const wxString& title, const wxPoint& position);

    ktEditorFrame& GetEditorFrame() const { return frame_; }
    /// Builds the toolbar above `rows`; `note`, which may be null, stands at its right end.
    void CreateControls(std::initializer_list<Command> tools, wxWindow& rows, wxWindow* note = nullptr);
    /// Gives the rows so much room, but no more than three quarters of the screen's height.
    void FitToRows(wxSize size);
    /// No calculation runs, no tool drags, and there is a document.
    bool IsReady() const;

    /// Such as "layer", for the help of the tools.
    virtual const char* GetItemTypeName() const = 0;
    virtual void RebuildRows() = 0;
    /// The row to mark has changed.
    virtual void ShowSelection(int row) = 0;
    /// The row that a key leads to; 0 for a key that is not for moving.
    virtual int GetRowForKey(int keyCode) const = 0;
    /// Asked only while the palette IsReady.
    virtual bool IsCommandEnabled(Command command) const;
    virtual void DoCommand(Command command);

private:
    ktEditorFrame& frame_;
    wxWindow* rows_ = nullptr;
    int markedRow_ = -1;
    bool outdated_ = true;
};

/// Where on the screen a palette first appears: under the button of its command.
wxPoint ktGetPalettePosition(const ktEditorFrame& frame, int id);
