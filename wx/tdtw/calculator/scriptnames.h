#pragma once

// Where statements reach a signal or an instrument. Each path is empty, with an internal fault, for one that has no
// owner in the circuit, or an owner of the wrong kind.

#include "common/text/ktstring.h"

class Instrument;
class OptoSignal;
class TDsignal;
class VqDevice;

/// For the signals of an optical source, the path of the pair.
KTString GetSigCmdLineName(const VqDevice& circuit, const TDsignal& signal);
KTString GetOptoSigCmdLineName(const VqDevice& circuit, const OptoSignal& signal);
/// Empty, with nothing reported, for one that its owner's list no longer holds.
KTString GetInstCmdLineName(const VqDevice& circuit, const Instrument& instrument);
/// That of its owner.
KTString GetObjCmdLineName(const VqDevice& circuit, const Instrument& instrument);
