#include "wx/wglib/plots/wgwindows.h"

#include <wx/clipbrd.h>

#include "common/errors/kterror.h"
#include "ui/canvas/uicobject.h"
#include "ui/canvas/uilayer.h"
#include "ui/charts/windows/vzframe.h"
#include "ui/mainwindow/ktnodeview.h"
#include "ui/projects/ktprojnode.h"
#include "ui/toolkit/wxtext.h"
#include "wx/wglib/guides/rwguide.h"

namespace {

void AppendPosition(KTString& list, int position) {
    list += ktFormat(list.Empty() ? "%d" : ",%d", position);
}

}  // namespace

KTString GetCmdName(const KTObject* object) {
    if (const auto* node = dynamic_cast<const ktProjectNode*>(object)) return getCommandName(node);
    if (const auto* view = dynamic_cast<const ktNodeView*>(object)) return getCommandName(view);
    if (const auto* frame = dynamic_cast<const ktNodeFrame*>(object)) return GetCmdName(frame->getNodeView());
    if (const auto* document = dynamic_cast<const ktNodeObject*>(object))
        return getCommandName(document->getOwnerNode());
    CodeError("GetCmdName", __FILE__, __LINE__);
    return "";
}

KTString wgGetCmdName(const RWGuide* rwg, const wgSlabWG* swg) {
    if (!rwg) return GetCmdName(swg);
    for (int i = 1; i <= rwg->slices.size(); ++i)
        if (rwg->slices[i].slab.get() == swg) return GetCmdName(rwg) + ktFormat(".slices[%d]", i);
    CodeError("wgGetCmdName(RWGuide* rwg,wgSlabWG* swg)", __FILE__, __LINE__);
    return "";
}

KTString wgSelectedObjectList(const uiLayer& layer) {
    KTString list;
    int position = 0;
    for (const UICObject* object : layer.getObjects()) {
        ++position;
        if (object->getSelected()) AppendPosition(list, position);
    }
    return list;
}

KTString wgObjRefIndexList(const List<uiObjRef>& references) {
    KTString list;
    for (const uiObjRef& reference : references) AppendPosition(list, reference.index);
    return list;
}

wxWindow* GetPlotParent(wxWindow* window, bool toTop) {
    return vzDecidePlotParent(window, toTop);
}

void CopyTextToClipboard(TextView text) {
    if (const wxClipboardLocker locker; !!locker) wxTheClipboard->SetData(new wxTextDataObject(ToWx(text)));
}

bool wgShowWindow(wxWindow* window, bool show) {
    if (window) window->Show(show);
    return window != nullptr;
}
