#pragma once

// Editing the parameters of any shape in a dialog, beside a preview.

#include <wx/dialog.h>
#include <wx/panel.h>

#include <memory>

class ktClassInfo;
class KTGenericShapeEditorPanel;
class KTShape;
class uiCanvas;

/// Edits the shapes of one class. An editor class also derives from KTObject, and has a class record with a factory.
class KTShapeEditor {
public:
    virtual ~KTShapeEditor() = default;

    /// The controls, as one child of the panel. Preview objects may be put on the panel's canvas.
    virtual wxWindow* CreateEditorWindow(KTGenericShapeEditorPanel& panel, KTShape* shape) = 0;
    /// Writes the edited values into the shape; false, with the shape unchanged, when they are not acceptable.
    virtual bool Apply(wxWindow* editorWindow, KTShape* shape) = 0;
};

/// Knows the editor class for each shape class. Base classes are not searched.
class KTShapeEditorFactory {
public:
    static void RegisterShapeEditor(const ktClassInfo* shapeClass, const ktClassInfo* editorClass);
    /// Null when there is none.
    static std::unique_ptr<KTShapeEditor> CreateEditorForShape(const KTShape* shape);
    static bool ShapeHasEditor(const KTShape* shape);
};

/// A shape's editor beside a preview canvas. For a shape without an editor it shows the canvas alone.
class KTGenericShapeEditorPanel : public wxPanel {
public:
    /// The shape stays the caller's.
    KTGenericShapeEditorPanel(wxWindow* parent, KTShape* shape, const wxPoint& pos = wxDefaultPosition,
                              const wxSize& size = wxDefaultSize);
    ~KTGenericShapeEditorPanel() override;

    /// False when the editor refuses the values, or there is no editor.
    virtual bool Apply();
    uiCanvas& getCanvas() const { return *canvas_; }

private:
    uiCanvas* canvas_;
    wxWindow* editorWindow_ = nullptr;
    KTShape* shape_;
    std::unique_ptr<KTShapeEditor> shapeEditor_;
};

/// The panel with Apply and Cancel. ShowModal gives wxID_OK once the editor has accepted the values.
class KTGenericShapeEditorDialog : public wxDialog {
public:
    KTGenericShapeEditorDialog(wxWindow* parent, KTShape* shape, const wxString& title);

private:
    void OnOk(wxCommandEvent& event);

    KTGenericShapeEditorPanel* panel_;
};
