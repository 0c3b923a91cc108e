#include "common/objects/ktclassinfo.h"

#include "common/objects/ktobject.h"
#include "common/text/ktstring.h"

namespace {

constinit ktClassInfo* firstRecord = nullptr;
constinit ktClassInfo** nextRecord = &firstRecord;

}  // namespace

ktClassInfo::ktClassInfo(const char* name, const ktClassInfo* base1, const ktClassInfo* base2, Factory factory)
    : name(name), base1(base1), base2(base2), factory_(factory) {
    *nextRecord = this;
    nextRecord = &next_;
}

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
    const ktClassInfo* record = firstRecord;
    while (record && record->name != wanted) record = record->next_;
    return record;
}

std::unique_ptr<KTObject> ktCreateDynamicObject(const char* name) {
    const ktClassInfo* record = FindClass(name);
    return record ? record->CreateObject() : nullptr;
}
