#pragma once

#include "ui/nodes/textnodeframe.h"

class ktScriptNode;

/// The window of a script node. A view for it derives from ktFrameNodeView and creates one in CreateFrame.
class ktScriptFrame : public ktTextNodeFrame {
public:
    enum CommandId : int { kIdRunScript = 6000, kIdEditParameters = 6001, kIdEditLanguage = 6002 };

    ktScriptFrame(ktNodeView* view, wxWindow* parent);

    /// Runs the text that the window shows.
    void OnRunScript(wxCommandEvent& event);
    void OnEditPars(wxCommandEvent& event);
    void OnEditLanguage(wxCommandEvent& event);

private:
    /// Null once the window is closed, and during a calculation.
    ktScriptNode* NodeToActOn() const;
};
