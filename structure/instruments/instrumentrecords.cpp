#include "structure/instruments/instrumentrecords.h"

#include "common/commands/ktcommand.h"

ktFieldReader::ktFieldReader(const TextBlock& in, KTObject& owner, const char* subject)
    : in_(in), nameSpace_(owner.GetNameSpace()), subject_(subject) {}

bool ktFieldReader::Refuse(const char* names) const {
    return ktRefuseLine("Invalid %s parameters: %s   required format: %s\n", subject_, in_.getLastLine(), names);
}

KTString ktReadQuotedLine(const TextBlock& in) {
    const std::string_view line = TextView(in.gets());
    const std::size_t opening = line.find('"');
    const std::size_t closing = opening == line.npos ? line.npos : line.find('"', opening + 1);
    return closing == line.npos ? KTString("") : KTString(line.substr(opening + 1, closing - opening - 1));
}

bool ktChoiceField::Check(int& code, const TextBlock& in, const char* subject) const {
    if (code >= codes.first && code <= codes.last) return true;
    wlprintf("Invalid %s: %d\n   in %s parameters: %s   %s\n", name, std::exchange(code, fallback), subject,
             in.getLastLine(), advice);
    return false;
}
