/*
 * Declares one sheet for each type of excitor, in a hierarchy in which a sheet takes over the rows
 * of its base and adds to them in AddRows. The constructors just pass the excitor on; the rows are
 * added later, when the sheet is executed.
 */
#pragma once

#include "structure/instrumentsheets/ktinstrumentsheet.h"

// Forward declarations are enough, as the sheets take their excitors by reference.
class ktBeamExcitorY;
class ktDipoleExcitor;
class ktExcitor;
class ktGaussianExcitorZX;
class ktModeExcitorZX;
class ktPlaneExcitorZX;
class ktProfileExcitorY;
class ktProfileExcitorZX;

// A derived sheet must pass an excitor of its own type, because GetEdited casts to that type
// without a check.
class ktExcitorPropEditor : public ktInstrumentPropEditor {
public:
    ktExcitorPropEditor(wxWindow* parent, const wxPoint& position, ktExcitor& excitor);

protected:
    /// Those of the instrument and of the time domain, and the sub-header of what the derived sheet adds.
    void AddRows() override;
    // AddRows of this class adds neither power nor phase; derived sheets call these two where they
    // want them.
    void AddPowerRow();
    void AddPhaseRow();
};

class ktProfileExcitorZXPropEditor : public ktExcitorPropEditor {
public:
    ktProfileExcitorZXPropEditor(wxWindow* parent, const wxPoint& position, ktProfileExcitorZX& excitor);

protected:
    void AddRows() override;
};

// Replaces the rows of its direct base instead of extending them.
class ktModeExcitorZXPropEditor : public ktProfileExcitorZXPropEditor {
public:
    ktModeExcitorZXPropEditor(wxWindow* parent, const wxPoint& position, ktModeExcitorZX& excitor);

protected:
    void AddRows() override;
};

class ktPlaneExcitorZXPropEditor : public ktProfileExcitorZXPropEditor {
public:
    ktPlaneExcitorZXPropEditor(wxWindow* parent, const wxPoint& position, ktPlaneExcitorZX& excitor);
};

class ktGaussianExcitorZXPropEditor : public ktProfileExcitorZXPropEditor {
public:
    ktGaussianExcitorZXPropEditor(wxWindow* parent, const wxPoint& position, ktGaussianExcitorZX& excitor);
};

class ktProfileExcitorYPropEditor : public ktExcitorPropEditor {
public:
    ktProfileExcitorYPropEditor(wxWindow* parent, const wxPoint& position, ktProfileExcitorY& excitor);

protected:
    void AddRows() override;
};

class ktBeamExcitorYPropEditor : public ktProfileExcitorYPropEditor {
public:
    ktBeamExcitorYPropEditor(wxWindow* parent, const wxPoint& position, ktBeamExcitorY& excitor);

protected:
    void AddRows() override;
};

// Offers either a phase or a coherence for editing, depending on whether the dipole is coherent.
class ktDipoleExcitorPropEditor : public ktExcitorPropEditor {
public:
    ktDipoleExcitorPropEditor(wxWindow* parent, const wxPoint& position, ktDipoleExcitor& excitor);

protected:
    void AddRows() override;
};
