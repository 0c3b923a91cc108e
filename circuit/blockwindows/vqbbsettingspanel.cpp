/*
 * Shows a block's two pictures, symbol size and version, and sends what the user changes to the
 * block as node commands. Buttons and the Enter key meet in OnCommand, which checks the typed
 * sizes, sends pending typing through TakeEntries, opens a file dialog where one is asked for and
 * then reads the block back with ShowBlock. The controls keep no state of their own beyond unsent
 * typing, which the modified flag of a size field marks. While a command is running, or once the
 * block is gone, nothing is sent.
 */
#include "circuit/blockwindows/vqbbsettingspanel.h"

#include <wx/dcclient.h>
#include <wx/filedlg.h>
#include <wx/settings.h>
#include <wx/sizer.h>
#include <wx/textctrl.h>

#include "circuit/blocks/vqbb.h"
#include "circuit/blocks/vqbbbitmaps.h"
#include "circuit/blocks/vqbblibproject.h"
#include "circuit/blockwindows/versionbox.h"
#include "circuit/blockwindows/vqbbnodeframe.h"
#include "common/commands/statement.h"
#include "common/files/ktpaths.h"
#include "common/process/ktrun.h"
#include "common/text/numbertext.h"
#include "editor/options/circuitsettings.h"
#include "ui/dialogs/controls.h"
#include "ui/dialogs/ddialogb.h"
#include "ui/dialogs/entries.h"
#include "ui/toolkit/layouts.h"
#include "ui/toolkit/theme.h"
#include "ui/toolkit/wxtext.h"

namespace {

const wxSize kPreviewSize(130, 60);
constexpr double kFilledShareOfPreview = 0.875;

}  // namespace

// The previews

VqBBGUIPreviewWindow::VqBBGUIPreviewWindow(wxWindow* parent, const wxSize& size)
    : wxWindow(parent, wxID_ANY, wxDefaultPosition, size, wxBORDER_THEME | wxFULL_REPAINT_ON_RESIZE) {
    SetBackgroundColour(wxSystemSettings::GetColour(wxSYS_COLOUR_WINDOW));
    Bind(wxEVT_PAINT, &VqBBGUIPreviewWindow::OnPaint, this);
}

void VqBBGUIPreviewWindow::SetBitmap(const wxBitmap* bitmap, double aspect) {
    // Cleared first, so that a null or invalid bitmap leaves the preview empty instead of showing
    // the previous picture.
    bitmap_ = wxBitmap();
    if (bitmap && bitmap->IsOk()) {
        const double height = bitmap->GetHeight(), width = height * aspect;
        const double scale = std::min(
            {1.0, kFilledShareOfPreview * GetMinSize().x / width, kFilledShareOfPreview * GetMinSize().y / height});
        bitmap_ = ScaleBitmap(*bitmap, static_cast<int>(width * scale), static_cast<int>(height * scale));
    }
    Refresh();
}

void VqBBGUIPreviewWindow::OnPaint(wxPaintEvent&) {
    // Needed even when there is no bitmap, since a paint handler has to create a paint DC for the
    // window to count as painted.
    wxPaintDC dc(this);
    if (bitmap_.IsOk()) dc.DrawBitmap(bitmap_, wxPoint() + GetClientSize() / 2 - bitmap_.GetSize() / 2);
}

// The page

VqBBSettingsPanel::VqBBSettingsPanel(wxWindow* parent, VqBB& block) : block_(&block) {
    // Has to come first: the holders and fields looked up below exist only after the layout is
    // loaded.
    ktCreateFromLayout(*this, parent, "IDD_VQ_BB_SETTINGS");
    toolPreview_ = AddPreview("IDC_TOOL_PREVIEW");
    symbolPreview_ = AddPreview("IDC_SYMBOL_PREVIEW");
    version_ = new VqVersionBox(this, "BB Version", block, kIdVersion, kIdSetVersion);
    GetSizer()->Add(version_, wxSizerFlags().Border());
    for (const int id : {kIdToolPath, kIdSymbolPath}) {
        Field(id).SetBackgroundColour(ktReadOnlyFieldColour());
        Field(id).SetCanFocus(false);
    }

    // Both bindings take id ranges, so they depend on the order of ControlId. Buttons from 109 to
    // 113 and Enter in the fields 111 and 112 arrive at the same handler.
    Bind(wxEVT_BUTTON, &VqBBSettingsPanel::OnCommand, this, kIdSelectSymbol, kIdSetSizes);
    Bind(wxEVT_TEXT_ENTER, &VqBBSettingsPanel::OnCommand, this, kIdSizeZ, kIdSizeX);
    const auto update = [](wxUpdateUIEvent& event) { event.Enable(!running); };
    Bind(wxEVT_UPDATE_UI, update, kIdSelectSymbol, kIdSetSizes);
    ShowBlock();
}

VqBBGUIPreviewWindow* VqBBSettingsPanel::AddPreview(const char* holderName) {
    wxWindow* holder = FindChild(this, holderName);
    auto* preview = new VqBBGUIPreviewWindow(holder, FromDIP(kPreviewSize));
    holder->SetSizer(new wxBoxSizer(wxVERTICAL));
    holder->GetSizer()->Add(preview, wxSizerFlags(1).Expand());
    return preview;
}

