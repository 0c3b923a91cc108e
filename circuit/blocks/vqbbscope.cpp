#include "circuit/blocks/vqbbscope.h"

#include "editor/options/circuitsettings.h"

VqBBScope::VqBBScope() : lam0_(new ktNamedVariable(this, ktNamedVariable::kNotProperty)) {
    lam0_->SetName("lam0");
    SetLam0(CircuitSettings.defaultLambda);
}
