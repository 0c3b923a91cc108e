#pragma once

#include "common/objects/ktchecksum.h"
#include "common/parameters/ktparameter.h"
#include "wx/wglib/guides/wgpart.h"

/// The condition on one side of a cross-section.
class wgBCpars : public wgPart {
    KT_DECLARE_CLASS(wgBCpars)
public:
    enum Type : int { kUnset = 0, kMetal = 1, kMagWall = 2, kPeriodic = 3, kTransparent = 4, kImpedance = 5 };
    enum DataMode : int { kTypeOnly = 1, kAllData = 2 };
    /// The number of ints that GetData writes.
    static constexpr int kDataSize = 5;

    wgBCpars() = default;
    explicit wgBCpars(int type) : type(type) {}
    /// Re-creates the expressions in `ns`.
    void CopyFrom(ktNameSpace* ns, const wgBCpars& source);

    /// The form in which a mode remembers the condition: the type, then the bytes of `par` and `pml`.
    void GetData(int* data) const;
    void SetFromData(const int* data, int mode);

    CheckSum getCheckSum() const;
    /// Empty for an unknown type.
    KTString GetDescription() const;
    bool CheckFormulas(TextView owner) const;

    KTString GetItems() const;
    bool ReadItems(ktNameSpace* ns, KTString& line);

    /// A Type; an int because it is published.
    int type = kUnset;
    ktParameter<double> par;  ///< of an impedance wall
    ktParameter<double> pml;  ///< um; the thickness of the absorbing layer

protected:
    void OnPublish() override;
};
