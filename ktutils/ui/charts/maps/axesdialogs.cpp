// The dialogs of the axes, of the 3D viewpoint and of a cross-section.

#include <wx/dcclient.h>

#include <algorithm>

#include "common/text/ktstring.h"
#include "common/text/numbertext.h"
#include "common/text/utf8.h"
#include "ui/charts/lines/vzchartaxis.h"
#include "ui/charts/maps/vzarrayw.h"
#include "ui/charts/maps/vzvectorw.h"
#include "ui/dialogs/controls.h"
#include "ui/dialogs/ddialog.h"
#include "ui/dialogs/entries.h"
#include "ui/toolkit/wxtext.h"

namespace {

// Lets the user edit the axes and the viewpoint of an array chart, choose a cross-section, and
// edit the axes of a vector chart. The commands for axes and viewpoint connect the dialog to a
// separate copy of the settings, and take it over and plot again only after OK. AxesDialog serves
// both kinds of chart, and its entries are checked before they are accepted. The dialogs hold
// references to the settings, which must therefore outlive them.
template <std::size_t Size>
void Store(char (&field)[Size], std::string_view text) {
    CopyToBuffer(field, Size, text);
}

/// Shows the title in an empty label, for a scope; a label that was left like that is empty again afterwards.
template <std::size_t Size>
class ShownTitle {
public:
    // shown_ is a view of the title, so the title must outlive this object. It is cut to what the
    // label can hold, without splitting a character, so that the destructor can compare the two.
    ShownTitle(char (&label)[Size], std::string_view title) : label_(label), shown_(Utf8Prefix(title, Size - 1)) {
        if (!*label) Store(label, shown_);
    }
    ~ShownTitle() {
        // An untouched label becomes empty again, so the chart goes on using the title of its
        // data. Typing exactly that title has the same effect.
        if (shown_ == label_) *label_ = '\0';
    }

private:
    char* label_;
    std::string_view shown_;
};

class AxesDialog : public DDialog {
public:
    AxesDialog(wxWindow* parent, vzArrayCfg& cfg) : DDialog(parent, "IDD_VZAAXES") {
        ConnectRow("IDC_VZAX", cfg.logX, cfg.xMin, cfg.xMax, cfg.xLabel);
        ConnectRow("IDC_VZAY", cfg.logY, cfg.yMin, cfg.yMax, cfg.yLabel);
        ConnectRow("IDC_VZAZ", cfg.logZ, cfg.zMin, cfg.zMax, cfg.zLabel);
    }

    bool CheckEntries() override {
        for (wxWindow* field : limits_) {
            const std::string text = GetEntryText(*field).value_or("");
            // An empty limit is valid and means that the chart chooses it.
            if (Trimmed(text).empty()) continue;
            // The number must also be finite after narrowing, because a double can exceed the
            // range of the narrower type.
            if (const auto number = ktReadNumberEntry(ToWx(text)); !number || !std::isfinite(vzNarrow(*number)))
                return RefuseEntry(*field, "A limit must be a number, or empty to take it from the data.");
        }
        return DDialog::CheckEntries();
    }

private:
    // The control names are made from the row and a suffix, such as IDC_VZAX and MIN for
    // IDC_VZAXMIN. The limit fields are also collected for CheckEntries.
    void ConnectRow(const std::string& row, short& logarithmic, auto& min, auto& max, auto& label) {
        DConnect(logarithmic, row + "LOG");
        DConnect(min, row + "MIN");
        DConnect(max, row + "MAX");
        DConnect(label, row + "LABEL");
        limits_.insert(limits_.end(), {FindChild(row + "MIN"), FindChild(row + "MAX")});
    }

    std::vector<wxWindow*> limits_;
};

class VZADialog : public DDialog {
public:
    VZADialog(wxWindow* parent, vzArrayCfg& cfg)
        : DDialog(parent, "IDD_VZAVIEWPOINT"), view_(cfg.vpt), preview_(*FindChild("IDC_PREVIEWFRAME")) {
        DConnect(view_.thetax, "IDC_VZTHETAX", "%.3g");
        DConnect(view_.thetay, "IDC_VZTHETAY", "%.3g");
        DConnect(view_.thetaz, "IDC_VZTHETAZ", "%.3g");
        DConnect(view_.xside3d, "IDC_VZXSIDE3D", "%.3g");
        DConnect(view_.yside3d, "IDC_VZYSIDE3D", "%.3g");
        DConnect(view_.zside3d, "IDC_VZZSIDE3D", "%.3g");
        DConnect(cfg.invertX, "IDC_FLIPX");
        DConnect(cfg.invertY, "IDC_FLIPY");
        DConnect(cfg.invertZ, "IDC_FLIPZ");
        DConnect(cfg.skipX, "IDC_XSKIP");
        DConnect(cfg.skipY, "IDC_YSKIP");
        preview_.Bind(wxEVT_PAINT, &VZADialog::OnPaint, this);
    }

