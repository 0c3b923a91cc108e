/*
 * Loads a modulator table from a file, edits it as text and plots it. SMFuncEditorDlg holds a copy
 * of the table, which the file, the text frame and the plot all share; SMFuncEditor writes it back
 * after OK. The text frame refers to the dialog and reads and writes that copy through it, so
 * CloseWindow has to get rid of the frame before the dialog ends.
 */
#include "circuit/popups/smfunceditor.h"

#include <wx/filedlg.h>
#include <wx/weakref.h>

#include <array>
#include <cmath>

#include "circuit/popups/blocktextframe.h"
#include "common/errors/kterror.h"
#include "common/files/fbuff.h"
#include "common/files/textblock.h"
#include "ui/charts/lines/vzchart.h"
#include "ui/charts/maps/vzarray.h"
#include "ui/dialogs/ddialog.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/wxtext.h"
#include "wx/tdtw/models/smmodel.h"
#include "wx/wglib/plots/wgwindows.h"

namespace {

constexpr char kChartTitle[] = "SMModel function";
constexpr int kSamples = 100;
using Samples = std::array<float, kSamples>;

// 100 samples span 99 intervals, so both ends are hit exactly: from 0 to 3.3, sample 33 lies at
// 33/99 of the way, which is 1.1.
double SampleAt(double first, double last, int i) {
    return std::lerp(first, last, i / (kSamples - 1.0));
}

KTString AxisTitle(const char* name, const char* units) {
    return ktFormat("%s (%s)", name, units);
}

/// A map over bias and wavelength; for a single wavelength, a curve. A failure is in `error`.
void PlotTable(const SMFuncData& table, wxWindow* dialog, bool outlivesDialog) {
    // Must come first, since the sampling ranges and axis names below are read from the spline.
    if (!table.IsPrepared()) return error.set("Nothing to plot - no data has been loaded.\n");
    const CSplineFunction2D& spline = table.GetSpline();

    Samples biases, wavelengths;
    std::vector<Samples> values(kSamples);  // [bias][wavelength]
    for (int i = 0; i < kSamples; ++i) {
        const double bias = SampleAt(spline.x2min, spline.x2max, i);
        biases[i] = static_cast<float>(bias);
        wavelengths[i] = static_cast<float>(SampleAt(spline.x1min, spline.x1max, i));
        // Evaluate takes the wavelength (x1) before the bias (x2), the reverse of the index order
        // in `values`.
        for (int j = 0; j < kSamples; ++j)
            values[i][j] = static_cast<float>(table.Evaluate(SampleAt(spline.x1min, spline.x1max, j), bias));
    }
    // An evaluation that failed leaves its reason in `error`, and no window is opened then.
    if (error) return;

    wxWindow* parent = GetPlotParent(dialog, outlivesDialog);
    const KTString biasTitle = AxisTitle(spline.x2Name, spline.x2Aux);
    const KTString valueTitle = AxisTitle(spline.valueName, spline.valueAux);
    if (table.wavelengths.size() == 1) {
        Samples curve;
        // With a single wavelength, the first value of each bias row is enough for the curve.
        std::ranges::transform(values, curve.begin(), [](const Samples& row) { return row.front(); });
        auto* chart = new vzChart(parent, kChartTitle, 0, kSamples - 1);
        chart->SetXData(biases.data(), biasTitle);
        chart->SetYData(curve.data(), valueTitle);
        return chart->Plot();
    }
    std::array<float*, kSamples> rows;
    // The map takes an array of row pointers. They point into `values`, which must not be resized
    // from here on.
    std::ranges::transform(values, rows.begin(), [](Samples& row) { return row.data(); });
    auto* map = new vzArray(parent, kChartTitle);
    map->SetData(rows.data(), 0, kSamples - 1, 0, kSamples - 1);
    map->SetXData(biases.data(), biasTitle);
    map->SetYData(wavelengths.data(), AxisTitle(spline.x1Name, spline.x1Aux));
    map->SetZTitle(valueTitle);
    map->CmPlot(1, kvzPlotColourMap, true);
}

class SMFuncEditorDlg : public DDialog {
public:
    SMFuncEditorDlg(wxWindow* parent, const SMFuncData& table) : DDialog(parent, "IDD_SMFUNCEDITOR"), table_(table) {
        SetTitle("SimpleModulatorModel - " + ToWx(table.GetSpline().valueName));
        DConnect(chartOutlivesDialog_, "IDC_PLOTLIFE");
        DConnect(fileName_, "IDC_DATAFILENAME");
        DConnect([this](auto...) { LoadFile(); }, "IDC_LOADFILE");
        DConnect([this](auto...) { EditText(); }, "IDC_EDITDATA");
        DConnect([this](auto...) { Plot(); }, "IDC_PLOT");
        FindChild("IDC_LOADFILE")->SetFocus();
    }

