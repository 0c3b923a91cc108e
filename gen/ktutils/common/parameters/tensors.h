#pragma once

#include <complex>

#include "common/numbers/ktnumeric.h"
#include "common/parameters/ktparameter.h"

/// A diagonal tensor of parameters, such as the refractive index of an anisotropic material.
class DStensor {
public:
    DStensor() = default;
    DStensor(const ktParameter<double>& p) : xx(p), yy(p), zz(p) {}
    DStensor(double value) : xx(value), yy(value), zz(value) {}

    DStensor& operator=(const ktParameter<double>& p) {
        xx = yy = zz = p;
        return *this;
    }
    DStensor& operator=(double value) {
        xx = value;
        yy = value;
        zz = value;
        return *this;
    }
    /// Re-creates the expressions in `ns`; without a name space it takes their values.
    void CopyFrom(ktNameSpace* ns, const DStensor& other);

    /// Sums leave constants.
    DStensor& operator+=(double d) {
        xx += d;
        yy += d;
        zz += d;
        return *this;
    }
    DStensor& operator+=(const DStensor& other) {
        xx += other.xx.GetValue();
        yy += other.yy.GetValue();
        zz += other.zz.GetValue();
        return *this;
    }

    /// 1 is xx, 2 yy and 3 zz; any other index reads 0, and what is written there is lost.
    ktParameter<double>& operator[](int i) { return i == 1 ? xx : i == 2 ? yy : i == 3 ? zz : Zero(); }
    const ktParameter<double>& operator[](int i) const { return i == 1 ? xx : i == 2 ? yy : i == 3 ? zz : Zero(); }

    ktParameter<double> xx;
    ktParameter<double> yy;
    ktParameter<double> zz;

private:
    static ktParameter<double>& Zero();
};

/// A diagonal tensor of complex values.
class CStensor {
public:
    CStensor() = default;
    CStensor(const std::complex<double>& c) : xx(c), yy(c), zz(c) {}

    CStensor& operator=(const std::complex<double>& c) { return *this = CStensor(c); }
    CStensor& operator+=(const std::complex<double>& c) { return *this += CStensor(c); }
    CStensor& operator+=(const CStensor& other) {
        xx += other.xx;
        yy += other.yy;
        zz += other.zz;
        return *this;
    }

    /// 1 is xx, 2 yy and 3 zz; any other index reads 0, and what is written there is lost.
    std::complex<double>& operator[](int i) { return i == 1 ? xx : i == 2 ? yy : i == 3 ? zz : Zero(); }
    const std::complex<double>& operator[](int i) const { return i == 1 ? xx : i == 2 ? yy : i == 3 ? zz : Zero(); }

    std::complex<double> xx;
    std::complex<double> yy;
    std::complex<double> zz;

private:
    static std::complex<double>& Zero();
};

/// Whether the components differ by no more than 1e-10.
bool IsIsotropic(const DStensor& t);
bool IsIsotropic(const CStensor& t);

/// The component that a name such as "dnyy" gives after its prefix (of any case): 1 to 6 for xx, yy, zz, xy, xz and
/// yz, else 0.
int getSTensorIdx(const char* name, const char* prefix);
