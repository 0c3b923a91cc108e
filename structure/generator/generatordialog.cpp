#include "structure/generator/generatordialog.h"

#include <wx/choice.h>
#include <wx/filedlg.h>
#include <wx/msgdlg.h>
#include <wx/textctrl.h>
#include <wx/utils.h>

#include <algorithm>
#include <climits>
#include <cmath>

#include "common/errors/kterror.h"
#include "common/files/ktpaths.h"
#include "common/text/numbertext.h"
#include "structure/frame/fseditorframe.h"
#include "ui/dialogs/entries.h"
#include "ui/mainwindow/exportfile.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/savedialog.h"
#include "ui/toolkit/theme.h"
#include "ui/toolkit/wxtext.h"

namespace {

using Settings = KtProfileFileGeneratorSettings;

constexpr char kInputPath[] = "IDC_INPUTPATH";
constexpr char kOutputPath[] = "IDC_OUTPUTPATH";
constexpr char kSeparatorKind[] = "IDC_SEPARATORKIND";
constexpr char kSeparator[] = "IDC_SEPARATOR";
constexpr char kInterpolation[] = "IDC_INTERPOLATION";
constexpr char kPreview[] = "IDC_PREVIEW";
constexpr char kMinimum[] = "IDC_MINIMUM";
constexpr char kMaximum[] = "IDC_MAXIMUM";

template <class T>
struct BoundField {
    const char* control;
    const char* title;  ///< in messages
    T Settings::*value;
};

constexpr BoundField<KTString> kTexts[] = {{kInputPath, "", &Settings::inputPath},
                                           {kSeparator, "", &Settings::separator},
                                           {kOutputPath, "", &Settings::outputPath}};
// In the order in which they are checked.
constexpr BoundField<int> kCounts[] = {{"IDC_ROWS", "Number of rows", &Settings::rows},
                                       {"IDC_COLUMNS", "Number of columns", &Settings::columns},
                                       {"IDC_STARTLINE", "Start import at line", &Settings::startLine},
                                       {"IDC_STARTCOLUMN", "Start import at column", &Settings::startColumn},
                                       {"IDC_PRECISION", "Precision", &Settings::precision}};
constexpr BoundField<double> kExtents[] = {{"IDC_WIDTH", "Width", &Settings::width},
                                           {"IDC_HEIGHT", "Height", &Settings::height}};

KTString Rounded(double value) {
    return ktFormat("%g", value);
}

/// By its ending, in small letters, a shape knows what the file holds.
KTString WithProfileSuffix(const KTString& path) {
    constexpr char kSuffix[] = ".prof2d";
    return EqualsIgnoringCase(sSuffix(path), kSuffix + 1) ? sAddSuffix(path, kSuffix) : path + kSuffix;
}

}  // namespace

void FsBindGradingFileGenerator(FsEditorFrame& frame) {
    frame.BindCommand(kCmdGradingFileGenerator, [&frame, kept = std::make_shared<Settings>()] {
        KtProfileFileGeneratorDialog dialog(&frame, *kept, frame.GetPosition() + frame.GetSize() / 7);
        dialog.DoExecute();
        *kept = dialog.GetSettings();
    });
}

KtProfileFileGeneratorDialog::KtProfileFileGeneratorDialog(wxWindow* parent, const Settings& settings,
                                                           const wxPoint& position)
    : DDialog(parent, "IDD_PROFILEGENERATOR"), settings_(settings) {
    DConnect(settings_.interpolation, kInterpolation);
    DConnect(settings_.normalise, "IDC_NORMALISE");
    DConnect(settings_.transpose, "IDC_TRANSPOSE");
    for (const char* field : {kPreview, kMinimum, kMaximum}) Field(field).SetBackgroundColour(ktReadOnlyFieldColour());
    Field(kPreview).SetFont(ktFixedPitchFont());
    ktInsetText(Field(kPreview));
    ShowPreview();
    Field(kInputPath).SetFocus();
    ktPlaceDialog(*this, position);
}

// Settings and controls

wxTextCtrl& KtProfileFileGeneratorDialog::Field(const char* name) const {
    return dynamic_cast<wxTextCtrl&>(*FindChild(name));
}

KTString KtProfileFileGeneratorDialog::TextOf(const char* field) const {
    return FromWx(Field(field).GetValue());
}

/// Nothing while the entry is wrong. A blank field holds 0.
std::optional<double> KtProfileFileGeneratorDialog::NumberIn(const char* field) const {
    const wxString entry = Field(field).GetValue();
    return entry.Strip(wxString::both).empty() ? 0 : ktReadNumberEntry(entry);
}

// A field that has the text already keeps its caret.
void KtProfileFileGeneratorDialog::ShowText(const char* field, const KTString& text) {
    if (TextOf(field) != text) Field(field).ChangeValue(ToWx(text));
}

void KtProfileFileGeneratorDialog::ShowPreview() {
    ShowText(kPreview, settings_.preview);
}

