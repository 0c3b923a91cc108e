#pragma once

// The window in which a document is edited. Its opener calls SetNode (or SetDevice), BuildFrame, Show and ZoomToFit;
// ktEditorNodeView and OpenDependentFrame do that. A derived window adds its commands with BindCommand.

#include <functional>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "editor/document/ktdevice.h"
#include "editor/frame/editorcommands.h"
#include "editor/nodes/kteditornode.h"
#include "ui/canvas/classdata.h"
#include "ui/canvas/uicanvas.h"
#include "ui/mainwindow/ktnodeview.h"

class ktDropDownTool;
class ktEditorFrameCanvas;
class ktPalette;
class ktProject;
class uiAppObject;
class uiOverlay;
class wxAuiToolBar;
struct ktDropDownItem;
struct ktFrameTools;

/// The document object of the placed-object view that was right-clicked last, on any canvas; else null.
ktAppPlacedObject* GetLastRightClickPrjObject();

/// Shows one document on a canvas and follows its changes. It changes the document only through statements, and undo
/// gives it another document: after a statement, look up the document, its objects and their views again.
class ktEditorFrame : public ktNodeFrame, public uiCanvasListener, private ktDeviceWindow {
public:
    ktEditorFrame(ktNodeView* view, wxWindow* parent, wxWindowID id, const wxString& title,
                  const wxPoint& position = wxDefaultPosition, const wxSize& size = wxDefaultSize,
                  long style = wxDEFAULT_FRAME_STYLE);
    ~ktEditorFrame() override;

    // The document

    /// Makes this a main window of the node, with its document and its history. Null lets go of all three.
    void SetNode(ktEditorNode* node);
    /// Makes status bar, canvas, menus and toolbar. Once, when the window has its document.
    virtual void BuildFrame();
    /// False when CanShowDevice refuses. Ends all subscriptions of GetDeviceListener, and a drag.
    virtual bool SetDevice(ktDevice* device);
    virtual bool CanShowDevice(ktDevice* /*device*/) { return true; }
    virtual void SetCommandManager(ktCommandManager* manager) { commandManager_ = manager; }
    /// Both are null once the window is closed.
    ktDevice* GetDevice() const { return device_; }
    ktCommandManager* GetCommandManager() const { return commandManager_; }

    // The canvas and its layers: the lower ones, a pair for each object layer, the upper ones. All count from 1.

    /// Null before BuildFrame.
    virtual uiCanvas* GetCanvas() const { return canvas_; }
    virtual int GetNumLowerCanvasLayers() const = 0;
    virtual int GetNumUpperCanvasLayers() const = 0;
    virtual bool HasObjectLayerCanvasLayers() const = 0;
    /// -1 where the window has no such layer.
    virtual int GetMaskPreviewCanvasLayer() const { return -1; }
    virtual int GetComputationalCanvasLayer() const { return -1; }
    virtual int GetInstrumentCanvasLayer() const { return -1; }
    virtual int GetConstraintCanvasLayer() const { return -1; }
    virtual int GetSectionCanvasLayer() const { return -1; }
    virtual int GetStructureCanvasLayer() const { return -1; }
    virtual int GetFieldCanvasLayer() const { return -1; }
    virtual int GetOutlineCanvasLayer() const { return -1; }
    /// -1 for an object that is not shown.
    virtual int GetCanvasLayerForObject(const ktAppObject& object) const;
    /// -1 for an object layer below 1.
    int GetCanvasLayer(int objectLayer, bool second = false) const;
    int GetFirstObjectCanvasLayer() const { return GetNumLowerCanvasLayers() + 1; }
    /// Upper layer k is this plus k.
    int GetCanvasLayerAfterObjectLayers() const;
    /// False for a lower or an upper layer.
    bool GetObjectLayerForCanvasLayer(int canvasLayer, int& objectLayer, bool& second) const;

    /// Where new objects go. Those of the main window count.
    int GetCurrentObjectLayer();
    int GetCurrentPhysicalLayer();
    virtual void SetCurrentObjectLayer(int index) { currentObjectLayer_ = index; }
    virtual void SetCurrentPhysicalLayer(int index) { currentPhysicalLayer_ = index; }
    bool IsPreviewShown() const { return previewShown_; }
    bool IsPreviewMaterialsShown() const { return previewMaterialsShown_; }

