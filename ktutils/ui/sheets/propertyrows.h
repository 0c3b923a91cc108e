#pragma once

#include <complex>
#include <memory>

#include "common/text/ktstring.h"
#include "ui/drawing/shading.h"
#include "ui/grid/gridrow.h"
#include "ui/sheets/popeditor.h"

class KTProperty;
class PropertyEditorPnl;
class ktNameSpace;
class wxColour;
class wxColourData;
struct ktColourData;
template <class T>
class ktParameter;

/// The operations that add rows, shared by the property panel, the property sheet and the list editors.
///
/// Each row has a name and a help text and is bound to a variable, which must outlive it. Texts are copied and may be
/// null; a format is a printf format of one number, such as "%.7g".
class ktPropertyRows {
public:
    using Row = wxPropEditorRow;

    /// Null when the grid has no handler for the record's cells.
    Row* AddProp(std::unique_ptr<KTProperty> property);

    Row* AddProp(const char* name, const char* help, float& variable, const char* units, const char* format,
                 bool readOnly = false);
    Row* AddProp(const char* name, const char* help, double& variable, const char* units, const char* format,
                 bool readOnly = false);
    /// displayMode: a KTPropComplex::DisplayMode.
    Row* AddProp(const char* name, const char* help, std::complex<double>& variable, const char* units,
                 const char* format, int displayMode, bool readOnly = false);
    Row* AddProp(const char* name, const char* help, int& variable, const char* units, bool readOnly = false);
    /// Labels separated by ";". The variable holds values[i] for label i, or i itself when values is null.
    Row* AddProp(const char* name, const char* help, int& variable, const char* choices, const int* values,
                 bool readOnly = false);
    Row* AddProp(const char* name, const char* help, int& variable, const std::vector<KTString>& choices,
                 const int* values, bool readOnly = false);
    Row* AddProp(const char* name, const char* help, KTString& variable, const char* units, bool readOnly = false);
    /// The length counts the terminating zero.
    Row* AddProp(const char* name, const char* help, char* buffer, int length, bool readOnly = false);
    template <int length>
    Row* AddProp(const char* name, const char* help, char (&buffer)[length], std::same_as<bool> auto readOnly) {
        return AddProp(name, help, buffer, length, readOnly);
    }
    Row* AddProp(const char* name, const char* help, bool& variable, bool readOnly = false);
    /// Edited in the toolkit's colour dialog; data may be null.
    Row* AddProp(const char* name, const char* help, wxColour& variable, const wxColourData* data,
                 bool readOnly = false);
    Row* AddProp(const char* name, const char* help, void* variable, std::unique_ptr<PopEditor> editor,
                 const char* units = "", bool readOnly = false);
    /// For int, float, double and complex parameters. Without a name space the row takes numbers only.
    template <class T>
    Row* AddProp(const char* name, const char* help, ktParameter<T>& variable, const char* units,
                 ktNameSpace* nameSpace, bool readOnly = false);

    Row* AddCharProp(const char* name, const char* help, char& variable, bool readOnly = false);
    /// flags: of KTPropFile::Flags.
    Row* AddFileProp(const char* name, const char* help, KTString& variable, const char* wildcard,
                     const char* defaultExtension, int flags = 0, bool readOnly = false);
    /// Edited in our own colour dialog; data may be null.
    Row* AddColourProp(const char* name, const char* help, wxColour& variable, const ktColourData* data = nullptr,
                       bool readOnly = false);
    Row* AddShadingProp(const char* name, const char* help, ktShading& variable, bool readOnly = false);

    Row* AddSubheader(const wxString& name);
    /// -1: a third of a line.
    void AddSpacer(int height = -1);

protected:
    ~ktPropertyRows() = default;

private:
    virtual PropertyEditorPnl& GetPanelForRows() = 0;
};
