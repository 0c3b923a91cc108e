#include <wx/colordlg.h>
#include <wx/filedlg.h>
#include <wx/frame.h>
#include <wx/uiaction.h>

#include "common/errors/kterror.h"
#include "common/parameters/ktnamespace.h"
#include "common/parameters/ktparameter.h"
#include "driving.h"
#include "support/dialoguser.h"
#include "support/griduser.h"
#include "support/scratchfolder.h"
#include "ui/grid/customcell.h"
#include "ui/sheets/complexeditor.h"
#include "ui/sheets/properties.h"
#include "ui/sheets/propertysheet.h"

using testing::HasSubstr;
using Row = wxPropEditorRow;

namespace {

class CountingEditor : public PopEditor {
public:
    using PopEditor::PopEditor;

    bool Execute(bool) override {
        ++*static_cast<int*>(getProp());
        return true;
    }
};

class Sheet : public testing::Test {
protected:
    Sheet() {
        auto* w = new ktNamedVariable(&names);
        w->SetName("w");
        w->SetValue(1.5);
        width.SetExpression(&names, "2*w");
    }

    void AddEveryKindOfRow() {
        sheet.AddProp("name", "the name by which scripts find this section", name, "");
        sheet.AddProp("label", "", label, false);
        sheet.AddCharProp("axis", "", axis);
        sheet.AddSubheader("geometry");
        sheet.AddProp("length", "length of the section along z", length, "[µm]", "%.7g");
        sheet.AddProp("loss", "", loss, "[1/cm]", "%.3f");
        sheet.AddProp("width", "width of the waveguide; it may be an expression over the variables of the project",
                      width, "[µm]", &names);
        sheet.AddProp("height", "", height, "[µm]", &names);
        sheet.AddProp("group index", "", unknown, "", "%g", true);
        sheet.AddSpacer();
        sheet.AddProp("modes", "", modes, "");
        sheet.AddProp("profile", "", profile, "sinusoid;trapezoid;userfile", nullptr);
        sheet.AddProp("active", "", active);
        sheet.AddProp("kappa", "", kappa, "[1/µm]", "%.7g", KTPropComplex::kMagnitudePhase);
        sheet.AddFileProp("materials", "", file, "*.mat", "mat", KTPropFile::kRelativePath);
        sheet.AddProp("couplings", "", &popUps, std::make_unique<CountingEditor>(&sheet, "Property Editor"));
        sheet.AddSubheader("appearance");
        sheet.AddProp("outline", "", outline, nullptr);
        sheet.AddColourProp("fill", "", fill);
        sheet.AddShadingProp("shading", "", shading);
    }

    bool Run(std::function<void()> steps, bool readOnly = false) {
        WhileShown(sheet, std::move(steps));
        return sheet.Execute(readOnly);
    }

    Row* RowOf(const char* rowName) const {
        for (int i = 1; i <= panel.GetNumRows(); ++i)
            if (panel.GetRow(i)->GetName() == rowName) return panel.GetRow(i);
        return nullptr;
    }

    void OpenDialogOf(const char* rowName) const {
        user.Click(RowOf(rowName));
        dynamic_cast<wxPropCellCustomControl&>(*panel.GetGrid().GetEditorControl()).OpenDialog();
    }

    ktNameSpace names;
    KTString name = "gain section";
    char label[16] = "SOA 1";
    char axis = '\0';
    double length = 350.123456789012;
    double unknown = std::nan("");
    float loss = 2.34567f;
    ktParameter<double> width;
    ktParameter<double> height = 0.22123456789012;
    int modes = 2;
    int profile = 1;
    int popUps = 0;
    bool active = true;
    std::complex<double> kappa{3, 4};
    KTString file = "/usr/share/some/deep/folder/of/materials/InGaAsP.mat";
    wxColour outline{200, 60, 40};
    wxColour fill{255, 240, 170};
    ktShading shading = ktSHADING_DIAGONAL_CROSS_HATCH;

