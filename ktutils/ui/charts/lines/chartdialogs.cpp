/*
 * Shows and edits a line chart's settings in two dialogs, one for the chart as a whole and one for
 * a single axis record. Both work on copies: the chart dialog copies the axis records when it is
 * made, hands one of its copies to the axis dialog, and writes them to the chart in GetData. The y
 * sets are shown a page at a time, so the check boxes on view are read into the copies before the
 * page turns or the data are taken. Data sets, rows and controls are numbered from 1, vectors from
 * 0.
 */
#include "ui/charts/lines/chartdialogs.h"

#include <wx/control.h>
#include <wx/textctrl.h>

#include "common/text/ktstring.h"
#include "ui/charts/lines/vzchartw.h"
#include "ui/dialogs/controls.h"
#include "ui/dialogs/entries.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/theme.h"
#include "ui/toolkit/wxtext.h"

namespace {

constexpr int kRowsPerPage = 4;
/// One row stays in view when the page is turned.
constexpr int kPageStep = kRowsPerPage - 1;

// The position in this list is the number of the choice, so the order must match the labels in
// ConnectCurveStyle. Its fallback uses the two low bits of a style as a position, so the first
// four entries must also stay where they are.
constexpr std::array<int, 7> kOfferedPlotStyles{0,
                                                vzChartAxis::kLine,
                                                vzChartAxis::kMarkers,
                                                vzChartAxis::kLine | vzChartAxis::kMarkers,
                                                vzChartAxis::kBand,
                                                vzChartAxis::kLimits,
                                                vzChartAxis::kBand | vzChartAxis::kLimits};

std::string Numbered(const char* start, int number, const char* end = "") {
    return start + std::to_string(number) + end;
}

// SetLabelText escapes ampersands, so a data set name such as "A&B" is shown as written and makes
// no mnemonic.
void SetPlainLabel(wxWindow* control, const std::string& text) {
    DDTrapClass<wxControl>(*control).SetLabelText(ToWx(text));
}

class AxisDialog : public DDialog {
public:
    AxisDialog(wxWindow* parent, const vzChartAxis& axis, int index, int ySets);

    bool CheckEntries() override;
    vzChartAxis Result() const;

private:
    /// A stored number that the choice does not offer is shown as its first entry.
    void ConnectChoice(int& value, const char* control, std::vector<std::string> labels);
    void ConnectCurveStyle(int index, int ySets);

