#pragma once

#include "common/parameters/ktparameter.h"
#include "wx/tdtw/models/announcing.h"

class TextBlock;

/// The heat flow between the core of a section and its substrate: one resistance and one capacitance per length.
class ThermModelA : public Announcing<> {
    KT_DECLARE_CLASS(ThermModelA)

public:
    static constexpr const char* kBlockType = "thermmodela";

    /// Takes the name space, and the other's parameters made anew in it. The other may be this model.
    void CopyFrom(ktNameSpace* newNameSpace, const ThermModelA& other);
    bool EqualsTo(const KTObject& other) const override;
    bool ReadTB(TextBlock& block);
    bool WriteTB(TextBlock& block) const;
    /// Whether a run can use it; what is wrong is in `error`.
    bool Check() const;

    ktParameter<double> Rtherm = 0.0;    ///< K um/W
    ktParameter<double> Ctherm = 0.001;  ///< nJ/K/um

protected:
    void OnPublish() override;
};
