#pragma once

#include <optional>

#include "structure/generator/profilegenerator.h"
#include "ui/dialogs/ddialog.h"

class FsEditorFrame;
class wxTextCtrl;

inline constexpr int kCmdGradingFileGenerator = 425;

/// Gives the window that command, and the settings that it remembers from one use to the next.
void FsBindGradingFileGenerator(FsEditorFrame& frame);

/// Points the generator at a table and runs it. Whichever way it is closed, it keeps what was entered.
class KtProfileFileGeneratorDialog : public DDialog {
public:
    KtProfileFileGeneratorDialog(wxWindow* parent, const KtProfileFileGeneratorSettings& settings,
                                 const wxPoint& position);

    KtProfileFileGeneratorSettings GetSettings() const { return settings_; }

    void SetData() override;
    void GetData() override;
    /// Tells the user about the first entry with which nothing can be generated.
    bool Validate() override;
    void CloseWindow(int code) override;
    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;

private:
    wxTextCtrl& Field(const char* name) const;
    KTString TextOf(const char* field) const;
    std::optional<double> NumberIn(const char* field) const;
    void ShowText(const char* field, const KTString& text);
    void ShowPreview();
    bool Refuse(const char* field, const KTString& message);

    void OnBrowseInput();
    void OnBrowseOutput();
    void OnGenerate();
    void DetectTable();

    KtProfileFileGeneratorSettings settings_;
};
