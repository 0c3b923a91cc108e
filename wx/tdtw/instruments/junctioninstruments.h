#pragma once

#include <vector>

#include "common/parameters/ktparameter.h"
#include "wx/tdtw/instruments/instrument.h"

struct JunctionQuantity;
struct ZEltDscr;

/// Reads a quantity of a section's active region at one z, averaged over a range of layers and of x.
class JuncInstrument : public Instrument {
    KT_DECLARE_CLASS(JuncInstrument)

public:
    ktParameter<double> zFrac;                ///< of the section's length
    ktParameter<int> layer1 = 1, layer2 = 1;  ///< active layers, from 1
    ktParameter<double> x1, x2;               ///< um from the middle of the guide; equal for one cell
    int sectionNumber = -1;                   ///< in the engine, from 1; set by the launcher

protected:
    explicit JuncInstrument(const JunctionQuantity& quantity) : quantity_(quantity) {}

    std::span<const RunSetting> GetSettings() const override;
    KTString DefaultValueName(const char* owner) const override;
    KTString WriteSettings() const override;
    void ReadSettings(const char* text, int version) override;
    bool Start(const CLDevice& device, const TDRunData& run) override;
    double Measure(const CLDevice& device, const TDRunData& run) override;
    int GetLineVersion() const override { return 1; }

private:
    /// A core cell within the range, and the factor with which its quantity enters the reading.
    struct Share {
        int cell;  ///< of the z-cell, from 0
        double weight;
    };

    void FindShares(const ZEltDscr& zCell);

    const JunctionQuantity& quantity_;
    int zCell_ = 0;  ///< from 1
    std::vector<Share> shares_;
};

/// Carrier density [1e18/cm3].
class JuncNInstrument : public JuncInstrument {
    KT_DECLARE_CLASS(JuncNInstrument)

public:
    JuncNInstrument();
};

/// Material gain [1/cm].
class JuncGInstrument : public JuncInstrument {
    KT_DECLARE_CLASS(JuncGInstrument)

public:
    JuncGInstrument();

protected:
    void ReadSettings(const char* text, int version) override;
};

/// Temperature [C].
class JuncTInstrument : public JuncInstrument {
    KT_DECLARE_CLASS(JuncTInstrument)

public:
    JuncTInstrument();
};

/// Current per length [mA/um].
class JuncIInstrument : public JuncInstrument {
    KT_DECLARE_CLASS(JuncIInstrument)

public:
    JuncIInstrument();
};

/// Current density [A/cm2].
class JuncJInstrument : public JuncInstrument {
    KT_DECLARE_CLASS(JuncJInstrument)

public:
    JuncJInstrument();
};

/// Junction voltage [V].
class JuncVInstrument : public JuncInstrument {
    KT_DECLARE_CLASS(JuncVInstrument)

public:
    JuncVInstrument();
};
