#pragma once

// The application object. Its member functions stand by subject:
//   application/  ktapp.cpp (life, icons), registration.cpp, options.cpp, messages.cpp, runcontrol.cpp
//   mainwindow/   the windows, menus and tool bar

#include <wx/app.h>
#include <wx/bitmap.h>
#include <wx/colour.h>
#include <wx/font.h>
#include <wx/icon.h>
#include <wx/imaglist.h>
#include <wx/weakref.h>

#include <memory>
#include <unordered_map>

#include "ui/application/ktappbase.h"
#include "ui/application/messagelines.h"
#include "ui/mainwindow/commandids.h"
#include "ui/toolkit/resources.h"

class KtCommandInputCtrl;
class ktMainFrame;
class ktNodeViewManager;
class ktProjectNode;
class ktRunCtrl;
class ktScriptManager;
class ktTreeCtrl;
class ktTreeViewManager;
class ktWarnSignal;
class TBlockSig;
class wxConfigBase;
class wxFrame;
class wxGauge;
class wxHtmlHelpController;
class wxListBox;
class wxMenu;
class wxMenuBar;
class wxNewSashLayoutWindow;
class wxNotebook;
class wxToolBar;

/// The print hook for InitialiseKTUtils that fills the lists "Messages" and "Warnings".
void printLineHookGUI(int channel, const char* text);

/// Changes the text of a resource chapter in place before it is parsed.
using ktResourceTransform = void (*)(char*);

/// A chapter of layouts to load at start-up. The texts are not copied.
struct appResourceInfo {
    appResourceInfo(const char* chapter, const char* type = ktLayoutResourceType,
                    ktResourceTransform transform = nullptr)
        : chapter(chapter), type(type), transform(transform) {}

    const char* chapter;
    const char* type;
    ktResourceTransform transform;
};

/// Where the user left the main frame and its panes.
struct ktWindowLayout {
    struct Pane {
        int width;
        int height;
        int align;  ///< a wxLayoutAlignment: 1 top, 2 left, 3 right, 4 bottom
        bool shown = true;
    };

    int mainX = 20;
    int mainY = 20;
    int mainWidth = 500;
    int mainHeight = 400;
    Pane projectWindow{.width = 200, .height = 1000, .align = 2};
    Pane cmdlineWindow{.width = 1000, .height = 200, .align = 4};
};

/// How the command window looks.
struct ktCommandWindowStyle {
    wxFont font{wxFontInfo(8).FaceName("Arial")};
    wxColour textColour{192, 192, 192};
    wxColour backgroundColour{0, 0, 0};
};

/// The base of a program's application object. A program starts in this order: RegisterDLL and CheckDlls; the four
/// managers; ReadOptions; the main frame; its node types; LoadPlugins; RegisterProjectNodes; AppendResource;
/// LoadStaticResources.
class ktApp : public wxApp, public ktAppBase {
public:
    static constexpr int kMaxRecentFiles = kIdLastRecentProject - kIdFirstRecentProject + 1;
    static constexpr int kLowestCPUPriority = 1;
    static constexpr int kHighestCPUPriority = 5;

    /// From here on std::cout and std::clog go to the messages, and std::cerr into `error`.
    ktApp();
    ~ktApp() override;

    static ktApp* m_instance;
    static ktApp* getInstance() { return m_instance; }

    int OnExit() override;
    /// Deletes the managers, the projects and the command object while the toolkit still works.
    void CleanUp() override;
    /// Notes the event's window, over which the boxes belong that the handler opens.
    void CallEventHandler(wxEvtHandler* handler, wxEventFunctor& functor, wxEvent& event) const override;

    // Managers: null until the program hands them over.

    ktTreeViewManager* getTreeViewManager() const { return treeViewManager_.get(); }
    ktNodeViewManager* getNodeViewManager() const { return nodeViewManager_.get(); }
    ktScriptManager* getScriptManager() const { return scriptManager_.get(); }
    void setTreeViewManager(std::unique_ptr<ktTreeViewManager> manager);
    void setNodeViewManager(std::unique_ptr<ktNodeViewManager> manager);
    void setScriptManager(std::unique_ptr<ktScriptManager> manager);

    // The parts of the main frame, any of which a program may replace.

