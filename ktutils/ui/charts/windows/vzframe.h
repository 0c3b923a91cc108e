#pragma once

#include <wx/frame.h>

#include <utility>

#include "ui/charts/windows/vzcanvas.h"

/// A window with one chart canvas, which shows the menu bar of the current widget.
class vzFrame : public wxFrame {
public:
    /// Without a window yet.
    vzFrame();
    vzFrame(wxWindow* parent, const char* title, int width, int height, bool suggestPosition = true);
    ~vzFrame() override;

    /// Creates and shows the window, once. A size of 0 or less is the default one.
    virtual void OpenWindow(wxWindow* parent, const char* title, int width, int height, bool suggestPosition);
    void openwindow(wxWindow* parent, const char* title, int width, int height) {
        OpenWindow(parent, title, width, height, true);
    }

    /// As vzCanvas::InsertWidget.
    void Insert(vzPlotraneW* widget, bool owned, int place);
    void Remove(vzPlotraneW* widget);
    void ShowMenuBarOf(vzPlotraneW& widget);
    void setDoubleBuffering(bool on);

    /// Null before the window is open.
    vzCanvas* GetCanvas() const { return canvas_; }
    /// The widget that a stand-alone chart window is itself; null for a plain frame.
    virtual vzPlotraneW* GetWidgetPart() { return nullptr; }

    /// Whether a living chart frame has this address.
    static bool ValidObject(const wxWindow* window);
    bool ValidObject() const { return ValidObject(this); }
    /// The one that was opened last; null when that is gone.
    static vzFrame* MostRecent();

    void CmVZClose() { Close(false); }
    void OnCloseWindow(wxCloseEvent& event);
    void OnMenuCommand(wxCommandEvent& event);

private:
    vzCanvas* canvas_ = nullptr;

    wxDECLARE_EVENT_TABLE();
};

/// A stand-alone chart window: a frame that is its own widget. The last arguments are those of the widget.
template <class Widget>
class vzWidgetFrame : public vzFrame, public Widget {
public:
    template <class... Arguments>
    vzWidgetFrame(wxWindow* parent, const char* title, int width, int height, Arguments&&... arguments)
        : vzFrame(parent, title, width, height, true), Widget(std::forward<Arguments>(arguments)...) {
        Insert(this, false, 0);
    }
    ~vzWidgetFrame() override { Remove(this); }

    vzPlotraneW* GetWidgetPart() override { return this; }

    using vzFrame::GetMenuBar;
    using vzFrame::ValidObject;
    using Widget::Move;
};

/// Beside the rectangle, and on the screen.
wxPoint getSuggestedScreenPosition(const wxRect& parentRect, const wxSize& size);
wxPoint getSuggestedPosition(wxWindow* parent, const wxSize& size);

/// The first stand-alone chart window among the children that is still open; else null.
vzFrame* vzGetChildPlot(wxWindow* window);
/// Closes that chart window. Gives the parent for the next one: the application's top window, or else `window`.
wxWindow* vzDecidePlotParent(wxWindow* window, bool useTop);
