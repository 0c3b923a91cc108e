#include "app/settings.h"

#include <wx/confbase.h>
#include <wx/filename.h>
#include <wx/log.h>
#include <wx/utils.h>

#include <cstdlib>
#include <vector>

#include "app/standarderror.h"
#include "common/errors/kterror.h"
#include "common/files/ktpaths.h"
#include "common/numbers/ktnumeric.h"
#include "common/text/numbertext.h"
#include "ui/toolkit/wxtext.h"
#include "wx/wglib/engines/wgsolversettings.h"

namespace {

void ForEachField(auto visit) {
    CircuitDefaults& defaults = CircuitSettings;
    visit("defaultLambda", defaults.defaultLambda);
    visit("defaultNeff", defaults.defaultNeff);
    visit("defaultNgroup", defaults.defaultNgroup);
    visit("vGroupTol", defaults.vGroupTol);
    visit("numSamplesInZElt", defaults.numSamplesInZElt);
    visit("bbLibDirPath", defaults.bbLibDirPath);
    visit("debug", defaults.debug);
    visit("msglevel", defaults.msglevel);
    visit("errlim", WgSolverSettings.errlim);
    visit("homer_opt", WgSolverSettings.homer_opt);
    visit("evaltype", WgSolverSettings.evaltype);
    visit("wgsolvermapscheme", WgSolverSettings.wgsolvermapscheme);
    visit("wgsolvermapschemebipolar", WgSolverSettings.wgsolvermapschemebipolar);
    visit("maxvmpcachesize", WgSolverSettings.maxvmpcachesize);
}

// Numbers are stored as our own texts: the toolkit would keep six digits.

KTString TextOf(double value) {
    return LosslessText(value, "%.8g");
}
KTString TextOf(int value) {
    return numtoA(value);
}
KTString TextOf(const KTString& text) {
    return text;
}

void Take(const KTString& text, auto& number) {
    ktStringToNumber(text, number);
}
void Take(const KTString& text, KTString& field) {
    field = text;
}

void ListGroup(wxConfigBase& config, const wxString& group, SettingsEntries& entries) {
    const wxConfigPathChanger inGroup(&config, group + "/");
    std::vector<wxString> subgroups;
    wxString name;
    long cookie = 0;
    for (bool found = config.GetFirstEntry(name, cookie); found; found = config.GetNextEntry(name, cookie))
        entries[group + "/" + name] = config.Read(name);
    for (bool found = config.GetFirstGroup(name, cookie); found; found = config.GetNextGroup(name, cookie))
        subgroups.push_back(name);
    for (const wxString& subgroup : subgroups) ListGroup(config, group + "/" + subgroup, entries);
}

KTString UserConfigurationFolder() {
    const char* chosen = std::getenv("XDG_CONFIG_HOME");
    return chosen && *chosen ? sFullPath(chosen) : sJoinPath(FromWx(wxGetHomeDir()), ".config");
}

}  // namespace

void ReadDefaults(wxConfigBase& config) {
    const double lambdaBefore = CircuitSettings.defaultLambda;
    ForEachField([&](const char* key, auto& field) {
        if (wxString text; config.Read(key, &text)) Take(FromWx(text), field);
    });
    ApplyDefaults(lambdaBefore);
}

void ApplyDefaults(double lambdaBefore) {
    if (!(CircuitSettings.defaultLambda > 0)) CircuitSettings.defaultLambda = lambdaBefore;
    WgSolverSettings.solverVerbosity = CircuitSettings.debug;
    WgSolverSettings.messageLevel = CircuitSettings.msglevel;
    WgSolverSettings.defaultWavelength = CircuitSettings.defaultLambda;
}

void WriteDefaults(wxConfigBase& config) {
    ForEachField([&](const char* key, const auto& field) { config.Write(key, ToWx(TextOf(field))); });
}

void CheckDefaultsAfterReading() {
    if (CircuitSettings.numSamplesInZElt >= 2) return;
    CircuitSettings.numSamplesInZElt = CircuitDefaults::kUsualSamplesInZElt;
    wlprintf("WARNING: numSamplesInZElt had a silly value (must be >=2), it has been reset to 100\n");
}

void RepairDefaultsBeforeWriting() {
    constexpr double kTightestTolerance = 1e-12;
    constexpr double kUselessTolerance = 0.1;
    if (!(WgSolverSettings.errlim >= kTightestTolerance && WgSolverSettings.errlim < kUselessTolerance)) {
        WgSolverSettings.errlim = kTightestTolerance;
        TellStandardError("WARNING: errlim has silly value. So have reset it to 1e-12\n");
    }
    if (CircuitSettings.defaultLambda >= 0) return;
    CircuitSettings.defaultLambda = 0;
    TellStandardError("WARNING: defaultlambda has silly value. So have reset it to 0\n");
}

SettingsEntries ListSettings(wxConfigBase& config) {
    SettingsEntries entries;
    ListGroup(config, {}, entries);
    return entries;
}

KTString MakeSettingsFolder() {
    constexpr int kForTheUserAlone = 0700;
    const KTString folder = sJoinPath(UserConfigurationFolder(), "Velmora");
    const wxLogNull reportedWhenTheSettingsAreWritten;
    wxFileName::Mkdir(ToWx(folder), kForTheUserAlone, wxPATH_MKDIR_FULL);
    return folder;
}

KTString SettingsFileIn(const KTString& folder) {
    return sJoinPath(folder, "Trelion.conf");
}
