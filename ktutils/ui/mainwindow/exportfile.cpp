/*
 * Finds the project that a window belongs to and turns a file name typed into a dialog into a full
 * path. The search climbs from the window to the nearest node frame, and the folder of that node's
 * project then completes a relative name.
 */
#include "ui/mainwindow/exportfile.h"

#include <wx/filename.h>

#include "common/files/ktpaths.h"
#include "ui/mainwindow/ktnodeview.h"
#include "ui/mainwindow/kttreeview.h"
#include "ui/projects/ktproject.h"
#include "ui/toolkit/savedialog.h"
#include "ui/toolkit/wxtext.h"

namespace {

const ktProjectNode* NodeShownBy(const wxWindow* window) {
    for (; window; window = window->GetParent())
        if (const auto* frame = dynamic_cast<const ktNodeFrame*>(window)) return frame->getProjectNode();
    // A chart that outlives its dialog hangs on the main window. The tree selects the node whose window was active
    // last.
    const ktTreeViewManager* tree = ktTreeViewManager::getTreeViewManager();
    return tree ? tree->FindSelectedProjectNode() : nullptr;
}

}  // namespace

wxString ktFindProjectFolder(const wxWindow* window) {
    const ktProjectNode* node = NodeShownBy(window);
    const ktProject* project = node ? node->getRootProject() : nullptr;
    return project ? ToWx(sPathOnly(project->getFilename())) : wxString();
}

std::optional<KTString> ktAskExportPath(wxWindow& dialog, const KTString& typedName) {
    const KTString name = Trimmed(typedName);
    // An absolute name passes unchanged; only a relative one such as out.txt gets the project's
    // folder in front.
    const KTString path = sIsAbsolutePath(name) ? name : sJoinPath(FromWx(ktFindProjectFolder(&dialog)), name);
    const wxFileName file(ToWx(sNativePath(path)));
    // A name that no file bears yet passes without a question.
    if (file.FileExists() && !ktMayReplaceFile(&dialog, wxGetTopLevelParent(&dialog)->GetLabel(), file))
        return std::nullopt;
    return path;
}
