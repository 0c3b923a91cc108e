/*
 * Takes typed text apart into lines and statements, finds the open editor whose document a
 * statement addresses, and runs it through that document's history. Route does the search: from a
 * project node it walks down the path with TakeStep, for another object it asks FindPlace, and
 * then it puts the path found in front of the rest. What leads to no open editor goes unchanged to
 * the command object. Statements of one line that share a history run as one, while others are
 * routed singly as their turn comes.
 */
#include "editor/frame/commandinput.h"

#include <algorithm>
#include <optional>
#include <unordered_set>

#include "common/commands/statementtext.h"
#include "common/numbers/ktnumeric.h"
#include "editor/document/ktdevice.h"
#include "editor/frame/kteditorframe.h"
#include "editor/nodes/kteditornodeview.h"
#include "ui/application/ktapp.h"
#include "ui/projects/ktprojman.h"
#include "ui/scripting/ktcmdinput.h"
#include "ui/scripting/ktcommandobject.h"
#include "ui/toolkit/wxtext.h"

namespace {

/// One step down the path, by position or by name. Null when the path goes on otherwise.
ktProjectNode* TakeStep(const ktProjectNode& node, std::string_view& path) {
    constexpr std::string_view kByPosition = ".subnodes[", kByName = ".findnode(";
    const bool isByName = path.starts_with(kByName);
    if (!isByName && !path.starts_with(kByPosition)) return nullptr;
    const std::size_t start = (isByName ? kByName : kByPosition).size();
    // Quoted text is skipped, so a bracket within a name does not end the step.
    const std::size_t end = FindUnquoted(path, isByName ? ")" : "]", start);
    if (end == path.npos) return nullptr;

    const KTString which = Trimmed(path.substr(start, end - start));
    int position = 0;
    // An index that does not read as a number ends the walk here, with the path untouched.
    if (!isByName && !ktStringToNumber(which, position)) return nullptr;
    ktProjectNode* next = isByName                                              ? node.FindNode(Unquoted(which))
                          : position >= 1 && position <= node.getNodes().size() ? node.getNodes()[position]
                                                                                : nullptr;
    // The path is shortened only after a step that succeeded: ".subnodes[2].name" leaves ".name".
    // Otherwise the caller keeps it whole.
    if (next) path.remove_prefix(end + 1);
    return next;
}

/// Where an object is published below `holder`; empty when it is not.
KTString FindPath(KTObject& holder, const KTObject& wanted, std::unordered_set<const KTObject*>& seen) {
    List<KTCommandElt> members;
    holder.getChildList(members);
    for (const KTCommandElt& member : members) {
        if (!member.IsKindOf(kTypeObject) || member.getNdims() > 1) continue;
        int index = 0;
        for (void* cell : member.getArray()) {
            auto* object = static_cast<KTObject*>(cell);
            // Empty cells count too, so the number agrees with the position in the array, from 1.
            const KTString path = "." + member.getName() + (member.getNdims() == 1 ? ktFormat("[%d]", ++index) : "");
            if (object == &wanted) return path;
            // The set spans the whole search, so objects that refer to each other in a circle do
            // not recurse without end.
            if (!object || !seen.insert(object).second) continue;
            if (const KTString inner = FindPath(*object, wanted, seen); !inner.Empty()) return path + inner;
        }
    }
    return "";
}

const ktEditorFrame* FindEditor(ktProjectNode* node) {
    const auto* view =
        dynamic_cast<ktEditorNodeView*>(ktNodeViewManager::getNodeViewManager()->FindNodeViewForObject(node));
    return view ? view->GetEditorFrame() : nullptr;
}

/// An open document that holds the object, and the object's path.
struct Place {
    ktProjectNode* node = nullptr;
    KTString path = "";
};

Place FindPlace(KTObject& object) {
    // A ktAppObject gives its node and path itself, which spares the search.
    if (const auto* part = dynamic_cast<const ktAppObject*>(&object)) return {part->GetProjectNode(), part->GetPath()};
    // The elements of signals and models do not know where they are.
    for (const auto& [node, view] : ktNodeViewManager::getNodeViewManager()->getViewMapping()) {
        const ktEditorFrame* frame = FindEditor(node);
        if (!frame || !frame->GetDevice()) continue;
        std::unordered_set<const KTObject*> seen;
        const KTString path = FindPath(*frame->GetDevice(), object, seen);
        if (!path.Empty()) return {node, frame->GetDevice()->GetPath() + path};
    }
    return {};
}

struct RoutedLine {
    ktCommandManager* history;  ///< null for a line that concerns no open editor
    KTString statement;
};

/// The history knows a document by one path only, so a statement that begins with a name of the user's gets that.
RoutedLine Route(const KTString& line) {
    std::string_view rest = Trimmed(line.View());
    const KTString definition = ktTakeDefinition(rest);
    // Without any of these characters the whole rest is the name.
    const KTString name = rest.substr(0, rest.find_first_of(".[( ="));
    rest.remove_prefix(name.Length());

    KTObject* named =
        name == "app" ? ktProjectManager::getProjectManager() : ktAppBase::getCommandObj()->getGvar(name).getObject();
    if (!named) return {nullptr, line};
    Place place;
    if (auto* node = dynamic_cast<ktProjectNode*>(named)) {
        while (ktProjectNode* next = TakeStep(*node, rest)) node = next;
        place = {node, node->getCommandName()};
    } else {
        place = FindPlace(*named);
    }
    const ktEditorFrame* frame = FindEditor(place.node);
    if (!frame || place.path.Empty()) return {nullptr, line};
    // The steps already walked are replaced by the path: from x.subnodes[2].move(1), the node's
    // command name and .move(1) remain. A definition stays in front.
    return {frame->GetCommandManager(), definition + place.path + rest};
}

/// Statements that can run at once: they define no names, which the next ones may use, and concern the same document.
std::optional<RoutedLine> RouteTogether(const std::vector<KTString>& statements, const KTString& line) {
    RoutedLine together{Route(statements.front()).history, ""};
    for (const KTString& statement : statements) {
        std::string_view target = statement;
        const RoutedLine routed = Route(statement);
        // A definition or a second history rules out a common run; the caller then takes the
        // statements singly.
        if (!ktTakeDefinition(target).empty() || routed.history != together.history) return std::nullopt;
        together.statement += (together.statement.Empty() ? "" : "; ") + routed.statement;
    }
    // Without a history the line runs as typed.
    return together.history ? together : RoutedLine{nullptr, line};
}

bool IsAnyEditorOpen() {
    return std::ranges::any_of(ktNodeViewManager::getNodeViewManager()->getViewMapping(),
                               [](const auto& entry) { return FindEditor(entry.first) != nullptr; });
}

std::vector<KTString> LinesOf(const wxString& text) {
    std::vector<KTString> lines;
    // The null character turns off escaping, so backslashes in a line stay as they are.
    for (const wxString& line : wxSplit(text, '\n', '\0'))
        if (!line.empty()) lines.emplace_back(FromWx(line));
    return lines;
}

}  // namespace