    /// Null for an object of a class without a view.
    virtual std::unique_ptr<uiAppObject> CreateUiObject(ktAppObject& object);
    /// Makes the views anew.
    virtual void RebuildCanvasObjects(bool keepSelection);
    /// Both also in the dependent windows. RefreshAll makes the views anew first.
    void Refresh(bool eraseBackground = true, const wxRect* rect = nullptr) override;
    virtual void RefreshAll();
    /// Makes the document's extent that of the canvas.
    virtual void FitContainer();
    void ZoomToFit();

    // Tools

    /// The command id of the tool or of its group's button; 0 before BuildFrame.
    int GetCurrentTool() const { return currentTool_; }
    virtual void SelectTool(int id);
    /// Back to the Select tool.
    virtual void ResetTool();
    /// Presses button `id`, empties the selection and gives the mouse to the tool, which stays the caller's.
    void ActivateTool(int id, UICObjectEditor& tool);
    void SetCurrentTool(int id);
    /// The button and the menu item, where there are any.
    void CheckTool(int id, bool checked);
    /// While a tool drags, no command is enabled.
    bool IsDragging() const;
    /// Puts back what the drag has changed, if there is one.
    void CancelDrag();

    void OnSwitchToNormalTool() override { SelectTool(kCmdSelectTool); }
    void OnSwitchToScrollTool() override { SelectTool(kCmdScrollTool); }
    void OnSwitchToZoomTool() override { SelectTool(kCmdZoomTool); }

    // Editing

    virtual void SelectAll(uiCanvas& canvas);
    virtual bool HasSelectableObjects(uiCanvas& canvas) const;
    /// One step of the history.
    virtual void DeleteSelection();
    void Undo();
    void Redo();
    void SaveProject();
    void SaveProjectAs();
    /// Moves the selected objects, as one step, so that they line up with the focused one, or else with their bounds.
    enum class Alignment { kKeep, kLeftOrTop, kCentre, kRightOrBottom };
    void AlignSelection(Alignment horizontal, Alignment vertical);
    /// `id` is one of the eight commands of the two Order menus.
    void ChangeOrder(int id, const ktAppObject& object);
    /// Lets the user change and remove those that hold the object, as one step.
    void EditConstraints(ktAppPlacedObject& object);

    // Layers, backgrounds and the document's properties. Each is one step of the history, and positions are on the
    // screen. In a sub-document the commands of layers do nothing.

    void TogglePhysicalLayer(int i);
    void ToggleObjectLayer(int i);
    void ToggleOverlayLayer(ktOverlay overlay);
    /// For a placement tool, from any window: shows its overlay, and hides the two that would cover it.
    void ShowLayerForTool(ktOverlay overlay);
    /// Above the current one.
    void AddPhysicalLayer();
    void AddMaskLayer();
    void Add3DObjectLayer();
    /// Both say why, when the layer has to stay.
    void RemovePhysicalLayer(int i);
    void RemoveObjectLayer(int i);
    void DuplicatePhysicalLayer(int i);
    void DuplicateObjectLayer(int i);
    void RaisePhysicalLayer(int i);
    void RaiseObjectLayer(int i);
    void LowerPhysicalLayer(int i);
    void LowerObjectLayer(int i);
    void EditPhysicalLayerProperties(ktPhysicalLayer& layer, const wxPoint& position);
    /// `dimensions` 2 or 3 shows only what counts in such calculations.
    void EditLayerProperties(ktObjectLayer& layer, const wxPoint& position, int dimensions);
    virtual void EditBackground2D(ktDevice& device, const wxPoint& position);
    virtual void EditBackground3D(ktDevice& device, const wxPoint& position);
    virtual void EditDeviceProperties(ktDevice& device, const wxPoint& position);

    // Calculated values over the objects, for whoever calculates them. Each Create adds an empty overlay to its layer,
    // where it lives until that is cleared or the views are made anew: hold it as a wxWeakRef.

    uiOverlay& CreateFieldOverlay() { return AddOverlay(ktOverlay::kField); }
    uiOverlay& CreateCarrierOverlay() { return AddOverlay(ktOverlay::kCarrier); }
    uiOverlay& CreateStructureOverlay() { return AddOverlay(ktOverlay::kStructure); }
    uiOverlay& CreateMeshOverlay() { return AddOverlay(ktOverlay::kComputational); }
    /// Fields and carriers.
    virtual void ClearFieldPlots();
    /// The structure and the mesh.
    void ClearStructureOverlayLayer();

