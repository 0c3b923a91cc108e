/*
 * Gives a polygon its property sheet, its vertex commands and its vertex drags. A drag lives in
 * vertexDrag_: OnStartEditHandleDrag creates it, each move feeds it, and its end yields the
 * statement to run.
 */
#include "structure/shapeviews/uifspolygon.h"

#include <wx/menu.h>

#include "editor/frame/editorcommands.h"
#include "editor/views/sides.h"
#include "structure/shapesheets/fsshapesheets.h"

KT_IMPLEMENT_CLASS(uiFsPolygon, uiFsShape)
KT_IMPLEMENT_CLASS(uiFsPolygonPreview, uiFsPolygon)

std::unique_ptr<ktPropertyEditor> uiFsPolygon::CreatePropertyEditor(wxWindow* parent, const wxPoint& position,
                                                                    ktAppObject& copy) {
    return NewSheet<FsPolygonPropEditor, FsPolygon>(parent, position, copy);
}

void uiFsPolygon::AddContextMenuItems(wxMenu& menu) {
    menu.Append(kCmdInsertVertex, "&Add Vertex");
    menu.Append(kCmdRemoveVertex, "&Remove Vertex");
    menu.AppendSeparator();
}

void uiFsPolygon::GenerateRotationCentreCommand() {
    // MoveRotationCentre has already moved the origin, so the present position is the one to
    // record.
    RunStatement(uiCall(GetShape(), "setorigin", getPosition().x, getPosition().y) + "\n");
}

void uiFsPolygon::OnStartEditHandleDrag(int handle, bool alt, bool shift) {
    // Replaces whatever an earlier drag left. The two methods below use the drag without checking
    // for it, so this has to run first.
    vertexDrag_.emplace(GetShape(), static_cast<FsPolygon&>(GetShape()), handle, alt, shift);
}

void uiFsPolygon::MoveEditHandle(int, const PointT<double>& point, bool, bool) {
    vertexDrag_->MoveTo(point);
}

void uiFsPolygon::GenerateEditHandleCommand(int) {
    // An empty statement means there is nothing to run.
    if (const KTString statement = vertexDrag_->Finish(); !statement.Empty()) RunStatement(statement);
}

KTString uiFsPolygon::GetSideScript(int side) const {
    return uiGetSideScript(GetShape(), side);
}
