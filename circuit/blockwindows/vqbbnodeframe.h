#pragma once

#include "ui/mainwindow/ktnodeview.h"

/// What the windows of a building block and of a library share: the File menu, and closing.
class VqBBNodeFrame : public ktNodeFrame {
public:
    enum CommandId : int { kIdSave = 100, kIdSaveAs, kIdClose };

protected:
    VqBBNodeFrame(ktNodeView* view, wxWindow* parent);

    /// Fills the frame with `content`, and gives it its least size and its place.
    void SetContent(wxWindow* content);

private:
    bool CanDo(int commandId) const;
    void OnFileCommand(wxCommandEvent& event);
    void OnClose(wxCloseEvent& event);

    wxDECLARE_ABSTRACT_CLASS(VqBBNodeFrame);
};

/// Runs a command of the node, such as "setversion(2)", outside every undo history. A failure is shown once the
/// present event is over.
void VqRunNodeCommand(const ktProjectNode& node, const KTString& command);
