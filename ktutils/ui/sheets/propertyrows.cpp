/*
 * Turns each kind of variable into a record of the matching type and hands it to the panel that
 * GetPanelForRows supplies. The typed overloads end in the one that takes a finished record, which
 * passes it on to BindProperty, so the binding rules live in one place. Subheaders and spacers
 * have no record and go straight to the grid. The panel should be created before rows are added:
 * until then these calls add nothing, and those that return a row return null.
 */
#include "ui/sheets/propertyrows.h"

#include "ui/grid/propertygrid.h"
#include "ui/sheets/properties.h"
#include "ui/sheets/propertypanel.h"

using Row = wxPropEditorRow;
using std::make_unique;

// Ownership moves to the panel, which also destroys the record when it cannot make a row for it.
Row* ktPropertyRows::AddProp(std::unique_ptr<KTProperty> property) {
    return GetPanelForRows().BindProperty(std::move(property));
}

// The record gets the variable's address, not a copy, so later transfers read and write the
// caller's own float.
Row* ktPropertyRows::AddProp(const char* name, const char* help, float& variable, const char* units, const char* format,
                             bool readOnly) {
    return AddProp(make_unique<KTPropFloat>(name, help, units, format, readOnly, &variable));
}

Row* ktPropertyRows::AddProp(const char* name, const char* help, double& variable, const char* units,
                             const char* format, bool readOnly) {
    return AddProp(make_unique<KTPropDouble>(name, help, units, format, readOnly, &variable));
}

Row* ktPropertyRows::AddProp(const char* name, const char* help, std::complex<double>& variable, const char* units,
                             const char* format, int displayMode, bool readOnly) {
    return AddProp(make_unique<KTPropComplex>(name, help, units, format, readOnly, &variable, displayMode));
}

Row* ktPropertyRows::AddProp(const char* name, const char* help, int& variable, const char* units, bool readOnly) {
    return AddProp(make_unique<KTPropInt>(name, help, units, readOnly, &variable));
}

// With the labels "Off;On" and the values 0 and 5, choosing "On" stores 5; with null values it
// stores 1.
Row* ktPropertyRows::AddProp(const char* name, const char* help, int& variable, const char* choices, const int* values,
                             bool readOnly) {
    return AddProp(make_unique<KTPropChoice>(name, help, &variable, choices, values, readOnly));
}

Row* ktPropertyRows::AddProp(const char* name, const char* help, int& variable, const std::vector<KTString>& choices,
                             const int* values, bool readOnly) {
    return AddProp(make_unique<KTPropChoice>(name, help, &variable, choices, values, readOnly));
}

Row* ktPropertyRows::AddProp(const char* name, const char* help, KTString& variable, const char* units, bool readOnly) {
    return AddProp(make_unique<KTPropString>(name, help, units, readOnly, &variable));
}

// For a buffer of 16 the length is 16, which leaves room for 15 characters and the terminating
// zero.
Row* ktPropertyRows::AddProp(const char* name, const char* help, char* buffer, int length, bool readOnly) {
    return AddProp(make_unique<KTPropCharArray>(name, help, readOnly, buffer, length));
}

Row* ktPropertyRows::AddProp(const char* name, const char* help, bool& variable, bool readOnly) {
    return AddProp(make_unique<KTPropBool>(name, help, readOnly, &variable));
}

Row* ktPropertyRows::AddProp(const char* name, const char* help, wxColour& variable, const wxColourData* data,
                             bool readOnly) {
    return AddProp(make_unique<KTPropColour>(name, help, readOnly, &variable, data));
}

// The record takes over the editor. The variable comes without a type, so the caller has to pair
// it with an editor that expects what it points to.
Row* ktPropertyRows::AddProp(const char* name, const char* help, void* variable, std::unique_ptr<PopEditor> editor,
                             const char* units, bool readOnly) {
    return AddProp(make_unique<KTPropVoid>(name, help, units, readOnly, variable, std::move(editor)));
}

// The body is here and not in the header, so other source files can link only to the
// instantiations listed below it.
template <class T>
Row* ktPropertyRows::AddProp(const char* name, const char* help, ktParameter<T>& variable, const char* units,
                             ktNameSpace* nameSpace, bool readOnly) {
    return AddProp(make_unique<KTPropParam<T>>(name, help, units, readOnly, &variable, nameSpace));
}

// A parameter of a further type needs its own line here, or calls for it will not link.
template Row* ktPropertyRows::AddProp(const char*, const char*, ktParameter<int>&, const char*, ktNameSpace*, bool);
template Row* ktPropertyRows::AddProp(const char*, const char*, ktParameter<float>&, const char*, ktNameSpace*, bool);
template Row* ktPropertyRows::AddProp(const char*, const char*, ktParameter<double>&, const char*, ktNameSpace*, bool);
template Row* ktPropertyRows::AddProp(const char*, const char*, ktParameter<std::complex<double>>&, const char*,
                                      ktNameSpace*, bool);

Row* ktPropertyRows::AddCharProp(const char* name, const char* help, char& variable, bool readOnly) {
    return AddProp(make_unique<KTPropChar>(name, help, readOnly, &variable));
}

Row* ktPropertyRows::AddFileProp(const char* name, const char* help, KTString& variable, const char* wildcard,
                                 const char* defaultExtension, int flags, bool readOnly) {
    return AddProp(make_unique<KTPropFile>(name, help, readOnly, &variable, wildcard, defaultExtension, flags));
}

// The separate name keeps a call with null data distinct from the toolkit's colour row, which
// takes the same kind of variable.
Row* ktPropertyRows::AddColourProp(const char* name, const char* help, wxColour& variable, const ktColourData* data,
                                   bool readOnly) {
    return AddProp(make_unique<KTPropCustomColour>(name, help, readOnly, &variable, data));
}

Row* ktPropertyRows::AddShadingProp(const char* name, const char* help, ktShading& variable, bool readOnly) {
    return AddProp(make_unique<KTPropShading>(name, help, readOnly, &variable));
}

// Takes no index: after two bound rows and a subheader, the next bound row is number 3.
Row* ktPropertyRows::AddSubheader(const wxString& name) {
    const PropertyEditorPnl& panel = GetPanelForRows();
    // GetGrid dereferences the grid pointer, so IsCreated has to be asked first.
    return panel.IsCreated() ? panel.GetGrid().AddSubheader(name) : nullptr;
}

// Does nothing before the panel is created. Like a subheader, a spacer leaves the numbering of the
// bound rows unchanged.
void ktPropertyRows::AddSpacer(int height) {
    const PropertyEditorPnl& panel = GetPanelForRows();
    if (panel.IsCreated()) panel.GetGrid().AddSpacer(height);
}
