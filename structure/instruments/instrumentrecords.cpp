#include "structure/instruments/instrumentrecords.h"

#include "common/commands/ktcommand.h"

ktFieldReader::ktFieldReader(const TextBlock& in, KTObject& owner, const char* subject)
    : in_(in), nameSpace_(owner.GetNameSpace()), subject_(subject) {}

bool ktFieldReader::Refuse(const char* names) const {
    return ktRefuseLine("Invalid %s parameters: %s   required format: %s\n", subject_, in_.getLastLine(), names);
}

bool ktChoiceField::Check(int& code, const TextBlock& in, const char* subject) const {
    if (code >= codes.first && code <= codes.last) return true;
    wlprintf("Invalid %s: %d\n   in %s parameters: %s   %s\n", name, std::exchange(code, fallback), subject,
             in.getLastLine(), advice);
    return false;
}
