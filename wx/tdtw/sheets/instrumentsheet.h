#pragma once

#include <memory>

class Instrument;
class ktNameSpace;
class ktPropertyEditor;
class wxWindow;

/// Adds the rows of the instrument's kind, bound to its members, and titles the sheet. False, after showing an internal
/// fault, for a kind that has no sheet.
bool CreateInstPropertyEditor(ktPropertyEditor& sheet, Instrument& instrument, ktNameSpace* nameSpace);
/// The same in a new sheet; null for such a kind.
std::unique_ptr<ktPropertyEditor> CreateInstPropertyEditor(wxWindow* parent, Instrument& instrument,
                                                           ktNameSpace* nameSpace);
