#pragma once

#include <wx/bitmap.h>
#include <wx/cursor.h>
#include <wx/panel.h>
#include <wx/scrolwin.h>

#include <memory>
#include <optional>
#include <vector>

#include "ui/charts/engine/vzclientdc.h"
#include "ui/charts/engine/vzplotrane.h"
#include "ui/charts/windows/vzannotation.h"
#include "ui/charts/windows/vzrotation.h"

class vzCanvas;

/// Takes over the mouse and the keys of a chart canvas. A tool never draws by itself: it refreshes the canvas.
class vzCanvasUITool {
public:
    vzCanvasUITool(vzCanvas& canvas, vzPlotraneW& widget) : canvas_(canvas), widget_(widget) {}
    vzCanvasUITool(const vzCanvasUITool&) = delete;
    vzCanvasUITool& operator=(const vzCanvasUITool&) = delete;
    virtual ~vzCanvasUITool() = default;

    virtual wxCursor GetCursor() { return wxCursor(wxCURSOR_ARROW); }
    virtual void OnMouseEvent(wxMouseEvent& /*event*/) {}
    virtual void OnKeyDown(wxKeyEvent& /*event*/) {}
    virtual void OnKeyUp(wxKeyEvent& /*event*/) {}
    virtual void UpdateReadout() {}
    /// Paints the marks over the charts. The context is set up for the tool's widget: see vzOverlay.
    virtual void DrawOverlay(wxDC* /*dc*/) {}
    /// The drag in progress will get no button-up event.
    virtual void OnCaptureLost() {}

    vzPlotraneW& GetWidget() const { return widget_; }

protected:
    vzCanvas& canvas_;
    vzPlotraneW& widget_;
};

/// Shows chart widgets, each on a fraction of its area, and lets the user annotate, turn, print and export them.
/// It keeps a picture of them and paints anew only what they have recorded since, so Refresh is cheap.
class vzCanvas : public wxScrolledWindow, public vzPictureOwner {
public:
    vzCanvas(wxWindow* parent, int width, int height, int x = -1, int y = -1);
    /// With a border.
    vzCanvas(wxPanel* panel, int width, int height, int x = -1, int y = -1);
    vzCanvas(wxWindow* parent, int id, const wxPoint& position, const wxSize& size, long style = 0);
    ~vzCanvas() override;

    /// The fractions count from the top left; an empty rectangle is the whole canvas. An owned widget is deleted when
    /// it is removed; any other must be removed before it dies. False for a widget that is on a canvas already.
    bool InsertWidget(vzPlotraneW* widget, bool owned, float x1, float y1, float x2, float y2);
    /// Places 1 to 4 are the quarters, row by row; any other is the whole canvas.
    bool InsertWidget(vzPlotraneW* widget, bool owned, int place);
    bool RemoveWidget(vzPlotraneW* widget);

    /// The widget at a pixel, or null.
    vzPlotraneW* GetWidget(int x, int y) const;
    void SetCurWidget(int x, int y);
    /// The one that gets the commands; may be null.
    vzPlotraneW* GetCurWidget() const;
    PointT<int> ToUnits(const vzPlotraneW& widget, const wxPoint& pixel) const;
    /// Where the widget was clicked, in its units, while its pop-up menu is up or carries out a command.
    std::optional<PointT<int>> GetPopupPoint(const vzPlotraneW& widget) const;

    /// The factors, at least 1, are only kept: the widgets always fill the canvas.
    void SetZoom(float zx, float zy);
    PointT<double> GetZoom() const { return zoom_; }
    /// For drawings that must not be stretched: printed and exported ones then keep the proportions of that size. One
    /// of nothing lets them fill the page again.
    void KeepProportions(const wxSize& size) { proportions_ = {size.x, size.y}; }
    /// Painting is always buffered.
    void setDoubleBuffering(bool /*on*/) {}
    /// Nothing is painted any more.
    void SetClosing() { closing_ = true; }

    /// Paints the window, a page or an image. The context is left with the scale and origin that it came with.
    virtual void DoPaint(wxDC* dc, RectT<int>& target, bool mono);
    wxBitmap& GetPicture() override;
    /// For a widget that will paint differently although it has recorded nothing new.
    void DiscardPicture();

