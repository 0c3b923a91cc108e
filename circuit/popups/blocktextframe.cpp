/*
 * Shows a block as text beside a dialog and turns the edited text back into a block. Loading asks
 * the derived class to write the block; saving has it read the text and, on an error, shows the
 * message and selects the line read last. Closing the dialog closes this frame first, and if that
 * fails the dialog stays open too.
 */
#include "circuit/popups/blocktextframe.h"

#include <algorithm>

#include "common/errors/kterror.h"
#include "common/files/textblock.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/wxtext.h"

namespace {

/// Which line of the text was read last, from 0; nothing when reading has not begun or came to its end.
std::optional<long> FindLastLine(const TextBlock& block) {
    const std::string_view line = block.getLastLine();
    const std::size_t start = block.Text().substr(0, block.getPosn()).rfind(line);
    // An empty line would be found at the reading position itself, so it needs its own test.
    if (line.empty() || start == std::string_view::npos) return std::nullopt;
    return std::ranges::count(block.Text().substr(0, start), '\n');
}

}  // namespace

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
    // A text without a header is no error yet: ReadBlock still gets the unloaded block and
    // decides. If it objects, the first line is selected.
    const bool hasNoHeader = !block.LoadBlock(text) && !error;
    ReadBlock(block);
    if (!error) return true;
    const std::optional<long> row = hasNoHeader ? 0 : FindLastLine(block);
    if (row) error.append("The fault is in line %ld, which is selected.\n", *row + 1);
    error.append("\nCorrect the text, or choose \"Revert\" in its tool bar to discard your changes.\n");
    error.display();
    if (row) SelectLine(*row);  // not before: the message takes the selection away
    return false;
}

void VqBlockTextFrame::SelectLine(long row) {
    TextEdCtrl& text = GetTextCtrl();
    const long start = text.XYToPosition(0, row);
    text.SetSelection(start, start + text.GetLineLength(row));
    text.ShowPosition(start);
    text.SetFocus();
}

void VqBlockTextFrame::OnDialogClosing(wxCloseEvent& event) {
    // Close is forced when the dialog's closing cannot be vetoed. Skipping the event lets the
    // dialog's own handler carry on.
    if (!IsShown() || Close(!event.CanVeto())) return event.Skip();
    Raise();
    event.Veto();
}
