#pragma once

#include "ui/nodes/frameview.h"

class GratingCalcPanel;
class GratingDefNode;
class GratingDefPanel;

class GratingDefNodeView : public ktFrameNodeView {
    KT_DECLARE_CLASS(GratingDefNodeView)
protected:
    wxFrame* CreateFrame(wxWindow* parent) override;
};

/// The window of a grating set: its profiles with their pictures, and the calculator of their couplings.
class GratingDefFrame : public ktNodeFrame {
public:
    enum CommandId : int { kIdShowMain = 112, kIdShowInfo = 113, kIdEditGratings = 231, kIdEditAsText = 232 };

    GratingDefFrame(ktNodeView* view, wxWindow* parent);

    /// Null once the frame is closed.
    GratingDefNode* GetNode() const;
    /// From 1; 0 for none.
    int GetSelectedProfile() const;

    void EditSet();
    void EditSelectedProfile();
    void OnProfileSelected();

    void OnRefreshView() override;
    bool CommitEdit() override;

private:
    void OnMenuCommand(wxCommandEvent& event);
    void ShowInfo();
    void OnClose(wxCloseEvent& event);

    GratingDefPanel* mainPage_;
    GratingCalcPanel* calculatorPage_;
};