// Can be null, which is why ShowBlock tests the answer and TakeEntries and OnCommand test block_.
VqBB* VqBBSettingsPanel::GetBlock() const {
    return static_cast<VqBB*>(block_.get());
}

wxTextCtrl& VqBBSettingsPanel::Field(int id) const {
    return static_cast<wxTextCtrl&>(*FindWindow(id));
}

void VqBBSettingsPanel::ShowBlock() {
    const VqBB* block = GetBlock();
    if (!block) return;
    Field(kIdSymbolPath).ChangeValue(ToWx(block->GetObjectPicture().GetPath()));
    Field(kIdToolPath).ChangeValue(ToWx(block->GetToolPicture().GetPath()));
    ShowSize(kIdSizeZ, block->GetSymbolSizeZ());
    ShowSize(kIdSizeX, block->GetSymbolSizeX());
    toolPreview_->SetBitmap(block->GetToolPicture().GetBitmap(), 1);
    // Z runs across the picture and X up it, so a symbol of Z 20 and X 10 gets aspect 2.
    symbolPreview_->SetBitmap(block->GetObjectPicture().GetBitmap(), block->GetSymbolSizeZ() / block->GetSymbolSizeX());
    version_->ShowVersion();
}

/// A wrong entry stays until it is mended.
void VqBBSettingsPanel::ShowSize(int fieldId, double size) {
    wxTextCtrl& field = Field(fieldId);
    // An empty field is no wrong entry, so it is filled with the block's size.
    if (!field.IsEmpty() && !ktReadNumberEntry(field.GetValue())) return;
    field.ChangeValue(ToWx(numtoA(size)));
    // Leaves the field unmodified, so that TakeEntries does not mistake the displayed size for
    // typing.
    field.DiscardEdits();
}

// An empty entry passes, because ShowSize later puts the block's value back.
bool VqBBSettingsPanel::CheckEntries() {
    for (const int id : {kIdSizeZ, kIdSizeX})
        if (const wxString entry = Field(id).GetValue(); !entry.empty() && !ktReadNumberEntry(entry))
            return RefuseEntry(Field(id), "\"" + entry + "\" is not a number.");
    return true;
}

// Only fields that the user has modified are sent; ShowBlock then shows what the block made of
// them, which may differ from the typing.
void VqBBSettingsPanel::TakeEntries() {
    if (running || !block_) return;
    for (const int field : {kIdSizeZ, kIdSizeX})
        if (Field(field).IsModified()) SetSymbolSize(field);
    version_->TakeEntry();
    ShowBlock();
}

void VqBBSettingsPanel::OnCommand(wxCommandEvent& event) {
    // Checked before anything is sent, so one wrong size holds back the other size and the file
    // dialogs too.
    if (running || !block_ || !CheckEntries()) return;
    // This alone serves the "Set" button and Enter, whose ids match neither of the tests below.
    TakeEntries();
    if (event.GetId() == kIdSelectSymbol) ChooseBitmap(VqBBPicture::Kind::kSymbol);
    if (event.GetId() == kIdSelectTool) ChooseBitmap(VqBBPicture::Kind::kTool);
    ShowBlock();
}

void VqBBSettingsPanel::ChooseBitmap(VqBBPicture::Kind kind) {
    const bool isTool = kind == VqBBPicture::Kind::kTool;
    const VqBBPicture& picture = isTool ? GetBlock()->GetToolPicture() : GetBlock()->GetObjectPicture();
    const KTString file = sJoinPath(GetProjectFolder(GetBlock()), picture.GetPath());
    // With no bitmap loaded the dialog opens in the library folder with no name; otherwise it
    // opens at the present file, whose path is joined to the project folder.
    const KTString folder = picture.GetBitmap() ? sPathOnly(file) : CircuitSettings.bbLibDirPath;
    const KTString name = picture.GetBitmap() ? sFileNameOnly(file) : KTString();

    wxFileDialog chooser(wxGetTopLevelParent(this),
                         isTool ? "Select a tool bitmap file" : "Select a symbol bitmap file", ToWx(folder), ToWx(name),
                         "Bitmaps (*.bmp)|*.bmp;*.BMP", wxFD_OPEN | wxFD_FILE_MUST_EXIST);
    // The block is tested again because a modal dialog handles events, and the block may have gone
    // while it was open.
    if (chooser.ShowModal() != wxID_OK || chooser.GetPath().empty() || !block_) return;
    const KTString path = FromWx(chooser.GetPath());
    VqRunNodeCommand(*GetBlock(), Call("", isTool ? "settoolbitmap" : "setobjbitmap", path));
}

void VqBBSettingsPanel::SetSymbolSize(int fieldId) {
    const bool isZ = fieldId == kIdSizeZ;
    const double present = isZ ? GetBlock()->GetSymbolSizeZ() : GetBlock()->GetSymbolSizeX();
    const wxString entry = Field(fieldId).GetValue();
    const std::optional<double> typed = ktReadNumberEntry(entry);
    // The text is compared as well as the number, since the displayed form may be rounded. If
    // 1.23456 were shown as 1.235, retyping 1.235 would otherwise overwrite the more exact size.
    if (!typed || typed == present || entry == ToWx(numtoA(present))) return;
    VqRunNodeCommand(*GetBlock(), Call("", isZ ? "setsymbolsizez" : "setsymbolsizex", *typed));
}
