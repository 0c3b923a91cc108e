#pragma once

#include <wx/dialog.h>

#include <memory>
#include <vector>

#include "editor/document/ktdevice.h"
#include "structure/paths/fspolygon.h"
#include "ui/canvas/classdata.h"
#include "ui/canvas/uicanvas.h"
#include "ui/sheets/popeditor.h"
#include "ui/toolkit/modalloop.h"

class PropertyEditorPnl;
class uiFsPolygonPreview;
class uiShapeEditor;

/// The editor of a row that is bound to an FsPolygon.
class FsPolygonShapePopUp : public PopEditor {
public:
    explicit FsPolygonShapePopUp(wxWindow* parent) : PopEditor(parent, "") {}

    bool Execute(bool readOnly) override;
    wxString GetValueString() override;
};

/// Takes what is being typed into the table before a click can change the vertices.
class FsPolygonPropertiesCanvas : public uiCanvas {
public:
    FsPolygonPropertiesCanvas(wxWindow* parent, PropertyEditorPnl& table);

    void OnMouseEvent(wxMouseEvent& event, PointT<double>& userPoint) override;

private:
    PropertyEditorPnl& table_;
};

/// The vertices of a polygon in its own coordinates: as a table, and on a canvas where they are dragged, added and
/// removed. The polygon gets them when the dialog closes.
class FsPolygonPropertiesDialog : public wxDialog, private ktEventListener {
public:
    FsPolygonPropertiesDialog(wxWindow* parent, const wxPoint& position, FsPolygon& polygon);
    ~FsPolygonPropertiesDialog() override;

    /// Runs it modally.
    void Execute() { loop_.Run(*this); }
    void RebuildVertexRows();
    void ScaleToFit();

private:
    void CreateMenus();
    void SetUpCanvas();
    void BindEvents();
    void SelectPolygon();
    void ApplyTable();
    void ApplySnapSettings();
    void AddVertexAt(const wxPoint& pixel);
    void RemoveVertexNear(const wxPoint& pixel);
    PointT<double> PixelOfVertex(int i) const;
    void OnGridSettings();
    void OnIdle(wxIdleEvent& event);
    void OnClose(wxCloseEvent& event);
    void OnEvent(ktEvent& event, int datum) override;

    FsPolygon& polygon_;
    FsPolygon shown_;                       ///< at the origin, so that the polygon's placement is never touched
    std::vector<FsPolygon::Vertex> cells_;  ///< what the rows are bound to: these stay put while a drag adds a vertex
    ktGridSettings grid_;
    ktSnapSettings snap_;
    UICClassData backgroundData_;
    UICClassData polygonData_;
    std::unique_ptr<uiShapeEditor> shapeTool_;
    PropertyEditorPnl* table_;
    FsPolygonPropertiesCanvas* canvas_;
    uiFsPolygonPreview* view_ = nullptr;
    bool applying_ = false;
    bool selectionChanged_ = false;
    ktModalLoop loop_;
};
