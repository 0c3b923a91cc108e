#include "wx/tdtw/device/clcontact.h"

#include "wx/tdtw/device/cldevice.h"
#include "wx/tdtw/device/refuse.h"

int CLWire::GetContactWireEnd(int contact) const {
    if (contact == contact1) return 1;
    if (contact == contact2) return 2;
    CodeError("CLWire::GetContactWireEnd(): contact not attached to wire", __FILE__, __LINE__);
    return 1;
}

bool CLWire::Validate() const {
    for (const int end : {1, 2}) {
        if (!(connPosn[end - 1] >= 0 && connPosn[end - 1] <= 1))
            return TD_REFUSE("wireConn%dPosn of wire \"%s\" was out of range; require 0 <= wireConn%dPosn <= 1.\n", end,
                             name.Chars(), end);
    }
    return resistance > 0 || TD_REFUSE("wireR of wire \"%s\" was <= 0.\n", name.Chars());
}

double CLContact::GetLength(const CLDevice& device) const {
    double length = 0;
    for (int section = firstSec; section <= lastSec; ++section) length += device.getSec(section)->GetLength();
    return length;
}

bool CLContact::HasValidSections(const CLDevice& device) const {
    return 1 <= firstSec && firstSec <= lastSec && lastSec <= device.GetNumSections();
}