void KtProfileFileGeneratorDialog::SetData() {
    DDialog::SetData();
    for (const auto& field : kTexts) ShowText(field.control, settings_.*field.value);
    // A wrong entry stays until it is mended.
    for (const auto& field : kCounts) {
        if (!NumberIn(field.control)) continue;
        const bool detected = field.value == &Settings::rows || field.value == &Settings::columns;
        ShowText(field.control, detected && settings_.*field.value < 1 ? "" : numtoA(settings_.*field.value));
    }
    for (const auto& field : kExtents)
        if (NumberIn(field.control)) ShowText(field.control, Rounded(settings_.*field.value));
    ShowText(kMinimum, Rounded(settings_.minimum));
    ShowText(kMaximum, Rounded(settings_.maximum));
    dynamic_cast<wxChoice&>(*FindChild(kSeparatorKind)).SetSelection(settings_.whitespaceSeparator ? 0 : 1);
    Field(kSeparator).Enable(!settings_.whitespaceSeparator);
}

void KtProfileFileGeneratorDialog::GetData() {
    DDialog::GetData();
    for (const auto& field : kTexts) settings_.*field.value = TextOf(field.control);
    for (const auto& field : kCounts) {
        int& count = settings_.*field.value;
        count = static_cast<int>(std::clamp<double>(NumberIn(field.control).value_or(count), 0, INT_MAX));
    }
    for (const auto& field : kExtents) {
        // An unchanged text keeps the digits that it does not show.
        double& extent = settings_.*field.value;
        if (TextOf(field.control) != Rounded(extent)) extent = NumberIn(field.control).value_or(extent);
    }
    settings_.whitespaceSeparator = dynamic_cast<wxChoice&>(*FindChild(kSeparatorKind)).GetSelection() == 0;
}

bool KtProfileFileGeneratorDialog::Validate() {
    const auto refuseValue = [this](const auto& field) {
        return Refuse(field.control, ktFormat("Invalid value of \"%s\": ", field.title) + TextOf(field.control));
    };
    if (TextOf(kInputPath).Empty()) return Refuse(kInputPath, "\"File 1 path\" is empty.");
    for (const auto& field : kCounts) {
        const std::optional<double> count = NumberIn(field.control);
        const int most = field.value == &Settings::precision ? Settings::kMaxPrecision : INT_MAX;
        if (!(count >= 1 && count <= most && *count == std::trunc(*count))) return refuseValue(field);
    }
    for (const auto& field : kExtents)
        if (!(NumberIn(field.control) > 0)) return refuseValue(field);
    return !Trimmed(TextOf(kOutputPath)).empty() || Refuse(kOutputPath, "\"Output file path\" is empty.");
}

bool KtProfileFileGeneratorDialog::Refuse(const char* field, const KTString& message) {
    wxMessageBox(ToWx(message), GetTitle(), wxOK | wxICON_ERROR, this);
    Field(field).SetFocus();
    return false;
}

// Commands

void KtProfileFileGeneratorDialog::OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) {
    if (name == "IDC_BROWSEINPUT") return OnBrowseInput();
    if (name == "IDC_BROWSEOUTPUT") return OnBrowseOutput();
    if (name == "IDC_GENERATE") return OnGenerate();
    if (name == kSeparator) return DetectTable();
    if (name == kSeparatorKind) Field(kSeparator).Enable(event.GetSelection() != 0);
    DDialog::OnCommand(control, name, event);
}

void KtProfileFileGeneratorDialog::CloseWindow(int code) {
    GetData();
    settings_.ForgetInput();
    DDialog::CloseWindow(code);
}

void KtProfileFileGeneratorDialog::OnBrowseInput() {
    // Here "*.*" would hide the files whose names have no point.
    wxFileDialog chooser(this, "Input file 1", {}, {}, "All files (*.*)|*", wxFD_OPEN | wxFD_FILE_MUST_EXIST);
    if (chooser.ShowModal() != wxID_OK) return;
    Field(kInputPath).ChangeValue(chooser.GetPath());
    GetData();
    settings_.BuildPreview();
    error.reset();
    ShowPreview();
    DetectTable();
}

void KtProfileFileGeneratorDialog::OnBrowseOutput() {
    const auto answer = ktAskSaveFile(this, {.title = "Output file",
                                             .wildcard = "Profile2D files (*.prof2d)|*.prof2d",
                                             .askBeforeOverwriting = false});  // Generate asks
    if (answer) Field(kOutputPath).ChangeValue(answer->path);
}

// What cannot be detected stays as it is; generating will say why.
void KtProfileFileGeneratorDialog::DetectTable() {
    GetData();
    settings_.DetectRows();
    error.reset();
    settings_.DetectColumns();
    error.reset();
    SetData();
}

void KtProfileFileGeneratorDialog::OnGenerate() {
    if (!Validate()) return;
    GetData();
    settings_.outputPath = Trimmed(settings_.outputPath);
    settings_.outputPath = WithProfileSuffix(settings_.outputPath);
    const std::optional<KTString> path = ktAskExportPath(*this, settings_.outputPath);
    if (!path) return;
    settings_.outputPath = *path;
    error.reset();
    {
        const wxBusyCursor busy;
        settings_.Generate();
    }
    SetData();
    if (error) {
        wxMessageBox(ToWx(Trimmed(error.chars(true))), GetTitle(), wxOK | wxICON_ERROR, this);
    } else {
        const KTString report = "Profile file " + settings_.outputPath + " has been generated successfully.";
        wxMessageBox(ToWx(report), GetTitle(), wxOK, this);
    }
}
