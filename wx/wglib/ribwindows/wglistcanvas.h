#pragma once

#include <vector>

#include "common/text/ktstring.h"
#include "ui/canvas/uicanvas.h"

class wgNodeFrame;

/// What the canvases of slices and of layers share. Each shows a list of a document as one ordered layer, in which an
/// object's position is the item's index, and edits that list by statements. The objects hold copies of what they draw,
/// so the document may change at any time.
class wgListCanvas : public uiCanvas {
public:
    // A failure of these is left in `error`. Pasted items take the place of the selected ones.

    void InsertItem();
    void CopyItems();
    void CutItems();
    /// Asks first.
    void DeleteItems();
    void PasteItems();

    /// Ctrl+N, Ctrl+C, Ctrl+X, Ctrl+V, and Ctrl+D or Delete.
    void OnKey(wxKeyEvent& event) override;
    void OnMouseEvent(wxMouseEvent& event, PointT<double>& userPoint) override;
    /// An empty canvas says how to fill it.
    void DrawTempObjects(wxDC* dc, bool withSelections) override;
    using uiCanvas::DoPaint;
    /// Paper is white in every theme.
    void DoPaint(wxDC* dc, RectT<int> target, bool colour, bool wholeWindow, bool noDoubleBuffer) override;

protected:
    struct Kind {
        const char* item;  ///< as in the names of the commands: "slice"
        const char* deleteQuestion;
        bool isStack;  ///< from the bottom up; else from left to right
    };

    wgListCanvas(wgNodeFrame& frame, const Kind& kind);

    /// The path of the object that has the list; empty while there is none.
    virtual KTString GetListPath() const = 0;
    /// The number of items of this kind on the waveguide clipboard.
    virtual int CountClipboardItems() const = 0;
    /// Whether the list is there, and has no items.
    virtual bool IsListEmpty() const = 0;
    /// An edit has put items at this position, or taken those away that began there.
    virtual void OnItemsEdited(int /*position*/) {}

    /// Takes the place of all objects. The cursor stays where it is; without an area the view does too.
    void ShowItems(std::vector<std::unique_ptr<UICObject>> items, double width, double height);
    uiLayer& GetItemLayer() const { return getLayer(1); }
    /// Ascending.
    std::vector<int> GetSelectedItems() const;
    /// Runs an edit of the user's, and shows its failure.
    void RunEdit(const std::function<void()>& edit);

    wgNodeFrame& frame_;
    /// While it is set, the cursor's moves are not the user's.
    bool isPlacingCursor_ = false;

private:
    bool RunOnItems(const char* verb, const std::vector<int>& positions);
    void RemoveSelectedItems(const char* verb);
    void FinishEdit(int position, int added);
    void PlaceCursor(int anchor, int cursor);

    Kind kind_;
};
