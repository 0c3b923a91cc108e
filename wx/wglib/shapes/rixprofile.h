#pragma once

#include <optional>

#include "common/containers/arrays.h"
#include "common/files/filewatch.h"
#include "common/objects/ktchecksum.h"
#include "common/text/ktstring.h"

class TextBlock;

/// Tabulated index and loss across a shape.
class RixProfile : public KTObject {
    KT_DECLARE_CLASS(RixProfile)
public:
    RixProfile() { SetDefault(false); }

    /// Index 1 and no loss, on the smallest table.
    void SetDefault(bool isRadial);
    /// u and v run from 0 to 1 across the shape's box; the loss comes in 1/cm.
    void Value(double u, double v, double& n, double& alpha) const;
    bool IsLossless() const;
    /// For the kinds 1 to 3 of wgCheckSumKind.
    void AppendCheckSum(CheckSum& sum, int kind) const;

    /// A failure changes nothing.
    bool ReadTB(TextBlock& block);
    bool WriteTB(TextBlock& block) const;
    bool ReadFile(const KTString& path);

    KTString name;
    bool radial = false;  ///< one row, from the centre outwards
    int nx = 0;
    int ny = 0;
    double width = 0;  ///< um; 0 when it carries no size
    double height = 0;
    Array2d<double> nr;                 ///< [1..nx][1..ny]
    Array2d<double> alphaCM;            ///< 1/cm
    std::optional<ktFileWatch> source;  ///< the file it was read from
};