    vzChartAxis axis_;
    bool isY_;
    // These count from 0 as positions in the choices, while matchScale counts from 1 and plotStyle
    // holds flags; Result() translates them back.
    int match_ = 0, plotStyle_ = 0, plotStyleAtFirst_ = 0;
};

AxisDialog::AxisDialog(wxWindow* parent, const vzChartAxis& axis, int index, int ySets)
    : DDialog(parent, "IDD_CHEDAXIS"), axis_(axis), isY_(index > 0) {
    SetPlainLabel(FindChild("IDC_CHEDNAME"), (isY_ ? Numbered("Y", index, ": ") : "X: ") + axis.name);
    // Any non-zero value becomes 1, since ConnectChoice would turn a stored 2 into 0 and show a
    // log axis as linear.
    axis_.logarithmic = axis.logarithmic != 0;
    ConnectChoice(axis_.position, "IDC_CHEDPOSN", {"none", isY_ ? "left" : "bottom", isY_ ? "right" : "top"});
    ConnectChoice(axis_.logarithmic, "IDC_CHEDTYPE", {"linear", "log"});
    ConnectChoice(axis_.tickStyle, "IDC_CHEDTICK", {"ticks", "grid", "both", "none"});
    DConnect(axis_.minText, "IDC_CHEDMIN");
    DConnect(axis_.maxText, "IDC_CHEDMAX");
    DConnect(axis_.annotations, "IDC_CHEDNANO");
    DConnect(axis_.label, "IDC_CHEDLABEL");
    if (isY_) ConnectCurveStyle(index, ySets);
    for (const char* name : {"IDC_CHEDMATCH", "IDC_CHEDCOLOUR", "IDC_CHEDLINE", "IDC_CHEDMARK", "IDC_CHEDPLOT"}) {
        FindChild(name)->Enable(isY_);
        // The sibling just before each control is switched along with it, so the order of the
        // controls in the dialog matters.
        FindChild(name)->GetPrevSibling()->Enable(isY_);
    }
}

void AxisDialog::ConnectChoice(int& value, const char* control, std::vector<std::string> labels) {
    // The corrected value goes into the connected field itself: a tickStyle of 7 with four labels
    // becomes 0, and OK stores that 0. The check must precede the move, which may leave labels
    // empty.
    if (value < 0 || value >= std::ssize(labels)) value = 0;
    DConnect(value, control, std::move(labels));
}

void AxisDialog::ConnectCurveStyle(int index, int ySets) {
    std::vector<std::string> scales, colours;
    for (int k = 1; k <= ySets; ++k) scales.push_back(Numbered("Y", k));
    for (int i = 0; i < kvzPaletteSize; ++i) colours.push_back(vzGetColourString(i));

    // A scale number outside 1 to ySets falls back to the set's own: with index 3, five sets and
    // matchScale 0, match_ becomes 2, the entry "Y3".
    match_ = (axis_.matchScale >= 1 && axis_.matchScale <= ySets ? axis_.matchScale : index) - 1;
    axis_.lineStyle &= 3;
    if (axis_.colour < 0 || axis_.colour >= kvzPaletteSize) axis_.colour = 1;
    const auto offered = std::ranges::find(kOfferedPlotStyles, axis_.plotStyle);
    // A combination that is not offered is shown by its two low bits only. plotStyleAtFirst_
    // remembers that entry, so that Result() can tell whether the user chose another.
    plotStyle_ = offered != kOfferedPlotStyles.end() ? offered - kOfferedPlotStyles.begin() : axis_.plotStyle & 3;
    plotStyleAtFirst_ = plotStyle_;

    ConnectChoice(match_, "IDC_CHEDMATCH", std::move(scales));
    ConnectChoice(axis_.colour, "IDC_CHEDCOLOUR", std::move(colours));
    ConnectChoice(axis_.lineStyle, "IDC_CHEDLINE", {"solid", "dashed", "dotted", "dash-dot"});
    ConnectChoice(axis_.marker, "IDC_CHEDMARK", {"octagon", "square", "diamond", "triangle", "cross", "x-cross"});
    ConnectChoice(plotStyle_, "IDC_CHEDPLOT",
                  {"none", "line", "markers", "line & markers", "band", "limits", "band & limits"});
}

bool AxisDialog::CheckEntries() {
    for (const char* name : {"IDC_CHEDMIN", "IDC_CHEDMAX"}) {
        wxWindow& field = *FindChild(name);
        const std::string text(Trimmed(GetEntryText(field).value_or("")));
        if (!text.empty() && (!ktReadNumberEntry(ToWx(text)) || text.size() >= vzChartAxis::kLimitSize))
            return RefuseEntry(field,
                               "A limit must be a number of at most 17 characters, or empty for an automatic one.");
    }
    return DDialog::CheckEntries();
}

vzChartAxis AxisDialog::Result() const {
    vzChartAxis result = axis_;
    if (isY_) result.matchScale = match_ + 1;
    // Writing the style only after a change keeps a stored combination that the choice cannot
    // show; otherwise a plain OK would replace it by the entry shown in its place.
    if (plotStyle_ != plotStyleAtFirst_) result.plotStyle = kOfferedPlotStyles.at(plotStyle_);
    return result;
}

}  // namespace

int vzEditChartAxis(wxWindow* parent, vzChartW* chart, vzChartAxis* axis, int index) {
    if (!axis) return kDialogCancel;
    AxisDialog dialog(parent, *axis, index, chart->YSetCount());
    const int result = dialog.DoExecute();
    if (result == kDialogOk) *axis = dialog.Result();
    return result;
}

vzEdChart::vzEdChart(wxWindow* parent, vzChartW* chart) : DDialog(parent, "IDD_VZEDCHART"), chart_(*chart) {
    ktInsetText(DDTrapClass<wxTextCtrl>(*FindChild("IDC_CHNOTESW")));
    for (int k = 1; k <= chart_.XSetCount(); ++k) xAxes_.push_back(chart_.XAxis(k));
    for (int k = 1; k <= chart_.YSetCount(); ++k) yAxes_.push_back(chart_.YAxis(k));
}

