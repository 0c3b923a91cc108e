#pragma once

#include <array>
#include <vector>

#include "common/text/ktstring.h"

class CLDevice;

/// A resistance between two contacts.
struct CLWire {
    /// 1 or 2; 1 when both ends lie on that contact.
    int GetContactWireEnd(int contact) const;
    double GetConnPosn(int contact) const { return connPosn[GetContactWireEnd(contact) - 1]; }
    /// False with the reason in `error`.
    bool Validate() const;

    KTString name;
    int contact1 = 0, contact2 = 0;    ///< from 1
    std::array<double, 2> connPosn{};  ///< where it meets each, as a fraction of the length from the left
    double resistance = 0;             ///< ohm
};

/// An electrode over one or more sections. Lengths are in um, resistances in ohm; positions are fractions of the
/// length from the left.
struct CLContact {
    enum LineModel : int { kFromIndexAndImpedance = 0, kFromInductanceAndCapacitance = 1 };

    double GetLength(const CLDevice& device) const;
    double GetWidthAt(double fraction) const { return w1 + (w2 - w1) * fraction; }
    double GetOffsetAt(double fraction) const { return x1 + (x2 - x1) * fraction; }
    bool HasValidSections(const CLDevice& device) const;

    KTString name;
    double depth = 0;
    double w1 = 2, w2 = 2;          ///< the widths at the left and the right end
    double x1 = 0, x2 = 0;          ///< its middle there, from the middle of the guide
    int firstSec = 1, lastSec = 1;  ///< from 1
    double driveR = 1;
    double drivePosn = 0.5;
    double termR = 1e30;
    double termPosn = 0.5;
    std::vector<int> wires;  ///< their positions in the device, from 1

    // As a transmission line. The preparation computes one pair of values from the other.
    bool twmEnable = false;
    int twModel = kFromIndexAndImpedance;
    double neff = 5;
    double zcon = 50;
    double inductancePUL = 1e-6;    ///< H/m
    double capacitancePUL = 3e-10;  ///< F/m
    double resistancePUL = 0;       ///< ohm/m
};