    /// The layer palettes belong to the main window. `id` is the command of one; it is null until it was first shown.
    ktPalette* GetPalette(int id);
    void TogglePalette(int id);

    // What kind of window it is

    virtual bool HasGrid() const { return true; }
    virtual bool HasAlignCommands() const { return true; }
    virtual bool HasAlignTools() const { return true; }
    virtual bool HasOrderCommands() const { return true; }
    /// Appends what every right-click menu ends with.
    virtual void AppendCanvasMenus(wxMenu& menu);

    // Other windows

    /// Whether the object has a window of its own, which Show and a double click open or raise.
    virtual bool HasViewFrame(const ktAppObject& /*object*/) const { return false; }
    virtual void ShowViewFrame(ktAppObject& /*object*/) {}
    virtual bool IsMainFrame() const { return !parentFrame_; }
    virtual ktEditorFrame* GetMainFrame() { return parentFrame_ ? parentFrame_->GetMainFrame() : this; }
    /// Windows on documents inside this one's. They follow its title, layers and undo, and close with it.
    const std::vector<ktEditorFrame*>& GetDependentFrames() const { return dependentFrames_; }
    /// Raises the dependent window of that document. Without one it opens the window that `create` makes, a child of
    /// this one that has nothing but its constructor behind it.
    void OpenDependentFrame(ktDevice& device, const std::function<ktEditorFrame*()>& create);
    /// Opens such a window even if the document has one; the document may be this window's own.
    void AdoptDependentFrame(ktEditorFrame& frame, ktDevice& device);
    /// Also renews the titles of the dependent windows.
    void SetTitle(const wxString& title) override;
    virtual void UpdateTitle();

    /// Null before BuildFrame.
    wxAuiToolBar* GetEditorToolBar() const { return toolBar_; }
    /// The bottom left corner of a button, in the toolbar's coordinates; (-1, -1) when there is none.
    wxPoint GetToolPosition(int id) const;
    /// Shows a child window under the canvas, in place of the status bar.
    void AttachBottomPanel(wxWindow& panel);
    void DetachBottomPanel();

protected:
    // Commands. A later binding comes before an earlier one, and all before an event table. A command runs only when
    // its rule enables it, whichever way it arrives.

    using Rule = std::function<bool()>;
    /// Enabled when the window IsReady and the rule, if there is one, holds. An empty action binds only the rule.
    void BindCommand(int id, std::function<void()> action, Rule rule = {});
    /// For a range of ids; the action gets the id.
    void BindCommands(int firstId, int lastId, std::function<void(int)> action, Rule rule = {});
    /// Disables the command while `forbidden` holds, and else leaves it to the rule bound before.
    void ForbidCommand(int id, Rule forbidden);
    /// No calculation runs, no tool drags, and the window has a canvas and a document.
    bool IsReady() const;

    // The document's events

    /// What it listens to reaches OnDeviceEvent.
    ktEventListener& GetDeviceListener() { return listener_; }
    virtual void OnDeviceEvent(ktEvent& event);
    /// In a dependent window: the document that it shows after undo has put `holder` in the place of its parent
    /// window's. GetDevice is still the old one. Null closes the window.
    virtual ktDevice* FindCounterpart(ktDevice& holder) const;
    /// Once, as the window closes by any road: the dependent windows are gone, document and canvas still there.
    virtual void OnClosing() {}

    /// Each is passed on to the dependent windows.
    virtual void OnObjectLayerInserted(int index);
    virtual void OnObjectLayerRemoved(int index);
    virtual void OnObjectLayersSwapped(int first, int second);
    virtual void SetObjectLayerVisible(int index, bool visible);
    virtual void ShowOverlayLayer(ktOverlay overlay, bool visible);

    // Building the canvas

