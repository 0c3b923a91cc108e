#include "wx/wglib/nodes/materialfile.h"

#include <filesystem>

#include "common/errors/kterror.h"
#include "common/files/ktpaths.h"
#include "common/materials/materbase.h"
#include "common/text/ascii.h"
#include "ui/projects/ktprojman.h"
#include "ui/projects/nodeclipboard.h"
#include "wx/wglib/guides/wgrefs.h"

namespace {

KTString PathFrom(const KTString& folder, const KTString& fileName) {
    const KTString path = Trimmed(fileName.View());
    return sNativePath(sIsAbsolutePath(path) ? path : sJoinPath(folder, path));
}

KTString FolderOf(const ktProjectNode& node) {
    const ktProject* project = node.getRootProject();
    return project ? sPathOnly(project->getFilename()) : KTString();
}

/// Also by way of links or "..", which a database's own name is free of.
bool LeadToOneFile(const KTString& a, const KTString& b) {
    const auto realPath = [](const KTString& path) {
        std::error_code none;
        return std::filesystem::weakly_canonical(path.Str(), none);
    };
    return a == b || realPath(a) == realPath(b);
}

}  // namespace

wgMaterbaseRef wgOpenNodeMaterbase(const ktProjectNode& node, const KTString& fileName) {
    wgMaterbaseRef database;
    if (error || Trimmed(fileName.View()).empty()) return database;
    if (Materbase* opened = OpenMaterbase(PathFrom(FolderOf(node), fileName))) {
        database = opened;
        opened->UnRef();
    }
    return database;
}

void wgListenForNewFolders(ktEventListener& listener) {
    if (ktProjectManager* manager = ktProjectManager::getProjectManager())
        for (const int id : {KTEVT_NODE_PASTED, KTEVT_PROJECT_FILENAME_SET})
            listener.ListenTo(manager->getEventNode(), id);
}

bool wgIsNewFolder(const ktEvent& event, const ktProjectNode& node) {
    const bool isKnown =
        event.id == KTEVT_PROJECT_FILENAME_SET || (event.id == KTEVT_NODE_PASTED && !ktGetCopiedNode().folder.Empty());
    return isKnown && node.IsWithin(static_cast<ktProjectNode*>(event.data1));
}

wgMaterbaseRef wgFollowMaterialFile(const ktEvent& event, const ktProjectNode& node, const KTString& fileName,
                                    const Materbase* database) {
    if (!database) return {};
    const bool isPasted = event.id == KTEVT_NODE_PASTED;
    const KTString before = isPasted ? PathFrom(ktGetCopiedNode().folder, fileName) : database->fileName;
    const KTString now = PathFrom(FolderOf(node), fileName);
    if (LeadToOneFile(now, before)) return {};

    const ktFileContent former(before), present(now);
    if (present.IsNothing()) {
        if (!isPasted && !former.IsNothing())
            wlprintf("\"%s\" will find no materials when its project is opened again: there is no \"%s\"\n",
                     node.getName().Chars(), now.Chars());
        return {};
    }
    if (!former.IsNothing() && former != present)
        wlprintf("\"%s\" takes its materials from \"%s\" from now on, which differs from \"%s\"\n",
                 node.getName().Chars(), now.Chars(), before.Chars());
    if (isPasted) return {};  // it has found them by itself

    const ErrorSetAside ofSaving;
    wgMaterbaseRef found = wgOpenNodeMaterbase(node, fileName);
    if (error) found = nullptr;
    wgDowngradeError();
    return found;
}

void wgDowngradeError() {
    if (error && error.code != kErrorUserAbort && error.code != kErrorInternal) wlprintf("%s", error.chars(true));
}
