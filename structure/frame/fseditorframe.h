#pragma once

#include "editor/frame/kteditorframe.h"
#include "structure/instrumentviews/instrumenttools.h"

class ktSectionTools;

/// The editor window of a structure document, or of one of its sub-devices: the plan view.
class FsEditorFrame : public ktEditorFrame {
public:
    FsEditorFrame(ktNodeView* view, wxWindow* parent, wxWindowID id, const wxString& title,
                  const wxPoint& position = wxDefaultPosition, const wxSize& size = wxDefaultSize,
                  long style = wxDEFAULT_FRAME_STYLE);
    ~FsEditorFrame() override;

    void BuildFrame() override;
    bool SetDevice(ktDevice* device) override;
    void SetTitle(const wxString& title) override;
    /// Also those in the windows of excitors.
    void ClearFieldPlots() override;

    int GetNumLowerCanvasLayers() const override { return 1; }
    int GetNumUpperCanvasLayers() const override { return 8; }
    bool HasObjectLayerCanvasLayers() const override { return true; }
    /// Holds the device references, which draw themselves into the object layers.
    int GetMaskPreviewCanvasLayer() const override { return GetCanvasLayerAfterObjectLayers() + 1; }
    /// Holds nothing: shapes draw their sub-grid regions into it.
    int GetComputationalCanvasLayer() const override { return GetCanvasLayerAfterObjectLayers() + 2; }
    int GetInstrumentCanvasLayer() const override { return GetCanvasLayerAfterObjectLayers() + 3; }
    int GetConstraintCanvasLayer() const override { return GetCanvasLayerAfterObjectLayers() + 4; }
    int GetSectionCanvasLayer() const override { return GetCanvasLayerAfterObjectLayers() + 5; }
    int GetStructureCanvasLayer() const override { return GetCanvasLayerAfterObjectLayers() + 6; }
    int GetFieldCanvasLayer() const override { return GetCanvasLayerAfterObjectLayers() + 7; }
    /// Holds nothing: over an overlay, all objects draw their outlines into it.
    int GetOutlineCanvasLayer() const override { return GetCanvasLayerAfterObjectLayers() + 8; }
    int GetCanvasLayerForObject(const ktAppObject& object) const override;

    bool HasViewFrame(const ktAppObject& object) const override;
    void ShowViewFrame(ktAppObject& object) override;

    // For those who bind themselves to the window
    using ktEditorFrame::AddDropDownButton;
    using ktEditorFrame::AddToolButton;
    using ktEditorFrame::BindCommand;
    using ktEditorFrame::BindCommands;
    using ktEditorFrame::ForbidCommand;
    using ktEditorFrame::GetShapeEditor;
    using ktEditorFrame::IsReady;

protected:
    void OnClosing() override;
    void CreateCanvas() override;
    void CreateObjectMenus() override;
    void SetupCanvasClassData(UICClassData& data) override;
    void AddCanvasLayers(uiCanvas& canvas) override;
    int GetObjectLayerCanvasFlags(int index) const override;
    void SyncCanvasLayers() override;
    void RegisterEditors() override;
    bool AddToolButtonsHook1(wxAuiToolBar& bar) override;
    void BuildInsertMenu(wxMenu& menu) override;
    void BuildSectionMenu(wxMenu& menu) override;
    void BuildToolsMenu(wxMenu& menu) override;

private:
    FsInstrumentTools instrumentTools_{*this};

    void BindSectionCommands();

    std::unique_ptr<ktSectionTools> sectionTools_;

    wxDECLARE_ABSTRACT_CLASS(FsEditorFrame);
};
