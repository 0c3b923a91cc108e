// The chart windows of the mode inspector.

#include "ui/charts/maps/vzvectorw.h"
#include "ui/charts/windows/plotrane.h"
#include "ui/sheets/propertysheet.h"
#include "wx/wglib/engines/wgsolversettings.h"
#include "wx/wglib/modewindows/inspectdlg.h"
#include "wx/wglib/modewindows/wgmodefindersettings.h"
#include "wx/wglib/plots/fieldcodes.h"
#include "wx/wglib/plots/modeplots.h"
#include "wx/wglib/plots/wgwindows.h"

namespace {

/// Chooses the kind of the flat chart, and edits copies of each kind's properties.
class Plot2DConfigDlg : public wgModeDialog {
public:
    Plot2DConfigDlg(wxWindow* parent, wgModeFinderSettings& settings)
        : wgModeDialog(parent, "IDD_MODEPLOT2DCFG", nullptr), settings_(settings) {
        DConnect(type_, "IDC_PLOT2DTYPE");
        OnControlAfterReading("IDC_PROPERTIES", [this] { EditPlot2DProperties(); });
    }

    void Edit() {
        if (DoExecute() != kDialogOk) return;
        settings_.plot2DType = type_;
        settings_.numContours = contours_;
        WgSolverSettings.wgsolvermapscheme = intensityScheme_;
        WgSolverSettings.wgsolvermapschemebipolar = fieldScheme_;
        wgVectorPlotProps() = vectors_;
    }

private:
    void EditPlot2DProperties() {
        switch (type_) {
            case wgModeFinderSettings::kContours: return EditContours();
            case wgModeFinderSettings::kColourMap: return EditSchemes();
            default: EditVectorPlotProps(this, vectors_);
        }
    }

    void EditContours() {
        ktPropertyEditor sheet(this, "Contour Plot", GetPosition(), false);
        sheet.AddProp("numContours", "number of contours", contours_, "");
        sheet.Execute();
    }

    void EditSchemes() {
        std::vector<KTString> names;
        for (int n = 0; n < kvzMapSchemeCount; ++n) names.emplace_back(vzGetMapScheme(n).name);

        ktPropertyEditor sheet(this, "Colourmap Properties", GetPosition(), false);
        sheet.AddProp("intensity-mapScheme", "colourmap scheme used for intensity plots", intensityScheme_, names,
                      nullptr);
        sheet.AddProp("field-mapScheme", "colourmap scheme used for field plots", fieldScheme_, names, nullptr);
        sheet.Execute();
    }

    wgModeFinderSettings& settings_;
    int type_ = settings_.plot2DType;
    int contours_ = settings_.numContours;
    int intensityScheme_ = WgSolverSettings.wgsolvermapscheme;
    int fieldScheme_ = WgSolverSettings.wgsolvermapschemebipolar;
    vzVectorPlotProperties vectors_ = wgVectorPlotProps();
};

}  // namespace

void InspectDlg::ConfigurePlot2D() {
    Plot2DConfigDlg(this, settings_).Edit();
}

wxWindow* InspectDlg::NewPlotParent() {
    if (sections_ && sections_->GetParent() == this) sections_->Close();
    return GetPlotParent(this, plotLife_);
}

KTString InspectDlg::GetChartTitle() const {
    return ktFormat("RWG Mode - %s", wgFieldShortTitle(GetShownCode(), mode_.svp.IsComplex()).Chars());
}

void InspectDlg::Plot2D() {
    const wgVMProfile* profile = BuildProfile(settings_.grid);
    if (!profile) return;
    if (settings_.plot2DType == wgModeFinderSettings::kVectors) {
        wgPlotModeVectors(*profile, NewPlotParent(), GetShownCode(), GetChartTitle(), guide_);
        return;
    }

    auto* chart = new vzPlotrane(NewPlotParent(), GetChartTitle());
    if (settings_.plot2DType == wgModeFinderSettings::kContours)
        wgPlotModeContour(*profile, *chart, GetShownCode(), settings_.numContours, guide_);
    else
        wgPlotModeColourMap(*profile, *chart, GetShownCode(), guide_);
    if (error) chart->Close();
}

void InspectDlg::Plot3D() {
    if (const wgVMProfile* profile = BuildProfile(settings_.grid))
        wgPlotModeArray(*profile, NewPlotParent(), GetShownCode(), nullptr, guide_);
}

void InspectDlg::PlotSections() {
    if (const wgVMProfile* profile = BuildProfile(settings_.grid))
        sections_ = wgPlotModeSections(*profile, NewPlotParent(), GetShownCode(), GetChartTitle(), guide_);
}
