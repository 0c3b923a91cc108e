#include "app/optionsdialog.h"

#include <wx/filefn.h>
#include <wx/frame.h>

#include "app/settings.h"
#include "common/files/ktpaths.h"
#include "common/geometry/calcdiagnostics.h"
#include "ui/application/ktapp.h"
#include "ui/charts/engine/vztypes.h"
#include "ui/sheets/limitedrow.h"
#include "ui/sheets/propertysheet.h"
#include "ui/toolkit/wxtext.h"
#include "wx/wglib/engines/wgsolversettings.h"

namespace {

constexpr const int* kByPosition = nullptr;

/// A folder's whole path, or nothing.
class FolderProperty : public KTPropString {
public:
    FolderProperty(const char* name, const char* help, KTString& variable)
        : KTPropString(name, help, "", false, &variable) {}

    wxString CheckEntry(const wxPropCellValue& value) const override {
        const wxString path = value.GetString();
        const bool isFolder = sIsAbsolutePath(FromWx(path)) && wxDirExists(path);
        return path.empty() || isFolder ? wxString() : "There is no folder \"" + path + "\". Enter its whole path.";
    }
};

void AddFolder(ktPropertyEditor& sheet, const char* name, const char* help, KTString& folder) {
    sheet.AddProp(std::make_unique<FolderProperty>(name, help, folder));
}

void AddSolverRows(ktPropertyEditor& sheet) {
    wgSolverSettingsRecord& settings = WgSolverSettings;
    std::vector<KTString> schemes;
    for (int n = 0; n < kvzMapSchemeCount; ++n) schemes.emplace_back(vzGetMapScheme(n).name);

    sheet.AddSubheader("Mode solvers");
    sheet.AddProp(std::make_unique<ktLimitedRow<KTPropDouble>>(
        ktPositive, "errlim", "tolerance of the eigenvalue finders", "", "%.3g", false, &settings.errlim));
    sheet.AddProp("homer_opt", "manual root finder", settings.homer_opt, "fast;stable", kByPosition);
    sheet.AddProp("evaltype", "eigenvalues shown as", settings.evaltype, "propagation constant;effective index",
                  kByPosition);
    sheet.AddProp("wgsolvermapscheme", "colour scheme of intensities", settings.wgsolvermapscheme, schemes,
                  kByPosition);
    sheet.AddProp("wgsolvermapschemebipolar", "colour scheme of signed fields", settings.wgsolvermapschemebipolar,
                  schemes, kByPosition);
    sheet.AddProp("maxvmpcachesize", "mode profiles kept in memory [MiB], 0 no limit", settings.maxvmpcachesize, "");
}

}  // namespace

void EditOptions(ktApp& app) {
    constexpr int kPriorities[] = {1, 2, 3, 4, 5};
    constexpr bool kUnitsColumn = false;
    constexpr int kRoomForAPath = 340;
    int cpuPriority = app.getCPUPriority();
    bool soundEnabled = app.getSoundEnabled();

    ktPropertyEditor sheet(app.getMainFrame(), "Trelion Options", wxDefaultPosition, kUnitsColumn);
    sheet.SetValueColumnWidth(sheet.FromDIP(kRoomForAPath));
    sheet.AddSubheader("Program");
    AddFolder(sheet, "startupDir", "the start-up folder, empty for the last one", app.startupDir);
    sheet.AddProp("cpuPriority", "the priority of calculations", cpuPriority,
                  "lowest;below normal;normal;above normal;highest", kPriorities);
    sheet.AddProp("SoundsEnabled", "a sound at the end of a long calculation", soundEnabled);
    sheet.AddProp("diagnosticlevel", "level of the calculation diagnostics", calcDiagnostics.level,
                  "silent;warnings list;warnings list and dialog", kByPosition);

    sheet.AddSubheader("Defaults");
    sheet.AddProp("defaultLambda", "default wavelength [µm]", CircuitSettings.defaultLambda, "", "%.8g");
    AddFolder(sheet, "bbLibDirPath", "folder of the building-block libraries (absolute; read at start-up)",
              CircuitSettings.bbLibDirPath);
    sheet.AddProp("debug", "verbosity of the solvers", CircuitSettings.debug, "");
    sheet.AddProp("msglevel", "diagnostic output, bit by bit", CircuitSettings.msglevel, "");
    AddSolverRows(sheet);

    const double lambdaBefore = CircuitSettings.defaultLambda;
    sheet.Execute();
    ApplyDefaults(lambdaBefore);
    app.setCPUPriority(cpuPriority);
    app.setSoundEnabled(soundEnabled);
}
