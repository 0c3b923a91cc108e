#include "ui/mainwindow/exportfile.h"

#include <wx/filename.h>

#include "common/files/ktpaths.h"
#include "ui/mainwindow/ktnodeview.h"
#include "ui/projects/ktproject.h"
#include "ui/toolkit/savedialog.h"
#include "ui/toolkit/wxtext.h"

namespace {

/// Empty for a project without a file.
KTString ProjectFolderOf(const wxWindow& window) {
    for (const wxWindow* each = &window; each; each = each->GetParent()) {
        const auto* frame = dynamic_cast<const ktNodeFrame*>(each);
        const ktProjectNode* node = frame ? frame->getProjectNode() : nullptr;
        const ktProject* project = node ? node->getRootProject() : nullptr;
        if (project) return sPathOnly(project->getFilename());
    }
    return "";
}

}  // namespace

std::optional<KTString> ktAskExportPath(wxWindow& dialog, const KTString& typedName) {
    const KTString name = Trimmed(typedName);
    const KTString path = sIsAbsolutePath(name) ? name : sJoinPath(ProjectFolderOf(dialog), name);
    const wxFileName file(ToWx(sNativePath(path)));
    if (file.FileExists() && !ktMayReplaceFile(&dialog, wxGetTopLevelParent(&dialog)->GetLabel(), file))
        return std::nullopt;
    return path;
}
