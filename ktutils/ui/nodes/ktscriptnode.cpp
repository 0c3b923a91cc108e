#include "ui/nodes/ktscriptnode.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <vector>

#include "common/commands/ktcommand.h"
#include "common/commands/valuelimits.h"
#include "common/errors/kterror.h"
#include "common/text/numbertext.h"
#include "ui/application/ktappbase.h"
#include "ui/scripting/ktcommandobject.h"

KT_IMPLEMENT_CLASS(ktScriptNode, ktProjectNode)

namespace {

constexpr std::string_view kParameterWord = "PARAMETER";

/// Scripts that run one another more deeply than this do so without end, and would use up the stack.
constexpr int kDeepestNesting = 64;

/// All behind "PARAMETER = " up to the line end; nothing for another kind of line.
std::optional<KTString> ParameterOf(std::string_view line) {
    const std::size_t equals = line.find('=');
    if (equals == line.npos || Trimmed(line.substr(0, equals)) != kParameterWord) return std::nullopt;
    line.remove_prefix(equals + 1);
    if (line.starts_with(' ')) line.remove_prefix(1);
    return line.substr(0, line.find_first_of("\r\n"));
}

/// A parameter is one argument, also when it is empty. One that has quotes is written as for a shell.
std::vector<KTString> ArgumentsOf(const KTString& parameter) {
    const KTString text = Trimmed(parameter);
    return text.Contains('"') ? ktCommandObject::SplitParameters(text) : std::vector{text};
}

KTString ParameterLine(KTString parameter) {
    for (const char lineEnd : {'\r', '\n'}) parameter.GSub(lineEnd, " ");
    return KTString(kParameterWord) + " = " + parameter + '\n';
}

}  // namespace

void ktScriptNode::AppendParameter(const KTString& parameter) {
    parameters_.append(parameter);
    RaisePropChanged(getEventNode());
}

void ktScriptNode::ClearParameters() {
    parameters_.unalloc();
    RaisePropChanged(getEventNode());
}

void ktScriptNode::RunScript() {
    ktCommandObject* commands = ktAppBase::getCommandObj();
    if (error || !commands) return;
    if (commands->getExecuteDepth() > kDeepestNesting)
        return error.set("script \"%s\" is nested too deeply: does it run itself?\n", getName().Chars());

    CollectEdits();
    std::vector<KTString> arguments;
    for (const KTString& parameter : parameters_)
        std::ranges::move(ArgumentsOf(parameter), std::back_inserter(arguments));
    commands->RunScript(language_, FBuff(getText().Str()), arguments);
}

bool ktScriptNode::ReadTB(TextBlock& block) {
    if (!StartReading(block, tbSig)) return false;
    ReadLanguage(block);
    ReadParameters(block);
    FinishReading(block);
    return true;
}

void ktScriptNode::ReadLanguage(TextBlock& block) {
    const std::size_t start = block.getPosn();
    const std::string_view line = block.NextLine();
    int failed = 0;
    language_ = atoI(line, failed);
    if (!failed) return;
    SyntaxErr("Missing script language in line:\n   %s\n", Excerpt(Trimmed(line)).Chars());
    block.setPosn(start);
}

void ktScriptNode::ReadParameters(TextBlock& block) {
    parameters_.unalloc();
    while (!block.EOB()) {
        const std::size_t start = block.getPosn();
        const std::optional<KTString> parameter = ParameterOf(block.NextLine());
        if (!parameter) return block.setPosn(start);
        parameters_.append(*parameter);
    }
}

bool ktScriptNode::WriteTB(TextBlock& block) {
    StartWriting(block, tbSig);
    block.Append(ktFormat("%d //script language\n", language_));
    for (const KTString& parameter : parameters_) block.Append(ParameterLine(parameter));
    return FinishWriting(block);
}

/// An assigned language or parameter is a change of the project like any other.
void ktScriptNode::SetParam(KTCommandElt& element, const char* value, const char* path) {
    ktTextNode::SetParam(element, value, path);
    if (!error) RaisePropChanged(getEventNode());
}

void ktScriptNode::OnPublish() {
    PublishText();
    ktPublishInRange(*this, "language", language_, {0, 1}, "script language: 0 for app commands, 1 for python");
    PublishList("parlist", parameters_, "parameter list");
    PublishFunction("runscript", &ktScriptNode::RunScript, "(): run the script.");
    PublishFunction("appendpar", &ktScriptNode::AppendParameter, "(string): append a parameter to the parameter list");
    PublishFunction("clearparlist", &ktScriptNode::ClearParameters, "(): clear parameter list");
    ktProjectNode::OnPublish();
}
