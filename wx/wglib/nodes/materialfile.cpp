#include "wx/wglib/nodes/materialfile.h"

#include "common/errors/kterror.h"
#include "common/files/ktpaths.h"
#include "common/materials/materbase.h"
#include "common/text/ascii.h"
#include "ui/projects/ktproject.h"
#include "wx/wglib/guides/wgrefs.h"

wgMaterbaseRef wgOpenNodeMaterbase(const ktProjectNode& node, const KTString& fileName) {
    KTString path = Trimmed(fileName.View());
    wgMaterbaseRef database;
    if (error || path.Empty()) return database;

    if (const ktProject* project = node.getRootProject(); project && !sIsAbsolutePath(path))
        path = sJoinPath(sPathOnly(project->getFilename()), path);
    if (Materbase* opened = OpenMaterbase(sNativePath(path))) {
        database = opened;
        opened->UnRef();
    }
    return database;
}

void wgDowngradeError() {
    if (error && error.code != kErrorUserAbort && error.code != kErrorInternal) wlprintf("%s", error.chars(true));
}
