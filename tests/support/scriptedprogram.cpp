/*
 * Runs statements against an application object that lives in the test's own process. The
 * application's constructor installs a project manager, a recording command object and the node
 * types, and its destructor resets the shared state it touched. Execute hands the text to the
 * command object, which gathers output through its parse callback, and then turns the error state
 * into the outcome that StatementRunner's helpers read.
 */
#include "support/scriptedprogram.h"

#include "app/registrations.h"
#include "common/files/sfhandler.h"
#include "common/process/ktrun.h"
#include "ui/application/ktappbase.h"
#include "ui/projects/ktprojman.h"
#include "ui/projects/nodeclipboard.h"
#include "ui/scripting/ktcommandobject.h"
#include "wx/wglib/engines/wgsolversettings.h"

namespace {

/// Keeps what statements print, and stops at the first that fails.
class RecordingCommands : public ktCommandObject {
public:
    using ktCommandObject::ktCommandObject;

    bool OnParseCommand(const char*, const char* output, int phase) override {
        // Only output of outermost statements is kept: text from a nested execution, at depth 2 or
        // more, is not added.
        if (phase == kAfterStatement && getExecuteDepth() == 1) printed += TextView(output);
        return !error;
    }

    std::string printed;

private:
    void WriteToOutput(const char*) override {}
};

}  // namespace

/// Also the run display, without which runs would not be counted.
class ScriptedProgram::Application final : public ktAppBase, private RunDisplay {
public:
    // The project manager must be in place before the loop, because Register adds to its metadata
    // table.
    explicit Application(const ScratchFolder& folder) {
        setProjectManager(std::make_unique<ktProjectManager>());
        setCommandObject(std::make_unique<RecordingCommands>(this));
        for (const NodeType& type : ProgramNodeTypes()) Register(type);
        RegisterModels();
        SFHandler::InitialiseCacheDir(folder.File("cache").c_str());
        ktClearClipboard();
        RunDisplay::Install(this);
    }
    ~Application() override {
        setProjectManager(nullptr);
        RunDisplay::Install(nullptr);
        WgSolverSettings = {};
    }

    RecordingCommands& Commands() { return static_cast<RecordingCommands&>(*getCommandObj()); }

private:
    void OnPublish() override {
        ktAppBase::OnPublish();
        PublishSolverSettings(*this);
    }

    void Register(const NodeType& type) {
        const ktClassInfo* nodeClass = FindClass(type.className);
        if (!nodeClass) return;
        auto entry = std::make_unique<ktMetaData>(nodeClass, type.ParentClasses().data(), nullptr, nullptr,
                                                  type.signature, type.typeName, 0, type.suffix);
        for (const TBlockSig& alias : type.aliases) entry->aliases.append(alias);
        getProjectManager()->getMetaDataTable().AddNode(std::move(entry));
    }

    void OnRunStarted() override {}
    void OnRunEnded(bool) override {}
    void OnRunTick() override {}
    void OnRunProgress(int) override {}
};

// The scratch folder belongs to the base class, so it exists before the application uses it.
// AddProject is called here and not in the base constructor, since it ends in Execute, which is
// pure virtual there.
ScriptedProgram::ScriptedProgram() : application_(std::make_unique<Application>(folder)) {
    AddProject();
}

ScriptedProgram::~ScriptedProgram() = default;

StatementRunner::Outcome ScriptedProgram::Execute(const std::string& statements) {
    RecordingCommands& commands = application_->Commands();
    // The same command object serves every call, so text from the previous one has to go.
    commands.printed.clear();
    commands.Execute(statements.c_str());
    const int code = error.code;
    std::string failure = TakeError();
    // An empty failure means success to the callers, so an error code without text needs words:
    // code 7 becomes "error 7 without a message".
    if (code != kErrorNone && failure.empty()) failure = "error " + std::to_string(code) + " without a message";
    return {commands.printed, failure};
}
