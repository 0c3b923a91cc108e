#include "circuit/popups/blocktextframe.h"

#include "common/errors/kterror.h"
#include "common/files/textblock.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/wxtext.h"

VqBlockTextFrame::VqBlockTextFrame(wxWindow* dialog, const wxString& title, const wxPoint& position)
    : ktTextEdFrame(dialog, FromWx(title).c_str()) {
    const TextEdCtrl& text = GetTextCtrl();
    SetClientSize(text.GetCharWidth() * 90, text.GetCharHeight() * 18);
    ktPlaceDialog(*this, position);
    dialog->Bind(wxEVT_CLOSE_WINDOW, &VqBlockTextFrame::OnDialogClosing, this);
}

bool VqBlockTextFrame::OnLoadTextFromSrc(KTString& text) {
    TextBlock block;
    WriteBlock(block);
    text = block.Text();
    return true;
}

bool VqBlockTextFrame::OnSaveTextToSrc(KTString& text) {
    text.GSub("\r\n", "\n");
    TextBlock block;
    block.LoadBlock(text);
    ReadBlock(block);
    return !error.display();
}

void VqBlockTextFrame::OnDialogClosing(wxCloseEvent& event) {
    if (!IsShown() || Close(!event.CanVeto())) return event.Skip();
    Raise();
    event.Veto();
}