    ktPropertyEditor sheet{nullptr, "Section"};
    PropertyEditorPnl& panel = sheet.GetPanel();
    GridUser user{panel.GetGrid()};
};

TEST_F(Sheet, LookingAtEveryRowChangesNothing) {
    AddEveryKindOfRow();
    EXPECT_FALSE(Run([&] {
        KeepScreenshot(sheet, "sheet");
        user.Press(WXK_HOME);
        for (int i = 1; i <= panel.GetNumRows(); ++i) {
            EXPECT_EQ(panel.GetSelection(), panel.GetRow(i));
            const std::string rowName = panel.GetProperty(i)->getName();
            if (rowName == "width" || rowName == "profile" || rowName == "fill" || rowName == "materials")
                KeepScreenshot(sheet, "sheet-" + rowName);
            user.Press(WXK_DOWN);
        }
    }));
    EXPECT_EQ(length, 350.123456789012);
    EXPECT_EQ(height.GetValue(), 0.22123456789012);
    EXPECT_EQ(width.GetExpression(), "2*w");
    EXPECT_EQ(axis, '\0');
}

TEST_F(Sheet, ClosingWritesEveryRowAndTheOpenEntry) {
    AddEveryKindOfRow();
    EXPECT_TRUE(Run([&] {
        user.Type(RowOf("name"), "Übergang");
        user.Type(RowOf("label"), "new");
        user.Type(RowOf("loss"), "0.5");
        user.Choose(RowOf("profile"), 2);
        user.Choose(RowOf("active"), 1);
        user.Type(RowOf("modes"), "-3");
        EXPECT_EQ(name, "gain section");
        EXPECT_TRUE(sheet.Close());
    }));
    EXPECT_EQ(name, "Übergang");
    EXPECT_STREQ(label, "new");
    EXPECT_EQ(loss, 0.5f);
    EXPECT_EQ(profile, 2);
    EXPECT_FALSE(active);
    EXPECT_EQ(modes, -3);
}

TEST_F(Sheet, AWrongEntryIsNamedAndKeepsTheSheetOpen) {
    AddEveryKindOfRow();
    EXPECT_FALSE(Run([&] {
        user.Type(RowOf("length"), "35o");
        EXPECT_FALSE(sheet.Close());
        EXPECT_THAT(FromWx(panel.GetHelpLineText()), HasSubstr("length: \"35o\" is not a number."));
        EXPECT_TRUE(user.Field().HasFocus());
        KeepScreenshot(sheet, "sheet-wrong");

        user.Press(WXK_ESCAPE);
        EXPECT_EQ(panel.GetHelpLineText(), "length of the section along z");
        user.Enter(RowOf("modes"), "3000000000");
        EXPECT_THAT(FromWx(panel.GetHelpLineText()), HasSubstr("must lie between"));
    }));
    EXPECT_EQ(modes, 2);
}

TEST_F(Sheet, AnExpressionIsEditedWithoutItsValue) {
    AddEveryKindOfRow();
    Row* row = RowOf("width");
    EXPECT_TRUE(Run([&] {
        EXPECT_EQ(row->GetValue()->GetString(), "2*w = 3");
        panel.SetSelection(row);
        EXPECT_EQ(user.FieldText(), "2*w");
        panel.UnsetSelection();
        EXPECT_EQ(row->GetValue()->GetString(), "2*w = 3");

        user.Enter(row, "4*w");
        EXPECT_EQ(width.GetValue(), 6);
        EXPECT_EQ(user.FieldText(), "4*w = 6");
        user.Press(WXK_RETURN);
        EXPECT_EQ(user.FieldText(), "4*w");
        user.Enter(row, "4");
        EXPECT_TRUE(width.IsValue());
    }));
    EXPECT_EQ(width.GetValue(), 4);
}

TEST_F(Sheet, TheControlShowsWhatAHandlerHasMadeOfTheEntry) {
    Row* row = sheet.AddProp("modes", "", modes, "");
    sheet.Bind(wxEVT_PROPEDITOR_CHANGED, [&](wxPropEditorEvent&) { *row->GetValue() = 10; });
    Run([&] {
        user.Enter(row, "99");
        EXPECT_EQ(user.FieldText(), "10");
    });
}

TEST_F(Sheet, AHandlerThatClearsTheSelectionLosesNoExpression) {
    AddEveryKindOfRow();
    sheet.Bind(wxEVT_PROPEDITOR_CHANGED, [&](wxPropEditorEvent&) { panel.UnsetSelection(); });
    EXPECT_TRUE(Run([&] { user.Enter(RowOf("width"), "w+1"); }));
    EXPECT_EQ(width.GetValue(), 2.5);
}

TEST_F(Sheet, DialogsChangeTheirVariablesOnlyWhenConfirmed) {
    AddEveryKindOfRow();
    EXPECT_TRUE(Run([&] {
        {
            const ModalAnswers<wxDialog> cancel([](wxDialog&) { return wxID_CANCEL; });
            for (const char* rowName : {"materials", "outline", "fill", "shading", "kappa"}) OpenDialogOf(rowName);
            panel.GetData();
            EXPECT_FALSE(panel.getDirty());
        }
        const ModalAnswers<wxDialog> confirm([&](wxDialog& dialog) {
            // As a window does that ends its edit whenever it is deactivated.
            panel.CloseCell();
            panel.UnsetSelection();

            auto* colours = dynamic_cast<wxColourDialog*>(&dialog);
            if (colours && colours->GetColourData().GetColour() != *wxBLUE) {
                colours->GetColourData().SetColour(*wxBLUE);
                colours->ShowModal();  // the only way to get the colour into the chooser
            }
            if (auto* field = dynamic_cast<wxTextCtrl*>(dialog.FindWindow(ktComplexEditor::kFirstFieldId))) {
                EXPECT_EQ(dialog.GetTitle(), "kappa");
                field->SetValue("10");
                Click(*dialog.FindWindow(ktComplexEditor::kOkId));
            }
            return wxID_OK;
        });
        for (const char* rowName : {"outline", "fill", "shading", "kappa", "couplings"}) OpenDialogOf(rowName);
    }));
    EXPECT_EQ(outline, *wxBLUE);
    EXPECT_EQ(fill, wxColour(255, 240, 170));
    EXPECT_EQ(shading, ktSHADING_DIAGONAL_CROSS_HATCH);
    EXPECT_NEAR(std::abs(kappa - std::complex<double>(6, 8)), 0, 1e-14);
    EXPECT_EQ(popUps, 1);
    EXPECT_EQ(static_cast<PopEditor*>(RowOf("couplings")->GetValue()->GetVoidPtr())->getTitle(), "couplings");
}

TEST_F(Sheet, WhatIsTypedIntoACellWithADialogGoesIntoItsField) {
    AddEveryKindOfRow();
    EXPECT_TRUE(Run([&] {
        const WhenShown<ktComplexEditor> dialog([](ktComplexEditor& editor) {
            for (const char key : {'2', '.', '5'}) wxUIActionSimulator().Char(key);
            const auto& field = dynamic_cast<wxTextCtrl&>(*editor.FindWindow(ktComplexEditor::kFirstFieldId));
            EXPECT_TRUE(WaitFor([&] { return field.GetValue() == "12.5"; })) << field.GetValue();
            Click(*editor.FindWindow(ktComplexEditor::kOkId));
        });
        user.Click(RowOf("kappa"));
        wxUIActionSimulator().Char('1');
        EXPECT_TRUE(WaitFor([&] { return dialog.IsDone(); }));
    }));
    EXPECT_NEAR(std::abs(kappa), 12.5, 1e-14);
}

TEST_F(Sheet, ARefusalKeepsItOpenUntilItIsMendedOrTheChangesAreGivenUp) {
    MessageBoxes boxes;
    Row* row = sheet.AddProp("modes", "", modes, "");
    sheet.SetCloseCheck([&] {
        if (modes > 5) error.set("Too many modes.\n");
        return !error;
    });
    EXPECT_TRUE(Run([&] {
        user.Type(row, "7");
        EXPECT_FALSE(sheet.Close());
        EXPECT_EQ(row->GetValue()->GetLong(), 7);
        user.Type(row, "4");
        EXPECT_TRUE(sheet.Close());
    }));
    EXPECT_THAT(boxes.texts, testing::ElementsAre("Too many modes."));

    boxes.answer = wxID_NO;
    EXPECT_FALSE(Run([&] {
        user.Type(row, "9");
        EXPECT_TRUE(sheet.Close());
    }));
    EXPECT_TRUE(sheet.AreChangesGivenUp());
}

TEST_F(Sheet, AfterADialogOneEscapeClosesIt) {
    AddEveryKindOfRow();
    bool closed = false;
    sheet.Bind(wxEVT_CLOSE_WINDOW, [&](wxCloseEvent& event) {
        closed = true;
        event.Skip();
    });
    Run([&] {
        const ModalAnswers<wxDialog> cancel([](wxDialog&) { return wxID_CANCEL; });
        OpenDialogOf("outline");
        user.Press(WXK_ESCAPE);
        EXPECT_TRUE(closed);
    });
}

TEST_F(Sheet, AChosenFileIsStoredRelativeToTheWorkingFolder) {
    const ScratchFolder folder;
    const std::string chosen = folder.Write("Si.mat", "");
    AddEveryKindOfRow();
    EXPECT_TRUE(Run([&] {
        const ModalAnswers<wxDialog> choose([&](wxDialog& dialog) {
            auto& files = dynamic_cast<wxFileDialog&>(dialog);
            EXPECT_EQ(files.GetWildcard(), "*.mat");
            files.SetPath(ToWx(chosen));
            files.Show();
            EXPECT_TRUE(WaitFor([&] { return files.GetPath() == ToWx(chosen); }));
            return wxID_OK;
        });
        OpenDialogOf("materials");
    }));
    EXPECT_TRUE(std::filesystem::path(file.Str()).is_relative());
    EXPECT_TRUE(std::filesystem::equivalent(file.Str(), chosen));
}

TEST_F(Sheet, AReadOnlySheetOpensNoDialogAndTakesNoText) {
    AddEveryKindOfRow();
    const auto tryToEdit = [&] {
        OpenDialogOf("couplings");
        user.Click(RowOf("length"));
        EXPECT_FALSE(user.Field().IsEditable());
        KeepScreenshot(sheet, "sheet-readonly");
    };
    EXPECT_FALSE(Run(tryToEdit, true));
    EXPECT_EQ(popUps, 0);
}

TEST_F(Sheet, IsDrivenByARealKeyboardAlone) {
    sheet.AddProp("modes", "", modes, "");
    sheet.AddProp("couplings", "", &popUps, std::make_unique<CountingEditor>(&sheet, ""));
    sheet.AddProp("locked", "", active, true);
    sheet.AddProp("length", "", length, "", "%g");
    int closings = 0;
    sheet.Bind(wxEVT_CLOSE_WINDOW, [&](wxCloseEvent& event) {
        ++closings;
        event.Skip();
    });
    EXPECT_TRUE(Run([&] {
        wxUIActionSimulator real;
        const int keys[] = {WXK_TAB, '9',        WXK_TAB, WXK_SPACE,  WXK_TAB,   '7',
                            '1',     WXK_RETURN, '8',     WXK_RETURN, WXK_ESCAPE};
        for (const int key : keys) real.Char(key);
        EXPECT_TRUE(WaitFor([&] { return closings == 1; }));
    }));
    EXPECT_EQ(modes, 9);
    EXPECT_EQ(popUps, 1);
    EXPECT_EQ(length, 8) << "the second entry replaces the 71 before it";
}

TEST_F(Sheet, ColumnsKeepTheirLimitsAndALongSheetFitsTheScreen) {
    std::vector<double> numbers(1000);
    for (double& number : numbers) sheet.AddProp("x", "", number, "", "%g");
    const auto widths = [&] {
        std::array<int, 3> result{};
        panel.GetGrid().GetColumnWidths(&result[0], &result[1], &result[2]);
        return result;
    };
    Run([&] {
        EXPECT_LT(sheet.GetSize().y, wxGetDisplaySize().y);
        EXPECT_THAT(widths(), testing::ElementsAre(110, testing::Ge(160), testing::Ge(50)));
        sheet.SetClientSize(700, 300);
        EXPECT_TRUE(WaitFor([&] { return widths()[1] > 500; }));
        EXPECT_EQ(widths()[0] + widths()[1] + widths()[2], panel.GetGrid().GetClientSize().x);
        user.Press(WXK_END);
        KeepScreenshot(sheet, "sheet-long");
    });
}

TEST_F(Sheet, APanelAnnouncesRealChangesWhileItsSourceLives) {
    struct Counter : ktEventListener {
        void OnEvent(ktEvent&, int) override { ++count; }
        int count = 0;
    } changes;
    auto source = std::make_unique<ktEventSource>();
    changes.ListenTo(*source, KTEVT_CHANGED);
    panel.setEventSource(source.get());
    Row* row = sheet.AddProp("modes", "", modes, "");

    Run([&] {
        user.Enter(row, "5");
        EXPECT_EQ(modes, 5);
        user.Enter(row, "5");
        EXPECT_EQ(changes.count, 1);
        source.reset();
        EXPECT_EQ(panel.getEventSource(), nullptr);
        user.Enter(row, "6");
    });
    EXPECT_EQ(modes, 6);
}

}  // namespace
