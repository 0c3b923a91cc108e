/*
 * Collects the class records in one process-wide list as their constructors run, finds them there
 * by name to create objects, and answers questions of kind by climbing from a record through its
 * bases.
 */
#include "common/objects/ktclassinfo.h"

#include "common/objects/ktobject.h"
#include "common/text/ktstring.h"

namespace {

/// Records register from the initialisers of globals, and are asked for until the very end.
std::vector<const ktClassInfo*>& Records() {
    // Built on first use, so a record can register whichever source file's globals are initialised
    // first.
    static auto* records = new std::vector<const ktClassInfo*>;
    return *records;
}

}  // namespace

ktClassInfo::ktClassInfo(const char* name, const ktClassInfo* base1, const ktClassInfo* base2, Factory factory)
    : name(name), base1(base1), base2(base2), factory_(factory) {
    Records().push_back(this);
}

const std::vector<const ktClassInfo*>& ktAllClasses() {
    return Records();
}

// A record counts as its own kind. The climb goes depth first through base1, then base2; a record
// without base1 ends it, so a base2 alone is not looked at.
bool ktClassInfo::IsKindOf(const ktClassInfo* c) const {
    return this == c || (base1 && (base1->IsKindOf(c) || (base2 && base2->IsKindOf(c))));
}

bool ktClassInfo::IsKindOf(const char* className) const {
    if (TextView(name) == TextView(className)) return true;
    return base1 && (base1->IsKindOf(className) || (base2 && base2->IsKindOf(className)));
}

std::unique_ptr<KTObject> ktClassInfo::CreateObject() const {
    return factory_ ? factory_() : nullptr;
}

const ktClassInfo* FindClass(const char* name) {
    const TextView wanted(name);
    for (const ktClassInfo* record : Records())
        if (record->name == wanted) return record;
    return nullptr;
}

std::unique_ptr<KTObject> ktCreateDynamicObject(const char* name) {
    const ktClassInfo* record = FindClass(name);
    return record ? record->CreateObject() : nullptr;
}