    virtual bool CreateWindows(wxFrame* frame);
    virtual wxMenuBar* CreateMenuBar();
    virtual ktTreeCtrl* CreateTreeCtrl(wxWindow* parent);
    virtual wxNotebook* CreateNotebook(wxWindow* parent);
    virtual bool CreateListBoxes(wxWindow* parent);
    virtual wxWindow* CreateMainWindow(wxFrame* frame);
    /// For PopulateToolBar to call.
    virtual bool CreateRunCtrl(wxWindow* parent, int id, const wxPoint& pos, const wxSize& size);
    virtual bool CreateWarnSignal(wxToolBar* parent, int id, const wxPoint& pos, const wxSize& size);
    virtual void PopulateToolBar(wxToolBar* toolBar) = 0;

    /// Whether the tool bar offers to add children to the selected node, from the next UpdateToolBar on.
    void EnableNewItemToolBar(bool enable) { addNodeTools_ = enable; }
    /// Replaces those tools by the ones for this node; null leaves them.
    void UpdateToolBar(ktProjectNode* node);
    /// The update rule for any command that must wait for the end of a calculation.
    void OnNotRunningUiUpdate(wxUpdateUIEvent& event);
    static bool TileBitmap(const wxRect& rect, wxDC& dc, const wxBitmap& bitmap);

    // Windows: null before the main frame has built them and after they are gone.

    wxFrame* getMainFrame() const { return windows_.mainFrame; }
    wxWindow* getMainWindow() const { return windows_.mainWindow; }
    wxListBox* getMessagesListBox() const { return windows_.messagesList; }
    wxListBox* getWarningsListBox() const { return windows_.warningsList; }
    KtCommandInputCtrl* getCommandInputCtrl() const { return windows_.commandInput; }
    wxGauge* getProgressGauge() const { return windows_.gauge; }
    ktRunCtrl* getRunCtrl() const { return windows_.runCtrl; }
    ktWarnSignal* getWarnSignal() const { return windows_.warnSignal; }
    virtual void ShowCommandWindow(bool /*show*/) {}

    // Resources. Their faults are shown in message boxes.

    void AppendResource(const appResourceInfo& chapter) { chapters_.append(chapter); }
    /// Loads the library's layouts, then the appended chapters from the program's resources.
    bool LoadStaticResources() { return LoadResources(false); }
    /// The same, but the names of the appended chapters are paths of files.
    bool LoadDynamicResources() { return LoadResources(true); }
    /// A null module is the program.
    virtual bool LoadWXRData(const char* chapter, const char* type, ktResourceTransform transform,
                             ktModuleHandle module);

    /// Enters the icon into the small icon list, unless the name has one already.
    void AddIcon(const KTString& name, const wxIcon& icon);
    /// -1 for a name without an icon.
    int FindIconIndex(const KTString& name) const;
    wxImageList* getSmallIconList() { return &smallIcons_; }
    const wxIcon& getFrameIcon() const { return frameIcon_; }
    /// For all windows that have none of their own.
    void setFrameIcon(const wxIcon& icon);
    const wxBitmap& getMainLogoBitmap() const { return mainLogo_; }
    void setMainLogoBitmap(const wxBitmap& logo) { mainLogo_ = logo; }
    wxHtmlHelpController& getHelpController();

    // Node types. The project manager must exist.

    /// `parents` ends with a null. False when the node class is registered already.
    bool AddMetaDataEntry(const ktClassInfo* nodeClass, const ktClassInfo* const* parents, const ktClassInfo* viewClass,
                          const ktClassInfo* treeItemClass, const TBlockSig& sig, const KTString& typeName, long flags,
                          const KTString& suffix, const wxIcon& icon, const wxIcon& typeHeaderIcon);
    bool AddMetaDataEntry(const ktClassInfo* nodeClass, const ktClassInfo* parent1, const ktClassInfo* parent2,
                          const ktClassInfo* viewClass, const ktClassInfo* treeItemClass, const TBlockSig& sig,
                          const KTString& typeName, long flags, const KTString& suffix, const wxIcon& icon,
                          const wxIcon& typeHeaderIcon);
    /// A further signature under which files may hold the type. False when the class is not registered.
    bool AddMetaDataAlias(const ktClassInfo* nodeClass, const TBlockSig& sig);
    /// Registers the types that plug-ins have declared; one that fails is reported and skipped.
    bool RegisterProjectNodes();

    // Options

    /// A value that is missing or out of range leaves its option as it is. Also sets the working folder.
    bool ReadOptions(wxConfigBase& config, const char* group);
    bool WriteOptions(wxConfigBase& config, const char* group);

