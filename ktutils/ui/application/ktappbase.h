#pragma once

#include <memory>
#include <typeindex>
#include <unordered_map>

#include "common/containers/list.h"
#include "common/objects/ktobject.h"
#include "common/text/ktstring.h"
#include "ui/application/plugins.h"

class ktCommandObject;
class ktProjectManager;

/// The part of the application that needs no window system. The command language calls it "app".
class ktAppBase : public KTObject {
public:
    ktAppBase();
    ~ktAppBase() override;

    /// Owned by the application; null while there is none.
    static ktCommandObject* m_commandObject;
    static ktCommandObject* getCommandObj() { return m_commandObject; }

    /// The application's one T, for what a library above this one shares in the whole program. Made at the first call.
    template <class T>
    static T& Shared() {
        std::shared_ptr<void>& shared = current_->shared_[typeid(T)];
        if (!shared) shared = std::make_shared<T>();
        return *static_cast<T*>(shared.get());
    }

    ktProjectManager* getProjectManager() const { return projectManager_.get(); }
    void setProjectManager(std::unique_ptr<ktProjectManager> manager);
    /// Labels the root of the project tree. The project manager must exist.
    void setProjectRootName(const KTString& name);

    /// Notes a library that the program was built against. The tag is not copied; `check` may be null.
    void RegisterDLL(const char* tag, ktVersionCheck check);
    /// Ends the program when a registered library does not fit.
    void CheckDlls();
    /// In full, which argument 0 need not be. Empty when it cannot be told.
    static KTString PathOfProgram();
    /// Loads the plug-ins beside the program and hands `data` to each. False when that folder cannot be read.
    bool LoadPlugins(void* data);
    const List<PluginInfo>& getLoadedPluginInfo() const { return loadedPlugins_; }

    int getCPUPriority() const { return cpuPriority_; }
    virtual void setCPUPriority(int priority) { cpuPriority_ = priority; }

    /// The working folder at start-up; when empty, the one of the last exit.
    KTString startupDir;

    /// The program's last work. The command "exit" calls it too, with the windows still open.
    virtual int OnExit() { return 0; }

protected:
    void OnPublish() override;

    void setCommandObject(std::unique_ptr<ktCommandObject> commandObject);

private:
    void SetWorkingFolder(const KTString& path);
    void ExitCommand();

    static ktAppBase* current_;

    int cpuPriority_ = 0;
    KTString wdir_;
    std::unique_ptr<ktProjectManager> projectManager_;
    List<ktDLLInfo> libraries_;
    List<PluginInfo> loadedPlugins_;
    std::unordered_map<std::type_index, std::shared_ptr<void>> shared_;
};