    virtual void CreateCanvas();
    virtual ktEditorFrameCanvas* NewCanvas();
    virtual std::unique_ptr<UICObjectEditor> CreateSelectionEditor();
    virtual void LayoutCanvas();
    /// What the axes of the canvas are called: the horizontal one first.
    virtual std::pair<const char*, const char*> GetAxisLabels() const { return {"z", "x"}; }
    /// For the right-click menus that all views of a class share.
    virtual void CreateObjectMenus() {}
    /// Fills the background's menu, pen and brush.
    virtual void SetupCanvasClassData(UICClassData& data);
    /// Answers the layer's index.
    virtual int AddBackgroundLayer(uiCanvas& canvas);
    virtual void AddBackgroundObjects();
    /// The pairs of the object layers. An override adds the upper layers behind them.
    virtual void AddCanvasLayers(uiCanvas& canvas);
    virtual int GetObjectLayerCanvasFlags(int index) const;
    virtual void AddExtraCanvasObjects() {}
    /// An override associates its view classes with GetShapeEditor.
    virtual void RegisterEditors();
    UICObjectEditor* GetShapeEditor() const { return shapeEditor_.get(); }
    /// For a window that shows texts and constraints: their views with their menus, and the tools that edit them.
    void RegisterViewClasses();
    void AssociateTextAndConstraintEditors();
    /// Gives the canvas as many layers as the document needs, with their flags.
    virtual void SyncCanvasLayers();
    virtual void ClearCanvasLayers();
    /// Whether the structure or the field overlay hides the objects.
    bool IsCoveredByOverlay() const;

    // Tools and editing

    virtual bool IsToolCommand(int id) const;
    virtual bool IsCanvasTool(int id) const;
    virtual void DoToolCommand(int id);
    virtual void DetachLayerEditors();
    /// False when it has failed, and the user has been told why.
    virtual bool RunCopyStatement(const KTString& statement);
    /// The objects that this one hangs on. It can be copied only with them; Cut takes it along when all are selected.
    virtual std::vector<const ktAppObject*> GetCarriers(const ktAppObject& /*object*/) const { return {}; }

    // The toolbar. Each Add...Buttons answers whether it added any; a separator then follows.

    virtual void BuildStatusBar();
    /// CreateEditorToolBar, the groups in the order below, FinishToolBar.
    virtual void BuildToolBar();
    void CreateEditorToolBar();
    void FinishToolBar();
    virtual bool AddEditToolButtons();
    /// Select, Scroll and Zoom; with the align tools also Rotate.
    virtual bool AddToolButtons();
    virtual bool AddViewToolButtons();
    virtual bool AddOptionalToolButtons();
    virtual bool AddDeviceToolButtons() { return false; }
    virtual bool AddToolButtonsHook1(wxAuiToolBar& /*bar*/) { return false; }
    virtual bool AddToolButtonsHook2(wxAuiToolBar& /*bar*/) { return false; }
    virtual void AddPreviewToolButtons() {}
    void AddPaletteButtons();
    void AddPreviewButton();
    void AddPreviewMaterialsButton();
    /// With a picture of the program's resources.
    void AddToolButton(int id, std::string_view picture, const wxString& shortHelp, const wxString& longHelp,
                       wxItemKind kind = wxITEM_NORMAL);
    /// The window keeps it.
    ktDropDownTool& AddDropDownButton(int id, std::vector<ktDropDownItem> items, int columns, wxItemKind kind);

    // The menus. One that its builder leaves empty is left out.

    virtual void BuildMenuBar();
    virtual void BuildFileMenu(wxMenu& menu);
    virtual void BuildEditMenu(wxMenu& menu);
    /// The View menu.
    virtual void CreateZoomMenu(wxMenu& menu);
    virtual void BuildInsertMenu(wxMenu& /*menu*/) {}
    void BuildConstraintMenu(wxMenu& menu);
    virtual void BuildSectionMenu(wxMenu& /*menu*/) {}
    /// Show and Properties, then Align and Order where the window has them.
    virtual void BuildObjectMenu(wxMenu& menu);
    virtual void BuildAlignMenu(wxMenu& menu);
    virtual void BuildContextOrderMenu(wxMenu& menu);
    virtual void BuildOrderMenu(wxMenu& menu);
    virtual void BuildToolsMenu(wxMenu& menu);
    void AppendSaveMenuItems(wxMenu& menu);
    void AppendPrintMenuItems(wxMenu& menu);
    void AppendCloseMenuItem(wxMenu& menu);
    void AppendEditMenuItems(wxMenu& menu);
    void AppendOptionsMenuItem(wxMenu& menu);
    /// Select, Scroll and Zoom.
    void AppendToolMenuItems(wxMenu& menu);
    void AppendAlignMenu(wxMenu& menu);
    void AppendContextOrderMenu(wxMenu& menu);
    void AppendOrderMenu(wxMenu& menu);

    bool TryBefore(wxEvent& event) override;

private:
    class DeviceListener : public ktEventListener {
    public:
        explicit DeviceListener(ktEditorFrame& frame) : frame_(frame) {}
        void OnEvent(ktEvent& event, int) override { frame_.OnDeviceEvent(event); }

