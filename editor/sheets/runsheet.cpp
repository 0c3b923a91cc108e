/*
 * Runs a sheet and answers its script, which the close check makes anew at each attempt, trying it
 * out only when it is not empty and no error is set.
 */
#include "editor/sheets/runsheet.h"

#include "common/errors/kterror.h"
#include "editor/history/trial.h"
#include "ui/sheets/propertysheet.h"

KTString ktRunSheet(ktPropertyEditor& sheet, const ktAppObject& object, const std::function<KTString()>& makeScript,
                    bool readOnly) {
    KTString script = "";
    sheet.SetCloseCheck([&] {
        script = makeScript();
        return !error && (script.Empty() || ktWouldRun(object, script));
    });
    sheet.Execute(readOnly);
    return sheet.AreChangesGivenUp() ? "" : script;
}
