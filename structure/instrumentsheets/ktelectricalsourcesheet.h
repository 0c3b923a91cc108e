#pragma once

#include <array>

#include "structure/instrumentsheets/ktinstrumentsheet.h"

class ktElectricalSource;

/// Its boundaries offer less than those of the other instruments: no centre of a layer, and no coordinate.
class ktElectricalSourcePropEditor : public ktInstrumentPropEditor {
public:
    ktElectricalSourcePropEditor(wxWindow* parent, const wxPoint& position, ktElectricalSource& source);

protected:
    void AddRows() override;
    void ApplyRows() override;

private:
    struct Boundary {
        ktYSpec* spec;
        int type = 0;
        int layer = 0;  ///< from 1
    };

    void AddBoundaryRows(Boundary& boundary, const KTString& name);
    void AddSignalRows();

    std::array<Boundary, 2> boundaries_;
};
