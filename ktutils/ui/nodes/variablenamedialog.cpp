#include "ui/nodes/variablenamedialog.h"

#include <wx/sizer.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

#include <algorithm>

#include "common/parameters/ktnamespace.h"
#include "ui/dialogs/buttonrow.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/theme.h"
#include "ui/toolkit/wxtext.h"

namespace {

constexpr int kWidth = 320;
constexpr char kFirstPrompt[] = "Enter a name for the variable:";
constexpr char kNameIsTaken[] =
    "This name has already been used for another variable in the same\n"
    "variables node or another variables node in the same root project.";

/// Null for a well-formed name.
const char* WhyMalformed(std::string_view name) {
    if (name.find(' ') != name.npos) return "Variable names must not contain spaces.";
    if (!ktNamedVariable::IsStartCharacter(name.front()))
        return "Variable names must start with a letter (A-Z or a-z).";
    if (!std::ranges::all_of(name, ktNamedVariable::IsContinuationCharacter))
        return "Variable names must contain only letters (A-Z and a-z),\ndigits (0-9) and underscores (_).";
    return nullptr;
}

wxColour ReadableRed() {
    return ktIsDarkTheme() ? wxColour(255, 123, 114) : wxColour(192, 28, 40);
}

}  // namespace

ktVariableNameDialog::ktVariableNameDialog(const ktNameSpace* nameSpace, wxWindow* parent, const wxString& caption,
                                           const wxString& initialName, const wxPoint& position)
    : wxDialog(parent, wxID_ANY, caption),
      nameSpace_(nameSpace),
      initialName_(initialName),
      prompt_(new wxStaticText(this, wxID_ANY, kFirstPrompt)),
      field_(new wxTextCtrl(this, wxID_ANY, initialName)),
      message_(new wxStaticText(this, wxID_ANY, {})) {
    message_->SetForegroundColour(ReadableRed());

    auto* content = new wxBoxSizer(wxVERTICAL);
    content->SetMinSize(FromDIP(kWidth), 0);
    content->Add(prompt_, wxSizerFlags().Expand().Border(wxBOTTOM));
    content->Add(field_, wxSizerFlags().Expand().Border(wxBOTTOM));
    auto* twoLines = new wxBoxSizer(wxVERTICAL);
    twoLines->SetMinSize(0, 2 * message_->GetCharHeight());
    twoLines->Add(message_, wxSizerFlags().Expand());
    content->Add(twoLines, wxSizerFlags().Expand());
    ktFinishDialog(*this, content, position, {{wxID_OK, "&OK"}, {wxID_CANCEL, "&Cancel"}});

    Bind(wxEVT_BUTTON, &ktVariableNameDialog::OnOK, this, wxID_OK);
    field_->SetFocus();
    field_->SelectAll();
}

wxString ktVariableNameDialog::GetVariableName() const {
    return field_->GetValue();
}

wxString ktVariableNameDialog::GetMessage() const {
    return message_->GetLabelText();
}

void ktVariableNameDialog::OnOK(wxCommandEvent&) {
    const KTString name = FromWx(GetVariableName());
    if (name.Empty()) return AskAgain(kFirstPrompt, {});
    if (GetVariableName() == initialName_) return EndDialog(wxID_CANCEL);
    if (const char* fault = WhyMalformed(name)) return AskAgain("Enter a valid name for the variable:", fault);
    if (nameSpace_ && nameSpace_->FindVariable(name) >= 0)
        return AskAgain("Enter a unique name for the variable:", kNameIsTaken);
    EndDialog(wxID_OK);
}

void ktVariableNameDialog::AskAgain(const wxString& prompt, const wxString& message) {
    prompt_->SetLabelText(prompt);
    message_->SetLabelText(message);
    ktGrowToFit(*message_);
    field_->SetFocus();
}
