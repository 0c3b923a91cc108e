/*
 * Shows one column of a coefficient matrix, with a row for each output mode, and exports the whole
 * matrix as S-matrix text to a file or the clipboard. The handlers run after the fields have been
 * read into the members, so they work on what the user sees. Both exports take their text from
 * wgSMatrixText and stop when `error` is set.
 */
#include "wx/wglib/modewindows/wgmatrixinspectdlg.h"

#include <wx/listbox.h>

#include "common/files/replacefile.h"
#include "ui/dialogs/controls.h"
#include "ui/mainwindow/exportfile.h"
#include "ui/toolkit/theme.h"
#include "ui/toolkit/wxtext.h"
#include "wx/wglib/plots/wgwindows.h"

wgMatrixInspectDlg::wgMatrixInspectDlg(wxWindow* parent, const char* title, Matrix<std::complex<double>> matrix)
    : wgModeDialog(parent, "IDD_SMATINSPECT", nullptr), matrix_(std::move(matrix)) {
    SetTitle(ToWx(title));
    // The rows are padded with spaces, which line up only in a fixed pitch.
    FindChild("IDC_COEFLIST")->SetFont(ktFixedPitchFont());
    DConnect(fileName_, "IDC_FILENAME");
    DConnect(format_, "IDC_FORMAT");
    DConnect(inputMode_, "IDC_IPMODE");
    DConnect(kind_, "IDC_DISPLAYCTRL2");

    OnControlAfterReading("IDC_UP", [this] { Step(1); });
    OnControlAfterReading("IDC_DOWN", [this] { Step(-1); });
    OnControlAfterReading("IDC_DISPLAYCTRL2", [this] { SetData(); });
    OnControlAfterReading("IDC_WRITEFILE", [this] { WriteSMatrixFile(); });
    OnControlAfterReading("IDC_WRITECB", [this] { WriteSMatrixClipboard(); });
}

void wgMatrixInspectDlg::SetData() {
    constexpr double kNoValue = 1e50;
    wxArrayString rows;
    // The second condition guards against an input mode typed too high: with 4 columns, mode 5
    // gives an empty list.
    for (int output = 1; output <= matrix_.rows() && inputMode_ <= matrix_.cols(); ++output) {
        const auto [first, second] = wgCoefficientParts(matrix_(output, inputMode_), kind_);
        const bool isNumber = std::abs(first) < kNoValue && std::abs(second) < kNoValue;
        rows.Add(ToWx(isNumber ? ktFormat("%-2d %12.7g %12.7g", output, first, second) : ktFormat("%-2d ???", output)));
    }
    DDTrapClass<wxListBox>(*FindChild("IDC_COEFLIST")).Set(rows);
    wgModeDialog::SetData();
}

void wgMatrixInspectDlg::Step(int direction) {
    // A step past either end is ignored: at mode 1, a step down stays at 1.
    if (const int next = inputMode_ + direction; next >= 1 && next <= matrix_.cols()) inputMode_ = next;
    SetData();
}

void wgMatrixInspectDlg::WriteSMatrixFile() {
    if (!Require(!Trimmed(fileName_).empty(), "IDC_FILENAME", "A file name is needed.")) return;
    // Made before the path is asked for, so a bad format ends the command without a file dialog.
    const KTString text = wgSMatrixText(matrix_, kind_, format_);
    const std::optional<KTString> path = error ? std::nullopt : ktAskExportPath(*this, fileName_);
    if (path && ReplaceFile(*path, text.Str())) Tell(ktFormat("File \"%s\" written", path->Chars()));
}

void wgMatrixInspectDlg::WriteSMatrixClipboard() {
    const KTString text = wgSMatrixText(matrix_, kind_, format_);
    if (!error) CopyTextToClipboard(text);
}
