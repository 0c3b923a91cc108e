#pragma once

#include "editor/layersheets/ktspecsheet.h"
#include "editor/sheets/rowrules.h"

class ktInstrument;
struct ktModeSettings;

/// The base of the sheets of all instruments. Each edits a copy that has the parent of its original.
class ktInstrumentPropEditor : public ktMaterialYTopBottomSpecPropEditor {
public:
    ktInstrumentPropEditor(wxWindow* parent, const wxPoint& position, ktInstrument& instrument);

    bool Execute(bool readOnly = false) override;

protected:
    /// Here: position, size and height.
    virtual void AddRows();
    /// The sheet's instrument, which its constructor took as a T.
    template <class T>
    T& GetEdited() const {
        return static_cast<T&>(instrument_);
    }

    void AddFootprintRows(bool withAngle);
    /// From the choice of the solver to the import file. `numModes` may be null; `owner` is "sensor" or "excitor".
    void AddModeRows(ktModeSettings& mode, int& polarisation, ktParameter<int>* numModes, const char* owner);
    /// A row that takes a number, or an expression in the instrument's name space.
    template <class T>
    Row* AddParameter(const char* name, const char* help, ktParameter<T>& parameter, const char* units = "") {
        return AddProp(name, help, parameter, units, GetNameSpace());
    }
    void AddWavelength(const char* help, ktParameter<double>& wavelength);
    /// The labels stand for the codes from 1 on.
    Row* AddChoice(const char* name, const char* help, int& code, const char* labels);
    /// Runs now, and whenever a label of the row is chosen, with its code.
    void FollowChoice(const Row* choice, std::function<void(int code)> follow);

    ktRowRules rules_{*this};

private:
    ktNameSpace* GetNameSpace() const;

    ktInstrument& instrument_;
};
