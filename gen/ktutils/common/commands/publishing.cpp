// The operations of KTObject through which the command language reaches its members.

#include "common/commands/ktcommand.h"
#include "common/objects/ktobject.h"

void KTObject::OnPublish() {
    // The size 0 keeps every SetVal away from the class record.
    PublishVar("objtype", const_cast<char*>(getClassName()), 0, "get the object type", kReadOnly);
}

void KTObject::SetParam(KTCommandElt& element, const char* value, const char* path) {
    if (!element.SetVal(value)) error.set("could not set \"%s\" to \"%s\"\n", path, value);
}
