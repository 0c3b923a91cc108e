#pragma once

#include "ui/dialogs/textedframe.h"

class TextBlock;

/// Shows a part of what a dialog edits as a text block, beside that dialog. When the dialog is closed the text is
/// applied and the frame goes; a text that is refused keeps both open.
class VqBlockTextFrame : public ktTextEdFrame {
public:
    VqBlockTextFrame(wxWindow* dialog, const wxString& title, const wxPoint& position);

    bool OnLoadTextFromSrc(KTString& text) override;
    bool OnSaveTextToSrc(KTString& text) override;

protected:
    virtual void WriteBlock(TextBlock& block) const = 0;
    /// The block is not loaded when the text has none. What is wrong goes into `error`; then nothing may change. The
    /// user is shown the line that was read last.
    virtual void ReadBlock(TextBlock& block) = 0;

private:
    void SelectLine(long row);
    void OnDialogClosing(wxCloseEvent& event);
};
