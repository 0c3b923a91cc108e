/*
 * Builds the bar above a line chart and passes data both ways between its controls and the chart.
 * A choice in the drop-down reaches OnSelectTools, which looks up the row of the tool, fits labels
 * and fields to it, remembers its command and has StartTool send that to the chart. A click on the
 * drop-down button sends the remembered command once more. In the other direction ShowDataset and
 * ShowReadout write into read-only fields. The constructor creates the controls before it binds
 * the events, so the handlers use the pointers without a check.
 */
#include "ui/charts/lines/vzcharttbar.h"

#include <wx/choice.h>
#include <wx/sizer.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

#include <numbers>

#include "common/text/ktstring.h"
#include "ui/charts/lines/vzchart.h"
#include "ui/toolkit/dropdowntool.h"
#include "ui/toolkit/pictures.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/theme.h"

namespace {

struct Tool {
    int id;
    int command;
    const char* picture;
    const char* helpInPalette;
    const char* helpWhenChosen;
    const char* firstLabel = "";
    const char* secondLabel = "";
};

// Each id from kSelectPointer to kSelectCrosshair needs a row, because OnSelectTools dereferences
// the search result without testing for the end. The drop-down lists the tools in this order.
constexpr std::array kToolTable{
    Tool{vzChartTBar::kSelectPointer, kvzCmToolPointer, "IDB_VZ_pointer", "select dataset", "select dataset"},
    Tool{vzChartTBar::kSelectZoom, kvzCmToolZoom, "IDB_VZ_zoom", "zoom in on dataset", "zoom on dataset",
         "Drag to zoom in, Shift+click to zoom out"},
    Tool{vzChartTBar::kSelectCrosshair, kvzCmToolCrosshair, "IDB_VZ_crosshair", "measure position", "cross-hair cursor",
         "X ", "Y "},
    Tool{vzChartTBar::kSelectDistance, kvzCmToolDistance, "IDB_VZ_distance", "measure distance", "measure distance",
         "deltaX ", "deltaY "},
    Tool{vzChartTBar::kSelectPeak, kvzCmToolPeak, "IDB_VZ_peak", "measure peak width and height",
         "measure peak width & height", "xPeak ", "yPeak "},
};

// Indexed by the selection in widthChoice_, so the order must match the texts in CreateReadouts:
// 0.5, about 0.368, about 0.135.
constexpr std::array kWidthFractions{0.5, 1 / std::numbers::e, 1 / (std::numbers::e * std::numbers::e)};
constexpr char kWidestReadout[] = "-0.000000e-00";

/// The field is as wide as the sample: a number with its end cut off would be read wrongly.
wxTextCtrl* CreateField(wxWindow* parent, int id, const char* sample, long style = 0) {
    auto* field = new wxTextCtrl(parent, id, {}, wxDefaultPosition, wxDefaultSize, wxTE_READONLY | style);
    field->SetBackgroundColour(ktReadOnlyFieldColour());
    field->SetMinSize({field->GetTextExtent(sample).x + parent->FromDIP(12), -1});
    return field;
}

void ShowNumber(wxTextCtrl& field, std::optional<double> value) {
    // ChangeValue, unlike SetValue, sends no text event.
    field.ChangeValue(value ? wxString(ktFormat("%.7g", *value)) : wxString());
}

}  // namespace

vzChartTBar::vzChartTBar(vzChart* window) : wxPanel(window), window_(*window), toolCommand_(kvzCmToolPointer) {
    ktUseCompactStyle(*this);
    SetSizer(new wxBoxSizer(wxHORIZONTAL));
    GetSizer()->Add(CreateTools(), wxSizerFlags().CentreVertical());
    CreateReadouts();

    // The range relies on the numbers in Id: 11053 to 11057 takes in zoom, peak and distance as
    // well.
    Bind(wxEVT_TOOL, &vzChartTBar::OnSelectTools, this, kSelectPointer, kSelectCrosshair);
    Bind(wxEVT_TOOL, &vzChartTBar::OnClickTool, this, kTools);
    Bind(wxEVT_CHOICE, &vzChartTBar::OnWidthChoice, this, kWidthChoice);
}

vzChartTBar::~vzChartTBar() = default;

