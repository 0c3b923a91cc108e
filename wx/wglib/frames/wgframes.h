#pragma once

// The bases of the waveguide editors' windows. A frame for a new kind of guide:
//
//     XGuideFrame::XGuideFrame(ktNodeView* view, wxWindow* parent) : WGuideFrame(view, parent) {
//         canvas_ = new XCanvas(this);
//         LoadMenuBar("IDM_XEDIT");
//         AddTools();
//         GetToolBar()->Realize();
//     }
//
// and its line in wgnodeframeview.cpp.

#include <memory>
#include <utility>

#include "ui/mainwindow/ktnodeview.h"

class Materbase;
class WGuide;
class wgRIXView;
struct wgModeFinderSettings;
struct wgRixPreviewSettings;

/// The items that the menu bars of the waveguide windows share. The layouts name them by these numbers.
enum wgCommandId : int {
    kWgIdOpenSolver = 21,
    kWgIdRixPreview = 22,
    kWgIdSolverOptions = 24,
    kWgIdEditWaveguide = 30,
    kWgIdEditAsText = 33,
    kWgIdSetMaterials = 37,
    kWgIdUnsetMaterials = 38,
    kWgIdHide = 111,
    kWgIdPrint = 113,
    kWgIdPrinterSetup = 114,
    kWgIdExport = 115,
    kWgIdCopyNode = 136,
};

/// The window of a slab node or a waveguide node. It is refreshed when the node, one of the project's variables or the
/// material file changes. Once closed it has no node, and gets neither commands nor refreshes.
class wgNodeFrame : public ktNodeFrame, public KTObject {
    KT_DECLARE_CLASS(wgNodeFrame)
public:
    using KTObject::IsKindOf;

    /// That of the node.
    ktNameSpace* GetNameSpace() override;
    /// The file name of the node's material database, as it was given; empty for none.
    KTString GetMaterialFile() const;

    /// Gets every item of the menus and the tool bar; during a calculation only kWgIdHide. An error that it leaves
    /// pending is shown. An override passes on the ids that are not its own.
    virtual void OnMenuCommand(int id);
    void OnCopyNode();
    void SelectMaterialDatabase();
    void UnsetMaterialDatabase();

    /// Runs a statement of the user's. True when no error is pending then.
    static bool Run(const KTString& statement);

    /// Makes the refresh that a change has asked for, which otherwise waits for the next idle time.
    void RefreshNow();

    void OnEvent(ktEvent& event, int datum) override;

protected:
    /// With an empty tool bar and a status line. Ctrl+T copies the node wherever the focus is.
    wgNodeFrame(ktNodeView* view, wxWindow* parent);

    void LoadMenuBar(const char* layout);

    /// The published "print" and "export"; the node is locked while they run.
    virtual void PrintFn(int xSize, int ySize, int xOffset, int yOffset, int colourMode, bool eject, bool stack) = 0;
    virtual void ExportFn(const KTString& fileName, int format, int colourMode, int width, int height, bool toFile) = 0;
    /// The frame is closed, and its document may be deleted before the frame is: let go of all that points into it.
    virtual void OnLeaveNode() {}

    void OnPublish() override;

private:
    /// Asks for a refresh if the materials are others than at the last question.
    void CheckMaterials();
    void OnMenuEvent(wxCommandEvent& event);
    void OnCharHook(wxKeyEvent& event);
    void OnCloseFrame(wxCloseEvent& event);
    void AskAndPrint();
    void AskAndExport();

    ktEventListener listener_;
    std::pair<const Materbase*, long> shownMaterials_;  ///< with the date of their file
};

/// The window of a whole cross-section, with the commands of its solver and its index preview.
class WGuideFrame : public wgNodeFrame {
public:
    ~WGuideFrame() override;

    /// Null once the frame is closed.
    WGuide* GetGuide() const;

    /// Opens the dialog of the whole guide.
    virtual void EditWaveguide() = 0;
    /// Asks for the window and the grid, then opens or moves the preview.
    void ShowRixPreview();
    /// Null while none is open.
    wgRIXView* GetRixView() const;

    void OnMenuCommand(int id) override;
    /// Renews the index preview; an override calls it.
    void OnRefreshView() override;
    /// The preview comes and goes with the frame.
    bool Show(bool show = true) override;

protected:
    WGuideFrame(ktNodeView* view, wxWindow* parent);

    /// The five tools of every guide. The derived frame realises the tool bar.
    void AddTools();
    /// An override calls it.
    void OnLeaveNode() override;

private:
    void OpenModeFinder();
    void EditSolverOptions();

    std::unique_ptr<wgModeFinderSettings> solverSettings_;
    std::unique_ptr<wgRixPreviewSettings> previewSettings_;
    wxWeakRef<wxFrame> rixView_;
};