    private:
        ktEditorFrame& frame_;
    };

    /// What the canvas shows of the document's settings, to tell which of them an event has changed.
    struct Shown {
        KTString name;
        ktPlanRect extent;
        ktGridSettings grid;
        std::array<bool, ktNumOverlays> overlays{};
    };

    /// Repeated pastes of one clipboard content step away from each other, and from what was copied here.
    struct PasteState {
        int copiedGeneration = -1;
        int pastedGeneration = -1;
        PointT<double> offset{};
        std::optional<std::vector<wxWeakRef<UICObject>>> newViews;  ///< only while a paste runs
    };

    // kteditorframe.cpp
    void OnDeviceReplaced(ktDevice& device) override { SetDevice(&device); }
    void OnNodeDeleted() override { SetNode(nullptr); }
    void RebindDependentFrames();
    void BindWindowEvents();
    void OnClose(wxCloseEvent& event);
    void LetGo();

    // deviceevents.cpp
    void ListenToDevice();
    void ListenToLayer(ktLayer& layer);
    void FollowExtent();
    void FollowOverlays();
    void FollowGrid();
    void OnChildInserted(ktAppObject& child);
    void OnLayerChanged();
    void OnLayerLeaving(const ktLayer& layer);
    void OnLayerMoved(const ktLayer& layer, int step);

    // framecanvas.cpp
    int GetNumLayerPairs() const;
    int GetPairFlags(int objectLayer) const;
    /// Null when the object is not shown.
    UICObject* AddViewOf(ktAppObject& object);
    void ApplySnapSettings();
    void FocusCanvas();

    // framecommands.cpp
    void BindEditorCommands();
    void BindSelectionCommands();
    bool IsCommandEnabled(int id);
    ktProject* GetProject();
    void StepThroughHistory(void (ktCommandManager::*step)());
    void OnZoom(int id);
    void OnCrop();
    void OnGridSettings();
    void OnOptions();
    void TogglePreview(int id, bool& shown, const wxString& what);

    // frameclipboard.cpp. OnCopy answers the views whose objects it has copied.
    std::vector<wxWeakRef<UICObject>> OnCopy();
    void OnCut();
    void OnPaste();
    PointT<double> ChoosePasteOffset() const;
    void SelectPasted(std::vector<wxWeakRef<UICObject>> views);

    // frameoverlays.cpp
    void BindOverlayCommands();
    int GetOverlayCanvasLayer(ktOverlay kind) const;
    uiOverlay& AddOverlay(ktOverlay kind);
    void ClearOverlays(std::initializer_list<ktOverlay> kinds);

    // layercommands.cpp, framepalettes.cpp
    void BindPaletteCommands();
    void OutdatePalettes();

    // arranging.cpp
    void BindArrangingCommands();
    void AlignByCommand(int id);
    void OpenAlignDialog();
    /// The object of the only view with something selected, if that is a wholly selected placed-object view.
    ktAppPlacedObject* GetSingleSelectedObject() const;
    void OnInsertVertex();
    void OnRemoveVertex();

    // frametools.cpp
    void BindToolCommands();
    void ActivateAlignTool(int id);
    void ActivateConstraintTool(int id);

    ktEditorNode* node_ = nullptr;
    ktDevice* device_ = nullptr;
    ktCommandManager* commandManager_ = nullptr;
    DeviceListener listener_{*this};
    Shown shown_;
    ktEditorFrame* parentFrame_ = nullptr;
    std::vector<ktEditorFrame*> dependentFrames_;
    bool closed_ = false;

    uiCanvas* canvas_ = nullptr;
    UICClassData classData_;
    int backgroundLayer_ = -1;
    int currentObjectLayer_ = 1;
    int currentPhysicalLayer_ = 1;
    bool previewShown_ = false;
    bool previewMaterialsShown_ = false;
    std::unique_ptr<UICObjectEditor> shapeEditor_;
    std::unique_ptr<ktFrameTools> tools_;
    int currentTool_ = 0;
    PasteState paste_;

    wxAuiToolBar* toolBar_ = nullptr;
    std::vector<std::unique_ptr<ktDropDownTool>> dropDownTools_;
    int currentAlignment_ = kCmdAlignLeft;
    int currentOrder_ = kCmdBringForward;
    wxWindow* bottomPanel_ = nullptr;
    std::array<ktPalette*, 3> palettes_{};  ///< child windows

    wxDECLARE_ABSTRACT_CLASS(ktEditorFrame);
};
