#include <wx/app.h>

#include <array>

#include "common/text/ktstring.h"
#include "ui/dialogs/ddialog.h"
#include "ui/printing/export.h"
#include "ui/toolkit/savedialog.h"
#include "ui/toolkit/wxtext.h"

namespace {

constexpr char kFormat[] = "IDC_EXPFORMAT";
constexpr char kDestination[] = "IDC_EXPDESTINATION";
constexpr char kWidth[] = "IDC_EXPXPIXELS";
constexpr char kHeight[] = "IDC_EXPYPIXELS";

/// By ktExportFormat.
constexpr std::array kExtensions{"bmp", "pcx", "svg"};

struct ExportSettings {
    int format = kExportBmp;
    int colourMode = kColourModeColour;
    short width = 600;
    short height = 400;
    bool toFile = false;
};

ExportSettings settings;

/// The format and the destination are kept as they are chosen, the rest only on OK.
class ExportDlg : public DDialog {
public:
    explicit ExportDlg(wxWindow* parent) : DDialog(parent, "IDD_VZEXPORT") {
        DConnect(settings.width, kWidth);
        DConnect(settings.height, kHeight);
        DConnect(settings.colourMode, "IDC_EXPCOLOURMODE");
    }

    void SetData() override {
        DDialog::SetData();
        CheckRadioButton(kFormat, settings.format);
        FollowFormat();
    }

    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override {
        if (name == kFormat) {
            settings.format = event.GetSelection();
            FollowFormat();
        } else if (name == kDestination) {
            settings.toFile = event.GetSelection() != 0;
        } else {
            DDialog::OnCommand(control, name, event);
        }
    }

private:
    void FollowFormat() {
        if (settings.format == kExportPcx) settings.toFile = true;
        CheckRadioButton(kDestination, settings.toFile);
        FindChild(kDestination)->Enable(settings.format != kExportPcx);
        for (const char* field : {kWidth, kHeight}) FindChild(field)->Enable(settings.format != kExportVector);
    }
};

}  // namespace

int ExportDlgFunc(wxWindow* parent, KTString& fileName, int* format, int* colourMode, int* width, int* height,
                  bool* toFile) {
    if (!parent) parent = wxTheApp->GetTopWindow();
    if (const int result = ExportDlg(parent).DoExecute(); result != kDialogOk) return result;

    *format = settings.format;
    *colourMode = settings.colourMode;
    *width = settings.width;
    *height = settings.height;
    *toFile = settings.toFile;
    if (!settings.toFile) {
        fileName = "";
        return kDialogOk;
    }

    const wxString extension = kExtensions.at(settings.format);
    const auto answer =
        ktAskSaveFile(parent, {.title = "Export", .wildcard = "*." + extension, .extension = extension});
    if (!answer) return kDialogCancel;
    fileName = FromWx(answer->path).c_str();
    return kDialogOk;
}
