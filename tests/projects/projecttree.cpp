#include "projecttree.h"

#include <sstream>

#include "common/files/ktfiles.h"
#include "common/files/replacefile.h"
#include "ui/projects/nodeclipboard.h"

KT_IMPLEMENT_CLASS(Design, ktProject)
KT_IMPLEMENT_CLASS(Part, ktProjectNode)

namespace {

constexpr TBlockSig kDesignSig{"design", 1, 0};
constexpr TBlockSig kPartSig{"part", 1, 0};

}  // namespace

bool Design::ReadTB(TextBlock& block) {
    if (!block.CheckStartRead(kDesignSig)) return false;
    ClearNodes();
    CreateChildNodes(block);
    return true;
}

bool Design::WriteTB(TextBlock& block) {
    block.StartWrite(kDesignSig, getName());
    WriteChildNodes(block);  // a careless type: the save must fail all the same
    block.EndWrite();
    return true;
}

bool Part::ReadTB(TextBlock& block) {
    block.setType(kPartSig.type);
    if (!block.CheckStartRead(kPartSig)) return false;
    ClearNodes();
    line = Trimmed(block.gets());
    if (line == "faulty" || line == "fatal") error.set("%s is %s\n", getName().Chars(), line.Chars());
    if (line == "faulty") error.code = kErrorSyntax;
    CreateChildNodes(block);
    return true;
}

bool Part::WriteTB(TextBlock& block) {
    block.StartWrite(kPartSig, getName());
    block.WriteLine(line);
    const bool written = WriteChildNodes(block);
    block.EndWrite();
    return written && canWrite;
}

void Part::ExtractSFiles(FILE* sideFile) {
    subFiles_.ExtractSFiles(sideFile, getSFHandlerName(this));
    ktProjectNode::ExtractSFiles(sideFile);
}

void Part::StoreSFiles(FILE* sideFile) {
    subFiles_.StoreSFiles(sideFile, getSFHandlerName(this));
    ktProjectNode::StoreSFiles(sideFile);
    if (afterStoring) afterStoring();
}

std::string Part::Results() {
    return ReadBinaryFile(subFiles_.RegisterSFHandle("results")).value_or("unreadable");
}

void Part::setResults(const std::string& bytes) {
    ReplaceFile(subFiles_.RegisterSFHandle("results"), bytes);
}

void Part::OnPublish() {
    PublishVar("line", line, "the text");
    ktProjectNode::OnPublish();
}

ProjectTree::ProjectTree() {
    const ktClassInfo* const top[] = {ktProjectManager::getStaticClassInfo(), nullptr};
    const ktClassInfo* const inside[] = {ktProject::getStaticClassInfo(), Part::getStaticClassInfo(), nullptr};
    ktMetaDataTable& types = manager.getMetaDataTable();
    const auto add = [&](const ktClassInfo* nodeClass, auto parents, TBlockSig sig, auto name, auto suffix) {
        types.AddNode(std::make_unique<ktMetaData>(nodeClass, parents, nullptr, nullptr, sig, name, 0, suffix));
    };
    add(Design::getStaticClassInfo(), top, kDesignSig, "Design", "prj");
    add(Part::getStaticClassInfo(), inside, kPartSig, "Part", "");
    add(ktVariablesNode::getStaticClassInfo(), inside, ktVariablesNode::getTextBlockSignature(), "Variables", "");
    types.FindMetaDataByName("Part")->aliases.append({"oldpart", 1, 0});

    SFHandler::InitialiseCacheDir(folder.File("cache").c_str());
    ktProjectNode::setCommandObject(this);
    ktClearClipboard();
}

ProjectTree::~ProjectTree() {
    ktProjectNode::setCommandObject(nullptr);
}

bool ProjectTree::OnParseCommand(const char*, const char* output, int phase) {
    if (phase == kAfterStatement) output_ += TextView(output);
    return !error;
}

std::string ProjectTree::Do(const std::string& statements) {
    EXPECT_EQ(FailureOf(statements), "") << statements;
    return std::string(Trimmed(output_));
}

std::string ProjectTree::FailureOf(const std::string& statements) {
    output_.clear();
    Execute(statements.c_str());
    return TakeError();
}

ktProjectNode& ProjectTree::Add(const char* parentPath, const char* type, const char* name) {
    ktProjectNode& parent = *parentPath ? At(parentPath) : manager;
    parent.AddSubnode(type, name);
    return At((std::string(parentPath) + "/" + name).c_str());
}

std::string ProjectTree::Outline(const ktProjectNode& node) {
    std::string outline;
    for (const ktProjectNode* child : node.getNodes()) {
        outline += (outline.empty() ? "" : " ") + child->getName().Str();
        if (!child->getNodes().empty()) outline += "(" + Outline(*child) + ")";
    }
    return outline;
}

bool ProjectTree::Open(const std::string& text) {
    return manager.ProjectOpen(folder.Write("p.prj", text));
}

std::string ProjectTree::Saved() {
    EXPECT_TRUE(At<ktProject>("P").SaveToFile(folder.File("p.prj"))) << TakeError();
    const std::string text = folder.Read("p.prj");
    return text.substr(text.find("\nend\n") + 5);
}

std::string Block(const std::string& signature, const std::string& name, const std::string& lines) {
    std::string text = "begin <" + signature + "> \"" + name + "\"\n";
    std::istringstream stream(lines);
    for (std::string line; std::getline(stream, line);) text += "  " + line + "\n";
    return text + "end\n";
}
