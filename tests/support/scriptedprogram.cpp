#include "support/scriptedprogram.h"

#include <sstream>

#include "app/registrations.h"
#include "common/files/ktpaths.h"
#include "common/files/sfhandler.h"
#include "common/numbers/ktnumeric.h"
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
    explicit Application(const ScratchFolder& folder) : workingFolder_(folder.Path().string()) {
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

    WorkingFolderScope workingFolder_;
};

const std::filesystem::path& SourceFolder() {
    static const std::filesystem::path folder = KT_SOURCE_FOLDER;
    return folder;
}

ScriptedProgram::ScriptedProgram() : application_(std::make_unique<Application>(folder)) {
    std::filesystem::copy_file(SourceFolder() / "examples/materials.mat", folder.File("materials.mat"));
    Do("app.addsubnode(vqEditorProject,P); Ref& p = app.subnodes[1]");
}

ScriptedProgram::~ScriptedProgram() = default;

ktCommandObject& ScriptedProgram::Commands() {
    return application_->Commands();
}

std::string ScriptedProgram::FailureOf(const std::string& statements) {
    application_->Commands().printed.clear();
    Commands().Execute(statements.c_str());
    const int code = error.code;
    const std::string failure = TakeError();
    return code != kErrorNone && failure.empty() ? "error " + std::to_string(code) + " without a message" : failure;
}

std::string ScriptedProgram::Do(const std::string& statements) {
    if (const std::string failure = FailureOf(statements); !failure.empty())
        throw std::runtime_error(statements + "\nfailed: " + failure + lines.warnings);
    return std::string(Trimmed(application_->Commands().printed));
}

Complex ScriptedProgram::ComplexNumber(const std::string& statements) {
    const std::string reply = Do(statements);
    Complex number;
    if (!ktStringToNumber(KTString(reply), number)) throw std::runtime_error(statements + "\ngave no number: " + reply);
    return number;
}

double ScriptedProgram::Number(const std::string& statements) {
    return ComplexNumber(statements).real();
}

KTCommandElt ScriptedProgram::Element(const std::string& path) {
    KTCommandElt element = Commands().getPublishedElt(path.c_str());
    if (error) throw std::runtime_error(path + ": " + TakeError());
    return element;
}

std::vector<double> ScriptedProgram::Numbers(const std::string& path) {
    std::vector<double> numbers;
    std::istringstream reply(Do(path));
    // One element a line, each behind its name.
    for (std::string line; std::getline(reply, line);) {
        double number = 0;
        if (!ktStringToNumber(KTString(line.substr(line.find_last_of(" \t") + 1)), number))
            throw std::runtime_error(path + " gave no number: " + line);
        numbers.push_back(number);
    }
    return numbers;
}

std::string ScriptedProgram::Saved() {
    Do("p.savetofile(p.prj)");
    const std::string text = folder.Read("p.prj");
    return text.substr(text.find("\nend\n") + 5);
}

void ScriptedProgram::Open() {
    Do("app.closeall(); app.openproject(p.prj); Ref& p = app.subnodes[1]");
}

void ScriptedProgram::SaveAndReopen() {
    Saved();
    Open();
}
