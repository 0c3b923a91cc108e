#pragma once

// A property sheet edits a copy. These give the statements that bring the original to the state of the copy, each
// followed by ";\n", so that the edit runs as one step that can be undone.

#include "common/text/ktstring.h"

class KTObject;
class ktAppObject;
class ktCopyMap;

/// Compares the writable published members of any two objects; `path` names the original. With `brackets` the
/// statements run as one change of the document object that is, or holds, the original. Empty when nothing differs.
void ktWriteDiffScript(KTString& out, const KTString& path, KTObject& object, KTObject& edited, const ktCopyMap& map,
                       bool brackets);
KTString ktMakeDiffScript(ktAppObject& object, ktAppObject& edited, const ktCopyMap& map, bool brackets);

/// The statements between "startchange" and "finishchange" of the path; empty when they are.
KTString ktInChangeBracket(const KTString& path, const KTString& statements);

/// A statement as it stands in a script.
inline KTString ktScriptLine(const KTString& statement) {
    return statement + ";\n";
}
