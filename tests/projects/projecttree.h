#pragma once

// A program without windows that has a project manager, a few node types and an interpreter.

#include <gmock/gmock.h>

#include <functional>
#include <string>
#include <vector>

#include "common/commands/ktcommand.h"
#include "common/files/sfhandler.h"
#include "support/errors.h"
#include "support/scratchfolder.h"
#include "ui/projects/ktprojman.h"
#include "ui/projects/ktvariablesnode.h"

/// Block type "design", suffix "prj".
class Design : public ktProject {
    KT_DECLARE_CLASS(Design)
public:
    bool ReadTB(TextBlock& block) override;
    bool WriteTB(TextBlock& block) override;
};

/// Block type "part", formerly "oldpart": one line of text, then children; and a sub-file.
/// Reading the line "faulty" is a syntax error, and reading "fatal" a general one.
class Part : public ktProjectNode {
    KT_DECLARE_CLASS(Part)
public:
    bool ReadTB(TextBlock& block) override;
    bool WriteTB(TextBlock& block) override;
    void ExtractSFiles(FILE* sideFile) override;
    void StoreSFiles(FILE* sideFile) override;

    std::string Results();
    void setResults(const std::string& bytes);

    KTString line = "empty";
    bool canWrite = true;
    std::function<void()> afterStoring;

protected:
    void OnPublish() override;

private:
    SFHandler subFiles_;
};

/// Calls a function for each event of a source.
class EventSpy : public ktEventListener {
public:
    explicit EventSpy(ktEventSource& source, std::function<void(ktEvent&)> onEvent = {})
        : onEvent_(std::move(onEvent)) {
        ListenTo(source);
    }
    void OnEvent(ktEvent& event, int) override {
        ids.push_back(event.id);
        if (onEvent_) onEvent_(event);
    }

    std::vector<int> ids;

private:
    std::function<void(ktEvent&)> onEvent_;
};

class ProjectTree : public testing::Test, private KTCommandBase {
protected:
    ProjectTree();
    ~ProjectTree() override;

    /// Runs statements and returns what they print.
    std::string Do(const std::string& statements);
    /// The error that the statements end with.
    std::string FailureOf(const std::string& statements);

    template <class T = ktProjectNode>
    T& At(const char* path) {
        auto* node = dynamic_cast<T*>(manager.FindNode(path));
        if (!node) throw std::runtime_error(std::string("no such node: ") + path);
        return *node;
    }
    ktProjectNode& Add(const char* parentPath, const char* type, const char* name);
    /// Such as "a b(c d)".
    static std::string Outline(const ktProjectNode& node);

    /// Opens the text as the file "p.prj".
    bool Open(const std::string& text);
    /// Saves the project "P" and returns its file from the project's block on.
    std::string Saved();

    ScratchFolder folder;
    CapturedLines lines;
    ktProjectManager manager;

private:
    KTObject* FindInApp(const char* name) override { return TextView(name) == "app" ? &manager : nullptr; }
    bool IsKeyword(const char*) override { return false; }
    bool OnParseCommand(const char* statement, const char* output, int phase) override;

    std::string output_;
};

/// A block with the lines indented.
std::string Block(const std::string& signature, const std::string& name, const std::string& lines);
inline std::string DesignBlock(const std::string& lines) {
    return Block("design(1.0)", "P", lines);
}
inline std::string PartBlock(const std::string& name, const std::string& lines = "text\n") {
    return Block("part(1.0)", name, lines);
}
inline std::string VariablesBlock(const std::string& name, const std::string& lines) {
    return Block("ktVariablesNode(1.0)", name, lines);
}
