#pragma once

#include <wx/accel.h>
#include <wx/weakref.h>

#include <vector>

#include "common/objects/ktevents.h"
#include "ui/dialogs/textedframe.h"

class ktNodeView;
class ktTextNode;

/// The window of a notes or script node. What was typed reaches the node when it is committed, when the window closes
/// in any way, and before the node is saved or copied. Without such edits the window follows the node.
class ktTextNodeFrame : public ktTextEdFrame, private ktEventListener {
public:
    ktTextNodeFrame(ktNodeView* view, wxWindow* parent, const char* title);
    ~ktTextNodeFrame() override;

    bool OnLoadTextFromSrc(KTString& text) override;
    bool OnSaveTextToSrc(KTString& text) override;

protected:
    /// Null once the window is closed.
    ktTextNode* GetTextNode() const;
    void AddShortcut(int modifiers, int key, int commandId);

private:
    void OnEvent(ktEvent& event, int datum) override;
    void OnTyped(wxCommandEvent& event);
    void OnSaveProject(wxCommandEvent& event);
    void OnClose(wxCloseEvent& event);
    void FollowNode(wxIdleEvent& event);
    void LeaveNode();

    wxWeakRef<ktNodeView> view_;
    std::vector<wxAcceleratorEntry> shortcuts_;
    bool nodeChanged_ = false;
};