    bool CheckEntries() override {
        constexpr double kLargestSide = 10;
        if (!DDialog::CheckEntries()) return false;
        for (const char* name : {"IDC_VZXSIDE3D", "IDC_VZYSIDE3D", "IDC_VZZSIDE3D"}) {
            wxWindow& field = *FindChild(name);
            // An entry that cannot be read counts as 0 and is refused by the range check below.
            const double side = vzLimitValue(GetEntryText(field).value_or("")).value_or(0);
            // Written as a negation so that NaN, for which both comparisons are false, is refused
            // too.
            if (!(side > 0 && side <= kLargestSide))
                return RefuseEntry(field,
                                   "A side of the box must be above 0 and at most 10; 1 is the width of the chart.");
        }
        return true;
    }

    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override {
        if (name != "IDC_VZUPDATE" && name != "IDC_DEFAULT") return DDialog::OnCommand(control, name, event);
        if (!CheckEntries()) return;
        // Must come before the next two steps, since the preview and the new default both read
        // view_.
        GetData();
        preview_.Refresh();
        // Takes effect at once and for the shared settings, so cancelling the dialog afterwards
        // does not undo it.
        if (name == "IDC_DEFAULT") vzp().vpt = view_;
    }

private:
    void OnPaint(wxPaintEvent&) {
        // A temporary plot supplies the box and its aspect for the edited viewpoint, so the chart
        // itself stays untouched while the user tries out angles.
        vzPlotraneW model;
        model.Viewpoint() = view_;
        model.OpenGraph(kvzLayoutBox3D);

        wxPaintDC dc(&preview_);
        const wxRect area = preview_.GetClientRect();
        dc.SetPen(*wxGREY_PEN);
        dc.SetBrush(*wxWHITE_BRUSH);
        dc.DrawRectangle(area);
        model.SetupDC(&dc, {0, 0, area.width, area.height}, {0, 0, 1, 1});
        vzDrawWireBox(dc, model.Box3D(), view_.thetax, view_.thetay, view_.thetaz, model.Aspect());
    }

    vzViewpoint& view_;
    wxWindow& preview_;
};

/// "%f", unless that loses digits or is too long for the field.
KTString LimitText(float value) {
    const KTString text = LosslessText(value, "%f");
    // Strictly shorter than the field, because the terminating zero needs room too. A value of
    // 1e20 would take 28 characters with "%f": 21 digits, the point and 6 decimals.
    return text.Str().size() < sizeof vzArrayCfg::xMin ? text : LosslessText(value, "%g");
}

}  // namespace

void vzArrayW::CmEdAxes() {
    vzArrayCfg edited = *cfg_;
    {
        // These live in an inner block so that their destructors empty the untouched labels before
        // edited is copied back to the configuration.
        const ShownTitle x(edited.xLabel, x_.title), y(edited.yLabel, y_.title);
        const ShownTitle z(edited.zLabel, zTitle_);
        AxesDialog dialog(DialogParent(), edited);
        // Each box stands in the row of the limits that it makes logarithmic; a 3D view has y and z exchanged.
        if (Shows3DView()) std::swap(edited.logY, edited.logZ);
        dialog.FindChild("IDC_VZAZLOG")->Enable(Shows3DView());
        if (dialog.DoExecute() != kDialogOk) return;
        // Undoes the exchange before the settings are stored. After a cancel this is not needed,
        // as edited is thrown away.
        if (Shows3DView()) std::swap(edited.logY, edited.logZ);
    }
    *cfg_ = edited;
    Replot();
}

void vzArrayW::CmEdViewpoint() {
    vzArrayCfg edited = *cfg_;
    // The chart holds its current viewpoint apart from the configuration, so the dialog has to
    // start from that one.
    edited.vpt = viewpoint_;
    if (VZADialog(DialogParent(), edited).DoExecute() != kDialogOk) return;
    // A skip of 0 or less would not lead to a next grid line, so it is raised to 1.
    edited.skipX = std::max<short>(edited.skipX, 1);
    edited.skipY = std::max<short>(edited.skipY, 1);
    *cfg_ = edited;
    viewpoint_ = edited.vpt;
    Replot();
}

void vzArrayW::CmPlotSection() {
    // Static, so that the next dialog starts with the last direction and position, even for
    // another chart.
    static int direction = 0;
    static double position = 0;
    DDialog dialog(DialogParent(), "IDD_PLOTSEC");
    dialog.DConnect(direction, "IDC_DIRECTION");
    dialog.DConnect(position, "IDC_POSITION", "%-5.7g");
    if (dialog.DoExecute() == kDialogOk) CmPlotSection(position, direction, false);
}

void vzVectorW::CmEdAxes() {
    // A temporary configuration that only carries texts to and from AxesDialog, since a vector
    // chart keeps its limits as numbers.
    vzArrayCfg texts;
    Store(texts.xMin, LimitText(ranges_[kvzX].from).Str());
    Store(texts.xMax, LimitText(ranges_[kvzX].to).Str());
    Store(texts.yMin, LimitText(ranges_[kvzY].from).Str());
    Store(texts.yMax, LimitText(ranges_[kvzY].to).Str());
    Store(texts.xLabel, x_.title);
    Store(texts.yLabel, y_.title);

    AxesDialog dialog(DialogParent(), texts);
    // A vector chart has no z axis and no logarithmic scales to edit here.
    for (const char* unused :
         {"IDC_VZAXLOG", "IDC_VZAYLOG", "IDC_VZAZLOG", "IDC_VZAZMIN", "IDC_VZAZMAX", "IDC_VZAZLABEL"})
        dialog.FindChild(unused)->Disable();
    if (dialog.DoExecute() != kDialogOk) return;

    const auto take = [&](int axis, const char* min, const char* max, const auto& label, std::string& title) {
        // Comes before the range is read, so an empty limit falls back on the range as this call
        // leaves it.
        OnCoordinatesSet(axis);
        Range& range = ranges_[axis];
        range = {vzNarrow(vzLimitValue(min).value_or(range.from)), vzNarrow(vzLimitValue(max).value_or(range.to))};
        // A title too long for the field was shown cut off. Comparing with the same cut keeps the
        // full title unless the user has changed the text.
        if (Utf8Prefix(title, sizeof label - 1) != label) title = label;
    };
    take(kvzX, texts.xMin, texts.xMax, texts.xLabel, x_.title);
    take(kvzY, texts.yMin, texts.yMax, texts.yLabel, y_.title);
    CmPlot();
}
