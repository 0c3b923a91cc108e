#include <wx/choice.h>

#include "curves.h"
#include "ui/charts/lines/chartdialogs.h"

namespace {

class LineChartDialogs : public ChartTest {
protected:
    static std::string Label(DDialog& dialog, const char* control) {
        return FromWx(dialog.FindChild(control)->GetLabel());
    }

    vzChart& chart = WindowOf({1, 2}, std::vector<Numbers>(9, {3, 4}));
};

TEST_F(LineChartDialogs, PagesThroughTheDataSetsAndChangesTheChartOnlyOnOk) {
    const double other[] = {10, 20};
    chart.SetXData(other, "voltage & more");
    for (const int button : {wxID_CANCEL, wxID_OK}) {
        const ModalAnswers<DDialog> user([&](DDialog& dialog) -> int {
            if (!dynamic_cast<vzEdChart*>(&dialog)) {
                EXPECT_EQ(Label(dialog, "IDC_CHEDNAME"), "Y7: y7");
                dialog.SetDlgItemText("IDC_CHEDMAX", "8");
                return wxID_OK;
            }
            dialog.SetDlgItemText("IDC_CHTITLE", "L-I curves");
            dialog.SetDlgItemText("IDC_CHNOTESW", "first\nsecond");
            KeepDialogScreenshot(dialog, "chart-dialog");
            dialog.CheckRadioButton("IDC_XCHOICE", 1);
            dialog.CheckDlgButton("IDC_ENY2", false);
            for (const auto& [arrow, first] :
                 {std::pair("IDC_NEXT", "Y4: y4"), {"IDC_NEXT", "Y6: y6"}, {"IDC_PREVIOUS", "Y3: y3"}}) {
                Click(*dialog.FindChild(arrow));
                EXPECT_EQ(Label(dialog, "IDC_ENY1"), first);
                if (!dialog.FindChild("IDC_NEXT")->IsEnabled()) Click(*dialog.FindChild("IDC_EDY2"));
            }
            return button;
        });
        Choose(chart, kvzCmEditChart);

        const bool changed = button == wxID_OK;
        EXPECT_STREQ(chart.GetGraphTitle(), changed ? "L-I curves" : "");
        EXPECT_EQ(chart.GetNotes(), changed ? "first\nsecond" : "");
        EXPECT_EQ(chart.YAxis(2).included, !changed);
        EXPECT_STREQ(chart.YAxis(7).maxText, changed ? "8" : "");
        EXPECT_EQ(chart.XAxis(2).max, changed ? 20 : 0);
    }
}

TEST_F(LineChartDialogs, TheAxisDialogTranslatesItsChoicesAndRefusesALimitThatIsNoNumber) {
    chart.YAxis(3).matchScale = 1;
    chart.YAxis(3).plotStyle = 12;
    chart.SelectDataset(3);
    const MessageBoxes boxes;
    const ModalAnswers<DDialog> user([](DDialog& dialog) {
        KeepDialogScreenshot(dialog, "axis-dialog");
        const auto choice = [&](const char* name) { return dynamic_cast<wxChoice*>(dialog.FindChild(name)); };
        EXPECT_EQ(choice("IDC_CHEDMATCH")->GetStringSelection(), "Y1");
        EXPECT_EQ(choice("IDC_CHEDPLOT")->GetStringSelection(), "band & limits");
        choice("IDC_CHEDMATCH")->SetStringSelection("Y3");
        choice("IDC_CHEDPLOT")->SetStringSelection("limits");
        choice("IDC_CHEDCOLOUR")->SetStringSelection("Pale Blue");
        dialog.SetDlgItemText("IDC_CHEDMIN", "1,5");
        EXPECT_FALSE(dialog.CheckEntries());
        dialog.SetDlgItemText("IDC_CHEDMIN", "1.5");
        return wxID_OK;
    });
    Choose(chart, kvzCmEditDataset);
    EXPECT_EQ(chart.YAxis(3).matchScale, 3);
    EXPECT_EQ(chart.YAxis(3).plotStyle, vzChartAxis::kLimits);
    EXPECT_EQ(chart.YAxis(3).colour, 25);
    EXPECT_EQ(chart.YAxis(3).min, 1.5);
}

TEST_F(LineChartDialogs, OpenOnOddRecordsAndOnAnEmptyChart) {
    const ModalAnswers<DDialog> user([](DDialog&) { return wxID_OK; });
    for (const auto field : vzChartAxis::kStyleFields) chart.YAxis(1).*field = 77;
    EXPECT_EQ(chart.CmEdDataset(1), 0);
    EXPECT_EQ(chart.YAxis(1).plotStyle, 77);
    EXPECT_EQ(vzEditChartAxis(&chart, &chart, &chart.XAxis(1), 0), kDialogOk);
    EXPECT_EQ(chart.XAxis(1).matchScale, 1);

    chart.SetGraphTitle("kept");
    chart.Unalloc();
    EXPECT_EQ(chart.CmEdAxes(), 0);
    EXPECT_STREQ(chart.GetGraphTitle(), "kept");
}

}  // namespace