    const SMFuncData& GetTable() const { return table_; }

    /// False, with any reason in `error`, for what is no table.
    bool ReadTable(TextBlock& block) {
        // Sets no message of its own; LoadFile and the text frame each add theirs. ShowSize
        // updates the size text alone, so entries in the other controls are not touched.
        if (!block.Loaded() || !table_.ReadTB(block)) return false;
        ShowSize();
        return true;
    }

    void SetData() override {
        DDialog::SetData();
        ShowSize();
    }

    void CloseWindow(int code) override {
        // On OK the frame is asked to close and may refuse, in which case the dialog stays open
        // too. With any other code it is destroyed without asking, and its text is dropped.
        if (HasTextFrame() && !(code == kDialogOk ? textFrame_->Close() : textFrame_->Destroy())) return;
        DDialog::CloseWindow(code);
    }

private:
    bool HasTextFrame() const { return textFrame_ && textFrame_->IsShown(); }

    void ShowSize() {
        SetDlgItemText("IDC_TABLESIZE",
                       table_.biases.empty()
                           ? KTString("no data")
                           : ktFormat("%zu wavelength(s) by %zu values of %s", table_.wavelengths.size(),
                                      table_.biases.size(), table_.GetSpline().x2Name));
    }

    void LoadFile() {
        wxFileDialog chooser(this, "Choose file", "", "", wxFileSelectorDefaultWildcardStr,
                             wxFD_OPEN | wxFD_FILE_MUST_EXIST | wxFD_CHANGE_DIR);
        if (chooser.ShowModal() != wxID_OK) return;
        // Comes before fileName_ is set, as it would replace the chosen path with the old text of
        // the field. It also fetches the tick for the chart, which SetData below would otherwise
        // reset.
        GetData();
        fileName_ = FromWx(chooser.GetPath());

        FBuff file;
        TextBlock block;
        file.LoadFile(fileName_);
        // The steps stop at the first failure, and each failure ends in the same message and an
        // empty file name.
        if (error || !block.LoadBlock(file) || !ReadTable(block)) {
            error.set("Failed to load data from file.\n");
            fileName_ = "";
        } else if (HasTextFrame()) {
            // An open text frame would otherwise go on showing the former table.
            textFrame_->ReloadFromSrc();
        }
        SetData();
        error.display();
    }

    void EditText();

    void Plot() {
        // Fetches the tick that decides whether the chart outlives the dialog.
        GetData();
        PlotTable(table_, this, chartOutlivesDialog_);
        error.display();
    }

    SMFuncData table_;
    KTString fileName_ = "";
    bool chartOutlivesDialog_ = false;
    // Becomes null by itself when the frame is destroyed, so HasTextFrame can be asked at any
    // time.
    wxWeakRef<ktTextEdFrame> textFrame_;
};

// The text view of the dialog's table. It takes its title from the table's value name and opens at
// the dialog's lower left corner.
class SMFuncDataFrame : public VqBlockTextFrame {
public:
    explicit SMFuncDataFrame(SMFuncEditorDlg& dialog)
        : VqBlockTextFrame(&dialog, ToWx(dialog.GetTable().GetSpline().valueName),
                           dialog.GetScreenRect().GetBottomLeft()),
          dialog_(dialog) {}

private:
    void WriteBlock(TextBlock& block) const override { dialog_.GetTable().WriteTB(block); }
    void ReadBlock(TextBlock& block) override {
        // The text goes into the dialog's copy, so a later Cancel of the dialog still discards it.
        if (!dialog_.ReadTable(block)) error.set("Unable to load function data!\n");
    }

    SMFuncEditorDlg& dialog_;
};

// Defined down here because it needs the complete SMFuncDataFrame, which in turn calls members of
// the dialog. A frame that is still shown is reused and keeps its text.
void SMFuncEditorDlg::EditText() {
    if (!HasTextFrame()) textFrame_ = new SMFuncDataFrame(*this);
    textFrame_->Show();
    textFrame_->Raise();
}

}  // namespace

bool SMFuncEditor::Execute(bool) {
    SMFuncEditorDlg dialog(getParent(), GetEdited());
    ktPlaceDialog(dialog, GetEditorPosn());
    if (dialog.DoExecute() != kDialogOk) return false;
    // The one place where the edited variable is written.
    GetEdited() = dialog.GetTable();
    return true;
}