    /// False for an id that is none of the canvas's.
    virtual bool DoCommand(int id);
    /// Offers the command to the canvas, then to the current widget.
    bool RouteCommand(int id);

    void CmVZMaximiseWidget();
    /// Failures of printing and exporting are shown by the forms with a dialog, and left in `error` by the others.
    void CmVZPrint();
    void CmVZPrint(int width, int height, int xOffset, int yOffset, int colour, bool eject, bool stack);
    void CmVZPrintSetup() {}
    void CmVZExport();
    void CmVZExport(const char* file, int format, int colour, int width, int height, bool toFile);
    /// These three wait for the user to place the annotation with the mouse.
    void CmVZAddText();
    void CmVZAddLine();
    void CmVZAddArrow();
    void CmVZUndo();
    void CmVZOptions();

    vzCanvasUITool* getUiTool() const { return tool_.get(); }
    /// Null brings the plain pointer back. A tool also goes when its widget is removed.
    void setUiTool(std::unique_ptr<vzCanvasUITool> tool);

    void OnMouseEvent(wxMouseEvent& event);
    void OnKeyDown(wxKeyEvent& event);
    void OnKeyUp(wxKeyEvent& event);
    void OnShiftRotate(wxKeyEvent& event);

    /// Unlike CaptureMouse and ReleaseMouse, these may be called in any state.
    void HoldMouse();
    void LetGoOfMouse();

protected:
    void OnCommand(wxCommandEvent& event);
    void OnPaint(wxPaintEvent& event);
    void OnSize(wxSizeEvent& event);
    void OnCaptureLost(wxMouseCaptureLostEvent& event);

private:
    struct Node {
        vzPlotraneW* widget;
        std::unique_ptr<vzPlotraneW> owner;
    };
    /// What the picture holds of a widget.
    struct Painted {
        vzPlotraneW* widget;
        RectT<double> place;
        vzPrimData::Mark mark;
    };
    enum class Pointer { kStandard, kAnnotate, kRotateXY, kRotateZ, kOther };

    RectT<int> LayoutRect() const;
    /// In the order of painting.
    std::vector<vzPlotraneW*> VisibleWidgets() const;
    void Release(vzPlotraneW& widget);
    void SetMaximised(vzPlotraneW* widget);

    /// For DoPrint and DoExport.
    static void PaintOnPaper(wxDC& dc, void* canvas, RectT<int>& target, bool mono);
    void PaintWidgets(wxDC& dc, const RectT<int>& target, bool mono, bool onScreen);
    void PaintMarks(wxDC& dc, const RectT<int>& target, bool onScreen);
    bool CanContinuePicture(const std::vector<Painted>& now) const;

    void ShowPointer(Pointer pointer);
    void ShowPointerFor(vzPlotraneW* widget, bool shift);
    void ChooseWidgetAt(const wxPoint& pixel);
    void ShowPopupMenu(const wxPoint& pixel);
    void OnLeftDown(const wxMouseEvent& event);
    void OnDrag(const wxPoint& pixel, bool shift);
    void OnLeftUp(const wxPoint& pixel);
    void BeginAnnotation(vzAnnotation annotation);
    void AbandonDrag();

    std::vector<Node> nodes_;  ///< Newest first.
    vzPlotraneW* current_ = nullptr;
    vzPlotraneW* maximised_ = nullptr;
    PointT<double> zoom_{1, 1};
    SizeT<int> proportions_;
    bool closing_ = false;

    wxBitmap picture_;
    std::optional<std::vector<Painted>> painted_;
    const wxDC* windowDC_ = nullptr;  ///< While the window is painted.

    std::unique_ptr<vzCanvasUITool> tool_;
    std::optional<vzAnnotation> annotation_;
    std::optional<vzRotationTracker> rotation_;
    bool dragging_ = false;
    PointT<int> lastPoint_;
    std::optional<PointT<int>> popupPoint_;
    std::string annotationText_;
    Pointer pointer_ = Pointer::kStandard;

    wxDECLARE_EVENT_TABLE();
};
