#pragma once

#include <wx/string.h>

#include <map>

#include "common/text/ktstring.h"
#include "editor/options/circuitsettings.h"

class wxConfigBase;

/// A value that is missing, unreadable or impossible leaves its field as it is.
void ReadDefaults(wxConfigBase& config);
/// To be called after a change, so that new mode lists get them. An impossible wavelength gives way to the one before.
void ApplyDefaults(double lambdaBefore);
void WriteDefaults(wxConfigBase& config);
/// For when the warnings list exists.
void CheckDefaultsAfterReading();
/// Says on standard error what it had to change.
void RepairDefaultsBeforeWriting();

/// The entries of a configuration by their full names.
using SettingsEntries = std::map<wxString, wxString>;
SettingsEntries ListSettings(wxConfigBase& config);

/// The user's folder of our settings, which is made when it is missing.
KTString MakeSettingsFolder();
KTString SettingsFileIn(const KTString& folder);
