#pragma once

#include <wx/defs.h>
#include <wx/laywin.h>

#include <optional>
#include <vector>

/// A pane along one side of a frame. The user resizes it at its sash, drags it by its margin to another side, and
/// hides it with its close box. Its first child is its content.
class wxNewSashLayoutWindow : public wxSashLayoutWindow {
public:
    /// Styles. The first two are set by wxSW_3D too.
    static constexpr long kCloseBoxStyle = 0x40;
    static constexpr long kDragHintStyle = 0x80;
    static constexpr long kNoDraggingStyle = 0x100;

    wxNewSashLayoutWindow(wxWindow* parent, wxWindowID id, const wxPoint& position, const wxSize& size, long style,
                          const wxString& name = "newLayoutWindow");

    /// The window that gets the room which the panes leave.
    void SetClientWindow(wxWindow* window) { clientWindow_ = window; }

    bool HasBox() const { return style_ & kCloseBoxStyle; }
    bool HasDragHint() const { return style_ & kDragHintStyle; }
    bool CanBeDragged() const { return !(style_ & kNoDraggingStyle); }
    bool IsVertical() const;

    /// For the parent to call with the pane's sash events, which come all through a drag.
    void HandleSashDrag(wxSashEvent& event);
    /// Takes effect at the next layout.
    void ChangeEdgePosition(wxLayoutAlignment side);
    virtual void RelayoutParent();

    /// The client area without the sash and the margins.
    wxRect GetInnerRect() const;
    virtual wxRect CalcBoxArea(const wxRect& inner) const;
    virtual wxRect CalcDragHintArea(const wxRect& inner) const;
    virtual int GetHintWidth() const { return 10; }
    virtual wxSize GetBoxSize() const { return {12, 12}; }
    virtual int GetDragHintWidth() const { return 7; }

protected:
    virtual void DrawDecorations(wxDC& dc);
    virtual void DrawBox(wxDC& dc, const wxRect& area);
    virtual void DrawDragHint(wxDC& dc, const wxRect& area);
    /// The outline that follows the mouse during a drag; `moved` when it would take the pane to another side.
    virtual void DrawGhostRect(wxDC& dc, const wxRect& ghost, bool moved);

private:
    enum class Gesture { kNone, kResizing, kDragging, kPressingBox };

    void OnPaint(wxPaintEvent& event);
    void OnSize(wxSizeEvent& event);
    void OnLeftDown(wxMouseEvent& event);
    void OnMotion(wxMouseEvent& event);
    void OnLeftUp(wxMouseEvent& event);
    void OnLeave(wxMouseEvent& event);
    void OnNoteRoom(wxCalculateLayoutEvent& event);
    void OnQueryThickness(wxQueryLayoutInfoEvent& event);

    void PlaceContent();
    wxRect GetSashlessRect() const;
    int GetThickness() const;
    bool IsOnBox(const wxPoint& point) const;
    void HighlightBox(bool highlight);
    void ShowWhatIsUnder(const wxPoint& point);
    void EndGesture();

    // The points and rectangles of these are in the parent's client coordinates.
    void ResizeTo(const wxPoint& mouse);
    void DragTo(const wxPoint& mouse);
    std::optional<wxLayoutAlignment> FindSideUnder(const wxPoint& mouse) const;
    wxRect GetAlignedRect(wxLayoutAlignment side) const;
    void ShowGhost();
    wxWindow* CreateGhostBar();

    wxWindow* clientWindow_ = nullptr;
    long style_;
    wxSize room_;  ///< what the panes before this one left in the last layout

    Gesture gesture_ = Gesture::kNone;
    bool boxHighlighted_ = false;
    int sashOffset_ = 0;  ///< from the mouse to the pane's edge
    wxPoint grip_;        ///< from the corner of the ghost to the mouse
    wxRect ghost_;
    wxLayoutAlignment target_ = wxLAYOUT_NONE;
    std::vector<wxWindow*> ghostBars_;  ///< children of the parent, lying over all its others

    wxDECLARE_ABSTRACT_CLASS(wxNewSashLayoutWindow);
};
