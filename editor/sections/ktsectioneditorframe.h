#pragma once

#include "editor/frame/kteditorframe.h"
#include "editor/sections/ktcutline.h"

class ktSection;

/// Shows a structure along the cut of a side, end or generic section. It is a dependent window of the plan's, on the
/// same document and with the same canvas layers; it follows its section through undo, and closes when that goes.
class ktSectionEditorFrame : public ktEditorFrame {
public:
    /// Raises the section's window, or opens one. The section is one of the plan's document.
    static void Open(ktEditorFrame& plan, ktSection& section);

    /// Valid as long as the window has a document.
    const ktSection* GetSection() const { return section_; }
    /// In (s, y), as it is shown: an end section runs from right to left.
    RectT<double> GetSectionRect() const;

    void BuildFrame() override;
    bool SetDevice(ktDevice* device) override;
    bool CanShowDevice(ktDevice* device) override;
    void UpdateTitle() override;
    std::unique_ptr<uiAppObject> CreateUiObject(ktAppObject& object) override;
    void FitContainer() override;

    int GetNumLowerCanvasLayers() const override { return plan_.GetNumLowerCanvasLayers(); }
    int GetNumUpperCanvasLayers() const override { return plan_.GetNumUpperCanvasLayers(); }
    bool HasObjectLayerCanvasLayers() const override { return plan_.HasObjectLayerCanvasLayers(); }
    int GetMaskPreviewCanvasLayer() const override { return plan_.GetMaskPreviewCanvasLayer(); }
    int GetComputationalCanvasLayer() const override { return plan_.GetComputationalCanvasLayer(); }
    int GetInstrumentCanvasLayer() const override { return plan_.GetInstrumentCanvasLayer(); }
    int GetConstraintCanvasLayer() const override { return plan_.GetConstraintCanvasLayer(); }
    int GetSectionCanvasLayer() const override { return plan_.GetSectionCanvasLayer(); }
    int GetStructureCanvasLayer() const override { return plan_.GetStructureCanvasLayer(); }
    int GetFieldCanvasLayer() const override { return plan_.GetFieldCanvasLayer(); }
    int GetOutlineCanvasLayer() const override { return plan_.GetOutlineCanvasLayer(); }
    int GetCanvasLayerForObject(const ktAppObject& object) const override {
        return plan_.GetCanvasLayerForObject(object);
    }

    bool HasGrid() const override { return false; }
    bool HasAlignCommands() const override { return false; }
    bool HasAlignTools() const override { return false; }
    bool HasOrderCommands() const override { return false; }
    bool HasViewFrame(const ktAppObject& object) const override { return plan_.HasViewFrame(object); }
    void ShowViewFrame(ktAppObject& object) override { plan_.ShowViewFrame(object); }
    /// Only what the cut meets.
    void SelectAll(uiCanvas& canvas) override;

protected:
    void OnDeviceEvent(ktEvent& event) override;
    ktDevice* FindCounterpart(ktDevice& holder) const override { return &holder; }
    void OnObjectLayerInserted(int index) override;

    std::pair<const char*, const char*> GetAxisLabels() const override;
    void SetupCanvasClassData(UICClassData& data) override;
    void AddBackgroundObjects() override;
    void AddExtraCanvasObjects() override;
    void AddCanvasLayers(uiCanvas& canvas) override;
    int GetObjectLayerCanvasFlags(int index) const override;
    void SyncCanvasLayers() override;

    bool AddToolButtonsHook1(wxAuiToolBar& bar) override;
    void AddPreviewToolButtons() override;
    void CreateZoomMenu(wxMenu& menu) override;
    void BuildInsertMenu(wxMenu&) override {}
    void BuildToolsMenu(wxMenu& menu) override { AppendToolMenuItems(menu); }

private:
    ktSectionEditorFrame(ktSection& section, ktEditorFrame& plan);

    void AddPreviewOf(int objectLayer);

    ktEditorFrame& plan_;
    ktSection* section_;
    int sectionIdentity_;
    std::optional<RectT<double>> container_;
    std::optional<ktCutLine> line_;

    wxDECLARE_ABSTRACT_CLASS(ktSectionEditorFrame);
};
