// The interpreter's statements; its variables are in globalvariables.cpp.

#include "common/commands/ktcommandbase.h"

#include "common/commands/pathelement.h"
#include "common/commands/statementoutput.h"
#include "common/commands/statementtext.h"
#include "common/errors/kterror.h"
#include "common/process/ktprocess.h"

namespace {

constexpr std::size_t kNotFound = std::string_view::npos;
constexpr std::string_view kReferenceKeyword = "Ref&";
constexpr std::string_view kResultKeyword = "Set";

/// Cuts the comment off the line and returns it as it is printed. A "//" that ends the line is no comment.
KTString TakeComment(std::string_view& line) {
    std::size_t slash = FindUnquoted(line, "/");
    while (slash != kNotFound && !line.substr(slash).starts_with("//")) slash = FindUnquoted(line, "/", slash + 1);
    if (slash == kNotFound || line.substr(slash) == "//") return "";
    const KTString comment = KTString("  ") + line.substr(slash);
    line = line.substr(0, slash);
    return comment;
}

/// Records a message that quotes a piece of the statement at its "%s".
[[gnu::format(printf, 1, 0)]] void Report(const char* format, TextView piece) {
    error.set(format, Excerpt(piece).Chars());
}

/// A text of the form path(arguments), and the element at that path.
struct Target {
    Target(KTCommandBase& interpreter, const KTString& text) {
        ParseFunc(path, arguments, text);
        if (!error) element = interpreter.getPublishedElt(path);
    }

    bool IsFunction() const { return element.IsKindOf(kTypeFunction); }
    /// Replaces the function by its result. One that is known to give something else is not called.
    void CallFor(ktResultKind wanted) {
        ktResultKind given = element.GetResultKind();
        if (given == wanted || given == ktResultKind::kUnknown) {
            element = element.ExecuteFn(arguments);
            if (error) return;
            given = element.IsEmpty()  ? ktResultKind::kNothing
                    : element.IsCopy() ? ktResultKind::kCopy
                                       : ktResultKind::kReference;
        }
        if (given == ktResultKind::kNothing)
            Report("%s returns NULL\n", path);
        else if (given != wanted)
            Report(given == ktResultKind::kCopy ? "%s returns a COPY\n" : "%s returns a REFERENCE\n", path);
    }

    KTString path;
    KTString arguments;
    KTCommandElt element;
};

}  // namespace

void KTCommandBase::Execute(const char* text) {
    // A copy, since a statement may free the caller's text.
    const KTString lines = text;
    const int outerLineNumber = std::exchange(lineNumber_, 0);
    ++executeDepth_;
    if (ExecuteLines(lines)) OnParseCommand("", "", kAfterText);
    --executeDepth_;
    lineNumber_ = outerLineNumber;
}

bool KTCommandBase::ExecuteLines(std::string_view lines) {
    for (std::string_view remaining = lines; !remaining.empty();) {
        const std::size_t length = std::min(remaining.find_first_of("\r\n"), remaining.size());
        ++lineNumber_;
        if (!ExecuteLine(remaining.substr(0, length))) return false;
        remaining.remove_prefix(length);
        remaining.remove_prefix(remaining.starts_with("\r\n") ? 2 : std::min<std::size_t>(remaining.size(), 1));
    }
    return true;
}

bool KTCommandBase::ExecuteLine(std::string_view line) {
    const KTString comment = TakeComment(line);
    for (std::size_t end = FindUnquoted(line, ";"); end != kNotFound; end = FindUnquoted(line, ";")) {
        if (!AnnounceAndRun(Trimmed(line.substr(0, end)), "")) return false;
        line.remove_prefix(end + 1);
    }
    return (line.empty() && comment.Empty()) || AnnounceAndRun(Trimmed(line), comment);
}

bool KTCommandBase::AnnounceAndRun(const KTString& statement, const KTString& comment) {
    if (!OnParseCommand(statement + comment, "", kBeforeStatement)) return false;
    KTString output;
    {
        const FPFlagsKeeper faultsOfOthers;
        output = ParseCommand(statement, comment);
        ktCheckFPFault();
    }
    return OnParseCommand(statement, output, kAfterStatement);
}

