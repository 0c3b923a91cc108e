#pragma once

#include <functional>

#include "common/text/ktstring.h"

class ktAppObject;
class ktPropertyEditor;

/// Runs a sheet that writes into a copy of the object, and answers the statements that carry out what was entered. Run
/// them when sheet and copy are gone: a failure may replace the document. The sheet stays open, with all its values,
/// while they would fail or `makeScript` leaves a refusal in `error`. Empty when nothing differs, or the user gave the
/// changes up.
KTString ktRunSheet(ktPropertyEditor& sheet, const ktAppObject& object, const std::function<KTString()>& makeScript,
                    bool readOnly = false);
