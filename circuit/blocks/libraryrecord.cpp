/*
 * Writes and reads the single lines that hold a version number or a design flow's name for
 * something. A writer ends its line with a // remark that says what the value is. A reader returns
 * true, or refuses the line with a message that names the owner's class and quotes the line.
 */
#include "circuit/blocks/libraryrecord.h"

#include "common/errors/kterror.h"
#include "common/files/textblock.h"
#include "common/objects/ktobject.h"
#include "common/records/plainvalues.h"

bool VqCheckVersionNumber(double version) {
    if (version >= 0) return true;
    error.set("Version number must be > 0.\n");
    return false;
}

void VqWriteVersionLine(FBuff& out, double version) {
    out.Append(ktRecordField::Text(version, "%.2lf") + " // version number\n");
}

bool VqReadVersionLine(const FBuff& in, const KTObject& owner, double& version) {
    // Read into a local first, so that a refused line leaves the caller's version as it was.
    double number = 0;
    if (!ktReadPlainValues(in, number) || !VqCheckVersionNumber(number))
        return ktRefuseLine("Invalid %s version number in line:\n   %s", owner.getClassName(), in.getLastLine());
    version = number;
    return true;
}

void VqWriteFlowNameLine(FBuff& out, const char* what, const KTString& name) {
    out.Append(ktRecordField::Text(name) + " // pdaflow " + what + " name\n");
}

bool VqReadFlowNameLine(const FBuff& in, const KTObject& owner, const char* what, KTString& name) {
    return ktReadPlainValues(in, name) || ktRefuseLine("Invalid %s pdaflow %s name in name in line:\n   %s",
                                                       owner.getClassName(), what, in.getLastLine());
}
