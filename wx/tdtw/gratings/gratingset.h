#pragma once

#include "common/containers/list.h"
#include "common/parameters/ktnamespace.h"
#include "wx/tdtw/gratings/gratingdef.h"

/// Grating profiles with their common order and period, and with two functions of Z = z/L along a section.
class GratingSet : public Announcing<> {
public:
    GratingSet();

    /// Holds "Z". Its parent gives the functions the project's variables.
    ktNameSpace* GetNameSpace() override { return &scope_; }
    void SetZ(double z) { z_->SetValue(z); }

    /// The profile, from 1, after it has taken the set's order, period, functions and folder. Null when there is none.
    GratingDef* GetProfile(int index);

    /// A damaged profile is reported, but keeps its place and does not fail the set.
    bool ReadTB(TextBlock& block);
    bool WriteTB(TextBlock& block, const char* name) const;

private:
    ktNameSpace scope_;  // before all expressions, which it must outlive
    ktNamedVariable* z_;

public:
    int gOrder = 1;
    double gPeriod = 0;                   ///< um
    int allSamePeriod = 1;                ///< kept in the record; no profile has a period of its own
    ktParameter<double> chirpFunc = 1.0;  ///< multiplies the period
    ktParameter<double> apodFunc = 1.0;   ///< multiplies the couplings
    List<GratingDef> profiles;
    std::function<KTString()> getFolder;  ///< that of the project

protected:
    void OnPublish() override;
};

/// Adds the variable "Z" to a name space, which owns it. Setting it raises no events.
ktNamedVariable* AddZVariable(ktNameSpace& nameSpace);
