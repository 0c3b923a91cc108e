#include "circuit/elements/recordparts.h"

#include "wx/tdtw/instruments/instrument.h"

void WriteInstrumentLine(FBuff& out, const char* label, const Instrument& instrument) {
    out.Append(KTString(label) + ": " + instrument.WriteLine() + "\n");
}

bool ReadInstrumentLine(TextBlock& in, Instrument& instrument) {
    if (in.EOB()) return false;
    const KTString line = Trimmed(in.gets());
    if (!line.Contains(' ')) return false;
    instrument.ReadLine(KTString(line.After(' ')));
    return true;
}
