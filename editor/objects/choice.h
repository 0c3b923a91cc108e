#pragma once

#include "common/objects/ktobject.h"

/// The codes that one variable may have.
struct ktChoice {
    int first;
    int last;
};

/// Publishes a code of a document object, which statements cannot take out of its range: its record could not be read
/// again. The choice must outlive the object.
void ktPublishChoice(KTObject& object, const char* name, int& code, const ktChoice& choice, const char* description);

/// False, with the reason in `error`, when the value is a number outside the choice of the element.
bool ktCheckChoice(const KTCommandElt& element, const char* value, const char* path);