bool ktEditorFrameCommandInputProcessor::OnTermnialTextEntered(const wxString& text, KtCommandInputCtrl* control) {
    const bool mayConcernDocument = text.Contains('.');  // and is not "cls"
    if (!mayConcernDocument || !IsAnyEditorOpen()) return KtCommandInputProcessor::OnTermnialTextEntered(text, control);

    // A line may close the command window, and delete this processor with it.
    const wxWeakRef<KtCommandInputCtrl> window(control);
    // The test of the window comes first, since Run needs this object; false ends the text.
    const auto run = [&](const RoutedLine& routed) { return window && Run(routed.history, routed.statement, window); };
    for (const KTString& line : LinesOf(text)) {
        const std::vector<KTString> statements = ktSplitStatements(line);
        const std::optional<RoutedLine> whole = statements.size() < 2 ? Route(line) : RouteTogether(statements, line);
        // Each statement is routed only just before it runs, so that it finds a name that the one
        // before has defined.
        const bool goesOn = whole ? run(*whole) : std::ranges::all_of(statements, run, Route);
        if (!goesOn) break;
    }
    return true;
}

/// False when an error has ended the text.
bool ktEditorFrameCommandInputProcessor::Run(ktCommandManager* history, const KTString& statement,
                                             const wxWeakRef<KtCommandInputCtrl>& window) {
    ktCommandObject& commands = *ktAppBase::getCommandObj();
    if (!history) return commands.ExecuteFromCommandLine(statement);

    const auto isInLine = [&](const KTString& word) { return statement.Contains(word); };
    // A word counts wherever it stands in the statement, also within a joined one, which then goes
    // unrecorded as a whole.
    history->Execute(statement, std::ranges::none_of(unrecordedWords_, isInLine));
    if (!error) return true;

    // From here on no member is touched, as the statement may have deleted this object; the window
    // is tested again for the same reason.
    if (window) window->AppendOutputText("    " + ToWx(error.chars()));
    if (commands.pauseOnError) error.display();
    error.reset();
    return !commands.stopOnError;
}

void ktInstallEditorCommandInput() {
    const ktApp* app = ktApp::getInstance();
    KtCommandInputCtrl* control = app ? app->getCommandInputCtrl() : nullptr;
    // A second call leaves the processor and its words in place.
    if (!control || dynamic_cast<ktEditorFrameCommandInputProcessor*>(control->getInputProcessor())) return;

    auto processor = std::make_unique<ktEditorFrameCommandInputProcessor>(ktAppBase::getCommandObj());
    processor->AddUnrecordedWord("findorcreateview");
    processor->AddUnrecordedWord("exportgdsii");
    control->setInputProcessor(std::move(processor));
}