wxWindow* vzChartTBar::CreateTools() {
    auto* bar = new wxAuiToolBar(this, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxAUI_TB_PLAIN_BACKGROUND);
    std::vector<ktDropDownItem> items;
    for (const Tool& tool : kToolTable)
        items.push_back({tool.id, ktGetBitmapBundle(tool.picture, ktCoreDLLInstanceHandle), tool.helpInPalette});
    tools_ = std::make_unique<ktDropDownTool>(*bar, kTools, std::move(items), 1);
    bar->AddSeparator();

    ktAddTool(bar, kvzCmPreviousSet, "IDB_VZ_leftarrow", "select prev dataset", ktCoreDLLInstanceHandle);
    // The sample is kMaxYSets, the highest index that can be shown.
    dataset_ = CreateField(bar, kDatasetField, "128", wxTE_CENTRE);
    dataset_->SetToolTip("selected dataset index");
    bar->AddControl(dataset_)->SetMinSize(dataset_->GetEffectiveMinSize());
    ktAddTool(bar, kvzCmNextSet, "IDB_VZ_rightarrow", "select next dataset", ktCoreDLLInstanceHandle);
    bar->Realize();
    return bar;
}

void vzChartTBar::CreateReadouts() {
    firstLabel_ = new wxStaticText(this, kFirstLabel, {});
    first_ = CreateField(this, kFirstField, kWidestReadout);
    secondLabel_ = new wxStaticText(this, kSecondLabel, {});
    second_ = CreateField(this, kSecondField, kWidestReadout);
    widthChoice_ = new wxChoice(this, kWidthChoice);
    for (const char* level : {"w(1/2)", "w(1/e)", "w(1/e2)"}) widthChoice_->Append(level);
    widthChoice_->SetSelection(0);
    widthChoice_->SetToolTip("measure peak full width at a) half peak, b) peak/e, c) peak/e^2");
    width_ = CreateField(this, kWidthField, kWidestReadout);

    const int gap = FromDIP(3);
    for (wxWindow* control :
         std::initializer_list<wxWindow*>{firstLabel_, first_, secondLabel_, second_, widthChoice_, width_}) {
        // A number closes its group, so the space after it is three times the space between a
        // label and its number.
        const bool endsGroup = dynamic_cast<wxTextCtrl*>(control);
        GetSizer()->Add(control, wxSizerFlags().CentreVertical().Border(wxRIGHT, endsGroup ? 3 * gap : gap));
    }
    // Sizers skip hidden windows, so these two take no room until the peak tool shows them.
    widthChoice_->Hide();
    width_->Hide();
}

void vzChartTBar::ShowDataset(int k) {
    dataset_->ChangeValue(k > 0 ? wxString::Format("%d", k) : wxString());
}

void vzChartTBar::ShowReadout(std::optional<PointT<double>> values, std::optional<double> width) {
    ShowNumber(*first_, values ? std::optional(values->x) : std::nullopt);
    ShowNumber(*second_, values ? std::optional(values->y) : std::nullopt);
    ShowNumber(*width_, width);
}

double vzChartTBar::WidthFraction() const {
    // Entry 0 is selected on creation; without a selection the index would be wxNOT_FOUND and at
    // would throw.
    return kWidthFractions.at(widthChoice_->GetSelection());
}

void vzChartTBar::OnSelectTools(wxCommandEvent& event) {
    const Tool& tool = *std::ranges::find(kToolTable, event.GetId(), &Tool::id);
    tools_->ShowItem(tool.id);
    // The parent of the dataset field is the tool bar from CreateTools, which is not kept in a
    // member.
    static_cast<wxAuiToolBar*>(dataset_->GetParent())->SetToolShortHelp(kTools, tool.helpWhenChosen);
    firstLabel_->SetLabel(tool.firstLabel);
    secondLabel_->SetLabel(tool.secondLabel);
    // Zooming measures nothing; its first label carries a hint in place of the numbers.
    for (wxWindow* readout : {first_, second_}) readout->Show(tool.id != kSelectZoom);
    widthChoice_->Show(tool.id == kSelectPeak);
    width_->Show(tool.id == kSelectPeak);
    ktGrowToFit(*this);
    // Keeps the chart window from being made narrower than the bar with its present fields; the
    // height stays free.
    window_.SetMinClientSize({GetBestSize().x, wxDefaultCoord});

    toolCommand_ = tool.command;
    StartTool();
}

void vzChartTBar::OnClickTool(wxCommandEvent&) {
    StartTool();
}

void vzChartTBar::StartTool() {
    window_.DoCommand(toolCommand_);
    // Clears what the previous tool measured, also when the same tool is started again.
    ShowReadout(std::nullopt, std::nullopt);
}

void vzChartTBar::OnWidthChoice(wxCommandEvent&) {
    // With the pointer there is no tool object, hence the test.
    if (vzCanvasUITool* tool = window_.GetCanvas()->getUiTool()) tool->UpdateReadout();
}
