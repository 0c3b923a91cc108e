#pragma once

// A weight function is defined by a line of keywords, in any case and separated by white space:
//
//     LIN   FLAT v   EXP v   POWER v   SFUNC   FILE name   FORMULA (t name name=value ...) expression
//
// choose the curve (see DWeightFac) of the default factor, or of the factor X or Y named just before them.
// "RANGE lo hi" narrows the part of the curve that is used; X and Y start as copies of the default factor.
//
//     RANGE 0 0.5 SFUNC  X POWER 2  Y FILE "upper edge.txt"

#include <array>

#include "common/containers/list.h"
#include "common/geometry/weightfactor.h"
#include "common/geometry/weighttype.h"
#include "common/objects/ktchecksum.h"
#include "common/parameters/ktparameter.h"

/// How a transition between two outlines proceeds. Update it after its text, parameters or tables have changed.
class WeightFunc : public Updatable {
    KT_DECLARE_CLASS(WeightFunc)
public:
    /// Binds the formulas and the parameters' expressions to `ns`, which may be a marker.
    void CopyFrom(ktNameSpace* ns, const WeightFunc& other);

    /// The weights at the relative position s, from 0 to 1.
    WeightType WeightVal(double s);

    /// Reads `string` into the factors. Mistakes are reported in the message window, and the rest is still read.
    void ParseCmdString();
    /// Hands the present values of `params` to the default factor's formula.
    void UpdateParamValues();

    void SetParam(KTCommandElt& element, const char* value, const char* path) override;

    /// The definition.
    KTString string;
    /// One for each parameter of a formula after its variable. They start at 0 and outlast changes of the text.
    List<ktParameter<double>> params;
    /// Where tables lie whose names have no folder; empty for the current folder.
    KTString folder;

    DWeightFac dFactor;
    DWeightFac xFactor;
    DWeightFac yFactor;

protected:
    void OnDeclareChildren() override;
    void OnEvaluate() override;
    void OnPublish() override;

private:
    std::array<DWeightFac*, 3> Factors() { return {&dFactor, &xFactor, &yFactor}; }
    void ResizeParams(int count);
};