/// Runs one statement and returns what it prints.
KTString KTCommandBase::ParseCommand(const KTString& statement, const KTString& comment) {
    if (statement.Empty()) return comment + '\n';

    const std::size_t blank = statement.View().find(' ');
    const std::string_view firstWord = blank == kNotFound ? "" : statement.View().substr(0, blank);
    const std::string_view operand = blank == kNotFound ? "" : Trimmed(statement.View().substr(blank));
    KTString path;
    KTString value;
    if ((firstWord == kReferenceKeyword || firstWord == kResultKeyword) && statement.Contains('=')) {
        Define(firstWord, operand);
    } else if (firstWord == "Del") {
        if (!RemoveGvar(operand)) Report("could not find \"%s\"\n or this is not a reference", operand);
    } else if (ParseAssignment(path, value, statement)) {
        if (!error) SetParam(path, value);
    } else if (firstWord == "help") {
        const KTCommandElt element = getPublishedElt(KTString(operand), true);
        if (!error) return FormatHelp(element);
    } else {
        return Query(statement, comment);
    }
    return "";
}

void KTCommandBase::Define(std::string_view keyword, std::string_view definition) {
    const std::size_t equals = definition.find('=');
    const KTString name = Trimmed(definition.substr(0, equals));
    const KTString source = definition.substr(equals + 1);
    if (name.Empty())
        error.set("parse error\n");
    else if (!IsVarNameAllowed(name))
        Report("cannot use key word %s\n", name);
    else if (keyword == kReferenceKeyword)
        DefineReference(name, source);
    else
        DefineResult(name, source);
    // The next statements mean the new value, and must not reach the old one.
    if (error) RemoveGvar(name);
}

void KTCommandBase::DefineReference(const KTString& name, const KTString& source) {
    Target target(*this, source);
    KTCommandElt& element = target.element;
    if (target.IsFunction()) target.CallFor(ktResultKind::kReference);
    if (error) return;
    if (!element.getObject()) return error.set("only allowed to reference a ktobject!");

    // A reference owns no share of another variable's result, and may outlive the object's present parent.
    element.copy_.reset();
    element.setParent(nullptr);
    SetGvar(name, std::move(element));
}

void KTCommandBase::DefineResult(const KTString& name, const KTString& source) {
    Target target(*this, source);
    if (error) return;
    if (!target.IsFunction()) return Report("%s is not a function\n", target.path);
    target.CallFor(ktResultKind::kCopy);
    if (!error) SetGvar(name, std::move(target.element));
}

void KTCommandBase::SetParam(const KTString& path, const KTString& value) {
    Target target(*this, path);
    if (error) return;

    KTCommandElt& element = target.element;
    if (target.IsFunction())
        Report("\"%s\" is a function and takes no value\n", target.path);
    else if (element.IsReadOnly())
        Report("\"%s\" is read only!\n", path);
    else if (element.getParent() && !element.IsKindOf(kTypeObject))
        element.getParent()->SetParam(element, value, path);
    else
        AssignOrReport(element, value, path);
}

KTString KTCommandBase::Query(const KTString& statement, const KTString& comment) {
    KTString path;
    KTString arguments;
    ParseFunc(path, arguments, statement);
    if (error) return "";
    const KTCommandElt element = getPublishedElt(statement);
    if (error) return "";
    return FormatResult(element.ExecuteFn(arguments), comment);
}

KTCommandElt KTCommandBase::getPublishedElt(const char* path, bool withDescription) {
    const auto notFound = [path] {
        if (!error) Report("could not find item \"%s\"\n", path);
        return KTCommandElt();
    };
    const std::optional<PathElement> first = PathElement::Parse(path);
    if (!first) return {};
    KTCommandElt root = FindRoot(first->name);
    if (!root.alloced() && root.getNdims() == 0) return notFound();

    if (first->indexCount > 0) {
        if (!first->CheckIndexCount(root.getNdims())) return {};
        root.Select(gvars_.at(first->name).element, first->indexCount, first->i, first->j);
        if (error) return {};
    }
    if (!first->HasRest()) return root;

    KTCommandElt member = root.getChildElt(first->rest, withDescription);
    if (member.IsEmpty()) return notFound();
    member.InheritFrom(root);
    return member;
}

KTCommandElt KTCommandBase::FindRoot(const KTString& name) {
    if (const auto gvar = gvars_.find(name); gvar != gvars_.end()) return gvar->second.element;
    KTObject* object = FindInApp(name);
    return object ? KTCommandEltRef(*object) : KTCommandElt();
}
