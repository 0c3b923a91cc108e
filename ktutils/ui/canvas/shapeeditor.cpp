/*
 * Finds the editor registered for a shape's class and hosts it beside a canvas. The panel asks the
 * factory once, in its constructor, so registration must come earlier. It then lets the editor
 * build its controls and passes Apply on to it. The dialog's Apply button closes it only when that
 * call succeeds, so refused values can be corrected.
 */
#include "ui/canvas/shapeeditor.h"

#include <wx/sizer.h>

#include <unordered_map>

#include "common/geometry/shape.h"
#include "ui/canvas/classdata.h"
#include "ui/canvas/uicanvas.h"
#include "ui/dialogs/buttonrow.h"

namespace {

// The map is created at first use, so classes can be registered even while static objects are
// being initialised.
std::unordered_map<const ktClassInfo*, const ktClassInfo*>& EditorClasses() {
    static std::unordered_map<const ktClassInfo*, const ktClassInfo*> classes;
    return classes;
}

uiCanvas* CreatePreviewCanvas(wxWindow* parent) {
    static UICClassData background;
    background.brush = wxBrush(wxColour(200, 200, 255));

    auto* canvas = new uiCanvas(parent, wxDefaultPosition, wxDefaultSize, wxBORDER_SUNKEN, true);
    canvas->CreateDefaultLayers();
    canvas->setBackgroundUICClass(background);
    canvas->EnableScrollBars(true, true);
    canvas->SetMinSize(parent->FromDIP(wxSize(280, 240)));
    return canvas;
}

}  // namespace

void KTShapeEditorFactory::RegisterShapeEditor(const ktClassInfo* shapeClass, const ktClassInfo* editorClass) {
    // A second registration for a shape class replaces the first.
    EditorClasses()[shapeClass] = editorClass;
}

std::unique_ptr<KTShapeEditor> KTShapeEditorFactory::CreateEditorForShape(const KTShape* shape) {
    // Turns away null and unregistered shapes, so that the lookup below cannot add an empty entry.
    if (!ShapeHasEditor(shape)) return nullptr;
    std::unique_ptr<KTObject> object = EditorClasses()[shape->getClassInfo()]->CreateObject();
    // Tested before release(), so an object of another class is still destroyed by its owner.
    if (!dynamic_cast<KTShapeEditor*>(object.get())) return nullptr;
    return std::unique_ptr<KTShapeEditor>(dynamic_cast<KTShapeEditor*>(object.release()));
}

bool KTShapeEditorFactory::ShapeHasEditor(const KTShape* shape) {
    return shape && EditorClasses().contains(shape->getClassInfo());
}

KTGenericShapeEditorPanel::KTGenericShapeEditorPanel(wxWindow* parent, KTShape* shape, const wxPoint& pos,
                                                     const wxSize& size)
    : wxPanel(parent, wxID_ANY, pos, size),
      canvas_(CreatePreviewCanvas(this)),
      shape_(shape),
      shapeEditor_(KTShapeEditorFactory::CreateEditorForShape(shape)) {
    if (shapeEditor_) editorWindow_ = shapeEditor_->CreateEditorWindow(*this, shape);

    const wxSizerFlags half = wxSizerFlags(1).Expand().Border(wxALL, FromDIP(4));
    auto* sizer = new wxBoxSizer(wxHORIZONTAL);
    if (editorWindow_) {
        // The canvas is created first, so that the editor can already put preview objects on it.
        // Without this call it would also come first in tab order.
        editorWindow_->MoveBeforeInTabOrder(canvas_);
        sizer->Add(editorWindow_, half);
    }
    sizer->Add(canvas_, half);
    SetSizerAndFit(sizer);
}

KTGenericShapeEditorPanel::~KTGenericShapeEditorPanel() {
    // The editor's controls and preview objects may refer to it, so they go first.
    DestroyChildren();
}

bool KTGenericShapeEditorPanel::Apply() {
    // A window exists only if an editor made it, so shapeEditor_ is set here.
    return editorWindow_ && shapeEditor_->Apply(editorWindow_, shape_);
}

KTGenericShapeEditorDialog::KTGenericShapeEditorDialog(wxWindow* parent, KTShape* shape, const wxString& title)
    : wxDialog(parent, wxID_ANY, title, wxDefaultPosition, wxDefaultSize, wxDEFAULT_DIALOG_STYLE | wxRESIZE_BORDER),
      panel_(new KTGenericShapeEditorPanel(this, shape)) {
    auto* content = new wxBoxSizer(wxVERTICAL);
    content->Add(panel_, wxSizerFlags(1).Expand());
    ktFinishDialog(*this, content, wxDefaultPosition, {{wxID_OK, "&Apply"}, {wxID_CANCEL, "&Cancel"}});
    Bind(wxEVT_BUTTON, &KTGenericShapeEditorDialog::OnOk, this, wxID_OK);
}

void KTGenericShapeEditorDialog::OnOk(wxCommandEvent&) {
    if (panel_->Apply()) EndDialog(wxID_OK);
}
