// Reading and writing the children of a node as nested text blocks.

#include <algorithm>
#include <optional>

#include "common/commands/statementtext.h"
#include "common/errors/kterror.h"
#include "common/files/blocklines.h"
#include "common/files/textblock.h"
#include "common/process/ktrun.h"
#include "common/text/excerpt.h"
#include "ui/projects/damagedtext.h"
#include "ui/projects/ktprojman.h"
#include "ui/projects/ktprojnode.h"
#include "ui/projects/ktvariablesnode.h"
#include "ui/projects/nodeclipboard.h"

namespace {

/// Only a run disables the commands; outside one, as in a paste, they could change the tree that is being walked.
void SpinDuringRun() {
    if (running) RunSignal::Spin();
}

bool SkipToNextLineOrEnd(const FBuff& buffer) {
    buffer.getcl();
    return buffer.getPosn() < buffer.getLen();
}

/// The next block. Lines that begin none are passed over, and go into `passed`. Nothing at the buffer's end and for a
/// block without an end.
std::optional<TextBlock> NextBlock(FBuff& buffer, std::string* passed = nullptr) {
    while (SkipToNextLineOrEnd(buffer)) {
        const unsigned start = buffer.getPosn();
        if (TextBlock block; block.LoadBlock(buffer)) return block;
        if (buffer.getPosn() == start) break;
        if (!passed) continue;
        const KTString line = Trimmed(buffer.getLastLine());
        const bool isOwnEndLine = !SkipToNextLineOrEnd(buffer) && ktNestingStep(line) < 0;
        if (!isOwnEndLine) passed->append(line.View()).push_back('\n');
    }
    return std::nullopt;
}

TextBlock StrayText(const std::string& lines) {
    const KTString first = Excerpt(lines.substr(0, lines.find('\n')));
    return ktDamagedText("Expected the beginning of a project node in line: " + first, lines).AsBlock("");
}

/// How the header of a block of variables begins, for each registered type and alias.
std::vector<std::string> VariablesHeaders(const ktMetaDataTable& types) {
    std::vector<std::string> headers;
    for (const auto& type : types.getMetaData()) {
        if (!type->nodeClass->IsKindOf(ktVariablesNode::getStaticClassInfo())) continue;
        headers.push_back(std::string("<") + type->sig.type);
        for (const TBlockSig& alias : type->aliases) headers.push_back(std::string("<") + alias.type);
    }
    return headers;
}

bool MentionsAny(std::string_view text, const std::vector<std::string>& words) {
    return std::ranges::any_of(words, [&](const std::string& word) { return text.find(word) != text.npos; });
}

/// False for a text with a stray "begin" or "end" line, which would make the whole file unreadable.
bool ReadsBackAsOneBlock(const TextBlock& written) {
    FBuff text = written;
    text.setPosn(0);
    const bool isBlock = TextBlock().LoadBlock(text);
    error.reset();
    return isBlock && !SkipToNextLineOrEnd(text);
}

/// What stands before a child's name in its storage names.
KTString StoragePrefixOfChildren(const ktProjectNode& parent) {
    const KTString path = getSFHandlerName(&parent);
    return path.Empty() ? path : path + '/';
}

/// How well a child's name fits a storage name, to which its type may have added a suffix. 0 for not at all.
std::size_t FitOfName(const KTString& name, std::string_view storageName) {
    return storageName.starts_with(name.View()) ? name.View().size() : 0;
}

}  // namespace

void ktReportUnknownNodeType(const TextBlock& block) {
    SyntaxErr(
        "Unable to load project node \"%s\"\n"
        "   %s project nodes cannot be loaded by this application\n"
        "   use the Velmora application that created the project node to load it\n",
        block.getName(), block.getType());
}

bool ktHasFailedBeyondSyntax() {
    return error && error.code != kErrorSyntax;
}

// Reading

bool ktProjectNode::PreloadVariables(TextBlock& block) {
    if (ktProjectManager* manager = ktProjectManager::getProjectManager()) {
        const std::vector<std::string> variablesHeaders = VariablesHeaders(manager->getMetaDataTable());
        block.GotoBody();
        while (auto nested = NextBlock(block)) {
            SpinDuringRun();
            if (ktHasFailedBeyondSyntax()) break;
            // A node can be costly to create, and few blocks hold variables.
            if (!MentionsAny(nested->Text(), variablesHeaders)) continue;
            if (const auto reader = manager->CreateNodeForTextBlock(ktGetBlockSignature(*nested))) {
                reader->setParent(this);
                reader->PreloadVariables(*nested);
            }
        }
    }
    block.EndRead();
    return !ktHasFailedBeyondSyntax();
}

void ktProjectNode::CreateChildNodes(FBuff& buffer) {
    Error syntaxErrors;
    while (!ktHasFailedBeyondSyntax()) {
        if (error) error.transferto(syntaxErrors);
        std::string strayLines;
        std::optional<TextBlock> block = NextBlock(buffer, &strayLines);
        if (!strayLines.empty()) KeepUnreadBlock(StrayText(strayLines));
        if (!block) break;
        if (ktDamagedText::IsIn(*block) || !ReadChild(*block)) KeepUnreadBlock(*block);
        SpinDuringRun();
    }
    if (!error) error = syntaxErrors;
}