    ktWindowLayout windowLayout;
    ktCommandWindowStyle commandWindowStyle;

    bool getSoundEnabled() const { return soundEnabled_; }
    void setSoundEnabled(bool enabled) { soundEnabled_ = enabled; }
    /// The priority of calculations, clamped to 1..5; 3 is normal.
    void setCPUPriority(int priority) override;

    /// Full paths, the most recent first.
    const List<KTString>& getRecentFiles() const { return recentFiles_; }
    void InsertOrReorderRecentList(const KTString& path);
    void EraseFromRecentList(const KTString& path);
    /// Replaces the numbered entries at the end of the menu, which may be null.
    void UpdateRecentFilesEntries(wxMenu* menu);

    // Messages and warnings. A text without a final line feed is continued by the next.

    void PrintMsg(const KTString& text, bool warning);
    void PrintMessage(const KTString& text) { PrintMsg(text, false); }
    /// Also brings the warnings to the front and lights the warning signal.
    void PrintWarning(const KTString& text);
    /// Between true and false, which nest, the warnings come to the front only at idle time.
    void DeferWarnings(bool defer) { warningDeferrals_ += defer ? 1 : -1; }
    void ShowMessages() { SelectNotebookPage(kIdMessagesList); }
    void ShowWarnings() { SelectNotebookPage(kIdWarningsList); }
    void ClearWarnings();
    void OnIdle(wxIdleEvent& event);

    // For the run control

    void ShowGauge(bool show);
    void SetGaugePercent(int percent);
    /// True gives this thread the priority of calculations, false the normal one.
    void UpdateCPUPriority(bool raised);

protected:
    friend class ktMainFrame;

    /// Each becomes null by itself when its window is destroyed.
    struct Windows {
        wxWeakRef<wxFrame> mainFrame;
        wxWeakRef<wxWindow> mainWindow;  ///< shows the logo
        wxWeakRef<wxNewSashLayoutWindow> projectPane;
        wxWeakRef<wxNewSashLayoutWindow> cmdlinePane;
        wxWeakRef<wxNotebook> notebook;
        wxWeakRef<ktTreeCtrl> treeCtrl;
        wxWeakRef<wxListBox> messagesList;
        wxWeakRef<wxListBox> warningsList;
        wxWeakRef<KtCommandInputCtrl> commandInput;
        wxWeakRef<wxGauge> gauge;
        wxWeakRef<ktRunCtrl> runCtrl;
        wxWeakRef<ktWarnSignal> warnSignal;
    };
    struct Menus {
        wxWeakRef<wxMenu> file;
        wxWeakRef<wxMenu> edit;
        wxWeakRef<wxMenu> options;
        wxWeakRef<wxMenu> window;
        wxWeakRef<wxMenu> tools;
        wxWeakRef<wxMenu> scripts;
    };

    void OnPublish() override;
    void SetParam(KTCommandElt& element, const char* value, const char* path) override;
    /// Handles the commands of the standard menus, unless the program has bound a handler of its own.
    bool TryAfter(wxEvent& event) override;

    Windows windows_;
    Menus menus_;

private:
    /// Both are false for a command that is not theirs.
    bool RunMenuCommand(wxEvent& event);
    bool UpdateMenuCommand(wxUpdateUIEvent& event);
    /// Over the status bar's first field.
    void PlaceGauge();
    void CreateProjectPages(wxWindow* pane);
    void CreateCommandInput(wxWindow* pane);

    bool LoadResources(bool dynamic);
    bool LoadCoreResources();
    void MoveToFrontOfRecentFiles(const KTString& path);
    bool NoteOpenProjectsAsRecent();
    void SelectNotebookPage(int id);

    std::unique_ptr<ktTreeViewManager> treeViewManager_;
    std::unique_ptr<ktNodeViewManager> nodeViewManager_;
    std::unique_ptr<ktScriptManager> scriptManager_;

    List<appResourceInfo> chapters_;
    wxImageList smallIcons_;
    std::unordered_map<KTString, int> iconIndices_;
    wxIcon frameIcon_;
    wxBitmap mainLogo_;
    std::unique_ptr<wxHtmlHelpController> helpController_;

    bool addNodeTools_ = false;
    bool soundEnabled_ = true;
    List<KTString> recentFiles_;

    ktMessageLines messageLines_;
    ktMessageLines warningLines_;
    int warningDeferrals_ = 0;
    bool warningsPending_ = false;
};
