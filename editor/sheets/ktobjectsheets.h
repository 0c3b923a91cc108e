#pragma once

// The property sheets of document objects. Their rows write into the object that they are given: hand them a copy, and
// turn its differences into statements afterwards.

#include "ui/sheets/propertysheet.h"

class ktAppObject;
class ktAppPlacedObject;

/// Adds rows for a child object to the sheet of its parent.
class ktPropertyAdder {
public:
    virtual ~ktPropertyAdder() = default;

    virtual void AddProperties(ktPropertyEditor& sheet) = 0;
    /// When a sheet with changes closes: for what the rows cannot do by being bound. May run again.
    virtual void ApplyProperties() = 0;
};

/// "Power Splitter Properties"
wxString ktGetSheetTitle(const ktAppObject& object);

/// A sheet without rows of its own, titled after the object.
class ktAppObjectPropEditor : public ktPropertyEditor {
public:
    ktAppObjectPropEditor(wxWindow* parent, const wxPoint& position, ktAppObject& object);

    /// The views of the object's children may add rows first.
    bool Execute(bool readOnly = false) override;

protected:
    void ApplyRows() override;
    using ktPropertyEditor::AddProp;
    /// A row that takes a number, or an expression in the object's name space.
    template <class T>
    Row* AddParameter(const char* name, const char* help, ktParameter<T>& parameter, const char* units = "") {
        return AddProp(name, help, parameter, units, GetObjectNameSpace());
    }
    ktNameSpace* GetObjectNameSpace() const;
    /// A help text: the text, " of the " and the name of the object's type.
    KTString OfThis(const char* text) const;

private:
    ktAppObject& object_;
    std::vector<std::unique_ptr<ktPropertyAdder>> adders_;
};

/// Position, angle and the axes of an array.
class ktAppPlacedObjectPropEditor : public ktAppObjectPropEditor {
public:
    ktAppPlacedObjectPropEditor(wxWindow* parent, const wxPoint& position, ktAppPlacedObject& object);
};
