/*
 * Writes the import file of a mode, either as a setimportfile statement when the edited path
 * differs, or as an importfile record line; an unchanged path yields an empty script.
 */
#include "structure/instruments/modesettings.h"

#include "common/commands/statement.h"
#include "common/records/recordline.h"
#include "editor/objects/diffscript.h"

KTString ktModeSettings::GetDiffScript(const KTString& path, const ktModeSettings& edited) const {
    return edited.importFile == importFile ? KTString("")
                                           : ktScriptLine(Call(path, "setimportfile", edited.importFile));
}

bool ktModeSettings::WriteImportFile(FBuff& out) const {
    return ktRecordLine("importfile", &ktModeSettings::importFile).Write(out, *this);
}
