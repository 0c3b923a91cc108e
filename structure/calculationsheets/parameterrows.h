#pragma once

// Rows that are made from what the calculation parameters publish, for sheets and for list editors.

#include <functional>

#include "structure/fdtd/ktparameterset.h"
#include "ui/sheets/propertyrows.h"

inline constexpr int ktCodesFrom1[] = {1, 2, 3, 4, 5, 6, 7};

/// "GridSpacing" shows the value that is published as `gridspacing`, with its description as help.
struct ktParameterRow {
    const char* name;
    KTString units = "";
    /// Of a choice, for the codes in their order.
    const char* labels = "";
    const int* codes = ktCodesFrom1;
};

wxPropEditorRow* ktAddRow(ktPropertyRows& rows, ktParameterSet& set, const ktParameterRow& row);
/// Those of a part, whose names get a prefix, and their help texts a note.
void ktAddRows(ktPropertyRows& rows, ktParameterSet& part, std::initializer_list<ktParameterRow> list,
               const KTString& prefix = "", const KTString& note = "");

/// Takes a number in the range, or an expression that gives one now.
template <class T>
wxPropEditorRow* ktAddRangedRow(ktPropertyRows& rows, const char* name, const char* help, ktParameter<T>& number,
                                const char* units, ktNameSpace* nameSpace, ktLimits range);

/// A row with a button for what does not fit into a cell. `summary` gives its text. `edit` gets the window and the
/// place for its own, and answers whether anything was changed.
void ktAddPopUpRow(ktPropertyRows& rows, wxWindow* sheet, const char* name, const char* help,
                   std::function<KTString()> summary, std::function<bool(wxWindow* parent, const wxPoint&)> edit);
