#pragma once

#include <array>
#include <complex>

#include "circuit/sheets/sheetbases.h"

class VqFacet;
class VqGeneralJoin;
class VqPowerCoupler;
class VqPowerSplitter;

/// Another number of ports rebuilds the ports of the copy at once.
class VqGeneralJoinPropEditor : public VqJoinPropEditor {
public:
    VqGeneralJoinPropEditor(wxWindow* parent, const wxPoint& position, VqGeneralJoin& join);
};

class VqFacetPropEditor : public VqJoinPropEditor {
public:
    VqFacetPropEditor(wxWindow* parent, const wxPoint& position, VqFacet& facet);

    /// Also gives the facet those of the six complex coefficients that were edited; the others keep their expressions.
    void GetData() override;

private:
    struct Coefficient {
        ktParameter<std::complex<double>>* parameter = nullptr;
        std::complex<double> initial;
        std::complex<double> shown;
    };

    std::array<Coefficient, 6> coefficients_;
};

class VqPowerSplitterPropEditor : public VqJoinPropEditor {
public:
    VqPowerSplitterPropEditor(wxWindow* parent, const wxPoint& position, VqPowerSplitter& splitter);
};

class VqPowerCouplerPropEditor : public VqJoinPropEditor {
public:
    VqPowerCouplerPropEditor(wxWindow* parent, const wxPoint& position, VqPowerCoupler& coupler);
};
