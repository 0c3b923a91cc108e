#include "ui/scripting/inputprocessor.h"

#include <map>

#include "common/commands/ktcommand.h"
#include "ui/scripting/ktcmdinput.h"
#include "ui/scripting/ktcommandobject.h"
#include "ui/toolkit/wxtext.h"

namespace {

constexpr char kClearCommand[] = "cls";
constexpr std::size_t kNotFound = std::string_view::npos;

/// The path at the end of the text, which begins behind the last blank or "=".
std::string_view TrailingPath(std::string_view text) {
    const std::size_t gap = text.find_last_of(" =");
    return gap == kNotFound ? text : text.substr(gap + 1);
}

/// False inside the arguments of a call, where a "." belongs to a number or a file name.
bool IsWholePath(std::string_view path) {
    return !path.empty() && std::ranges::count(path, '(') == std::ranges::count(path, ')');
}

void AddMembers(const KTCommandElt& element, wxArrayString& candidates) {
    List<KTCommandElt> members;
    element.getChildList(members, true);
    std::map<KTString, KTString> helpLines;  // of two members with one name, statements reach the first
    for (const KTCommandElt& member : members) helpLines.try_emplace(member.getName(), GetInfoString(member));
    for (const auto& [name, line] : helpLines) candidates.Add(ToWx(line));
}

/// Leaves the reason for a false result in `error`, if there is one.
bool FindCandidates(KTCommandBase& interpreter, std::string_view text, wxArrayString& candidates) {
    const std::size_t separator = text.find_last_of(".[]()");
    if (separator == kNotFound || (text[separator] != '.' && text[separator] != '(')) return false;
    const std::string_view path = TrailingPath(text.substr(0, separator));
    if (!IsWholePath(path)) return false;

    KTString name;
    KTString arguments;
    ParseFunc(name, arguments, path);
    if (error) return false;
    const KTCommandElt element = interpreter.getPublishedElt(name, true);
    if (error) return false;

    if (text[separator] == '(') {
        if (element.IsKindOf(kTypeFunction)) candidates.Add(ToWx(GetInfoString(element)));
        return true;
    }
    // A command without a result has no members to show, and must not run for that.
    if (element.GetResultKind() == ktResultKind::kNothing) return false;
    const KTCommandElt result = element.ExecuteFn(arguments);
    if (!error) AddMembers(result, candidates);
    return !error;
}

}  // namespace

bool SimpleTerminalInputProcessor::OnTermnialTextEntered(const wxString& text, KtCommandInputCtrl* control) {
    if (text == kClearCommand)
        control->ClearOutput();
    else
        control->AppendOutputText(text);
    return true;
}

bool SimpleTerminalInputProcessor::OnTerminalCmdCompletion(const wxString&, wxArrayString& candidates) {
    for (const char* candidate : {"method1", "method2", "foo()", "moo()"}) candidates.Add(candidate);
    return true;
}

wxString SimpleTerminalInputProcessor::OnTerminalGetLastCmdPart(const wxString& text) {
    return text.AfterLast('.');
}

bool KtCommandInputProcessor::OnTermnialTextEntered(const wxString& text, KtCommandInputCtrl* control) {
    if (text == kClearCommand)
        control->ClearOutput();
    else
        commandObject_->ExecuteFromCommandLine(FromWx(text).c_str());  // may destroy the control, and us with it
    return true;
}

bool KtCommandInputProcessor::OnTerminalCmdCompletion(const wxString& text, wxArrayString& candidates) {
    const bool found = FindCandidates(*commandObject_, FromWx(text), candidates);
    if (error.code != kErrorInternal) error.reset();
    return found;
}
