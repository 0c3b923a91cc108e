#pragma once

#include "common/files/ktpaths.h"
#include "editor/objects/ktappobject.h"
#include "ui/sheets/properties.h"

/// The KTPropFile flags for a file that an object needs. It is looked for in the folder of the project file, so run the
/// sheet in that folder. A project without a file yet may go anywhere: until then paths are stored whole.
inline int ktGetProjectFileFlags(const ktAppObject& object) {
    return sFileNameOnly(object.GetProjectFileName()).Empty() ? 0 : KTPropFile::kRelativePath;
}
