#include "editor/frame/commandinput.h"

#include <charconv>

#include "editor/frame/kteditorframe.h"
#include "editor/nodes/kteditornodeview.h"
#include "ui/application/ktapp.h"
#include "ui/projects/ktprojman.h"
#include "ui/scripting/ktcmdinput.h"
#include "ui/scripting/ktcommandobject.h"
#include "ui/toolkit/wxtext.h"

namespace {

constexpr std::string_view kRoot = "app", kSubNode = ".subnodes[";

/// Reads the path of a node off the start of the text, which keeps the rest. Null when there is none.
ktProjectNode* FindAddressedNode(std::string_view& text) {
    if (!text.starts_with(kRoot)) return nullptr;
    text.remove_prefix(kRoot.size());
    ktProjectNode* node = ktProjectManager::getProjectManager();
    while (text.starts_with(kSubNode)) {
        const std::size_t end = text.find(']');
        int index = 0;
        if (end == text.npos || std::from_chars(&text[kSubNode.size()], &text[end], index).ptr != &text[end] ||
            index < 1 || index > node->getNodes().size())
            return nullptr;
        node = node->getNodes()[index];
        text.remove_prefix(end + 1);
    }
    return node;
}

struct RoutedLine {
    ktCommandManager* history;  ///< null for a line that concerns no open editor
    KTString statement;
};

RoutedLine Route(const KTString& line) {
    std::string_view rest = Trimmed(line.View());
    const bool assigns = rest.starts_with("Set ") && rest.find('=') != rest.npos;
    if (assigns) rest = Trimmed(rest.substr(rest.find('=') + 1));

    ktProjectNode* node = FindAddressedNode(rest);
    const auto* view =
        dynamic_cast<ktEditorNodeView*>(ktNodeViewManager::getNodeViewManager()->FindNodeViewForObject(node));
    const ktEditorFrame* frame = view ? view->GetEditorFrame() : nullptr;
    if (!frame) return {nullptr, line};
    // The history knows the node by one name only, which is that of a global variable if one refers to it.
    return {frame->GetCommandManager(), assigns ? line : node->getCommandName() + KTString(rest)};
}

std::vector<KTString> LinesOf(const wxString& text) {
    std::vector<KTString> lines;
    for (const wxString& line : wxSplit(text, '\n', '\0'))
        if (!line.empty()) lines.emplace_back(FromWx(line));
    return lines;
}

}  // namespace

bool ktEditorFrameCommandInputProcessor::OnTermnialTextEntered(const wxString& text, KtCommandInputCtrl* control) {
    const std::vector<KTString> lines = LinesOf(text);
    if (std::ranges::none_of(lines, [](const KTString& line) { return Route(line).history; }))
        return KtCommandInputProcessor::OnTermnialTextEntered(text, control);

    // A line may close the command window, and delete this processor with it.
    const wxWeakRef<KtCommandInputCtrl> window(control);
    ktCommandObject& commands = *ktAppBase::getCommandObj();
    for (auto line = lines.begin(); line != lines.end() && window; ++line) {
        const auto [history, statement] = Route(*line);
        if (!history) {
            commands.ExecuteFromCommandLine(statement);
            continue;
        }
        const auto isInLine = [&](const KTString& word) { return line->Contains(word); };
        history->Execute(statement, std::ranges::none_of(unrecordedWords_, isInLine));
        if (!error) continue;

        if (window) window->AppendOutputText("    " + ToWx(error.chars()));
        if (commands.pauseOnError) error.display();
        error.reset();
        if (commands.stopOnError) break;
    }
    return true;
}

void ktInstallEditorCommandInput() {
    const ktApp* app = ktApp::getInstance();
    KtCommandInputCtrl* control = app ? app->getCommandInputCtrl() : nullptr;
    if (!control || dynamic_cast<ktEditorFrameCommandInputProcessor*>(control->getInputProcessor())) return;

    auto processor = std::make_unique<ktEditorFrameCommandInputProcessor>(ktAppBase::getCommandObj());
    processor->AddUnrecordedWord("findorcreateview");
    processor->AddUnrecordedWord("exportgdsii");
    control->setInputProcessor(std::move(processor));
}
