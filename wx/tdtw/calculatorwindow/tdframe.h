#pragma once

#include <wx/frame.h>

#include <memory>

class InstEdPanel;
class ktEventSource;
class ktNameSpace;
class KTObject;
class ktProject;
class KTString;
class TDCalculator;
class TDEventNode;
class TDPanel;
class TDStatePanel;
class VqDevice;

/// The window from which a circuit's runs are set up, started, paused and inspected. It follows the calculator by
/// itself. Closing only hides it: its parent keeps it, and it may outlive circuit and calculator.
class TDFrame : public wxFrame {
public:
    /// `position` is on the screen.
    TDFrame(wxWindow* parent, const wxPoint& position, VqDevice& circuit, TDCalculator& calculator);
    ~TDFrame() override;

    /// For the circuit that has replaced the one before, as after an undo; null for none. Refreshes the panels.
    void SetDevice(VqDevice* circuit);
    void RefreshPanels();
    /// After the circuit was renamed.
    void UpdateTitle();
    /// Hands what is being typed over to the calculator. False when that is wrong, and the user has been told so.
    bool CommitEdit();
    /// Raises TDEVT_ZSTEPREF_CHANGED when the user has named another section to define the z-step.
    ktEventSource& GetEventSource();

    /// Both are null once they are gone.
    VqDevice* GetDevice() const;
    TDCalculator* GetCalculator() const;
    ktNameSpace* GetDeviceNameSpace() const;
    ktProject* GetProject() const;

    /// Makes the signal or instrument at `path` equal to its edited copy, as one step of the circuit, if they differ.
    void SubmitDifference(const KTString& path, KTObject& original, KTObject& edited);

    TDPanel& GetRunPanel() const { return *runPanel_; }
    InstEdPanel& GetInstrumentPanel() const { return *instrumentPanel_; }
    TDStatePanel& GetStatePanel() const { return *statePanel_; }

    void OnClose(wxCloseEvent& event);
    void OnActivate(wxActivateEvent& event);

private:
    VqDevice* circuit_;
    std::unique_ptr<TDEventNode> eventNode_;
    TDPanel* runPanel_ = nullptr;
    InstEdPanel* instrumentPanel_ = nullptr;
    TDStatePanel* statePanel_ = nullptr;
};
