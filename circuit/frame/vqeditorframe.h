#pragma once

#include <memory>

#include "circuit/frame/vqcommandids.h"
#include "editor/frame/kteditorframe.h"

class TDCalculator;
class TDFrame;
class VqBBDevice;
class VqDevice;
class VqElementTools;

/// The editor window of a circuit. The placement tools, the commands of the objects' menus and those that show results
/// bind themselves to it.
class VqEditorFrame : public ktEditorFrame {
public:
    VqEditorFrame(ktNodeView* view, wxWindow* parent, wxWindowID id, const wxString& title,
                  const wxPoint& position = wxDefaultPosition, const wxSize& size = wxDefaultSize,
                  long style = wxDEFAULT_FRAME_STYLE);
    ~VqEditorFrame() override;

    /// Null once the window is closed.
    VqDevice* GetCircuit() const;
    /// It shows the circuit inside a building-block reference, which nothing may edit.
    bool IsReadOnly() const;
    /// It shows a circuit inside another one.
    bool IsSubCircuit() const;
    /// That of the circuit's node; null once the window is closed.
    TDCalculator* GetCalculator() const;

    // The circuit as a whole. Positions are on the screen.

    void EditDeviceProperties(ktDevice& device, const wxPoint& position) override;
    /// The application's defaults for new sections.
    void EditPreferences(const wxPoint& position);
    void EditBBLibraries(const wxPoint& position);
    void ToggleCalculatorWindow();
    void ToggleSubDevicePalette();

    /// Both raise the window that shows the circuit, or open one.
    void ShowSubDeviceFrame(VqDevice& circuit);
    void ShowBBDeviceFrame(VqBBDevice& circuit);

    bool SetDevice(ktDevice* device) override;
    bool CommitEdit() override;
    void SetTitle(const wxString& title) override;
    int GetNumLowerCanvasLayers() const override { return 1; }
    int GetNumUpperCanvasLayers() const override { return 1; }
    bool HasObjectLayerCanvasLayers() const override { return true; }
    int GetMaskPreviewCanvasLayer() const override { return GetCanvasLayerAfterObjectLayers() + 1; }
    int GetCanvasLayerForObject(const ktAppObject& object) const override;
    bool HasAlignCommands() const override { return false; }
    bool HasAlignTools() const override { return false; }
    bool HasOrderCommands() const override { return false; }
    bool HasViewFrame(const ktAppObject& object) const override;
    void ShowViewFrame(ktAppObject& object) override;

    // For those who bind themselves to the window
    using ktEditorFrame::AddDropDownButton;
    using ktEditorFrame::AddToolButton;
    using ktEditorFrame::BindCommand;
    using ktEditorFrame::BindCommands;
    using ktEditorFrame::ForbidCommand;
    using ktEditorFrame::IsReady;

protected:
    VqElementTools& GetElementTools() const { return *tools_; }
    /// Whether building blocks can be placed in the circuit.
    virtual bool TakesBlocks() const { return true; }

    void OnDeviceEvent(ktEvent& event) override;
    void OnClosing() override;
    void SetObjectLayerVisible(int index, bool visible) override;
    void ShowOverlayLayer(ktOverlay /*overlay*/, bool /*visible*/) override {}

    void CreateCanvas() override;
    void SetupCanvasClassData(UICClassData& data) override;
    void AddCanvasLayers(uiCanvas& canvas) override;
    void RegisterEditors() override;
    bool IsToolCommand(int id) const override;
    bool RunCopyStatement(const KTString& statement) override;
    std::vector<const ktAppObject*> GetCarriers(const ktAppObject& object) const override;

    bool AddDeviceToolButtons() override;
    bool AddToolButtonsHook1(wxAuiToolBar& bar) override;
    void BuildEditMenu(wxMenu& menu) override;
    void CreateZoomMenu(wxMenu& menu) override;
    void BuildInsertMenu(wxMenu& menu) override;
    void BuildToolsMenu(wxMenu& menu) override;

private:
    void BindCircuitCommands();
    void OnClosingRequested(wxCloseEvent& event);
    void ListenToCalculator();
    void ShowGainFitter();

    std::unique_ptr<VqElementTools> tools_;
    TDFrame* calculatorWindow_ = nullptr;    ///< a child window; null until it was first shown
    ktPalette* subDevicePalette_ = nullptr;  ///< another

    wxDECLARE_ABSTRACT_CLASS(VqEditorFrame);
};