bool ktProjectNode::ReadChild(TextBlock& block) {
    ktProjectManager* manager = ktProjectManager::getProjectManager();
    const ktMetaData* type = manager ? manager->getMetaDataTable().FindMetaDataByBlockType(block.getType()) : nullptr;
    const KTString name = block.getName();

    if (type && !CanContainItem(type->sig)) {
        SyntaxErr("%s nodes cannot contain %s nodes\n", getClassName(), block.getType());
    } else if (type && !ktIsNodeNameValid(name)) {
        wlprintf("invalid name %s\n", name.Chars());
    } else if (type && FindChild(name)) {
        wlprintf("Item with name \"%s\" already exists in %s\n", name.Chars(), getName().Chars());
    } else if (auto node = type ? manager->CreateNodeForTextBlock(ktGetBlockSignature(block)) : nullptr) {
        node->setName(name);
        ktProjectNode* child = AddNode(std::move(node));
        if (child && child->ReadTB(block)) return true;
        // The next save would put what little the node has read in the place of its text.
        RemoveNode(child, true);
        SyntaxErr("Failed to load project node \"%s\"\n", name.Chars());
    } else {
        ktReportUnknownNodeType(block);
    }
    return false;
}

void ktProjectNode::KeepUnreadBlock(const TextBlock& block) {
    if (!block.Loaded()) return;
    KTString what = ktFormat("\"%s\"", *block.getName() ? block.getName() : block.getType());
    std::string text;
    if (ktDamagedText::IsIn(block)) {
        ktDamagedText damaged(block);
        SyntaxErr("%s\n", damaged.report.Chars());
        text = std::move(damaged.text);
        if (!*block.getName()) what = "This text";
    } else {
        text = ktUnindented(block);
    }
    KeepText(what, block.getName(), std::move(text));
}

void ktProjectNode::KeepText(const KTString& what, const KTString& name, std::string text) {
    unreadBlocks_.push_back({children_.size(), name, std::move(text)});
    wlprintf("%s stays in the project and is saved with it as it was\n", what.Chars());
}

void ktProjectNode::KeepUnreadLine(std::string_view line) {
    const std::string text(Trimmed(line));
    if (!text.empty()) KeepText(ktFormat("\"%s\"", Excerpt(text).Chars()), "", text + '\n');
}

bool ktProjectNode::KeepBlockAmongLines(TextBlock& body) {
    std::optional<TextBlock> block = ktTakeBlock(body);
    if (!block) return false;
    block->setPosn(0);
    CreateChildNodes(*block);
    return true;
}

void ktProjectNode::Prepare() {
    // By position: a child may add or remove others.
    for (int i = 1; i <= children_.size(); ++i) children_[i]->PrepareAndMark();
}

void ktProjectNode::PrepareAndMark() {
    Prepare();
    prepared_ = true;
}

// Writing

bool ktProjectNode::WriteChildNodes(FBuff& buffer) {
    auto unread = unreadBlocks_.cbegin();
    for (int written = 0; !error; ++written) {
        for (; unread != unreadBlocks_.cend() && unread->childrenBefore <= written; ++unread)
            buffer.Append(FBuff(unread->text));
        if (written >= children_.size()) return true;

        ktProjectNode& child = *children_[written + 1];
        TextBlock block;
        if (child.WriteTB(block) && !error && ReadsBackAsOneBlock(block))
            buffer.Append(block);
        else
            error.set("Failed to write project node \"%s\"\n", child.getName().Chars());
        SpinDuringRun();
    }
    return false;
}

// The side file

void ktProjectNode::ExtractSFiles(FILE* sideFile) {
    for (ktProjectNode* child : children_) {
        SpinDuringRun();
        child->ExtractSFiles(sideFile);
    }
    if (!unreadBlocks_.empty()) ExtractSFilesOfUnreadBlocks(sideFile);
}

void ktProjectNode::ExtractSFilesOfUnreadBlocks(FILE* sideFile) {
    const KTString prefix = StoragePrefixOfChildren(*this);
    for (const KTString& storageName : SFHandler::StorageNamesIn(sideFile)) {
        if (!storageName.View().starts_with(prefix.View())) continue;
        const std::string_view rest = storageName.View().substr(prefix.View().size());

        const auto fit = [rest](const UnreadBlock& block) { return FitOfName(block.name, rest); };
        UnreadBlock& best = *std::ranges::max_element(unreadBlocks_, {}, fit);
        const auto fitsAsWell = [&](ktProjectNode* child) { return FitOfName(child->getName(), rest) >= fit(best); };
        if (fit(best) > 0 && std::ranges::none_of(children_, fitsAsWell))
            best.subFiles[rest].ExtractSFiles(sideFile, storageName);
    }
}

void ktProjectNode::StoreSFiles(FILE* sideFile) {
    for (ktProjectNode* child : children_) {
        if (error) return;
        child->StoreSFiles(sideFile);
    }
    for (UnreadBlock& block : unreadBlocks_) {
        for (auto& [name, subFiles] : block.subFiles) {
            if (FindChild(block.name))  // it would take them for its own
                wlprintf("The results of \"%s\" were not saved: another node has taken that name\n", name.Chars());
            else
                subFiles.StoreSFiles(sideFile, StoragePrefixOfChildren(*this) + name);
        }
    }
}