void vzEdChart::SetData() {
    for (int k = 1; k <= vzChartW::kMaxXSets; ++k) {
        const bool present = chart_.HasData() && k <= std::ssize(xAxes_);
        wxWindow* name = FindChild(Numbered("IDC_X", k, "NAME"));
        if (present) SetPlainLabel(name, xAxes_[k - 1].name);
        for (wxWindow* control : {name->GetPrevSibling(), name, FindChild(Numbered("IDC_EDX", k))})
            control->Enable(present);
    }
    ShowPage();
    if (!chart_.HasData()) return;
    SetDlgItemText("IDC_CHTITLE", chart_.GetGraphTitle());
    SetDlgItemText("IDC_CHNOTESW", chart_.GetNotes().c_str());
    CheckRadioButton("IDC_XCHOICE", chart_.CurrentXSet() - 1);
    CheckDlgButton("IDC_ONEYSCALE", chart_.HasOneYScale());
}

void vzEdChart::GetData() {
    if (!chart_.HasData()) return;
    // Takes in the boxes on view; those of other pages were read by TurnTo as they were left.
    ReadPage();
    chart_.SetGraphTitle(GetEntryText(*FindChild("IDC_CHTITLE")).value_or("").c_str());
    std::string notes = GetEntryText(*FindChild("IDC_CHNOTESW")).value_or("");
    std::erase(notes, '\r');
    chart_.SetNotes(std::move(notes));
    chart_.SetCurrentXSet(GetRadioButtonSel("IDC_XCHOICE") + 1);
    chart_.SetOneYScale(IsDlgButtonChecked("IDC_ONEYSCALE"));

    // A running calculation may have given the chart other data sets meanwhile.
    for (int k = 1; k <= std::min<int>(chart_.XSetCount(), xAxes_.size()); ++k) chart_.XAxis(k) = xAxes_[k - 1];
    for (int k = 1; k <= std::min<int>(chart_.YSetCount(), yAxes_.size()); ++k) chart_.YAxis(k) = yAxes_[k - 1];
}

int vzEdChart::LastPageStart() const {
    // Ten sets give 10 - 4 + 1 = 7, a last page of sets 7 to 10; with fewer than four sets the
    // lower bound holds it at 1.
    return std::max(1, static_cast<int>(yAxes_.size()) - kRowsPerPage + 1);
}

void vzEdChart::ShowPage() {
    for (int row = 1; row <= kRowsPerPage; ++row) {
        const int k = pageStart_ + row - 1;
        const bool present = k <= std::ssize(yAxes_);
        const std::string box = Numbered("IDC_ENY", row);
        FindChild(box)->Enable(present);
        FindChild(Numbered("IDC_EDY", row))->Enable(present);
        if (!present) continue;
        SetPlainLabel(FindChild(box), Numbered("Y", k, ": ") + yAxes_[k - 1].name);
        CheckDlgButton(box, yAxes_[k - 1].included != 0);
    }
    FindChild("IDC_PREVIOUS")->Enable(pageStart_ > 1);
    FindChild("IDC_NEXT")->Enable(pageStart_ < LastPageStart());
}

void vzEdChart::ReadPage() {
    for (int row = 1, k = pageStart_; row <= kRowsPerPage && k <= std::ssize(yAxes_); ++row, ++k)
        yAxes_[k - 1].included = IsDlgButtonChecked(Numbered("IDC_ENY", row));
}

void vzEdChart::TurnTo(int pageStart) {
    // The boxes must be read while pageStart_ still names their sets. With six sets, Next from
    // page start 1 asks for 4 and is held at 3, so sets 3 to 6 show.
    ReadPage();
    pageStart_ = std::clamp(pageStart, 1, LastPageStart());
    ShowPage();
    ktGrowToFit(*this);
}

int vzEdChart::CmEdAxis(vzChartAxis* axis, int k) {
    return vzEditChartAxis(this, &chart_, axis, k);
}

void vzEdChart::OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) {
    // Reads one digit only, so the rows of x and y controls must stay below ten.
    const auto lastDigit = [&] { return FromWx(name).back() - '0'; };
    if (name == "IDC_PREVIOUS") {
        TurnTo(pageStart_ - kPageStep);
    } else if (name == "IDC_NEXT") {
        TurnTo(pageStart_ + kPageStep);
    } else if (name.StartsWith("IDC_EDX")) {
        CmEdAxis(&xAxes_.at(lastDigit() - 1), 0);
    } else if (name.StartsWith("IDC_EDY")) {
        const int k = pageStart_ + lastDigit() - 1;
        CmEdAxis(&yAxes_.at(k - 1), k);
    } else {
        DDialog::OnCommand(control, name, event);
    }
}
