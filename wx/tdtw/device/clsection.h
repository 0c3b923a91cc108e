#pragma once

#include "common/text/ktstring.h"
#include "wx/tdtw/models/modeselection.h"
#include "wx/tdtw/models/sectionkind.h"

class CLDevice;

/// A section or a joint of the device that a run works on. Lengths are in um.
class CLElement {
public:
    virtual ~CLElement() = default;

    virtual double GetLength() const { return 0; }
    virtual double GetWidth() const { return 0; }
    virtual double GetHeight() const { return 0; }
    /// Checks the element's references and numbers of modes. False with the reason in `error`.
    virtual bool Prepare() { return true; }
    /// Checks it for a run, once its modes are solved. False with the reason in `error`.
    virtual bool Validate() { return true; }

    KTString name;
    CLDevice* device = nullptr;
};

/// An element that light takes time to cross. Its ports count from 1, the left-hand ones first.
class CLSection : public CLElement {
public:
    /// Whether it needs a contact.
    virtual bool IsActive() const { return false; }

    virtual int GetNumLHSPorts() const { return 1; }
    virtual int GetNumRHSPorts() const { return 1; }
    virtual int GetPortModes(int /*port*/) const { return numModes; }
    virtual int GetPortTEModes(int /*port*/) const { return numTEModes; }
    /// The position, from 1, among the port's modes of that mode (from 1) of a ModePolarisation; 0 when there is none.
    int GetModeIndex(int polarisation, int number, int port) const;

    SectionKind kind = kPassiveSection;
    int numModes = 0;
    int numTEModes = 0;
    int numTMModes = 0;
    ModeSelection selection;  ///< of the waveguide's modes; made by CLDevice::SelectModes
};

/// The same for any port whose TE-like modes come first.
int ModeIndexAtPort(int polarisation, int number, int numTEModes, int numModes);
