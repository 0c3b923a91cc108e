#include "ui/application/ktappbase.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <utility>

#include "common/commands/ktcommand.h"
#include "common/files/ktpaths.h"
#include "common/process/ktrun.h"
#include "ui/projects/ktprojman.h"
#include "ui/scripting/ktcommandobject.h"

ktCommandObject* ktAppBase::m_commandObject = nullptr;
ktAppBase* ktAppBase::current_ = nullptr;

ktAppBase::ktAppBase() {
    current_ = this;
}

ktAppBase::~ktAppBase() {
    setProjectManager(nullptr);
    setCommandObject(nullptr);
    shared_.clear();
    current_ = nullptr;
}

void ktAppBase::setCommandObject(std::unique_ptr<ktCommandObject> commandObject) {
    ktProjectNode::setCommandObject(commandObject.get());
    delete std::exchange(m_commandObject, commandObject.release());
}

void ktAppBase::setProjectManager(std::unique_ptr<ktProjectManager> manager) {
    projectManager_ = std::move(manager);
}

void ktAppBase::setProjectRootName(const KTString& name) {
    if (!projectManager_) {
        CodeError("Project manager object not yet created, in ktApp::setProjectTreeRootName.", __FILE__, __LINE__);
        exitfn(error.chars(), EXIT_FAILURE);
    }
    projectManager_->getMetaDataTable().setRootName(name);
}

void ktAppBase::RegisterDLL(const char* tag, ktVersionCheck check) {
    libraries_.append({check, tag});
}

void ktAppBase::CheckDlls() {
    for (const ktDLLInfo& library : libraries_)
        if (const char* mismatch = library.check ? library.check(library.tag) : nullptr) exitfn(mismatch, EXIT_FAILURE);
}

KTString ktAppBase::PathOfProgram() {
    std::error_code unknown;
    return std::filesystem::read_symlink("/proc/self/exe", unknown).string();
}

bool ktAppBase::LoadPlugins(void* data) {
    // Not from argument 0, which may be a bare name: the plug-ins of the working folder would then be started.
    return ktLoadPlugins(sPathOnly(PathOfProgram()), libraries_, data, loadedPlugins_);
}

void ktAppBase::OnPublish() {
    PublishVar("wdir", wdir_, "current working directory (call getwdir or setwdir first)", kReadOnly);
    if (projectManager_) PublishVar("", *projectManager_, "");
    PublishFunction(
        "showmain", [] {}, "(): show main window");
    PublishFunction("setwdir", &ktAppBase::SetWorkingFolder, "(dirpath): set working directory");
    PublishFunction(
        "getwdir", [this] { wdir_ = sGetCWD(); }, "(): get working directory (stored in wdir)");
    PublishFunction("exit", &ktAppBase::ExitCommand, "(): exit application");
}

void ktAppBase::SetWorkingFolder(const KTString& path) {
    if (!sSetCWD(path)) return error.set("could not change to directory \"%s\"\n", Excerpt(path).Chars());
    wdir_ = sGetCWD();
}

void ktAppBase::ExitCommand() {
    if (running > 0) return;
    OnExit();
    // Closes the connection and the logs and deletes the temporary script. We never return into it.
    setCommandObject(nullptr);
    // The windows are still open, so no static object may be destroyed.
    std::fflush(nullptr);
    std::_Exit(EXIT_SUCCESS);
}
