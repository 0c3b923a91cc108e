#pragma once

#include "common/parameters/ktnamespace.h"

/// The name space of a building block, or of a reference to one. It always holds "lam0", the wavelength of the run.
class VqBBScope : public ktNameSpace {
public:
    VqBBScope();

    /// [um]
    double GetLam0() const { return lam0_->GetValue().real(); }
    /// Raises no event, so that starting a run does not count as a change.
    void SetLam0(double wavelength) { lam0_->SetValue(wavelength); }

private:
    ktNamedVariable* lam0_;  ///< owned by the name space
};
